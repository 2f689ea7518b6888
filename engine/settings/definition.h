// Defines what a setting is: its id, type, allowed values, texts and a default for each preset.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::settings {

enum class Preset : std::int32_t { kOriginal, kEnhanced, kCustom };
const char* PresetId(Preset preset);
bool ParsePreset(std::string_view text, Preset& out);

// The settings page that shows a setting.
enum class Category : std::int32_t { kVideo, kAudio, kGameplay, kControls, kAccessibility, kSystem };
const char* CategoryId(Category category);
const char* CategoryName(Category category);

enum class Type : std::int32_t { kBool, kInt, kFloat, kEnum, kText };
const char* TypeId(Type type);

// Only the field of the setting's type has a meaning: `i` for on/off, whole numbers and choices, `f`, or `text`.
struct Value {
  std::int32_t i = 0;
  float f = 0;
  std::string text{};
};

struct Choice {
  std::string id;    // the word in files, overrides and code
  std::string label; // what people see
};

struct Definition {
  using Validator = std::function<bool(std::string_view)>;

  std::string id; // "section.name"
  Type type = Type::kBool;
  Category category = Category::kVideo;
  std::string name;
  std::string help;
  std::int32_t int_min = 0, int_max = 0;
  float float_min = 0, float_max = 0;
  std::vector<Choice> choices;
  Validator validator;
  Value original;
  Value enhanced;
  bool preference = false;            // the player's own in every preset
  bool testing = false;               // only ever overridden for one run
  bool implemented = true;            // one that isn't is listed, without an effect yet
  std::vector<std::string> for_games; // empty: every game
  std::vector<std::string> former_ids;
  std::string original_note; // what the console game does
  std::vector<std::pair<std::int32_t, std::string>> int_names;

  static Definition Bool(std::string id, Category category, std::string name, std::string help, bool original,
                         bool enhanced);
  static Definition Int(std::string id, Category category, std::string name, std::string help, std::int32_t min,
                        std::int32_t max, std::int32_t original, std::int32_t enhanced);
  static Definition Float(std::string id, Category category, std::string name, std::string help, float min, float max,
                          float original, float enhanced);
  static Definition Enum(std::string id, Category category, std::string name, std::string help,
                         std::vector<Choice> choices, std::string_view original, std::string_view enhanced);
  static Definition Text(std::string id, Category category, std::string name, std::string help, std::string original,
                         std::string enhanced, Validator validator = {});

  Definition& Preference();
  Definition& Testing();
  Definition& Implemented(bool works);
  Definition& ForGames(std::vector<std::string> games);
  Definition& FormerIds(std::vector<std::string> ids);
  Definition& IntNames(std::vector<std::pair<std::int32_t, std::string>> names);
  Definition& OriginalNote(std::string note);

  std::string IntName(std::int32_t value) const;
  bool AppliesTo(std::string_view game) const;
  std::int32_t IndexOfChoice(std::string_view choice) const; // gives -1 when there is none
};

} // namespace engine::settings

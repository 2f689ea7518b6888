// Every setting of the suite in one typed registry. The launcher edits it, settings.ini keeps it, the game reads it.
//
// One thread owns a registry and makes every change. Other threads may read published numbers, `is_original`,
// `revision` and, by its own lock, `Text`.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace engine::settings {

inline constexpr std::size_t npos = static_cast<std::size_t>(-1);

enum class Preset : std::int32_t { kOriginal, kEnhanced, kCustom };
const char* PresetId(Preset preset);
bool ParsePreset(std::string_view text, Preset& out);

enum class Category : std::int32_t { kVideo, kAudio, kGameplay, kControls, kAccessibility, kSystem };
const char* CategoryId(Category category);
const char* CategoryName(Category category);

enum class Type : std::int32_t { kBool, kInt, kFloat, kEnum, kText };
const char* TypeId(Type type);

// Only the field of the setting's type has a meaning: `i` for on/off, whole numbers and choices, `f`, or `text`.
struct Value {
  std::int32_t i = 0;
  float f = 0;
  std::string text;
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
  bool preference = false;  // the player's own in every preset
  bool testing = false;     // only ever overridden for one run
  bool implemented = false; // otherwise listed, without an effect yet
  std::vector<std::string> for_games;
  std::vector<std::string> former_ids;
  std::string original_note;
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
                         std::string enhanced, Validator validator);

  Definition& Preference();
  Definition& Testing();
  Definition& Implemented(bool works);
  Definition& ForGames(std::vector<std::string> games);
  Definition& FormerIds(std::vector<std::string> ids);
  Definition& IntNames(std::vector<std::pair<std::int32_t, std::string>> names);
  Definition& OriginalNote(std::string note);

  std::string IntName(std::int32_t value) const;
  bool AppliesTo(std::string_view game) const;
};

// What the last reading of a settings file found.
struct LoadReport {
  bool found = false;
  std::filesystem::path path;
  std::int32_t format = 0;
  bool format_missing = false;
  bool newer_format = false;
  std::vector<std::string> problems;
  std::vector<std::string> unknown_ids;
  std::vector<std::pair<std::string, std::string>> former_ids_found; // as written, current id
};

// Always shows the value in force. An invalid one reads as off, 0 or the first choice.
template <Type kType>
class Handle {
public:
  static inline const Value kInvalid{};

  Handle() = default;
  Handle(const Value* value, std::size_t index) : value_(value), index_(index) {}

  auto Get() const {
    if constexpr (kType == Type::kBool) {
      return value_->i != 0;
    } else if constexpr (kType == Type::kFloat) {
      return value_->f;
    } else {
      return value_->i;
    }
  }
  operator decltype(Value::i)() const
    requires(kType == Type::kInt || kType == Type::kEnum)
  {
    return Get();
  }
  operator bool() const
    requires(kType == Type::kBool)
  {
    return Get();
  }
  operator float() const
    requires(kType == Type::kFloat)
  {
    return Get();
  }
  bool valid() const { return index_ != npos; }
  std::size_t index() const { return index_; }

private:
  const Value* value_ = &kInvalid;
  std::size_t index_ = npos;
};

class Registry {
public:
  struct Entry {
    Definition def;
    Value published; // the value in force; its address never changes
    Value saved;
    std::optional<Value> override;
  };

  Registry();

  bool Add(const Definition& definition);
  void Warn(const std::string& message) const;
  std::size_t Find(std::string_view id) const;       // by current id
  std::size_t FindFormer(std::string_view id) const; // by former id

  bool Fits(const Definition& definition, const Value& value) const;
  static bool SameValue(const Definition& definition, const Value& a, const Value& b);
  bool ParseValue(const Definition& definition, std::string_view text, Value& out) const;

  Value ValueOf(std::size_t i) const;
  Value SavedValueOf(std::size_t i) const;
  Value DefaultOf(std::size_t i, Preset preset) const;
  std::string TextOf(std::size_t i, const Value& value) const;
  std::string ValueText(std::size_t i) const;
  bool Set(std::size_t i, Value value);

  Handle<Type::kBool> Bool(std::string_view id) const;
  Handle<Type::kInt> Int(std::string_view id) const;
  Handle<Type::kFloat> Float(std::string_view id) const;
  Handle<Type::kEnum> Enum(std::string_view id) const;
  std::string Text(std::string_view id) const; // from any thread
  int ChoiceIndex(std::string_view id, std::string_view choice) const;
  bool SetBool(std::string_view id, bool value);
  bool SetInt(std::string_view id, std::int32_t value);
  bool SetFloat(std::string_view id, float value);
  bool SetText(std::string_view id, std::string value);
  bool SetEnum(std::string_view id, std::string_view choice);
  bool SetFromText(std::string_view id, std::string_view text);

  // Presets change saved values; overrides hold for this run alone.
  void ApplyPreset(Preset preset);
  std::vector<std::size_t> NotOriginal() const;
  bool Override(std::string_view id, std::string_view text);
  void OverridePreset(Preset preset);
  unsigned ApplyOverrides(std::string_view list); // how many items were refused
  void ClearOverrides();
  void ClearOverride(std::size_t i);
  std::string Summary() const;
  std::string ReplayText() const;

  // settings.ini. False when the file isn't there or couldn't be read; then nothing has changed.
  bool Load(const std::filesystem::path& folder);
  bool LoadFile(const std::filesystem::path& file);
  void ParseFile(std::string_view text);
  std::vector<std::string> UnknownIds() const;

  // Steps that a change is made of.
  void StoreOwn(std::size_t i, const Value& value);
  void Publish(std::size_t i);
  void Touched();

  std::deque<Entry> entries;
  std::unordered_map<std::string, std::size_t> by_id;
  std::unordered_map<std::string, std::size_t> by_former_id;
  Preset preset = Preset::kOriginal;
  Preset based_on = Preset::kOriginal;
  std::atomic<std::int32_t> revision{0};
  std::atomic<bool> is_original{true};
  std::map<std::string, std::string> unknown_values; // entries of the file that no setting has (yet)
  LoadReport report;
  bool loading = false;
  std::function<void(const std::string&)> warn;

private:
  mutable std::mutex texts_; // published texts
};

// The one registry of the process.
Registry& Global();

} // namespace engine::settings

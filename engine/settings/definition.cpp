/*
 * Builds the descriptions of settings and answers questions about them. A factory such as Bool or
 * Enum starts from Described and adds what its type needs; the caller then chains modifiers, which
 * change the same object and return it. Default values are stored by type: in `i` for switches,
 * whole numbers and choices, in `f` for decimals and in `text` for texts. Presets, categories and
 * types get their ids from arrays indexed by enumerator.
 */
#include "engine/settings/definition.h"

#include "engine/i18n/i18n.h"

#include <algorithm>
#include <array>

namespace engine::settings {
namespace {

using i18n::TrLater;

// The order must be that of the enumerators, because NameOf indexes with the value and ParsePreset
// turns a position back into a Preset.
constexpr std::array kPresetIds = {"original", "enhanced", "custom"};
constexpr std::array kCategoryIds = {"video", "audio", "gameplay", "controls", "accessibility", "system"};
// Must keep the order of kCategoryIds, as one Category indexes both.
constexpr std::array kCategoryNames = {TrLater("Video"),    TrLater("Audio"),         TrLater("Gameplay"),
                                       TrLater("Controls"), TrLater("Accessibility"), TrLater("System")};
constexpr std::array kTypeIds = {"bool", "int", "float", "enum", "text"};

// Gives `fallback` for numbers that no enumerator has.
template <std::size_t kCount, typename Enumeration>
const char* NameOf(const std::array<const char*, kCount>& names, Enumeration value, Enumeration fallback) {
  // A negative number becomes a huge one in this conversion, so the single comparison below
  // catches both ends. A Preset of 7 is past the three ids and gives "original".
  const auto index = static_cast<std::size_t>(value);
  return names[index < kCount ? index : static_cast<std::size_t>(fallback)];
}

// Fills in what every type has in common. Ranges, choices and default values keep their initial
// state until the factory sets them.
Definition Described(std::string id, Type type, Category category, std::string name, std::string help) {
  Definition definition;
  definition.id = std::move(id);
  definition.type = type;
  definition.category = category;
  definition.name = std::move(name);
  definition.help = std::move(help);
  return definition;
}

} // namespace

const char* PresetId(Preset preset) { return NameOf(kPresetIds, preset, Preset::kOriginal); }

// Only an exact id matches, with no change of case or trimming. On failure `out` keeps its old
// value, so a caller can put a default there first.
bool ParsePreset(std::string_view text, Preset& out) {
  const auto found = std::find(kPresetIds.begin(), kPresetIds.end(), text);
  if (found == kPresetIds.end()) return false;
  out = static_cast<Preset>(found - kPresetIds.begin());
  return true;
}

const char* CategoryId(Category category) { return NameOf(kCategoryIds, category, Category::kGameplay); }
const char* CategoryName(Category category) { return NameOf(kCategoryNames, category, Category::kGameplay); }
const char* TypeId(Type type) { return NameOf(kTypeIds, type, Type::kBool); }

// The two defaults are stored as 0 or 1 in the integer field, which lets switches be read the same
// way as numbers and choices.
Definition Definition::Bool(std::string id, Category category, std::string name, std::string help, bool original,
                            bool enhanced) {
  Definition definition = Described(std::move(id), Type::kBool, category, std::move(name), std::move(help));
  definition.original.i = original;
  definition.enhanced.i = enhanced;
  return definition;
}

// Both defaults are stored as given; they are not brought into the range from `min` to `max` here.
Definition Definition::Int(std::string id, Category category, std::string name, std::string help, std::int32_t min,
                           std::int32_t max, std::int32_t original, std::int32_t enhanced) {
  Definition definition = Described(std::move(id), Type::kInt, category, std::move(name), std::move(help));
  definition.int_min = min;
  definition.int_max = max;
  definition.original.i = original;
  definition.enhanced.i = enhanced;
  return definition;
}

Definition Definition::Float(std::string id, Category category, std::string name, std::string help, float min,
                             float max, float original, float enhanced) {
  Definition definition = Described(std::move(id), Type::kFloat, category, std::move(name), std::move(help));
  definition.float_min = min;
  definition.float_max = max;
  definition.original.f = original;
  definition.enhanced.f = enhanced;
  return definition;
}

Definition Definition::Enum(std::string id, Category category, std::string name, std::string help,
                            std::vector<Choice> choices, std::string_view original, std::string_view enhanced) {
  Definition definition = Described(std::move(id), Type::kEnum, category, std::move(name), std::move(help));
  // The choices must be in place before the defaults are looked up, because IndexOfChoice searches
  // this very list. With the choices "off", "low" and "high", an original of "low" is stored as 1;
  // an id that is not in the list is stored as -1.
  definition.choices = std::move(choices);
  definition.original.i = definition.IndexOfChoice(original);
  definition.enhanced.i = definition.IndexOfChoice(enhanced);
  return definition;
}

Definition Definition::Text(std::string id, Category category, std::string name, std::string help, std::string original,
                            std::string enhanced, Validator validator) {
  Definition definition = Described(std::move(id), Type::kText, category, std::move(name), std::move(help));
  definition.original.text = std::move(original);
  definition.enhanced.text = std::move(enhanced);
  definition.validator = std::move(validator);
  return definition;
}

// Makes both presets hold the original value, so it has to follow the factory that sets it. A text
// made with "none" and "" has "none" for both afterwards.
Definition& Definition::Preference() {
  preference = true;
  enhanced = original;
  return *this;
}

// A testing setting is always a preference too, so its enhanced value is replaced as well.
Definition& Definition::Testing() {
  testing = true;
  return Preference();
}

Definition& Definition::Implemented(bool works) {
  implemented = works;
  return *this;
}

// Replaces any earlier list. An empty one does not exclude every game but lifts the restriction,
// as AppliesTo shows.
Definition& Definition::ForGames(std::vector<std::string> games) {
  for_games = std::move(games);
  return *this;
}

Definition& Definition::FormerIds(std::vector<std::string> ids) {
  former_ids = std::move(ids);
  return *this;
}

Definition& Definition::IntNames(std::vector<std::pair<std::int32_t, std::string>> names) {
  int_names = std::move(names);
  return *this;
}

Definition& Definition::OriginalNote(std::string note) {
  original_note = std::move(note);
  return *this;
}

// Gives an empty text for a number without a name. If a number is listed twice, the first name
// wins.
std::string Definition::IntName(std::int32_t value) const {
  for (const auto& [number, text] : int_names) {
    if (number == value) return text;
  }
  return {};
}

bool Definition::AppliesTo(std::string_view game) const {
  return for_games.empty() || std::find(for_games.begin(), for_games.end(), game) != for_games.end();
}

// The position found here is what gets stored as the setting's value, so reordering the choices
// changes what a stored index means. Of two choices with one id, the first is found.
std::int32_t Definition::IndexOfChoice(std::string_view choice) const {
  for (std::size_t i = 0; i < choices.size(); ++i) {
    if (choices[i].id == choice) return static_cast<std::int32_t>(i);
  }
  return -1;
}

} // namespace engine::settings

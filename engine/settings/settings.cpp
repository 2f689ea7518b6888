/*
 * Keeps a saved value, an optional override and a published value for each setting, and lets other
 * threads read the published one while the owner makes changes. Set checks a value, stores and
 * publishes it, and then calls Touched, which works out `is_original` and raises `revision`.
 * Numbers are published as atomic words, texts under `texts_`. Settings may be added before or
 * after the file is read, because values without a setting wait in `unknown_values` until Add
 * takes them over. SavedState remembers the saved side and can put later changes back after a
 * reload.
 */
#include "engine/settings/settings.h"

#include "engine/settings/internal.h"

#include <algorithm>
#include <cstdio>

namespace engine::settings {
namespace {

bool IsNameCharacter(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_'; }

bool IsName(std::string_view text) { return !text.empty() && std::all_of(text.begin(), text.end(), IsNameCharacter); }

// An id is two or more names with dots between them.
bool IsId(std::string_view text) {
  const std::size_t dot = text.find('.');
  if (dot == text.npos || !IsName(text.substr(0, dot))) return false;
  const std::string_view rest = text.substr(dot + 1);
  // In "a.b.c" the rest "b.c" is no name, so it is checked as an id itself. "a..b" fails, because
  // its rest starts with an empty name.
  return IsName(rest) || IsId(rest);
}

// The file reader ends a value at the line end and trims it, so a text with a line break or outer
// blanks wouldn't come back the same.
bool FitsOnALine(std::string_view text) { return text.find_first_of("\r\n") == text.npos && Trimmed(text) == text; }

bool ParseSwitch(std::string_view text, std::int32_t& out) {
  const bool on = text == "1" || text == "on" || text == "yes" || text == "true";
  const bool off = text == "0" || text == "off" || text == "no" || text == "false";
  out = on;
  return on || off;
}

std::size_t IndexIn(const std::unordered_map<std::string, std::size_t>& map, std::string_view id) {
  const auto found = map.find(std::string(id));
  return found == map.end() ? npos : found->second;
}

// Stores a word that other threads may read at any time.
template <typename Word>
void Store(Word& word, Word value) {
  // Relaxed order is enough for a single word: a reader gets the old or the new value, not a mix.
  // The order between two settings isn't promised. `Handle::Load` is the reading side.
  std::atomic_ref(word).store(value, std::memory_order_relaxed);
}

} // namespace

// Built at the first call, so it can also be used while other static objects are being
// initialized.
Registry& Global() {
  static Registry registry;
  return registry;
}

Registry::Registry()
    : warn([](const std::string& message) {
        std::fprintf(stderr, "[engine/settings] %s\n", message.c_str());
        std::fflush(stderr);
      }) {}

// While a file is read, the first 100 messages are passed on as they are, the 101st is replaced by
// the closing line, and later ones are dropped. Outside of loading there is no limit.
void Registry::Warn(const std::string& message) const {
  constexpr std::size_t kMostProblems = 100; // problems of one file that are told, however damaged it is
  if (loading && report.problems.size() > kMostProblems) return;
  const bool is_last = loading && report.problems.size() == kMostProblems;
  const std::string& told = is_last ? "settings.ini: there is more that can't be used; not listed" : message;
  if (loading) report.problems.push_back(told);
  if (warn) warn(told);
}

// Says why a definition can't be added; empty when it can.
std::string Registry::Refusal(const Definition& definition) const {
  // Current and former ids share one set of names, so a name in a file or an override can't mean
  // two settings.
  const auto is_taken = [&](const std::string& id) { return by_id.contains(id) || by_former_id.contains(id); };
  if (!IsId(definition.id)) {
    return "the id must look like \"section.name\" (lowercase letters, digits, '_')";
  }
  if (is_taken(definition.id)) return "the id is already taken";
  for (const std::string& former : definition.former_ids) {
    if (!IsId(former) || is_taken(former) || former == definition.id) {
      return "former id " + Quoted(former) + " is malformed or already taken";
    }
  }
  if (definition.type == Type::kEnum) {
    for (std::size_t i = 0; i < definition.choices.size(); ++i) {
      const std::string& choice = definition.choices[i].id;
      if (!IsName(choice)) return "choice " + Quoted(choice) + " has a malformed id";
      // A repeated word leads to one index only, so the comparison fails at one of its places.
      if (definition.IndexOfChoice(choice) != static_cast<std::int32_t>(i)) {
        return "choice " + Quoted(choice) + " appears twice";
      }
    }
  }
  // ApplyPreset and ParseFile store defaults without checking them again, so they rely on this
  // check.
  if (!Fits(definition, definition.original) || !Fits(definition, definition.enhanced)) {
    return "a preset default is outside the allowed values";
  }
  // ApplyPreset passes over preferences, so a default that depends on the preset would never be
  // brought up to date.
  if ((definition.preference || definition.testing) &&
      !SameValue(definition, definition.original, definition.enhanced)) {
    return "a preference must have the same default in every preset";
  }
  return {};
}

bool Registry::Add(const Definition& definition) {
  const std::string refusal = Refusal(definition);
  if (!refusal.empty()) {
    Warn("setting " + Quoted(definition.id) + " not registered: " + refusal);
    return false;
  }

  // Settings are only added at the end, so an index keeps meaning the same setting.
  const std::size_t index = entries.size();
  {
    // Text looks through `by_id` and `entries` from other threads under this lock, so both may
    // only grow while it is held.
    const std::lock_guard guard(texts_);
    Entry& entry = entries.emplace_back();
    entry.def = definition;
    // Counting as a preference keeps a testing setting out of presets and out of `is_original`.
    entry.def.preference |= definition.testing;
    by_id.emplace(definition.id, index);
    for (const std::string& former : definition.former_ids) by_former_id.emplace(former, index);
  }
  // Has to come after the lock is released: Publish locks `texts_` itself for a text, and a
  // std::mutex can't be locked twice by one thread.
  StoreOwn(index, DefaultOf(index, preset));
  Touched();

  TakeUnknownValue(index, definition.id);
  for (const std::string& former : definition.former_ids) TakeUnknownValue(index, former);
  return true;
}

void Registry::TakeUnknownValue(std::size_t i, const std::string& name) {
  // The entry is taken out before it is checked, so a refused value is gone from `unknown_values`
  // as well.
  const auto held = unknown_values.extract(name);
  if (held.empty()) return;
  const Definition& definition = entries[i].def;
  if (name != definition.id) report.former_ids_found.emplace_back(name, definition.id);

  Value value;
  if (definition.testing) {
    Warn("settings.ini: " + Quoted(name) + " can only be set for one run (not in settings.ini); ignored");
  } else if (ParseValue(definition, held.mapped(), value)) {
    Set(i, value);
  } else {
    Warn("settings.ini: " + Quoted(name + " = " + held.mapped()) + " is not a valid value; using the default");
  }
}

std::vector<std::string> Registry::UnknownIds() const {
  std::vector<std::string> ids;
  for (const auto& [id, text] : unknown_values) ids.push_back(id);
  return ids;
}

std::size_t Registry::Find(std::string_view id) const { return IndexIn(by_id, id); }
std::size_t Registry::FindFormer(std::string_view id) const { return IndexIn(by_former_id, id); }

bool Registry::Fits(const Definition& definition, const Value& value) {
  switch (definition.type) {
  case Type::kBool:
    return value.i == 0 || value.i == 1;
  case Type::kInt:
    return definition.int_min <= value.i && value.i <= definition.int_max;
  case Type::kFloat:
    // Both comparisons are false for NaN, so it is refused whatever the limits are.
    return definition.float_min <= value.f && value.f <= definition.float_max;
  case Type::kEnum:
    // A word that is no choice arrives here as -1 and is refused.
    return value.i >= 0 && static_cast<std::size_t>(value.i) < definition.choices.size();
  case Type::kText:
    return FitsOnALine(value.text) && (!definition.validator || definition.validator(value.text));
  }
  return false;
}

bool Registry::SameValue(const Definition& definition, const Value& a, const Value& b) {
  switch (definition.type) {
  case Type::kText:
    return a.text == b.text;
  case Type::kFloat:
    return a.f == b.f;
  default:
    return a.i == b.i;
  }
}

// `out` is overwritten even when the result is false. With limits of 0 and 10, "12" is read into
// `out.i` and then refused by Fits.
bool Registry::ParseValue(const Definition& definition, std::string_view text, Value& out) {
  out = {};
  bool is_read = true;
  switch (definition.type) {
  case Type::kBool:
    is_read = ParseSwitch(text, out.i);
    break;
  case Type::kInt:
    is_read = ParseWhole(text, out.i);
    break;
  case Type::kFloat:
    is_read = ParseWhole(text, out.f);
    break;
  case Type::kEnum:
    out.i = definition.IndexOfChoice(text);
    break;
  case Type::kText:
    out.text = text;
    break;
  }
  return is_read && Fits(definition, out);
}

Value Registry::ValueOf(std::size_t i) const { return entries[i].override.value_or(entries[i].saved); }
Value Registry::SavedValueOf(std::size_t i) const { return entries[i].saved; }

// Custom has no defaults of its own and uses those of the preset it is based on.
Value Registry::DefaultOf(std::size_t i, Preset of) const {
  const Preset base = of == Preset::kCustom ? based_on : of;
  return base == Preset::kEnhanced ? entries[i].def.enhanced : entries[i].def.original;
}

// Writes the forms that ParseValue reads. "?" stands for a choice index outside the list and is no
// valid choice id.
std::string Registry::TextOf(std::size_t i, const Value& value) const {
  const Definition& definition = entries[i].def;
  switch (definition.type) {
  case Type::kBool:
    return value.i != 0 ? "on" : "off";
  case Type::kInt:
    return std::to_string(value.i);
  case Type::kFloat:
    return FloatText(value.f);
  case Type::kEnum:
    return Fits(definition, value) ? definition.choices[static_cast<std::size_t>(value.i)].id : "?";
  case Type::kText:
    return value.text;
  }
  return {};
}

std::string Registry::ValueText(std::size_t i) const { return TextOf(i, ValueOf(i)); }

bool Registry::Set(std::size_t i, const Value& value) {
  // Also catches npos, which is how the setters that take an id refuse an unknown one or one of
  // another type.
  if (i >= entries.size()) return false;
  const Entry& entry = entries[i];
  if (entry.def.testing || !Fits(entry.def, value)) return false;
  // Setting the same value again succeeds, but neither raises the revision nor changes the preset.
  if (SameValue(entry.def, value, entry.saved)) return true;

  // With preset original and a default of 0, setting 1 gives custom based on original. Setting 0
  // again later leaves it custom. The comparison needs the old `preset`, so it comes before the
  // change.
  if (!entry.def.preference && preset != Preset::kCustom && !SameValue(entry.def, value, DefaultOf(i, preset))) {
    based_on = preset;
    preset = Preset::kCustom;
  }
  StoreOwn(i, value);
  Touched();
  return true;
}

// Checks nothing and doesn't call Touched; both are up to the caller.
void Registry::StoreOwn(std::size_t i, const Value& value) {
  entries[i].saved = value;
  Publish(i);
}

void Registry::Publish(std::size_t i) {
  Entry& entry = entries[i];
  // An override wins, so a saved value that changes under it stays out of sight until the override
  // is cleared.
  const Value& value = entry.override ? *entry.override : entry.saved;
  switch (entry.def.type) {
  case Type::kText: {
    const std::lock_guard guard(texts_);
    entry.published.text = value.text;
    break;
  }
  case Type::kFloat:
    Store(entry.published.f, value.f);
    break;
  default:
    Store(entry.published.i, value.i);
  }
}

// Goes by published values, so overrides count. The revision is raised last: a thread that sees
// the new number also sees the values and `is_original` that were stored before it.
void Registry::Touched() {
  is_original = std::all_of(entries.begin(), entries.end(), [](const Entry& entry) {
    return entry.def.preference || SameValue(entry.def, entry.published, entry.def.original);
  });
  ++revision;
}

std::size_t Registry::FindOfType(std::string_view id, Type type) const {
  const std::size_t i = Find(id);
  return i != npos && entries[i].def.type == type ? i : npos;
}

// The handle points into `entries`, a deque, where adding at the end leaves the other elements in
// place. It must not be used after the registry is gone.
template <Type kType>
Handle<kType> Registry::HandleOf(std::string_view id) const {
  const std::size_t i = FindOfType(id, kType);
  return i == npos ? Handle<kType>() : Handle<kType>(&entries[i].published, i);
}

Handle<Type::kBool> Registry::Bool(std::string_view id) const { return HandleOf<Type::kBool>(id); }
Handle<Type::kInt> Registry::Int(std::string_view id) const { return HandleOf<Type::kInt>(id); }
Handle<Type::kFloat> Registry::Float(std::string_view id) const { return HandleOf<Type::kFloat>(id); }
Handle<Type::kEnum> Registry::Enum(std::string_view id) const { return HandleOf<Type::kEnum>(id); }

std::string Registry::Text(std::string_view id) const {
  // Covers the search as well as the copy, because Add may be changing the map at the same time.
  const std::lock_guard guard(texts_);
  const std::size_t i = FindOfType(id, Type::kText);
  return i == npos ? std::string() : entries[i].published.text;
}

int Registry::ChoiceIndex(std::string_view id, std::string_view choice) const {
  const std::size_t i = Find(id);
  return i == npos ? -1 : entries[i].def.IndexOfChoice(choice);
}

bool Registry::SetBool(std::string_view id, bool value) { return Set(FindOfType(id, Type::kBool), {.i = value}); }
bool Registry::SetInt(std::string_view id, std::int32_t value) { return Set(FindOfType(id, Type::kInt), {.i = value}); }
bool Registry::SetFloat(std::string_view id, float value) { return Set(FindOfType(id, Type::kFloat), {.f = value}); }
bool Registry::SetText(std::string_view id, std::string value) {
  return Set(FindOfType(id, Type::kText), {.text = std::move(value)});
}
bool Registry::SetEnum(std::string_view id, std::string_view choice) {
  return Set(FindOfType(id, Type::kEnum), {.i = ChoiceIndex(id, choice)});
}

bool Registry::SetFromText(std::string_view id, std::string_view text) {
  const std::size_t i = Find(id);
  Value value;
  return i != npos && ParseValue(entries[i].def, text, value) && Set(i, value);
}

void SavedState::Remember(const Registry& registry) {
  revision_ = registry.revision;
  preset_ = registry.preset;
  based_on_ = registry.based_on;
  values_.clear();
  // Overrides are left out, since they aren't saved. Values are kept by index, in the order of
  // `entries`.
  for (const Registry::Entry& entry : registry.entries) values_.push_back(entry.saved);
}

// Compares three states: the remembered one, the registry's own before the reload, and the
// reloaded one. Only what differs between the first two is put back, so other values keep what the
// reload brought. `reload` must not remove or reorder settings, since values are matched by index.
void SavedState::KeepChanges(Registry& registry, const std::function<void()>& reload) const {
  SavedState own;
  own.Remember(registry);
  reload();
  const bool is_custom = own.preset_ == Preset::kCustom;
  // A single changed value turns original into custom based on original, which doesn't count as
  // choosing a preset. Going from original to enhanced does, and so does custom with a new base.
  const bool chose_preset = own.based_on_ != based_on_ || (own.preset_ != preset_ && !is_custom);
  if (chose_preset) registry.ApplyPreset(own.based_on_);
  for (std::size_t i = 0; i < values_.size(); ++i) {
    const Definition& definition = registry.entries[i].def;
    const bool changed = !Registry::SameValue(definition, values_[i], own.values_[i]);
    // After a chosen preset, all remembered settings but unchanged preferences get their own
    // values back, because ApplyPreset has just replaced them.
    if (changed || (chose_preset && !definition.preference)) registry.Set(i, own.values_[i]);
  }
  // Custom may have been chosen without changing a value, so no call of Set above would have
  // brought it back.
  if (is_custom && preset_ != Preset::kCustom) registry.ApplyPreset(Preset::kCustom);
}

// Overrides raise the revision too, so this can be true while the saved values are the same.
bool SavedState::Changed(const Registry& registry) const {
  return revision_ != registry.revision || preset_ != registry.preset || based_on_ != registry.based_on;
}

} // namespace engine::settings

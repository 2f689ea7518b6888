// Applies presets and the values that hold for one run only, and writes the texts that describe a run.
#include "engine/settings/internal.h"
#include "engine/settings/settings.h"

namespace engine::settings {

// Choosing custom changes no value: it only notes the preset that was left as the base, and
// choosing it again keeps that base. Any other preset replaces the saved values that differ from
// its defaults, but leaves preferences alone.
void Registry::ApplyPreset(Preset chosen) {
  if (chosen == Preset::kCustom) {
    if (preset != Preset::kCustom) based_on = preset;
    preset = Preset::kCustom;
    return;
  }
  based_on = chosen;
  preset = chosen;
  bool has_changed = false;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Entry& entry = entries[i];
    if (entry.def.preference || SameValue(entry.def, entry.saved, DefaultOf(i, chosen))) continue;
    StoreOwn(i, DefaultOf(i, chosen));
    has_changed = true;
  }
  if (has_changed) Touched();
}

// Compares the published values, so a setting that only an override changes is in the list too.
std::vector<std::size_t> Registry::NotOriginal() const {
  std::vector<std::size_t> found;
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Entry& entry = entries[i];
    if (!entry.def.preference && !SameValue(entry.def, entry.published, entry.def.original)) found.push_back(i);
  }
  return found;
}

// Doesn't call Touched. Callers do so once, after their last change, so that a whole preset raises
// the revision by one.
void Registry::SetOverride(std::size_t i, std::optional<Value> value) {
  entries[i].override = std::move(value);
  Publish(i);
}

// Unlike Set, this takes settings marked as testing. The saved value stays as it is and comes back
// when the override is cleared.
bool Registry::Override(std::string_view id, std::string_view text) {
  const std::size_t current = Find(id);
  const std::size_t i = current != npos ? current : FindFormer(id);
  if (i == npos) {
    Warn("override " + Quoted(id) + ": no such setting; ignored");
    return false;
  }
  Value value;
  if (!ParseValue(entries[i].def, text, value)) {
    Warn("override " + Quoted(std::string(id) + "=" + std::string(text)) + ": not a valid value; ignored");
    return false;
  }
  SetOverride(i, std::move(value));
  Touched();
  return true;
}

// A named preset overrides even the settings that already have its values, so a later change of a
// saved value doesn't show until the override is cleared. Custom lifts the overrides instead.
// Preferences keep theirs in both cases.
void Registry::OverridePreset(Preset chosen) {
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].def.preference) continue;
    SetOverride(i, chosen == Preset::kCustom ? std::nullopt : std::optional(DefaultOf(i, chosen)));
  }
  Touched();
}

// Items take effect from left to right, so a preset has to stand before single settings: in
// "video.a=1;preset=original" the preset replaces the value just given, unless `video.a` is a
// preference.
unsigned Registry::ApplyOverrides(std::string_view list) {
  unsigned refused = 0;
  while (!list.empty()) {
    const std::size_t end = list.find(';');
    const std::string_view item = Trimmed(list.substr(0, end));
    list.remove_prefix(end == list.npos ? list.size() : end + 1);
    if (item.empty()) continue;

    // The first '=' splits the item, so a value may contain more of them.
    const std::size_t equals = item.find('=');
    if (equals == item.npos || equals == 0) {
      Warn("override " + Quoted(item) + " is not \"id=value\"; ignored");
      ++refused;
      continue;
    }
    const std::string_view key = Trimmed(item.substr(0, equals));
    const std::string_view value = Trimmed(item.substr(equals + 1));
    Preset chosen{};
    if (key != "preset") {
      refused += !Override(key, value);
    } else if (ParsePreset(value, chosen)) {
      OverridePreset(chosen);
    } else {
      Warn("override: unknown preset " + Quoted(value) + "; ignored");
      ++refused;
    }
  }
  return refused;
}

void Registry::ClearOverrides() {
  for (std::size_t i = 0; i < entries.size(); ++i) {
    if (entries[i].override) SetOverride(i, std::nullopt);
  }
  Touched();
}

void Registry::ClearOverride(std::size_t i) {
  if (i >= entries.size() || !entries[i].override) return;
  SetOverride(i, std::nullopt);
  Touched();
}

std::string Registry::Listed(std::size_t i) const { return entries[i].def.id + "=" + ValueText(i); }

// Gives, for example, "not original (preset custom, based on enhanced): video.a=on; for this run:
// video.a=on". Both lists show the value in force.
std::string Registry::Summary() const {
  std::string text = is_original ? "original (preset " : "not original (preset ";
  text += PresetId(preset);
  if (preset == Preset::kCustom) text += std::string(", based on ") + PresetId(based_on);
  text += ")";

  const char* separator = ": ";
  for (const std::size_t i : NotOriginal()) {
    text += separator + Listed(i);
    separator = ", ";
  }
  separator = "; for this run: ";
  for (std::size_t i = 0; i < entries.size(); ++i) {
    const Entry& entry = entries[i];
    // An override that equals the saved value makes no difference to this run and is left out.
    if (!entry.override || SameValue(entry.def, *entry.override, entry.saved)) continue;
    text += separator + Listed(i);
    separator = ", ";
  }
  return text;
}

std::string Registry::ReplayText() const {
  // The preset comes first, so that the items after it are applied on top of the original
  // defaults.
  std::string text = "preset=original";
  for (const std::size_t i : NotOriginal()) text += ";" + Listed(i);
  return text;
}

} // namespace engine::settings

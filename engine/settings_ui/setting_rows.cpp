// Draws one row for each setting, and the pages made of them.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/settings_ui/internal.h"

#include <misc/cpp/imgui_stdlib.h>

#include <algorithm>
#include <map>

namespace engine::settings_ui {
namespace {

using base::Fmt;
using i18n::Tr;
using settings::Definition;
using settings::Preset;
using settings::Registry;
using settings::Type;
using settings::Value;

// Keeps what is being typed into text settings until the field is left.
struct TextEdits {
  std::map<std::string, std::string> texts; // by setting id
  std::string editing;
  std::string refused; // the id of a refused text, which stays in the field to be corrected
};

TextEdits& Edits() {
  static TextEdits edits;
  return edits;
}

bool DrawText(Registry& registry, std::size_t i, const Options& options) {
  TextEdits& edits = Edits();
  const std::string& id = registry.entries[i].def.id;
  std::string& text = edits.texts[id];
  if (edits.editing != id && edits.refused != id) text = registry.ValueOf(i).text;

  if (options.text_input) {
    options.text_input("##v", text);
  } else {
    ImGui::InputText("##v", &text);
  }
  const bool left_after_edit = ImGui::IsItemDeactivatedAfterEdit();
  if (ImGui::IsItemActive()) {
    edits.editing = id;
  } else if (edits.editing == id) {
    edits.editing.clear();
  }

  bool stored = false;
  if (left_after_edit) {
    stored = registry.SetText(id, text);
    edits.refused = stored ? std::string{} : id;
  }
  if (edits.refused == id) WrappedText(options.error_rgba, Tr("Not accepted"));
  return stored;
}

// Draws a drop-down list; `label_of` names the options and `chosen` is the one in force. Gives the option that was
// picked.
template <typename LabelOf>
std::optional<std::size_t> DrawList(const std::string& shown, std::size_t count, const LabelOf& label_of,
                                    std::size_t chosen) {
  std::optional<std::size_t> picked;
  if (!ImGui::BeginCombo("##v", shown.c_str())) return picked;
  for (std::size_t option = 0; option < count; ++option) {
    const bool is_chosen = option == chosen;
    if (ImGui::Selectable(TrLbl(label_of(option).c_str()).c_str(), is_chosen) && !is_chosen) picked = option;
    if (is_chosen) ImGui::SetItemDefaultFocus();
  }
  ImGui::EndCombo();
  return picked;
}

// True when the control has changed `value`.
bool DrawNumber(const Registry& registry, std::size_t i, Value& value) {
  const Definition& def = registry.entries[i].def;
  if (def.type == Type::kFloat) {
    return ImGui::SliderFloat("##v", &value.f, def.float_min, def.float_max, "%.2f", ImGuiSliderFlags_AlwaysClamp);
  }
  if (def.int_names.empty()) {
    return ImGui::SliderInt("##v", &value.i, def.int_min, def.int_max, "%d", ImGuiSliderFlags_AlwaysClamp);
  }
  const auto& names = def.int_names;
  const auto chosen = std::ranges::find(names, value.i, [](const auto& name) { return name.first; });
  const std::optional<std::size_t> picked = DrawList(
      ValueForPeople(registry, i, value), names.size(), [&](std::size_t option) { return names[option].second; },
      static_cast<std::size_t>(chosen - names.begin()));
  if (picked) value.i = names[*picked].first;
  return picked.has_value();
}

bool DrawSwitch(Value& value) {
  bool on = value.i != 0;
  const std::string label = std::string(on ? Tr("On") : Tr("Off")) + "###v";
  const bool toggled = ImGui::Checkbox(label.c_str(), &on);
  value.i = on ? 1 : 0;
  return toggled;
}

bool DrawChoice(const Registry& registry, std::size_t i, Value& value) {
  const auto& choices = registry.entries[i].def.choices;
  const std::optional<std::size_t> picked = DrawList(
      ValueForPeople(registry, i, value), choices.size(), [&](std::size_t option) { return choices[option].label; },
      static_cast<std::size_t>(value.i));
  if (picked) value.i = static_cast<std::int32_t>(*picked);
  return picked.has_value();
}

bool DrawControl(Registry& registry, std::size_t i, const Options& options) {
  Value value = registry.ValueOf(i);
  bool changed = false;
  switch (registry.entries[i].def.type) {
  case Type::kText:
    return DrawText(registry, i, options);
  case Type::kBool:
    changed = DrawSwitch(value);
    break;
  case Type::kEnum:
    changed = DrawChoice(registry, i, value);
    break;
  case Type::kInt:
  case Type::kFloat:
    changed = DrawNumber(registry, i, value);
    break;
  }
  return changed && registry.Set(i, value);
}

void DrawDescription(const Registry& registry, std::size_t i, const Options& options) {
  const Definition& def = registry.entries[i].def;
  ImGui::PushStyleVar(ImGuiStyleVar_ItemSpacing, {ImGui::GetStyle().ItemSpacing.x, 0}); // keeps the texts together
  ImGui::AlignTextToFramePadding();
  WrappedText(ImGui::GetStyleColorVec4(ImGuiCol_Text), Tr(def.name));
  if (!def.implemented) {
    const char* const remark = Tr("(doesn't work yet)");
    SameLineIfFits(ImGui::CalcTextSize(remark).x);
    WrappedText(options.muted_rgba, remark);
  }
  WrappedText(options.dim_rgba, Tr(def.help));
  if (!def.preference && !SameAs(registry, i, registry.ValueOf(i), def.original)) {
    WrappedText(options.accent_rgba,
                Fmt(Tr("Changed: on the GameCube this is %s"), ValueForPeople(registry, i, def.original).c_str()));
  }
  ImGui::PopStyleVar();
}

// Tells whether a custom set has become the preset it started from.
bool IsBasePreset(const Registry& registry) {
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    const Definition& def = registry.entries[i].def;
    if (def.preference || def.testing) continue;
    if (!SameAs(registry, i, registry.ValueOf(i), registry.DefaultOf(i, registry.based_on))) return false;
  }
  return true;
}

} // namespace

std::vector<std::size_t> VisibleSettings(const Registry& registry, settings::Category category,
                                         const Options& options) {
  std::vector<std::size_t> visible;
  for (std::size_t i = 0; i < registry.entries.size(); ++i) {
    const Definition& def = registry.entries[i].def;
    if (def.category != category || def.testing) continue;
    if (!options.game.empty() && !def.AppliesTo(options.game)) continue;
    if (std::ranges::find(options.hidden_ids, def.id) != options.hidden_ids.end()) continue;
    const auto hides = [&](const std::string& prefix) { return def.id.starts_with(prefix); };
    if (std::ranges::none_of(options.hidden_prefixes, hides)) visible.push_back(i);
  }
  return visible;
}

std::string ValueForPeople(const Registry& registry, std::size_t i, const Value& value) {
  const Definition& def = registry.entries[i].def;
  switch (def.type) {
  case Type::kBool:
    return value.i != 0 ? Tr("On") : Tr("Off");
  case Type::kInt: {
    const std::string name = def.IntName(value.i);
    return name.empty() ? registry.TextOf(i, value) : Tr(name);
  }
  case Type::kEnum: {
    const auto choice = static_cast<std::size_t>(value.i); // a negative one is past every list
    return choice < def.choices.size() ? Tr(def.choices[choice].label) : "?";
  }
  case Type::kText:
    return value.text.empty() ? Tr("(empty)") : value.text;
  case Type::kFloat:
    break;
  }
  return registry.TextOf(i, value);
}

bool DrawSettingRow(Registry& registry, std::size_t i, const Options& options) {
  const Definition& def = registry.entries[i].def;
  ImGui::PushID(def.id.c_str());
  ImGui::TableNextRow();
  ImGui::TableNextColumn();
  DrawDescription(registry, i, options);
  if (ImGui::TableGetColumnCount() > 1) {
    ImGui::TableNextColumn();
  } else {
    ImGui::Spacing();
  }
  ImGui::BeginDisabled(!def.implemented);
  ImGui::SetNextItemWidth(-FLT_MIN);
  const bool stored = DrawControl(registry, i, options);
  ImGui::EndDisabled();
  ImGui::PopID();
  return stored;
}

bool DrawCategory(Registry& registry, settings::Category category, const Options& options) {
  const std::vector<std::size_t> visible = VisibleSettings(registry, category, options);
  if (visible.empty()) {
    WrappedText(options.dim_rgba, Tr("There are no settings here yet."));
    return false;
  }
  if (!BeginSettingRows(CategoryId(category))) return false;
  bool stored = false;
  for (const std::size_t i : visible) stored = DrawSettingRow(registry, i, options) || stored;
  ImGui::EndTable();
  return stored;
}

void ResetCategory(Registry& registry, settings::Category category, const Options& options) {
  const Preset preset = registry.preset;
  for (const std::size_t i : VisibleSettings(registry, category, options)) {
    registry.Set(i, registry.DefaultOf(i, preset));
  }
  if (preset == Preset::kCustom && IsBasePreset(registry)) registry.ApplyPreset(registry.based_on);
}

void ResetToPreset(Registry& registry) {
  registry.ApplyPreset(registry.preset == Preset::kCustom ? registry.based_on : registry.preset);
}

} // namespace engine::settings_ui

// Draws the table of a port's bindings, and captures new ones.
#include "base/text.h"
#include "engine/controls/labels.h"
#include "engine/i18n/i18n.h"
#include "engine/settings_ui/controls_panel.h"
#include "engine/settings_ui/internal.h"
#include "platform/ui/text/double_click.h"

#include <algorithm>
#include <cmath>

namespace engine::settings_ui {
namespace {

using controls::Action;
using controls::GcInput;
using controls::Input;
using controls::InputList;
using controls::PortMap;
using i18n::Tr;
using i18n::TrLater;
using settings::Registry;

// Shows a port's bindings in a table and turns a click on a cell into a wait for the next key,
// button or stick push. The cell's place is kept in the panel's capture fields, which outlast the
// frame; the table itself is built anew from the registry on each DrawMapping. Input arrives
// through FeedKey, FeedPadButton and FeedPadAxis, which filter it and pass it to Store. Store
// writes the changed map and ends the capture, so the next table built shows the result. A cell's
// menu and the reset button write to the registry directly and also end a pending capture.
constexpr std::uint16_t kEscape = 41;
constexpr float kMeantPush = 0.6F; // a stick that doesn't rest at its centre goes less far

std::string BindingName(const Input& input, controls::Device device) {
  const bool is_key = input.kind == controls::InputKind::kKey; // "Home" is a controller's button too
  // The suffix gives keys lookup texts of their own: the keyboard's Home is looked up as
  // "Home##key", the controller's as "Home".
  return Tr(controls::InputLabel(input, device).text + (is_key ? "##key" : ""));
}

// An empty list still gives a word, so that a cell is never blank. The device picks which "none"
// it is and how the buttons are named.
std::string Join(const InputList& list, controls::Device device) {
  if (list.empty()) return device == controls::Device::kKeyboard ? Tr("none##key") : Tr("none##button");
  std::string names;
  for (const Input& input : list) names += (names.empty() ? "" : ", ") + BindingName(input, device);
  return names;
}

// Keeps the order of the list and drops an input that is already in it, so adding the same key
// twice leaves one entry.
void AddOnce(InputList& list, const Input& input) {
  if (std::ranges::find(list, input) == list.end()) list.push_back(input);
}

// A cell of the table is the keyboard's or the pad's.
struct Cell {
  bool keyboard = true;
  // Set in the walk key's row, which has a keyboard cell only.
  bool walk = false;
  unsigned input = 0; // a `GcInput`, or its count in the walk key's row
  // An index into the actions, or -1 for the other rows. From 0 up it takes precedence over `walk`
  // and `input`.
  int action = -1;

  // The port is compared too, so a capture begun for one port doesn't light the same cell of
  // another.
  bool IsCaptured(const ControlsPanel& panel) const {
    if (!panel.capturing || panel.capture_port != panel.port || panel.capture_keyboard != keyboard) return false;
    // If either side is an action, the action numbers alone decide. An action's cell leaves
    // `input` at 0, which is also the first GameCube input, so comparing inputs would light two
    // rows at once.
    if (action >= 0 || panel.capture_action >= 0) return panel.capture_action == action;
    return panel.capture_walk == walk && (walk || panel.capture_input == input);
  }

  // Records the port as it is at the click, and Store later writes to that one. `add` decides
  // whether the new input joins the list or replaces it.
  void StartCapture(ControlsPanel& panel, bool add) const {
    panel.Capture({.capturing = true,
                   .capture_keyboard = keyboard,
                   .capture_add = add,
                   .capture_walk = walk,
                   .capture_port = panel.port,
                   .capture_input = input,
                   .capture_action = action});
  }

  // Changes only the given map; DrawMenu writes it back afterwards.
  void Empty(PortMap& map) const {
    if (action >= 0) {
      ActionList(map) = {};
    } else if (walk) {
      map.keyboard.walk = {};
    } else if (keyboard) {
      map.keyboard.keys[input] = {};
    } else {
      // An empty list that is set means "no button". A plain {} would clear the optional instead,
      // and that means the standard button, as in Restore.
      map.gamepad.inputs[input] = InputList{};
    }
  }

  void Restore(PortMap& map, int port) const {
    if (action >= 0) {
      // A named copy is needed because ActionList hands out a reference into the map it is given.
      PortMap standard = controls::DefaultPort(port);
      ActionList(map) = ActionList(standard);
    } else if (keyboard) {
      map.keyboard.keys[input] = controls::DefaultKeyboard(port).keys[input];
    } else {
      // No list is stored for the standard buttons. With the entry unset, PadInputs works them out
      // for the device in use.
      map.gamepad.inputs[input].reset();
    }
  }

private:
  // Needs an action of 0 or more, as -1 would turn into a huge index. The reference is good for as
  // long as the map it points into.
  InputList& ActionList(PortMap& map) const {
    return (keyboard ? map.actions.keys : map.actions.pads)[static_cast<std::size_t>(action)];
  }
};

// Draws the rows and writes what the cells' menus change.
class MappingTable {
public:
  // Takes a snapshot of the port for the whole table, with the port's defaults beside it to tell
  // which cells to colour as changed.
  MappingTable(ControlsPanel& panel, Registry& registry, const Options& options)
      : panel_(panel), registry_(registry), options_(options), device_(panel.Device(registry)),
        map_(controls::ReadPort(registry, panel.port)), standard_(controls::DefaultPort(panel.port)) {}

  bool Draw() {
    // A table that wasn't begun must not be ended, so this leaves before EndTable.
    if (!BeginRows("mapping", 3)) return false;
    const auto column = [](const char* name, float weight) {
      ImGui::TableSetupColumn(TrLbl(name).c_str(), ImGuiTableColumnFlags_WidthStretch, weight);
    };
    // The weights share out the width: 0.9 of 3.1 is about 29% for the first column, then about
    // 32% and 39%.
    column(TrLater("GameCube"), 0.9F);
    column(TrLater("Keyboard"), 1.0F);
    column(TrLater("PC controller"), 1.2F);
    ImGui::TableHeadersRow();
    for (unsigned i = 0; i < controls::kGcInputCount; ++i) DrawInputRow(i);
    DrawWalkRow();
    for (int i = 0; i < static_cast<int>(controls::kActionCount); ++i) DrawActionRow(i);
    ImGui::EndTable();
    return stored_;
  }

private:
  void DrawInputRow(unsigned i) {
    BeginRow(static_cast<int>(i), InputName(static_cast<GcInput>(i)));
    const InputList& keys = map_.keyboard.keys[i];
    DrawCell({.keyboard = true, .input = i}, Join(keys, controls::Device::kKeyboard),
             keys != standard_.keyboard.keys[i]);
    // The text comes from PadInputs, so an input without a list of its own shows the device's
    // standard buttons. It counts as changed once it has its own list, even if that equals the
    // standard.
    DrawCell({.keyboard = false, .input = i},
             Join(controls::PadInputs(map_.gamepad, static_cast<GcInput>(i), device_), device_),
             map_.gamepad.inputs[i].has_value());
    ImGui::PopID();
  }

  void DrawWalkRow() {
    constexpr unsigned kRow = controls::kGcInputCount;
    BeginRow(kRow, Tr("Walk (hold)"));
    // The walk key is a single input, not a list. It is coloured as changed whenever one is set.
    const Input& walk = map_.keyboard.walk;
    const bool has_walk = walk.kind != controls::InputKind::kNone;
    DrawCell({.keyboard = true, .walk = true, .input = kRow},
             has_walk ? BindingName(walk, controls::Device::kKeyboard) : Tr("none##key"), has_walk);
    ImGui::TableNextColumn();
    ImGui::AlignTextToFramePadding();
    WrappedText(options_.muted_rgba, Tr("(keyboard only: arrow keys tilt part way)"));
    ImGui::PopID();
  }

  void DrawActionRow(int action) {
    const auto i = static_cast<std::size_t>(action);
    // Row numbers serve as ImGui identities. Inputs use 0 up to their count and the walk row uses
    // the count itself, so actions start at 1000 to stay clear of both.
    BeginRow(1000 + action, Tr(controls::kActions[i].label));
    const InputList& keys = map_.actions.keys[i];
    const InputList& pads = map_.actions.pads[i];
    DrawCell({.keyboard = true, .action = action}, Join(keys, controls::Device::kKeyboard),
             keys != standard_.actions.keys[i]);
    DrawCell({.keyboard = false, .action = action}, Join(pads, device_), pads != standard_.actions.pads[i]);
    ImGui::PopID();
  }

  // Leaves the pushed identity open for the row's cells; the row's method must pop it at its end.
  static void BeginRow(int id, const std::string& name) {
    ImGui::PushID(id);
    ImGui::TableNextRow();
    ImGui::TableNextColumn();
    ImGui::AlignTextToFramePadding();
    WrappedText(ImGui::GetStyleColorVec4(ImGuiCol_Text), name);
  }

  void DrawCell(const Cell& cell, const std::string& text, bool changed) {
    const ImGuiStyle& style = ImGui::GetStyle();
    const float menu_width = ImGui::CalcTextSize("...").x + 2 * style.FramePadding.x;
    ImGui::TableNextColumn();
    // Both cells of a row use the same "###cell" and "more" identities, and this keeps them apart.
    ImGui::PushID(cell.keyboard ? "k" : "p");

    // Taken before the button is drawn, because a click changes the capture. The style pops below
    // must match the pushes made for this value: two colours if captured, one if not.
    const bool captured = cell.IsCaptured(panel_);
    const char* const prompt = cell.keyboard ? Tr("Press a key...") : Tr("Press a button...");
    if (captured) {
      ImGui::PushStyleColor(ImGuiCol_Button, WithAlpha(options_.accent_rgba, 0.35F));
      ImGui::PushStyleColor(ImGuiCol_ButtonHovered, WithAlpha(options_.accent_rgba, 0.45F));
    } else {
      const ImVec4 text_color = changed ? options_.accent_rgba : ImGui::GetStyleColorVec4(ImGuiCol_Text);
      ImGui::PushStyleColor(ImGuiCol_Text, text_color);
    }
    // Leaves room for the menu button on the same line: with 200 available, a menu of 20 and a
    // spacing of 8, the cell gets 172.
    const ImVec2 size(ImGui::GetContentRegionAvail().x - menu_width - style.ItemSpacing.x, 0);
    const ImVec2 padding(style.FramePadding.x / 3, style.FramePadding.y);
    // The label has one identity whatever the text, so that a controller's focus stays here.
    const std::string label = platform::ui::BreakLines(captured ? prompt : text, size.x - 2 * padding.x) + "###cell";
    ImGui::PushStyleVar(ImGuiStyleVar_FramePadding, padding);
    const bool clicked = ImGui::Button(label.c_str(), size);
    ImGui::PopStyleVar();
    ImGui::PopStyleColor(captured ? 2 : 1);

    if (clicked && captured) {
      // A second click on a waiting cell cancels. When it ends a double click it is ignored, or a
      // double click would start the capture and stop it again at once.
      if (!platform::ui::EndsDoubleClick()) panel_.ClearCapture();
    } else if (clicked) {
      cell.StartCapture(panel_, false);
    }
    ImGui::SameLine();
    if (ImGui::Button("...")) ImGui::OpenPopup("more");
    if (ImGui::BeginPopup("more")) {
      DrawMenu(cell);
      ImGui::EndPopup();
    }
    ImGui::PopID();
  }

  void DrawMenu(const Cell& cell) {
    // The closure picks the wording for a key or a button and gives true on the frame in which the
    // entry is clicked.
    const auto offer = [&](const char* key, const char* button) {
      return ImGui::Selectable(TrLbl(cell.keyboard ? key : button).c_str());
    };
    // The walk key holds one input, so it offers neither a second one nor a standard.
    if (!cell.walk && offer(TrLater("Add another key"), TrLater("Add another button"))) cell.StartCapture(panel_, true);
    const bool empty = offer(TrLater("No key"), TrLater("No button"));
    const bool restore = !cell.walk && offer(TrLater("Standard key"), TrLater("Standard button"));
    if (!empty && !restore) return;

    // The change goes into a fresh copy from the registry, not into the snapshot. The cells keep
    // their old text until the table is built again.
    PortMap map = controls::ReadPort(registry_, panel_.port);
    if (empty) cell.Empty(map);
    if (restore) cell.Restore(map, panel_.port);
    stored_ = controls::WritePort(registry_, panel_.port, map) || stored_;
    // Otherwise a capture still waiting could overwrite what the menu has just set.
    panel_.ClearCapture();
  }

  ControlsPanel& panel_;
  Registry& registry_;
  const Options& options_;
  controls::Device device_;
  PortMap map_;
  PortMap standard_;
  bool stored_ = false;
};

} // namespace

bool ControlsPanel::DrawMapping(Registry& registry, const Options& options) {
  WrappedText(options.dim_rgba,
              Tr("Click a key or button to change it, then press the new one (Esc: cancel). \"...\": add a second one, "
                 "none, or the standard one. Violet: changed from the standard."));
  bool stored = MappingTable(*this, registry, options).Draw();
  WrappedText(
      options.muted_rgba,
      Tr("Fast-forward is the PC version's own key, not a GameCube button: it works only while the Fast-forward "
         "setting is on (Settings, Gameplay; never in Original)."));
  ImGui::Spacing();
  if (ButtonRow().Button(TrLbl("Reset this controller to the defaults"))) {
    PortMap map = controls::DefaultPort(port);
    // The defaults would also replace the choice of controller, so the stored one is put back
    // before writing. A reset thus doesn't take the port's pad away.
    map.controller = controls::ReadPort(registry, port).controller;
    stored = controls::WritePort(registry, port, map) || stored;
    ClearCapture();
  }
  Remark(options, Tr("Keys, buttons, preset, deadzones, click points and rumble as they come."));
  return stored;
}

// Setting names count ports from 1, so port 0 gives "gamepad1.left_stick_deadzone" and so on,
// ending with "keyboard1.walk_tilt".
std::vector<std::string> StickSettings(int port) {
  std::vector<std::string> ids;
  for (const char* format : {"gamepad%d.left_stick_deadzone", "gamepad%d.right_stick_deadzone", "gamepad%d.l_click",
                             "gamepad%d.r_click", "gamepad%d.layout", "keyboard%d.walk_tilt"}) {
    ids.push_back(base::Fmt(format, port + 1));
  }
  return ids;
}

bool ControlsPanel::DrawSticks(Registry& registry, const Options& options) {
  if (!BeginSettingRows("sticks")) return false;
  bool stored = false;
  for (const std::string& id : StickSettings(port)) {
    const std::size_t i = registry.Find(id);
    // A name the registry doesn't know is passed over, and the remaining rows are still drawn.
    if (i != settings::npos) stored = DrawSettingRow(registry, i, options) || stored;
  }
  ImGui::EndTable();
  return stored;
}

void ControlsPanel::FeedKey(Registry& registry, std::uint16_t code) {
  if (!capturing) return;
  // Tested before the kind of capture, so Escape also cancels the wait for a controller's button.
  // It follows that Escape can't be bound here. Other keys are ignored while a button is awaited.
  if (code == kEscape) {
    ClearCapture();
  } else if (capture_keyboard) {
    Store(registry, controls::Key(code));
  }
}

void ControlsPanel::FeedPadButton(Registry& registry, int button) {
  // Buttons count only while a controller's cell waits, and only from 0 to one below the count.
  // The check has to come before the cast, which would turn -1 into 65535.
  if (!capturing || capture_keyboard || button < 0 || button >= controls::kPadButtonCount) return;
  Store(registry, controls::Button(static_cast<std::uint16_t>(button)));
}

void ControlsPanel::FeedPadAxis(Registry& registry, int axis, float value) {
  if (!capturing || capture_keyboard || axis < 0 || axis >= controls::kPadAxisCount) return;
  // An axis reports small movements too, so only a firm push counts. A value of -0.8 is stored as
  // the axis's negative direction, 0.3 is ignored and the wait goes on.
  if (std::abs(value) > kMeantPush) {
    Store(registry, controls::Axis(static_cast<std::uint16_t>(axis), value > 0 ? +1 : -1));
  }
}

// Writes one captured input into the map of the port where the capture began. An input with no
// word leaves the capture running, so another can be pressed.
void ControlsPanel::Store(Registry& registry, const Input& input) {
  // settings.ini has no word for some keys. Storing one would leave the cell with none at all.
  if (controls::InputToken(input) == "none") return;

  PortMap map = controls::ReadPort(registry, capture_port);
  // Works on a copy and returns it. With A in the list, capturing B gives B alone, or A and B when
  // adding; adding A again changes nothing.
  const auto put = [&](InputList list) {
    if (!capture_add) list.clear();
    AddOnce(list, input);
    return list;
  };
  // The order of the cases matches that in Cell: an action first, then the walk key, then a
  // GameCube input.
  if (capture_action >= 0) {
    InputList& list = (capture_keyboard ? map.actions.keys : map.actions.pads)[static_cast<Action>(capture_action)];
    list = put(list);
  } else if (capture_walk) {
    map.keyboard.walk = input;
  } else if (capture_keyboard) {
    InputList& keys = map.keyboard.keys[capture_input];
    keys = put(keys);
  } else {
    const controls::Device kind = map.gamepad.kind ? *map.gamepad.kind : DetectedDevice(registry);
    // Starts from the buttons in effect, not from the stored entry. When a second button is added
    // to an input that has no list of its own, the standard one is kept beside it.
    map.gamepad.inputs[capture_input] = put(PadInputs(map.gamepad, static_cast<GcInput>(capture_input), kind));
  }
  controls::WritePort(registry, capture_port, map);
  ClearCapture();
}

} // namespace engine::settings_ui

// Shows which PC controller plays a port, and with which preset.
#include "engine/settings_ui/controls_panel.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/settings_ui/internal.h"

#include <algorithm>

namespace engine::settings_ui {
namespace {

using base::Fmt;
using controls::AdapterState;
using controls::ControllerChoice;
using controls::PadPreset;
using controls::PortMap;
using i18n::Tr;
using i18n::TrLater;
using settings::Registry;
using Mode = ControllerChoice::Mode;
using Pads = std::vector<ControlsPanel::Pad>;

// Lets the player choose which PC controller plays a port, with which preset and which keys, and
// tells what that choice leads to now. DrawController works on a copy of the port's map, which its
// widgets edit and which is written back on a change; picking a controller goes through Choose,
// since it can alter other ports too. AssignedPad turns the choices of all ports into an index in
// `pads`, and the device queries build on it. DrawPortTabs keeps `port` and `shown_tab` in step,
// and it ends captures and keyboard tests when the player changes tabs.
constexpr float kListWidth = 24; // counted in heights of the font

// Keeps the order of `pads`, so an index found in the result can be used in `pads` as well.
// AssignedPad and NthOfModel's callers rely on that.
std::vector<controls::ConnectedPad> Connected(const Pads& pads) {
  std::vector<controls::ConnectedPad> connected;
  for (const ControlsPanel::Pad& pad : pads) connected.push_back({pad.guid, pad.name});
  return connected;
}

// Names a controller. Those of one model are told apart by a number.
std::string PadDisplayName(const Pads& pads, std::size_t i) {
  const std::string name = pads[i].name.empty() ? Tr("Controller") : pads[i].name;
  const auto same_model = [&](const ControlsPanel::Pad& pad) { return pad.guid == pads[i].guid; };
  // The count includes the pad itself, so 1 means that no other has its guid. With two of a model,
  // their numbers from NthOfModel, 0 and 1, are shown as (1) and (2).
  if (std::ranges::count_if(pads, same_model) == 1) return name;
  return Fmt("%s (%d)", name.c_str(), controls::NthOfModel(Connected(pads), i) + 1);
}

// A guid names a model, so the place among pads of that model is needed as well. If a choice has
// index 1 and one such pad is plugged in, nothing is found. Automatic and none give no result
// either.
std::optional<std::size_t> FindChosen(const Pads& pads, const ControllerChoice& choice) {
  if (choice.mode != Mode::kPad) return std::nullopt;
  const std::vector<controls::ConnectedPad> connected = Connected(pads);
  for (std::size_t i = 0; i < pads.size(); ++i) {
    if (pads[i].guid == choice.guid && controls::NthOfModel(connected, i) == choice.index) return i;
  }
  return std::nullopt;
}

std::string ChoiceForPeople(const Pads& pads, const ControllerChoice& choice) {
  if (choice.mode == Mode::kNone) return Tr("None: keyboard only");
  if (choice.mode == Mode::kAuto) return Tr("Automatic: the first free controller");
  if (const auto found = FindChosen(pads, choice)) return PadDisplayName(pads, *found);
  // The stored name is what remains to be shown once the controller is unplugged.
  return Fmt(Tr("%s (not plugged in)"), choice.name.empty() ? Tr("A controller") : choice.name.c_str());
}

// The switch has no default, so a compiler can warn when a kind is added. The generic kind leaves
// it and gets the last text.
const char* KindForPeople(controls::Device kind) {
  switch (kind) {
  case controls::Device::kKeyboard:
    return Tr("the keyboard");
  case controls::Device::kXbox:
    return Tr("an Xbox controller");
  case controls::Device::kPlayStation:
    return Tr("a PlayStation controller");
  case controls::Device::kSwitch:
    return Tr("a Switch controller");
  case controls::Device::kGameCube:
    return Tr("a GameCube controller");
  case controls::Device::kNsoGameCube:
    return Tr("a Switch Online GameCube controller");
  case controls::Device::kGeneric:
    break;
  }
  return Tr("a controller of no known make (buttons named as on Xbox)");
}

// The drop-down list of controllers; gives the choice that was picked.
std::optional<ControllerChoice> DrawChoiceList(const Pads& pads, const ControllerChoice& choice) {
  // Stays empty unless an entry is clicked in this frame, so the caller can tell "nothing picked"
  // from a choice of none.
  std::optional<ControllerChoice> picked;
  const std::string shown = ChoiceForPeople(pads, choice);
  const std::optional<std::size_t> found = FindChosen(pads, choice);
  // At a font height of 16 the list is 24 * 16 = 384 wide, or as wide as the region if that is
  // less.
  ImGui::SetNextItemWidth(std::min(kListWidth * ImGui::GetFontSize(), ImGui::GetContentRegionAvail().x));
  // BeginCombo is false while the list is closed, and EndCombo may be called only after it was
  // true.
  if (!ImGui::BeginCombo("##pc_controller", shown.c_str())) return picked;
  if (ImGui::Selectable(TrLbl("Automatic: the first free controller").c_str(), choice.mode == Mode::kAuto)) {
    // A choice with its default values stands for automatic.
    picked = ControllerChoice{};
  }
  if (ImGui::Selectable(TrLbl("None: keyboard only").c_str(), choice.mode == Mode::kNone)) {
    picked = ControllerChoice{Mode::kNone, {}, 0, {}};
  }
  // Keeps a chosen but unplugged controller visible as the selected entry. Its result is ignored,
  // so clicking it changes nothing.
  if (choice.mode == Mode::kPad && !found) ImGui::Selectable(Lbl(shown, "missing").c_str(), true);
  const std::vector<controls::ConnectedPad> connected = Connected(pads);
  for (std::size_t i = 0; i < pads.size(); ++i) {
    // The pads' entries all have the same identity text, "pad", so the index has to tell them
    // apart.
    ImGui::PushID(static_cast<int>(i));
    // An empty optional equals no index, so no pad is marked when the choice is automatic, none or
    // not plugged in.
    if (ImGui::Selectable(Lbl(PadDisplayName(pads, i), "pad").c_str(), found == i)) {
      // The name is kept along with the guid and index so that ChoiceForPeople can still name the
      // controller after it is unplugged.
      picked = ControllerChoice{Mode::kPad, pads[i].guid, controls::NthOfModel(connected, i), pads[i].name};
    }
    ImGui::PopID();
  }
  ImGui::EndCombo();
  return picked;
}

// Gives a port its controller. A particular one plays one port only, so the others that had it give it up.
bool Choose(Registry& registry, int port, const ControllerChoice& choice) {
  bool stored = false;
  for (int other = 0; other < controls::kPortCount; ++other) {
    PortMap map = controls::ReadPort(registry, other);
    // Only a particular controller can be taken from another port. Ports set to automatic or none
    // don't match, and picking one of those leaves the other ports alone.
    const bool has_it = choice.mode == Mode::kPad && map.controller.mode == Mode::kPad &&
                        map.controller.guid == choice.guid && map.controller.index == choice.index;
    if (other != port && !has_it) continue;
    // If port 2 picks the controller that port 0 had, port 0 is written as none and port 2 gets
    // the choice. The loser isn't set to automatic, so it won't pick up another controller by
    // itself.
    map.controller = other == port ? choice : ControllerChoice{Mode::kNone, {}, 0, {}};
    stored = controls::WritePort(registry, other, map) || stored;
  }
  return stored;
}

std::string StatusText(const ControlsPanel& panel, const ControllerChoice& choice, int pad) {
  // A pad that plays now decides the text, whatever the choice was. The cases below explain why
  // there is none: first a wish that couldn't be met, then a port set to keyboard only.
  if (pad >= 0) {
    const auto i = static_cast<std::size_t>(pad);
    return Fmt(Tr("Plays now: %s (it says it is %s)."), PadDisplayName(panel.pads, i).c_str(),
               KindForPeople(panel.pads[i].kind));
  }
  if (choice.mode != Mode::kNone) {
    return panel.pads.empty() ? Tr("No PC controller is plugged in. Plug one in: it shows up here at once.")
                              : Tr("No free PC controller for it right now.");
  }
  if (panel.port == 0) return Fmt(Tr("No PC controller: controller %d is played with the keyboard only."), 1);
  return Fmt(Tr("No PC controller: controller %d is played with the keyboard only (if you give it keys below)."),
             panel.port + 1);
}

// Says why there is no controller from the GameCube adapter.
std::string AdapterText(const ControlsPanel& panel) {
  // A state without a case of its own gives an empty text, which DrawPadTexts takes as nothing to
  // draw.
  switch (panel.adapter_status) {
  case AdapterState::kWorking:
    return Tr("A GameCube adapter is plugged in and working. Plug a controller into one of its four ports: it shows up "
              "here at once. (The switch on the adapter must be on \"Wii U\".)");
  case AdapterState::kNoDriver:
    return Tr("A GameCube adapter is plugged in, but Windows has no driver for it that this program can use. Install "
              "the WinUSB driver with the free program Zadig: choose the adapter (WUP-028), pick WinUSB, click Replace "
              "Driver. The adapter's switch must be on \"Wii U\". The Read me has the steps.");
  case AdapterState::kNoPermission:
    return Tr(
        "A GameCube adapter is plugged in, but this user may not open it. Add the udev rule from the Read me (one "
        "small file), then unplug the adapter and plug it in again.");
  case AdapterState::kBusy:
    return Tr("A GameCube adapter is plugged in, but another program is using it (Dolphin, or another copy of the "
              "game). Close that program, then unplug the adapter and plug it in again.");
  case AdapterState::kOtherError:
    return Fmt(Tr("A GameCube adapter is plugged in, but the program cannot open it (error %d)."), panel.adapter_error);
  default:
    return {};
  }
}

void DrawPadTexts(const ControlsPanel& panel, const ControllerChoice& choice, int pad, const Options& options) {
  WrappedText(options.dim_rgba, StatusText(panel, choice, pad));
  // With a GameCube controller in the list, the adapter's state needs no explanation and is left
  // out.
  const std::string adapter = panel.AdapterPadShown() ? std::string{} : AdapterText(panel);
  if (!adapter.empty())
    WrappedText(panel.adapter_status == AdapterState::kWorking ? options.dim_rgba : options.accent_rgba, adapter);
  if (panel.pads.empty()) return;
  std::string names;
  for (std::size_t i = 0; i < panel.pads.size(); ++i) names += (i > 0 ? ", " : "") + PadDisplayName(panel.pads, i);
  WrappedText(options.muted_rgba, Fmt(Tr("Plugged in: %s"), names.c_str()));
}

// The untranslated preset name is the lookup text here. DrawPadPresets also passes it to the
// button by itself, so that argument doesn't change with the language.
std::string PadPresetLabel(PadPreset preset) { return Tr(std::string(controls::PadPresetName(preset))); }

// Tells whether the map has standard buttons for whatever controller it is.
bool IsAuto(const controls::GamepadMap& map) {
  // All three must hold: no kind set, automatic layout and untouched inputs. Deadzones, click
  // points and rumble don't count, so changing those keeps Auto lit.
  return !map.kind && map.layout == controls::Layout::kAuto && map.inputs == controls::DefaultGamepad().inputs;
}

// `is_auto` matters only without a preset, to tell the standard buttons from the player's own.
const char* PadPresetExplanation(std::optional<PadPreset> preset, bool is_auto) {
  if (!preset) {
    return is_auto ? Tr("Auto: the standard buttons for whatever controller this is, by place (the GameCube's A is the "
                        "bottom face button). Changed buttons are marked in the table.")
                   : Tr("Your own buttons (changed in the table).");
  }
  switch (*preset) {
  case PadPreset::kGameCube:
    return Tr(
        "A GameCube controller through Nintendo's adapter (WUP-028) or a Mayflash adapter in Wii U mode: every "
        "button where it is on the controller, L and R with their click. (A Mayflash in PC mode reports itself as "
        "an ordinary controller and already maps A, B, X, Y right with Auto.)");
  case PadPreset::kXbox:
    return Tr(
        "Xbox: GameCube buttons by place: A is A, B is X (left), X is B (right), Y is Y; Z is RB; L and R are the "
        "triggers.");
  case PadPreset::kPlayStation:
    return Tr("PlayStation: A is Cross, B is Circle, X is Square, Y is Triangle; Z is R1; L and R are L2 and R2.");
  case PadPreset::kSwitchPro:
    break;
  }
  return Tr("Switch Pro: by the letters printed on it, as Nintendo's GameCube games on Switch do: A is A, B is B, X is "
            "X, Y is Y; Z is R; L and R are ZL and ZR.");
}

// Begins a row with a text, and leaves the line to what follows if that has room for its `width`.
void RowLabel(const char* text, float width) {
  // Lowers the text to the baseline of the framed widget that may follow on the same line.
  ImGui::AlignTextToFramePadding();
  ImGui::TextUnformatted(text);
  SameLineIfFits(width);
}

// True when a click has changed the map.
bool DrawPadPresets(controls::GamepadMap& map, const Options& options) {
  // Both are worked out before the buttons, so after a click the highlight and the explanation
  // still describe the old map for the rest of this frame.
  const std::optional<PadPreset> preset = controls::PadPresetOf(map);
  const bool is_auto = IsAuto(map);
  bool changed = false;
  RowLabel(Tr("Controller preset"), ButtonWidth(Tr("Auto")));
  if (ChoiceButton(Tr("Auto"), "Auto", is_auto, options)) {
    // With no kind in the map, ControlsPanel::Device goes back to the detected controller.
    map.kind.reset();
    map.layout = controls::Layout::kAuto;
    map.inputs = {};
    changed = true;
  }
  for (std::size_t i = 0; i < controls::kPadPresetCount; ++i) {
    const auto offered = static_cast<PadPreset>(i);
    const std::string label = PadPresetLabel(offered);
    // The width of the coming button is measured first, so that a button that doesn't fit starts a
    // new line.
    SameLineIfFits(ButtonWidth(label));
    if (ChoiceButton(label, controls::PadPresetName(offered), preset == offered, options)) {
      // The preset is applied to the present map and the result replaces it whole.
      map = controls::ApplyPadPreset(map, offered);
      changed = true;
    }
  }
  WrappedText(options.dim_rgba, PadPresetExplanation(preset, is_auto));
  return changed;
}

bool DrawKeyboardDefaults(const Registry& registry, int port, controls::KeyboardMap& map, const Options& options) {
  // The defaults depend on the port, so the same button restores keys for the first port and
  // clears them for the others.
  const controls::KeyboardMap standard = controls::DefaultKeyboard(port);
  const bool is_first = port == 0;
  bool changed = false;
  const char* const label = is_first ? TrLater("Keyboard default") : TrLater("No keys (default)");
  RowLabel(Tr("Keyboard"), ButtonWidth(Tr(label)));
  if (ChoiceButton(Tr(label), label, map == standard, options)) {
    map = standard;
    changed = true;
  }
  if (!is_first) {
    if (ButtonRow(true).Button(TrLbl("Copy controller 1's keys"))) {
      // Replaces the whole keyboard map, walk key included, with what is stored for the first
      // port. It is a one-time copy: later changes there don't follow.
      map = controls::ReadPort(registry, 0).keyboard;
      changed = true;
    }
  }
  WrappedText(options.dim_rgba,
              is_first
                  ? Tr("Keyboard default: Dolphin's keys. X = A, Z = B, C = X, S = Y, D = Z, Q = L, W = R, Enter = "
                       "Start, arrow keys = main stick, I J K L = C-stick, T F G H = D-pad.")
                  : Tr("Controllers 2-4 have no keys unless you give them some (all keyboards are one keyboard: a "
                       "key used twice presses both)."));
  return changed;
}

} // namespace

int ControlsPanel::AssignedPad(const Registry& registry, int of_port) const {
  // Callers test for a negative result, so a port out of range reads as one without a pad.
  if (of_port < 0 || of_port >= controls::kPortCount) return -1;
  controls::PortChoices choices;
  // The choices of all ports are gathered even for one answer, because an automatic port gets a
  // controller that is still free, and that depends on the others.
  for (int i = 0; i < controls::kPortCount; ++i) {
    choices[static_cast<std::size_t>(i)] = controls::ReadPort(registry, i).controller;
  }
  return controls::AssignControllers(choices, Connected(pads))[static_cast<std::size_t>(of_port)];
}

// Without a pad the fallback device is used, so the table can still name buttons while nothing is
// plugged in.
controls::Device ControlsPanel::DetectedDevice(const Registry& registry) const {
  const int pad = AssignedPad(registry, port);
  return pad >= 0 ? pads[static_cast<std::size_t>(pad)].kind : fallback_device;
}

// A kind set in the map, for example by a preset, wins over what is plugged in. The table's button
// names follow this answer.
controls::Device ControlsPanel::Device(const Registry& registry) const {
  const std::optional<controls::Device> kind = controls::ReadPort(registry, port).gamepad.kind;
  return kind ? *kind : DetectedDevice(registry);
}

bool ControlsPanel::AdapterPadShown() const {
  return std::ranges::any_of(pads, [](const Pad& pad) { return pad.kind == controls::Device::kGameCube; });
}

bool ControlsPanel::DrawPortTabs(Registry& /*registry*/, const Options& /*options*/) {
  const float tab = ButtonWidth(Fmt(Tr("Controller %d"), controls::kPortCount)) + ImGui::GetStyle().ItemInnerSpacing.x;
  // Measured with the last port's label. Four tabs of 110 need 440, so in a region of 400 they
  // show only their numbers.
  const bool words_fit = controls::kPortCount * tab <= ImGui::GetContentRegionAvail().x;
  if (!ImGui::BeginTabBar("##ports")) return false;
  for (int i = 0; i < controls::kPortCount; ++i) {
    // The part after ### is the tab's whole identity. The shown text can switch between words and
    // numbers without ImGui taking it for another tab.
    const std::string label =
        Fmt(words_fit ? Tr("Controller %d") : "    %d    ", i + 1) + Fmt("###Controller %d", i + 1);
    const bool is_wanted = port != shown_tab && i == port; // a script may ask for a tab, too
    if (!ImGui::BeginTabItem(label.c_str(), nullptr, is_wanted ? ImGuiTabItemFlags_SetSelected : 0)) continue;
    // While `port` and `shown_tab` differ, a tab was asked for from outside and may not be open
    // yet. With port 2 wanted and tab 0 still open, nothing happens here; once tab 2 opens,
    // `shown_tab` becomes 2. Without this step the old tab would count as a click and set the port
    // back.
    if (port != shown_tab) {
      if (i == port) shown_tab = i;
    } else if (i != port) {
      shown_tab = port = i;
      // The capture and the keyboard test belong to the port just left, so neither is carried
      // over.
      ClearCapture();
      keyboard_test = false;
    }
    ImGui::EndTabItem();
  }
  ImGui::EndTabBar();
  // Changing tabs stores no setting.
  return false;
}

bool ControlsPanel::DrawController(Registry& registry, const Options& options) {
  PortMap map = controls::ReadPort(registry, port);
  // Worked out before the list is drawn, so on the frame of a pick the status text still goes by
  // the old assignment.
  const int pad = AssignedPad(registry, port);
  bool stored = false;
  // Writes the whole map, not one field, so the copy must hold the newest values whenever this
  // runs.
  const auto write = [&] { stored = controls::WritePort(registry, port, map) || stored; };

  RowLabel(Tr("PC controller"), kListWidth * ImGui::GetFontSize());
  if (const std::optional<ControllerChoice> picked = DrawChoiceList(pads, map.controller)) {
    stored = Choose(registry, port, *picked);
    // Choose has written the registry but not this copy. Without this line, a later write in the
    // same frame would put the old controller back.
    map.controller = *picked;
  }
  DrawPadTexts(*this, map.controller, pad, options);
  ImGui::Spacing();
  if (DrawPadPresets(map.gamepad, options)) write();
  ImGui::Spacing();
  if (DrawKeyboardDefaults(registry, port, map.keyboard, options)) write();
  ImGui::Spacing();
  if (ImGui::Checkbox(TrLbl("Rumble").c_str(), &map.gamepad.rumble)) write();
  ImGui::SameLine();
  // Testing needs an assigned pad and rumble switched on. A click on the checkbox above counts at
  // once, since it edits the same map.
  ImGui::BeginDisabled(pad < 0 || !map.gamepad.rumble);
  // Only raises a flag on the panel; nothing rumbles from within the drawing.
  if (ImGui::Button(TrLbl("Test rumble").c_str())) rumble_test = true;
  ImGui::EndDisabled();
  WrappedText(options.dim_rgba,
              Tr("When the game rumbles the controller (the game's own Rumble option in its menu still "
                 "decides when). Off: the controller never rumbles."));
  return stored;
}

} // namespace engine::settings_ui

/*
 * Turns each port's PortMap into settings and back. RegisterSettings comes first and adds, for
 * every port, a setting for each GameCube input and action on the keyboard and on the pad, along
 * with the walk key, controller choice, rumble, layout, deadzones and click points. ReadPort
 * starts from DefaultPort and replaces what it can parse, so that one bad entry doesn't spoil the
 * others. WritePort goes the opposite way through the same ids. The three share Sections,
 * kGcInputs and kActions for those ids, so that a name changed there changes for all of them.
 */
#include "engine/controls/controls_settings.h"

#include "base/text.h"

namespace engine::controls {
namespace {

using base::Fmt;
using settings::Definition;
using settings::Registry;

constexpr auto kPage = settings::Category::kControls;

// Gives the setting ids of one port.
class Sections {
public:
  // Port 0 is number 1 in the file: Sections(0).Keyboard("walk") gives "keyboard1.walk". The range
  // isn't checked here; the functions below that build one pass 0 to 3.
  explicit Sections(int port) : number_(port + 1) {}
  std::string Keyboard(const char* entry) const { return Fmt("keyboard%d.%s", number_, entry); }
  std::string Gamepad(const char* entry) const { return Fmt("gamepad%d.%s", number_, entry); }

private:
  int number_;
};

// This and the validators below use the same parsers as ReadPort, so a text that passes here can
// also be read back. The parsed list itself is thrown away.
bool IsKeyList(std::string_view text) {
  InputList list;
  return ParseKeyList(text, list);
}

// PortMap holds the walk key as a single input, so a list of two or more keys is refused. An empty
// list passes, because that is how "none" is read.
bool IsWalkKey(std::string_view text) {
  InputList list;
  return ParseKeyList(text, list) && list.size() <= 1;
}

bool IsPadList(std::string_view text) {
  PadList list;
  return ParsePadList(text, list);
}

bool IsChoice(std::string_view text) {
  ControllerChoice choice;
  return ParseChoice(text, choice);
}

// Words an input so that it fits into the middle of a help sentence. The comparison with kStart
// relies on GcInput listing all buttons and triggers before the directions. So kA gives "the
// GameCube A button", kL "the GameCube L trigger" and kStickUp "the GameCube main stick up".
std::string DescriptionOf(GcInput input) {
  std::string label = GcInputName(input);
  if (input <= GcInput::kStart) {
    return "the GameCube " + label + (input == GcInput::kL || input == GcInput::kR ? " trigger" : " button");
  }
  // Only the main stick's labels start with M here. "D-pad" and "C-stick" are names and keep their
  // capital.
  if (label.starts_with('M')) label.front() = 'm';
  return "the GameCube " + label;
}

// Registers the settings of one port. Controls are the player's own in every preset.
class PortRegistration {
public:
  PortRegistration(Registry& registry, int port)
      : registry_(registry), ids_(port), number_(port + 1), defaults_(DefaultPort(port)) {}

  void Keyboard() {
    // The index is used as a GcInput value and as a place in the key array, so the enum, kGcInputs
    // and that array must keep one order.
    for (std::size_t i = 0; i < kGcInputCount; ++i) {
      const auto input = static_cast<GcInput>(i);
      AddText(ids_.Keyboard(GcInputId(input)), GcInputName(input),
              Fmt("Keyboard keys for %s on controller %d, separated by commas (none: no key).",
                  DescriptionOf(input).c_str(), number_),
              KeyListText(defaults_.keyboard.keys[i]), IsKeyList);
    }
    AddText(ids_.Keyboard("walk"), "Walk key",
            "While this key is held, the main-stick keys tilt the stick only part way, so that you walk instead of run "
            "(none: no such key).",
            "none", IsWalkKey);
    Add(Definition::Int(ids_.Keyboard("walk_tilt"), kPage, "Walk tilt",
                        "How far the main-stick keys tilt the stick while the walk key is held, in percent.", 10, 90,
                        defaults_.keyboard.walk_tilt, defaults_.keyboard.walk_tilt));
    // Actions share the section with the inputs and the walk settings, so an action's id must
    // differ from all of theirs.
    for (std::size_t i = 0; i < kActionCount; ++i) {
      const char* const label = kActions[i].label;
      AddText(ids_.Keyboard(kActions[i].id), label,
              Fmt("Keyboard keys for the port's %s (not a GameCube button; does something only while that setting is "
                  "on), separated by commas (none: no key).",
                  label),
              KeyListText(defaults_.actions.keys[i]), IsKeyList);
    }
  }

  void Gamepad() {
    AddText(ids_.Gamepad("controller"), "Controller",
            Fmt("Which PC controller plays as controller %d. auto: the first controller plugged in that no other "
                "controller number has. none: no controller; the keyboard still works. A particular controller is "
                "written as the Controls page does it: its model number, # and which one when several of the same are "
                "plugged in, | and its name.",
                number_),
            ChoiceText(defaults_.controller), IsChoice);
    // Apart from "auto", these ids must be the DeviceId texts of kStoredKinds, because KindFromId
    // compares with those. A choice added only here would be read as "auto".
    AddEnum("kind", "Controller type",
            "Decides the standard buttons and the names shown. Auto takes what the controller says it is; the presets "
            "on the Controls page set it.",
            {{"auto", "Auto"},
             {"gamecube", "GameCube controller"},
             {"xbox", "Xbox"},
             {"playstation", "PlayStation"},
             {"switch", "Switch"}});
    Add(Definition::Bool(ids_.Gamepad("rumble"), kPage, "Rumble",
                         "The game's rumble reaches the controller. The game's own rumble option still decides when it "
                         "rumbles.",
                         defaults_.gamepad.rumble, defaults_.gamepad.rumble));
    // LayoutFromId and LayoutId spell out the same ids and must change together with this list.
    AddEnum("layout", "Button layout",
            "Where GameCube A, B, X and Y go by default. Auto: by the printed letter on Nintendo controllers (Switch "
            "Pro, Joy-Cons), by place on all others. By position: by place, A is the bottom button as on the GameCube. "
            "By label: by the printed letter.",
            {{"auto", "Auto"}, {"position", "By position"}, {"label", "By label"}});
    // The inputs start as "default" and not as a list of buttons, so that the standard buttons can
    // follow the controller that is plugged in.
    for (std::size_t i = 0; i < kGcInputCount; ++i) {
      const auto input = static_cast<GcInput>(i);
      AddText(ids_.Gamepad(GcInputId(input)), GcInputName(input),
              Fmt("PC controller buttons for %s on controller %d, separated by commas: south/east/west/north (by "
                  "place), a/b/x/y (by letter), lshoulder, ltrigger, lstick_up, dpad_up... default: the usual button "
                  "for the controller plugged in; none: no button.",
                  DescriptionOf(input).c_str(), number_),
              PadListText(std::nullopt), IsPadList);
    }
    // An action's default is a list of its own, so it is written out as tokens, or as "none" when
    // it is empty. "default" is still accepted as a value, and ReadPort then keeps the action's
    // own list.
    for (std::size_t i = 0; i < kActionCount; ++i) {
      const char* const label = kActions[i].label;
      AddText(ids_.Gamepad(kActions[i].id), label,
              Fmt("PC controller buttons for the port's %s on controller %d (not a GameCube button), separated by "
                  "commas as above (rstick_click: the right stick pressed in; none: no button).",
                  label, number_),
              PadListText(defaults_.actions.pads[i]), IsPadList);
    }
    AddPart("left_stick_deadzone", "Left stick deadzone",
            "How far the left stick may move before it counts (0 to 0.9 of the way), so that a worn stick does not "
            "drift.",
            0, 0.9F, defaults_.gamepad.left_stick_deadzone);
    AddPart("right_stick_deadzone", "Right stick deadzone", "The same for the right stick.", 0, 0.9F,
            defaults_.gamepad.right_stick_deadzone);
    // The range starts at 0.05 and not at 0, since a trigger at rest would already have reached a
    // click point of 0.
    AddPart("l_click", "L click point",
            "How far the left trigger must be pulled to click the GameCube L button, for controllers whose triggers do "
            "not click by themselves.",
            0.05F, 1, defaults_.gamepad.l_click);
    AddPart("r_click", "R click point",
            "How far the right trigger must be pulled to click the GameCube R button, for controllers whose triggers "
            "do not click by themselves.",
            0.05F, 1, defaults_.gamepad.r_click);
  }

private:
  // Every setting of both sections passes through here, so none can be registered without
  // Preference().
  void Add(Definition definition) { registry_.Add(definition.Preference()); }

  void AddText(std::string id, const char* name, std::string help, const std::string& value,
               Definition::Validator validator) {
    Add(Definition::Text(std::move(id), kPage, name, std::move(help), value, value, std::move(validator)));
  }

  // Both enums start as "auto" whatever DefaultPort holds, so each list of choices must contain
  // that id.
  void AddEnum(const char* entry, const char* name, const char* help, std::vector<settings::Choice> choices) {
    Add(Definition::Enum(ids_.Gamepad(entry), kPage, name, help, std::move(choices), "auto", "auto"));
  }

  void AddPart(const char* entry, const char* name, const char* help, float min, float max, float value) {
    Add(Definition::Float(ids_.Gamepad(entry), kPage, name, help, min, max, value, value));
  }

  Registry& registry_;
  Sections ids_;
  int number_;
  // Made once for the port and used by both sections, so that the registered values and those
  // ReadPort starts from have one source.
  PortMap defaults_;
};

// The kind setting has an id for these kinds only; every other kind is "auto" there.
constexpr std::array kStoredKinds = {Device::kGameCube, Device::kXbox, Device::kPlayStation, Device::kSwitch};

// Gives no value for "auto" and for an empty id, but also for "generic" and "nso_gamecube",
// although these are ids of devices.
std::optional<Device> KindFromId(std::string_view id) {
  for (const Device kind : kStoredKinds) {
    if (id == DeviceId(kind)) return kind;
  }
  return std::nullopt;
}

// Whatever isn't one of the two known words becomes kAuto, including the empty text that ChosenId
// gives for a missing setting.
Layout LayoutFromId(std::string_view id) {
  return id == "label" ? Layout::kLabel : id == "position" ? Layout::kPosition : Layout::kAuto;
}

const char* LayoutId(Layout layout) {
  return layout == Layout::kLabel ? "label" : layout == Layout::kPosition ? "position" : "auto";
}

// The lookup by index shows whether the setting exists. Without it the text is empty, which the
// two callers' conversions turn into the automatic choice.
std::string ChosenId(const Registry& registry, const std::string& id) {
  const std::size_t i = registry.Find(id);
  return i != settings::npos ? registry.ValueText(i) : std::string{};
}

// Leaves `out` at its default when the setting doesn't exist.
template <typename Handle, typename T>
void Take(const Handle& handle, T& out) {
  if (handle.valid()) out = handle.Get();
}

// Parses into a list of its own, because a refused text empties the list it is given and would
// wipe out the default in `out`. "none" is not refused: it gives an empty list, which does replace
// the default and leaves the input without a key.
void TakeKeys(const Registry& registry, const std::string& id, InputList& out) {
  InputList list;
  if (ParseKeyList(registry.Text(id), list)) out = std::move(list);
}

} // namespace

void RegisterSettings(Registry& registry) {
  for (int port = 0; port < kPortCount; ++port) {
    PortRegistration registration(registry, port);
    registration.Keyboard();
    registration.Gamepad();
  }
}

PortMap ReadPort(const Registry& registry, int port) {
  // The defaults are made before the range check, so that a port outside 0 to 3 returns them
  // without any setting being looked up.
  PortMap map = DefaultPort(port);
  if (port < 0 || port >= kPortCount) return map;
  const Sections ids(port);

  for (std::size_t i = 0; i < kGcInputCount; ++i) {
    TakeKeys(registry, ids.Keyboard(kGcInputs[i].id), map.keyboard.keys[i]);
    // "default" parses to a list without a value, and that is stored as it is, meaning the
    // standard buttons. Only a refused text leaves what DefaultPort gave.
    PadList list;
    if (ParsePadList(registry.Text(ids.Gamepad(kGcInputs[i].id)), list)) map.gamepad.inputs[i] = std::move(list);
  }
  // The walk key is parsed as a list but kept as one input, so it is taken only when there is
  // exactly one key.
  InputList walk;
  if (ParseKeyList(registry.Text(ids.Keyboard("walk")), walk) && walk.size() == 1) map.keyboard.walk = walk.front();
  Take(registry.Int(ids.Keyboard("walk_tilt")), map.keyboard.walk_tilt);

  ParseChoice(registry.Text(ids.Gamepad("controller")), map.controller);
  map.gamepad.kind = KindFromId(ChosenId(registry, ids.Gamepad("kind")));
  map.gamepad.layout = LayoutFromId(ChosenId(registry, ids.Gamepad("layout")));
  Take(registry.Bool(ids.Gamepad("rumble")), map.gamepad.rumble);
  Take(registry.Float(ids.Gamepad("left_stick_deadzone")), map.gamepad.left_stick_deadzone);
  Take(registry.Float(ids.Gamepad("right_stick_deadzone")), map.gamepad.right_stick_deadzone);
  Take(registry.Float(ids.Gamepad("l_click")), map.gamepad.l_click);
  Take(registry.Float(ids.Gamepad("r_click")), map.gamepad.r_click);

  for (std::size_t i = 0; i < kActionCount; ++i) {
    TakeKeys(registry, ids.Keyboard(kActions[i].id), map.actions.keys[i]);
    PadList list; // "default" leaves the action's own default
    if (ParsePadList(registry.Text(ids.Gamepad(kActions[i].id)), list) && list) map.actions.pads[i] = std::move(*list);
  }
  return map;
}

bool WritePort(Registry& registry, int port, const PortMap& map) {
  if (port < 0 || port >= kPortCount) return false;
  const Sections ids(port);
  bool accepted = true;
  // The setter runs before this is called, as its result is the argument. A refusal therefore
  // never keeps the later values from being stored; joining the setters with && would stop at the
  // first one.
  const auto check = [&](bool stored) { accepted = stored && accepted; };

  for (std::size_t i = 0; i < kGcInputCount; ++i) {
    check(registry.SetText(ids.Keyboard(kGcInputs[i].id), KeyListText(map.keyboard.keys[i])));
    check(registry.SetText(ids.Gamepad(kGcInputs[i].id), PadListText(map.gamepad.inputs[i])));
  }
  // Only a key can be the walk key. Any other kind of input is replaced by an empty one, whose
  // token is "none", which IsWalkKey accepts.
  const Input walk = map.keyboard.walk.kind == InputKind::kKey ? map.keyboard.walk : Input{};
  check(registry.SetText(ids.Keyboard("walk"), InputToken(walk)));
  check(registry.SetInt(ids.Keyboard("walk_tilt"), map.keyboard.walk_tilt));

  // The trip through the ids reduces the kind to one the setting has. No value becomes kGeneric,
  // whose id isn't a stored one, so "auto" is written; kNsoGameCube ends as "auto" in the same
  // way, while kXbox stays "xbox".
  const std::optional<Device> kind = KindFromId(DeviceId(map.gamepad.kind.value_or(Device::kGeneric)));
  check(registry.SetText(ids.Gamepad("controller"), ChoiceText(map.controller)));
  check(registry.SetEnum(ids.Gamepad("kind"), kind ? DeviceId(*kind) : "auto"));
  check(registry.SetBool(ids.Gamepad("rumble"), map.gamepad.rumble));
  check(registry.SetEnum(ids.Gamepad("layout"), LayoutId(map.gamepad.layout)));
  check(registry.SetFloat(ids.Gamepad("left_stick_deadzone"), map.gamepad.left_stick_deadzone));
  check(registry.SetFloat(ids.Gamepad("right_stick_deadzone"), map.gamepad.right_stick_deadzone));
  check(registry.SetFloat(ids.Gamepad("l_click"), map.gamepad.l_click));
  check(registry.SetFloat(ids.Gamepad("r_click"), map.gamepad.r_click));

  for (std::size_t i = 0; i < kActionCount; ++i) {
    check(registry.SetText(ids.Keyboard(kActions[i].id), KeyListText(map.actions.keys[i])));
    // An action's buttons are a plain list that always has a value, so "default" is never written
    // for them.
    check(registry.SetText(ids.Gamepad(kActions[i].id), KeyListText(map.actions.pads[i])));
  }
  return accepted;
}

// For "gamepad2.foo" the section is "gamepad2", which matches port 1, and the message names the
// entry "foo". Sections that aren't a port's, such as "gamepad5", are passed over without a
// message.
std::vector<std::string> UnknownEntries(const Registry& registry) {
  std::vector<std::string> messages;
  for (const std::string& id : registry.UnknownIds()) {
    const std::size_t dot = id.find('.');
    const std::string section = id.substr(0, dot);
    // An id without a dot has no section, so the loop doesn't run for it. This also keeps the
    // offset dot + 1 below within the text.
    for (int port = 0; port < kPortCount && dot != id.npos; ++port) {
      if (section != Fmt("keyboard%d", port + 1) && section != Fmt("gamepad%d", port + 1)) continue;
      messages.push_back(Fmt("settings.ini: [%s] has no entry called \"%s\"; ignored (it is kept in the file)",
                             section.c_str(), id.c_str() + dot + 1));
    }
  }
  return messages;
}

} // namespace engine::controls

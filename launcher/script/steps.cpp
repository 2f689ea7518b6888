#include "launcher/script/steps.h"

#include "base/text.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace launcher::script_steps {
namespace {

using base::AsciiLower;
using engine::controls::Device;
using engine::settings::Preset;

constexpr int kLeastWidth = 400, kLeastHeight = 300;

void ShowPage(App& app, const std::string& id) {
  const auto page = std::ranges::find_if(kPageIds, [&](const PageName& name) { return AsciiLower(id) == name.id; });
  if (page == std::end(kPageIds)) return Log("no such page: " + id);
  app.ShowPage(page->page);
}

void Welcome(App& app, const std::string& argument) {
  const std::string answer = AsciiLower(argument);
  if (answer.empty()) {
    app.show_welcome = true;
    return;
  }
  if (answer == "original") {
    app.ChoosePreset(Preset::kOriginal);
  } else if (answer == "enhanced") {
    app.ChoosePreset(Preset::kEnhanced);
  } else if (answer != "close") {
    return Log("expected welcome|welcome:original|enhanced|close");
  }
  app.script_close = true;
}

void ApplyPreset(App& app, const std::string& name) {
  Preset preset = Preset::kOriginal;
  if (!engine::settings::ParsePreset(name, preset)) return Log("no such preset: " + name);
  app.settings.ApplyPreset(preset);
}

void SetSetting(App& app, const std::string& argument) {
  const Pair setting(argument);
  if (!setting.complete || !app.settings.SetFromText(setting.key, setting.value)) Log("refused: " + argument);
}

void ShowTab(App& app, const std::string& id) {
  app.ShowPage(Page::kSettings);
  app.settings_tab_wanted = AsciiLower(id);
}

void SwitchMod(App& app, const std::string& argument) {
  const Pair mod(argument);
  auto& entries = app.mods.Active().entries;
  const auto entry =
      std::ranges::find_if(entries, [&](const auto& known) { return base::SameIgnoringCase(known.first, mod.key); });
  if (entry == entries.end()) return Log("no such mod in the list: " + mod.key);
  entry->second = AsciiLower(mod.value) == "on";
  app.SaveMods();
}

void Resize(App& app, const std::string& argument) {
  const Pair size(argument, 'x');
  const int width = std::atoi(size.key.c_str());
  const int height = std::atoi(size.value.c_str());
  if (width < kLeastWidth || height < kLeastHeight) return Log("expected size:<width>x<height>");
  SDL_SetWindowSize(app.window, static_cast<int>(static_cast<float>(width) * app.window_scale),
                    static_cast<int>(static_cast<float>(height) * app.window_scale));
}

// Makes the Controls page wait for an input for that action. Returns false if there is no such action.
bool Capture(App& app, const std::string& name, bool keyboard) {
  const auto action = engine::controls::ActionFromId(name);
  const auto input = engine::controls::GcInputFromId(name);
  if (!action && !input) return false;
  app.ShowPage(Page::kControls);
  app.controls.Capture({.capturing = true,
                        .capture_keyboard = keyboard,
                        .capture_port = app.controls.port,
                        .capture_input = action ? 0 : static_cast<unsigned>(*input),
                        .capture_action = action ? static_cast<int>(*action) : -1});
  return true;
}

void PressKey(App& app, const std::string& argument) {
  const Pair key(argument);
  if (!key.complete || !Capture(app, key.key, true)) return Log("expected key:<button>=<scancode>");
  app.controls.FeedKey(app.settings, static_cast<std::uint16_t>(std::atoi(key.value.c_str())));
}

void PressPadButton(App& app, const std::string& argument) {
  const Pair button(argument);
  const auto token = engine::controls::ParsePadToken(button.value);
  if (!token || token->kind != engine::controls::InputKind::kButton || !Capture(app, button.key, false)) {
    return Log("expected padbutton:<button>=<controller button>");
  }
  app.controls.FeedPadButton(app.settings, token->code);
}

void ShowPort(App& app, const std::string& argument) {
  const int port = std::atoi(argument.c_str());
  if (port < 1 || port > engine::controls::kPortCount) return Log("expected port:1..4");
  app.ShowPage(Page::kControls);
  app.controls.port = port - 1;
}

void HoldTestKeys(App& app, const std::string& argument) {
  app.test_keys.clear();
  for (const std::string& name : Split(argument, '+')) {
    const auto key = engine::controls::ParseKeyToken(name);
    if (!key) return Log("no such key: " + name);
    app.test_keys.push_back(key->code);
  }
  app.ShowPage(Page::kControls);
  app.controls.keyboard_test = !app.test_keys.empty();
}

void ChooseDevice(App& app, const std::string& argument) {
  const std::string name = AsciiLower(argument);
  app.pad_input.last_device = name == "ps" || name == "playstation" ? Device::kPlayStation
                              : name == "switch"                    ? Device::kSwitch
                              : name == "generic"                   ? Device::kGeneric
                                                                    : Device::kXbox;
  app.pad_input.device_locked = app.pad_input.synthetic = true;
}

void PressButtons(App& app, const std::string& argument) {
  app.SetController(true);
  app.pad_input.synthetic = true;
  const std::size_t colon = std::min(argument.rfind(':'), argument.size());
  const int count = colon < argument.size() ? std::atoi(argument.c_str() + colon + 1) : 1;
  const std::vector<std::string> names = Split(AsciiLower(argument.substr(0, colon)), '+');
  for (int i = 0; i < std::max(count, 1); ++i) {
    for (const std::string& name : names) {
      const auto button = std::ranges::find(pad::kBtnNames, name);
      if (button == pad::kBtnNames.end()) return Log("no such controller button: " + name);
      app.pad_buttons.push_back(static_cast<pad::Btn>(button - pad::kBtnNames.begin()));
    }
  }
}

void Type(App& app, std::string text) {
  for (std::size_t at = text.find("\\n"); at != text.npos; at = text.find("\\n", at)) text.replace(at, 2, "\n");
  app.keyboard.Type(text);
}

void TellFocus(App& app, const std::string& /*argument*/) {
  Log("pad focus: " + pad::FocusInfo() + (app.browser.open ? "; file browser in " + app.browser.Where() : "") +
      (app.keyboard.open ? "; keyboard open" : "") + "; play button 0x" + HexId(app.play_button_id) +
      "; controller mode " + (app.controller_mode ? "on" : "off"));
}

void AnswerFirstDataQuestion(App& app, const std::string& place) {
  if (place == "user" || place == "portable") {
    app.AnswerDataFirst(place == "portable");
  } else {
    app.ask_data = true;
  }
}

void MoveData(App& app, const std::string& answer) {
  const bool home = answer == "user" || PortUser_Location(app.info.name.c_str()).mode == kPortUserPortable;
  app.AskMoveData(!home);
  if (!app.open_data_move) return Log("data: " + app.data_message.English());
  if (answer == "user" || answer == "yes") app.StartMoveData();
}

void RemoveData(App& app, bool agreed) {
  app.AskRemoveData();
  if (!app.open_data_remove) return Log("data: " + app.data_message.English());
  if (agreed) app.RemoveAllData();
}

void DoDataStep(App& app, const std::string& argument) {
  const Pair step(argument);
  const std::string what = AsciiLower(step.key);
  const std::string answer = AsciiLower(step.value);
  if (what == "close") {
    app.script_close = true;
    return;
  }
  app.ShowPage(Page::kSave);
  if (what == "first") return AnswerFirstDataQuestion(app, step.value);
  if (what == "move") return MoveData(app, answer);
  if (what == "remove") return RemoveData(app, answer == "yes");
  if (what == "export") return app.ExportAllSaves(step.value);
  if (what == "open") return app.OpenDataFolder();
  if (what == "restart") return app.RestartForData();
  Log("expected data:first|move|remove|export|open|restart|close");
}

void Update(App& app, const std::string& argument) {
  const std::string what = AsciiLower(argument);
  if (what == "check") return app.StartUpdateCheck(true);
  if (what == "now") return app.StartUpdateInstall(false);
  if (what == "restart") return app.RestartLauncher();
  if (what == "back") {
    std::string error; // which is logged
    app.GoBackVersion(error);
    return;
  }
  if (what == "skip") {
    app.SkipUpdate();
  } else if (what == "yes" || what == "no") {
    app.AnswerUpdateQuestion(what == "yes");
  } else if (what != "notnow") {
    return Log("expected update:check|now|notnow|skip|back|yes|no|restart");
  }
  app.script_close = true;
}

void OpenFolder(App& app, const std::string& argument) {
  const std::string what = AsciiLower(argument);
  if (what == "close") {
    app.script_close = true;
  } else if (what == "mods") {
    app.OpenInSystem(app.info.mods_folder);
  } else if (what == "reports") {
    app.OpenInSystem(app.info.reports_folder);
  } else {
    app.OpenInSystem(app.BackupsFolder());
  }
}

constexpr Step kSteps[] = {
    {"page", ShowPage},
    {"disc", [](App& app, const std::string& path) { app.SelectDisc(path); }},
    {"wait", [](App& app, const std::string& what) { app.script_wait = AsciiLower(what); }},
    {"welcome", Welcome},
    {"preset", ApplyPreset},
    {"set", SetSetting},
    {"tab", ShowTab},
    {"mod", SwitchMod},
    {"size", Resize},
    {"shot", [](App& app, const std::string& file) { app.shot_path = file; }},
    {"play", [](App& app, const std::string&) { app.Play(true); }},
    {"quit", [](App& app, const std::string&) { app.quit = true; }},
    {"key", PressKey},
    {"padbutton", PressPadButton},
    {"port", ShowPort},
    {"testkeys", HoldTestKeys},
    {"padmode", [](App& app, const std::string& mode) { app.SetController(AsciiLower(mode) == "on"); }},
    {"padtype", ChooseDevice},
    {"pad", PressButtons},
    {"type", [](App& app, const std::string& text) { Type(app, text); }},
    {"padwhere", TellFocus},
    {"data", DoDataStep},
    {"update", Update},
    {"openfolder", OpenFolder},
    {"shortcut", [](App& app, const std::string& place) { app.Shortcut(AsciiLower(place) == "desktop"); }},
};

} // namespace

bool Do(App& app, const std::string& name, const std::string& argument) {
  for (const std::span<const Step> steps :
       {std::span<const Step>(kSteps), StepsForExtras(), StepsForMods(), StepsForReports(), StepsForSaves()}) {
    const auto step = std::ranges::find_if(steps, [&](const Step& known) { return name == known.name; });
    if (step == steps.end()) continue;
    step->run(app, argument);
    return true;
  }
  return false;
}

} // namespace launcher::script_steps

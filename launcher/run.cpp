// Starts the launcher and ends it.
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/look/display.h"
#include "launcher/main_loop.h"
#include "launcher/sys/text.h"
#include "platform/window_icon.h"

#include <stdexcept>

namespace launcher {
namespace {

constexpr int kOffscreen = -20000; // a window position
constexpr int kIconSize = 128;
constexpr float kControllerScale = 1.2F; // read from further away

// Finds handhelds and sessions like a console's: on these the launcher begins in controller mode.
bool IsControllerSystem() {
  return Environment("SteamDeck") == "1" || std::getenv("GAMESCOPE_WAYLAND_DISPLAY") != nullptr ||
         base::AsciiLower(Environment("XDG_CURRENT_DESKTOP")).find("gamescope") != std::string::npos;
}

void ChooseFirstMode(ControllerState& controllers) {
  const std::string forced = base::AsciiLower(Environment("ZORV_LAUNCHER_PAD"));
  const bool on = forced == "1" || forced == "on";
  controllers.pad_forced = on || forced == "0" || forced == "off";
  controllers.controller_mode = controllers.pad_forced ? on : IsControllerSystem();
  controllers.focus_nav = controllers.controller_mode;
}

std::string WindowTitle(const GameInfo& info) {
  std::string title = info.display_name.empty() ? info.name : info.display_name;
  if (!info.updates.version.empty()) title += " " + info.updates.version;
  return title + " - launcher";
}

void SetWindowIcon(SDL_Window* window, icon::Image& image) {
  SDL_Surface* const surface =
      SDL_CreateSurfaceFrom(image.width, image.height, SDL_PIXELFORMAT_RGBA32, image.pixels.data(), image.width * 4);
  if (surface == nullptr) return;
  SDL_SetWindowIcon(window, surface);
  SDL_DestroySurface(surface);
}

// Makes the program's own icons from its resources, or else from the picture that lies beside it.
void MakeIcons(App& app) {
  icon::Image image{kIconSize, kIconSize, base::Bytes(std::size_t{kIconSize} * kIconSize * 4)};
  if (PortWindowIcon_OwnRGBA(kIconSize, image.pixels.data())) app.icon_texture = MakeTexture(app.renderer, image);
  for (const GameInfo::OwnIcon& icon : app.info.own_icons) {
    const bool found = PortWindowIcon_ResourceRGBA(icon.index, kIconSize, image.pixels.data());
    app.own_icon_textures.push_back(found ? MakeTexture(app.renderer, image) : nullptr);
  }
  if (sys::HasIcons()) return;
  image = LoadPng(sys::ProgramFolder() / "icon.png");
  if (image.empty()) return;
  app.icon_texture = MakeTexture(app.renderer, image);
  SetWindowIcon(app.window, image);
}

void ShowWindow(const App& app, Display& display) {
  if (app.info.offscreen) {
    SDL_SetWindowPosition(app.window, kOffscreen, kOffscreen);
  } else {
    display.Centre();
  }
  SDL_ShowWindow(app.window);
}

void LogVersion(const VersionsState& versions) {
  const std::string& version = versions.info.updates.version;
  Log("version " + (version.empty() ? "?" : version) + " (" +
      (versions.layout.ok ? "player's folder, " + versions.layout.player_folder.string() : "not in a player's folder") +
      "); updates " + (versions.info.updates.Available() ? "available" : "not set up in this build"));
}

// Drops textures and controllers at the end of its scope: they have to go before SDL does.
struct DropSdlObjects {
  App& app;
  ~DropSdlObjects() {
    app.icon_texture.reset();
    app.own_icon_textures.clear();
    app.disc_icon_textures.clear();
    app.ground_textures.clear();
    app.thumbs.clear();
    app.report_picture.reset();
    app.gamepads = {};
    app.window = nullptr;
    app.renderer = nullptr;
  }
};

void SetUpPages(App& app) {
  engine::settings_ui::Options& options = app.options;
  options.game = app.info.short_name;
  options.hidden_ids = {"system.disc_path",           "system.launcher_stays_open", "system.app_icon",
                        "system.launcher_background", "system.update_check",        "gameplay.physical_special_split",
                        "audio.ff_music_fade"};
  options.hidden_prefixes = {"system.extra_disc.", "playthrough.new_"};
  options.cancelled = [&app] { return app.BackPressed(); };
  options.text_input = [](const char* label, std::string& text) { return pad::InputText(label, &text, 0); };
}

void LogSaves(App& app) {
  if (app.info.saves.saves_root.empty()) return;
  const engine::memcard::slots::Slot& active = app.slots.Active();
  Log("save: \"" + active.name + "\" of " + std::to_string(app.slots.slots.size()) + " (" + app.ActiveRoot().string() +
      ")");
}

void RunWindow(App& app) {
  const SdlSession session(app.info.name);
  app.window_scale = FirstScale();
  ChooseFirstMode(app);

  Display display(WindowTitle(app.info), app.window_scale);
  const DropSdlObjects drop{app};
  app.window = display.window();
  app.renderer = display.renderer();
  MakeIcons(app);
  sys::Start();
  app.LoadLook(display);
  app.StartWorker(app.settings.Text("system.disc_path"));
  app.FindVersions();
  LogVersion(app);
  app.ReadLauncherState();
  app.AskFirstStart();
  app.StartUpdates();
  Log(app.script.empty() ? "ready" : "ready; " + std::to_string(app.script.size()) + " script steps");
  ShowWindow(app, display);

  MainLoop(app, display).Run();

  if (app.LeaveIfDataIsGone() == DataPlace::kInUse) app.SaveAgain();
  app.StopWorker();
  sys::Close(std::exchange(app.game, nullptr)); // it goes on
  sys::End();
  app.presence.reset();
}

} // namespace

int App::Run() {
  if (!info.data_folder_note.empty()) Log("data folder: " + info.data_folder_note);
  if (!info.stand_in_folder.empty()) Log("data folder: using " + info.stand_in_folder.string());
  LoadSettings();
  SetUpPages(*this);
  script = Split(info.launcher_script, '|');
  InitModServices(); // which may put a mod back
  ReloadMods();
  mod_updater.OnStart();
  ExtraStart();
  LookAtSlots(true);
  LogSaves(*this);
  try {
    RunWindow(*this);
  } catch (const std::runtime_error& error) {
    Log(error.what());
    return 1;
  }
  Log("closed");
  return 0;
}

void App::LoadLook(Display& display) {
  rebuild_fonts = false;
  scale = window_scale * window_zoom * (controller_mode ? kControllerScale : 1);
  display.DropFonts();
  fonts = LoadFonts(scale);
  options.heading_font = fonts.heading;
  ApplyStyle(scale);
}

} // namespace launcher

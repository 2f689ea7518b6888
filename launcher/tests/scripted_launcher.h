// Runs the whole launcher by a script, without a display, for a game that is made up.
#pragma once

#include "engine/settings/standard_settings.h"
#include "launcher/app.h"
#include "testkit/scratch.h"

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>

namespace launcher {

inline void SendKey(SDL_Scancode key, bool down) {
  SDL_Window** const windows = SDL_GetWindows(nullptr);
  SDL_Event event{};
  event.type = down ? SDL_EVENT_KEY_DOWN : SDL_EVENT_KEY_UP;
  event.key.windowID = SDL_GetWindowID(windows[0]);
  event.key.scancode = key;
  event.key.key = SDL_GetKeyFromScancode(key, SDL_KMOD_NONE, true);
  event.key.down = down;
  SDL_PushEvent(&event);
  SDL_free(windows);
}

class ScriptedLauncher : public testing::Test {
protected:
  ScriptedLauncher() {
    info_.name = info_.display_name = "Made-up Game";
    info_.short_name = "zorv";
    info_.settings_folder = folder_ / "data";
    info_.mods_folder = folder_ / "data/mods";
    info_.mod_list_file = folder_ / "data/mods.ini";
    info_.game_program = folder_ / "game";
    info_.register_settings = engine::settings::RegisterStandardSettings;
    // Discs are judged by their names.
    info_.check_disc = [](const std::string& disc, const auto&) {
      DiscVerdict verdict{.type = DiscVerdict::kGood, .message = {}, .disc_id = "GQVE01", .title = {}, .edition = {}};
      if (disc.find("doubtful") != disc.npos) verdict.type = DiscVerdict::kDoubtful;
      if (disc.find("tessiv") != disc.npos) verdict.edition = "Tessiv";
      return verdict;
    };
    info_.read_save = [](const std::string&, const StopFlag&) { return SaveSummary{}; };
    MakeGame("exit 7");
  }
  ~ScriptedLauncher() override {
    for (const auto& [name, value] : variables_) {
      value ? setenv(name.c_str(), value->c_str(), 1) : unsetenv(name.c_str());
    }
  }

  void SetVariable(const std::string& name, const std::string& value) {
    const char* const before = std::getenv(name.c_str());
    variables_.try_emplace(name, before != nullptr ? std::optional<std::string>(before) : std::nullopt);
    setenv(name.c_str(), value.c_str(), 1);
  }

  void MakeGame(const std::string& commands) {
    folder_.Write("game", "#!/bin/sh\n" + commands + "\n");
    std::filesystem::permissions(folder_ / "game", std::filesystem::perms::owner_all);
  }

  // Returns what the launcher logged.
  std::string Run(const std::string& script) {
    App app(info_);
    return Run(app, script);
  }
  std::string Run(App& app, const std::string& script) {
    // Variables don't do: SDL knows only those that were set when the process first asked it for something.
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
    SDL_SetHint(SDL_HINT_RENDER_DRIVER, SDL_SOFTWARE_RENDERER);
    info_.launcher_script = script;
    testing::internal::CaptureStderr();
    // Should the launcher crash, another program shows what it had said.
    std::FILE* const witness = popen("read ended || cat /proc/self/fd/2", "we");
    const int exit_code = app.Run();
    std::fputs("ended\n", witness);
    pclose(witness);
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_EQ(exit_code, 0) << log;
    return log;
  }

  using Steps = std::vector<std::function<void()>>;

  // Runs the launcher, and does the next of the steps whenever it has come to rest, however long that takes.
  std::string Play(App& app, const Steps& steps) {
    constexpr int kFramesToRest = 6;
    int frames = 0;
    std::size_t next = 0;
    const std::function<void()> look = [&] {
      InNextFrame(app, look);
      frames = app.background.phase == DiscPhase::kReading ? 0 : frames + 1;
      if (frames < kFramesToRest) return;
      frames = 0;
      if (next == steps.size()) {
        app.quit = true;
      } else {
        steps[next++]();
      }
    };
    InNextFrame(app, look);
    return Run(app, "wait:none");
  }

  static void InNextFrame(App& app, const std::function<void()>& act) {
    const std::lock_guard lock(app.dialog_answers->mutex);
    app.dialog_answers->waiting.push_back(act);
  }

  std::string Settings() const {
    std::error_code error;
    return base::ReadTextFile(info_.settings_folder / "settings.ini", 1 << 20, error).value_or("");
  }

  testkit::ScratchFolder folder_;
  GameInfo info_;

private:
  std::map<std::string, std::optional<std::string>> variables_; // as they were before
};

} // namespace launcher

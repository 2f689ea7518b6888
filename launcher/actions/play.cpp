// Starts the game, and notices its end.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"
#include "platform/crash_report.h"

namespace launcher {
namespace {

constexpr std::uint64_t kFirstMoments = 2000; // milliseconds in which a game that can't run has ended

// Says why the game wouldn't take the active save, or nothing when it will.
Text WrongSave(App& app) {
  app.saves_in_use_seen_at = 0; // an earlier launcher's game counts as of now
  if (Text holder = app.WhoHasSaves(); !holder.empty()) return holder;
  const GameInfo::Saves& saves = app.info.saves;
  if (saves.saves_root.empty() || !saves.save_file_of || !saves.wrong_edition_of) return {};
  if (app.slots_key != app.background.verdict.edition) return {}; // the disc's own are judged once the editor is closed
  const std::filesystem::path file = saves.save_file_of(app.ActiveRoot());
  return file.empty() ? Text() : saves.wrong_edition_of(file);
}

// Tells whether the file lacks changes to the mod list. The game reads that file: a mod that is off could run.
bool MissesModChanges(const ModListState& list) {
  if (list.mods_error.empty()) return false;
  engine::mods::ModList known = list.mods_saved;
  engine::mods::AddNewMods(known, list.mod_folders); // as the game does
  return FormatModList(known) != FormatModList(list.mods);
}

// Brings the saves and the mod list up to date. Returns what of the player's keeps the game from starting, or nothing.
Text GetReadyToPlay(App& app) {
  if (app.UseSavesOfDisc()) app.ReadActiveSave();
  app.LookAtSlots(true);
  if (Text reason = WrongSave(app); !reason.empty()) return reason;
  app.SaveMods();
  if (app.mods_outdated) app.ReloadMods(); // what somebody else has switched on is checked too
  return MissesModChanges(app) ? app.mods_error : Text();
}

// Starts the game once the launcher is ready. What the player agreed to holds for this disc alone.
void PlayLater(App& app) {
  app.play_pending = true;
  app.play_pending_disc = app.settings.Text("system.disc_path");
}

Text CouldntStart(const std::filesystem::path& program, const std::string& reason) {
  return Text("The game couldn't be started (%s, %s). Is it next to the launcher?", program, reason);
}

Text MissingProgram(const std::filesystem::path& program) {
  std::error_code problem;
  const std::filesystem::file_status status = std::filesystem::status(program, problem);
  return exists(status) ? Text() : CouldntStart(program, problem.message());
}

void StartGame(App& app) {
  const std::filesystem::path& program = app.info.game_program;
  std::string error;
  app.game = sys::StartProgram({.program = program.string(),
                                .arguments = {app.background.disc},
                                .folder = program.parent_path().string(),
                                .inherit_output = true},
                               error);
  app.game_running = app.game != nullptr;
  if (app.game_running) {
    app.makes_room_at = SDL_GetTicks() + kFirstMoments;
    Log("started " + program.string() + " (process " + std::to_string(sys::IdOf(app.game)) + ")");
    return;
  }
  app.play_error = CouldntStart(program, error);
  Log(app.play_error.English());
}

bool HasMoreToDo(const App& app) {
  return app.settings.Bool("system.launcher_stays_open") || app.script_next < app.script.size() ||
         app.ConverterRuns() || app.mod_tools.Busy() || // a mod is being packed
         app.mod_tools.HasWindow() || app.mod_updater.HasWindow();
}

// Returns what the player has to be told about the game's end. Anything else the game has told him itself.
Text BadEnd(const App& app, int exit_code) {
  constexpr int kCantRun = 126, kNotLoaded = 127, kSignals = 128;
  if (exit_code == kCantRun || exit_code == kNotLoaded) {
    return Text("The game couldn't be started: this PC lacks something that it needs. Start %s in a terminal to see "
                "what.",
                app.info.game_program);
  }
  const bool has_crashed = exit_code == kPortCrashExitCode || exit_code > kSignals;
  return has_crashed ? Text("The game crashed. If it could still make a report, the Reports page has it.") : Text();
}

void TakeOverFromGame(App& app) {
  const int exit_code = sys::ExitCode(app.game);
  sys::Close(std::exchange(app.game, nullptr));
  app.game_running = false;
  Log("the game ended (exit code " + std::to_string(exit_code) + ")");
  app.play_error = BadEnd(app, exit_code);
  app.TakeOthersSettings(); // the game has a settings page of its own
  app.ReloadMods();
  app.LookAtSlots(true);
  app.StartWorker(app.settings.Text("system.disc_path"));
}

} // namespace

void App::Play(bool warning_read) {
  std::string refusal; // the Play bar shows it anyway
  if (game_running || play_pending || !DiscPlayable(refusal)) return;
  disc_error = {};
  play_error = MissingProgram(info.game_program); // before the player is asked anything
  if (!play_error.empty()) return Log("play refused: " + play_error.English());
  if (DiscHasChanged()) {
    Log("play: the disc has changed since its check, so it is checked again first");
    play_pending = true;
    play_pending_disc.clear(); // what the player agreed to was another one
    return StartWorker(background.disc);
  }
  if (!warning_read) {
    confirm_play = Verdict()->type == DiscVerdict::kDoubtful;
    if (confirm_play) return;
  }
  play_error = GetReadyToPlay(*this);
  if (!play_error.empty()) return Log("play refused: " + play_error.English());
  // Nobody gives up his changes for a game that doesn't start.
  if (!edit.changes.empty()) return LeaveEdit([this, warning_read] { Play(warning_read); });
  if (background.phase != DiscPhase::kDone) {
    Log(background.phase != DiscPhase::kPictures ? "play: starts once the shaders are prepared"
                                                 : "play: stopping the game's picture drawing first");
    background.skip_pictures = true;
    return PlayLater(*this);
  }
  if (!mod_updater.ReadyToPlay()) {
    Log("play: starts once the mods are checked");
    return PlayLater(*this);
  }

  SaveAgain();
  TakeOthersSettings();
  Log("play: " + settings.Summary());
  StartGame(*this);
}

void App::WatchGame() {
  if (game_running && sys::Ended(game, 0)) TakeOverFromGame(*this);
  if (game_running && makes_room_at != 0 && SDL_GetTicks() >= makes_room_at) {
    makes_room_at = 0;
    quit |= !HasMoreToDo(*this);
  }
  if (!play_pending || background.phase != DiscPhase::kDone || mod_updater.TurnsOn()) return;
  play_pending = false;
  // What the player agreed to holds for that disc alone.
  Play(settings.Text("system.disc_path") == play_pending_disc);
}

} // namespace launcher

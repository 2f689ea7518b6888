// The launcher's window with everything it knows. Pages draw from its states and record what the player chose, actions
// do it, jobs do what is slow on threads of their own.
//
// The UI thread owns everything that has no lock named beside it and isn't atomic. It takes the jobs' results once a
// frame.
#pragma once

#include "launcher/actions/controllers.h"
#include "launcher/actions/data_folder.h"
#include "launcher/actions/disc.h"
#include "launcher/actions/extra.h"
#include "launcher/actions/imports.h"
#include "launcher/actions/mods.h"
#include "launcher/actions/open_save.h"
#include "launcher/actions/play.h"
#include "launcher/actions/player_files.h"
#include "launcher/actions/presence.h"
#include "launcher/actions/reports.h"
#include "launcher/actions/save_editor.h"
#include "launcher/actions/settings.h"
#include "launcher/actions/slot_list.h"
#include "launcher/actions/system.h"
#include "launcher/actions/trades.h"
#include "launcher/actions/updates.h"
#include "launcher/jobs/save_summary.h"
#include "launcher/script/script.h"
#include "launcher/window.h"

namespace launcher {

class Display;

inline constexpr const char* kGamesCard = "Card A";

// A state is a plain struct of what belongs together, beside the actions on it.
class App : public SettingsState,
            public FirstStartState,
            public WindowState,
            public PagesState,
            public ControllerState,
            public ScriptState,
            public SystemState,
            public DiscState,
            public PlayState,
            public PresenceState,
            public ModListState,
            public ModReviewState,
            public PlayerFilesState,
            public SlotListState,
            public SlotQuestionState,
            public OpenSaveState,
            public SummaryState,
            public ImportState,
            public TradeState,
            public MonsState,
            public SaveEditorState,
            public ExtraAssetsState,
            public ReportsState,
            public VersionsState,
            public DataFolderState {
public:
  explicit App(const GameInfo& description);
  ~App();
  App(const App&) = delete;
  App& operator=(const App&) = delete;

  using SettingsState::info;
  using SettingsState::settings;

  // Start, main loop and end; returns the exit code.
  int Run();
  void EndWork(); // of every thread, and waits for it; the game is left alone

  // Puts a state in the place of the one that there is.
  template <typename State>
  void Set(State state) {
    static_cast<State&>(*this) = std::move(state);
  }

  // ---- Settings and first start (actions/settings.cpp, actions/first_start.cpp)
  void LoadSettings();
  void FollowLanguage();
  void ChoosePreset(engine::settings::Preset preset);
  void AskFirstStart(); // where the data is kept, and which preset to begin with
  void AnswerDataFirst(bool portable);
  // Settings that came along name the disc. The command line would name it where it lay before.
  void RestartForData(const std::vector<std::string>& arguments = {});

  // ---- Window and frame (run.cpp, main_loop.cpp, frame.cpp, pages/)
  void LoadLook(Display& display); // fonts and style, for the scale
  void Frame();
  void ShowPage(Page wanted); // nothing else changes the page
  // Opens a window that nobody has just asked for. False, and nothing happens, while another one is open or the player
  // types, drags or presses something: the next key or click is meant for that.
  bool OpenByItself(const std::string& id) const;
  void DrawBrowser(); // once a frame; called in a window, it leaves that open behind it
  void DrawDiscPage();
  void DrawExtraPage();
  void DrawExtraRow(int source);
  void ShowLanguagePacks(); // on the Extra assets page
  void DrawPresetPage();
  void DrawSettingsPage();
  void DrawControlsPage();
  void DrawModsPage();
  void DrawSavePage();
  void DrawReportsPage();
  void DrawBottomBar(); // the Play bar
  void DrawNotOpened();
  void DrawWelcome();
  void DrawLauncherMenu();
  void DrawDataWindows();
  void DrawUpdateWindows();
  void DrawModWindows();

  // ---- Controllers (actions/controllers.cpp)
  void SetController(bool on);
  // Escape and the controller's back button cancel the window that is in front when the frame begins, and no other. On
  // a page itself only the button counts.
  void TakeBackPress(bool escape);

  // ---- Disc (jobs/disc_worker.cpp, jobs/disc_pictures.cpp, actions/disc.cpp)
  void SelectDisc(const std::string& path);
  void StartWorker(const std::string& disc); // ends the one that runs
  void TakeWorkerEnd();
  void TakeDiscResults(); // once a frame

  // ---- Play (actions/play.cpp)
  void Play(bool warning_read); // about the disc
  void WatchGame();

  // ---- Script (script/)
  void RunScript(); // once a frame
  void DoStep(const std::string& step);

  // ---- Files and the system (actions/dialogs.cpp, actions/system.cpp)
  // Asks for a file or folder with the system's dialog, or with `browser` in controller mode and where the system has
  // no dialog. `done` runs on the UI thread, outside the frame; when the player gives up, never.
  void BrowseFor(const pad::FileBrowser::Request& request, std::function<void(const std::string& path)> done);
  void Shortcut(bool desktop);

  // ---- Mods (actions/mods.cpp, pages/mods.cpp)
  void ReloadMods();
  void SaveMods();
  void SaveAgain(); // the player's changes that couldn't be saved before
  void RebuildReview();
  void InitModServices();

  modtools::Tools mod_tools;
  modupd::Updater mod_updater{mod_tools};

  // ---- Reports (actions/reports.cpp)
  // These name the report or the session: another may have been chosen since the player was asked for a file.
  void ExportReport(const std::string& report, const std::string& path);
  void SaveSession(std::string session, const std::string& path);

  // ---- Save slots (actions/slots.cpp, actions/slot_list.cpp, pages/save_*.cpp)
  // From here on the saves are those of the disc's edition. What was chosen or offered for the others is dropped.
  // False, and nothing happens, when they are that already, or while changes wait in the save editor.
  bool UseSavesOfDisc();
  void LookAtSlots(bool force);
  const engine::memcard::slots::Slot* OpenSlot() const;
  // Why the saves may neither be changed nor played: a game has them, whoever started it, or a launcher moves or
  // removes all of the data. Empty while they are free.
  Text WhoHasSaves();
  bool SlotsLocked(Text& why); // as last seen: for pages, which ask with every frame
  // Call this right before a change: no other launcher then touches the data until the frame ends. False with the
  // reason when somebody else has the saves.
  bool TakeSaves(Text& why);
  bool SlotDone(bool ok, const Text& text);
  void ActiveSaveChanged();
  void SaveChanged(const std::string& id); // of a slot, by something that the player did here
  bool ChooseSlot(const std::string& id);
  // Opens a slot that was just added, and has the game load it. When only that fails, says that the slot is there: who
  // tried again would have it twice. Empty when all is done.
  Text UseNewSlot(const std::string& id);
  bool NewSlot(const std::string& name);
  bool RenameSlot(const std::string& name);
  bool DuplicateSlot();
  bool DeleteSlot();
  bool ExportSlot(const std::string& id, const std::string& path);
  void ExportAllSaves(const std::filesystem::path& folder);
  void DrawSlots();
  void DrawSlotBox(const engine::memcard::slots::Slot& slot, bool locked, bool& duplicate);

  // ---- What a save holds (jobs/save_summary.cpp, pages/save_contents.cpp)
  void RereadSave();
  bool OpenSummary(SaveSummary& out);
  void DrawSaveContents(const SaveSummary& summary);

  Job<SaveSummary> summary_job;

  // ---- Backups (actions/backups.cpp, pages/save_backups.cpp)
  std::filesystem::path BackupsFolder();
  void LookAtBackups(bool force);
  void RestoreBackup();
  void DrawBackups(bool compact);

  // ---- Imports, trades and creatures of other saves (actions/imports.cpp, actions/trades.cpp, pages/save_*.cpp)
  // A file that was chosen for a slot stays that slot's, whatever is open by then.
  void ImportFind();
  void TakeImportOffers(); // once a frame
  void ImportClose();
  void ImportChooseFile();
  bool ImportPick(const std::string& text);
  bool ImportConfirm(int edition);
  bool ImportSlot(const std::string& file);
  bool ImportCommit(const std::filesystem::path& file, const GameInfo::ImportCheck& check);
  bool TradePick(const std::string& slot, const std::string& path);
  bool TradeConfirm();
  bool MonsPick(const std::string& slot, MonsMode mode, const std::string& path);
  bool MonsConfirm();
  void DrawTrade(const engine::memcard::slots::Slot& slot, bool locked);
  void DrawMons(const engine::memcard::slots::Slot& slot, bool locked);

  Job<std::vector<GameInfo::ImportOffer>> import_job;

  // ---- Save editor (actions/save_editor.cpp, pages/save_editor.cpp)
  bool EditOpen(const engine::memcard::slots::Slot& slot);
  void EditSet(const std::string& key, const std::string& value);
  void EditRevert();
  void EditSaveNow();
  void EditClose();
  // Does what the player wants next: at once, or when he has agreed to lose the changes that wait.
  void LeaveEdit(std::function<void()> next);
  void AskToQuit(); // the player closes the launcher
  void DrawEditSave();
  void DrawDiscardQuestion();

  // ---- Extra assets (actions/extra.cpp, jobs/extra_look.cpp)
  void ExtraStart();
  void ExtraSelectDisc(int source, const std::string& path);
  void ExtraMake(int source, bool confirmed);
  void ExtraRemove(int source);

  // ---- Reports (pages/reports.cpp, pages/play_sessions.cpp)
  void DrawSessionWindow();

  // ---- Updates of the program (actions/updates.cpp, jobs/update_install.cpp)
  void FindVersions();
  void StartUpdates();      // at the launcher's start
  void TakeUpdateResults(); // once a frame
  void AnswerUpdateQuestion(bool check_at_start);
  void StartUpdateInstall(bool new_folder);
  bool GoBackVersion(std::string& error);
  void RestartLauncher();

  // ---- The folder of the player's data (actions/data_folder.cpp, jobs/data_move.cpp)
  bool DataLocked(Text& reason);
  // Until it is given back, no game and no converter starts, by whatever launcher or by itself. False while the data is
  // locked, by those too.
  bool ClaimAllData(Text& why, const std::filesystem::path& target = {}); // where it is to be moved
  void GiveBackAllData();
  void AskMoveData(bool portable);
  void StartMoveData();
  void TakeMovedData(); // once a frame
  // Whether the data still lies in the folder in use, whoever has moved it. Once it was moved, the launcher does
  // nothing but start again: what it wrote would be lost, and would keep the data from coming back. While another place
  // is only named, as by a file that is being written, nothing may be done, but nothing is lost either.
  DataPlace FindData();
  void LeaveMovedData(const Text& news);
  void AskRemoveData();
  void RemoveAllData();
  void OpenDataFolder();
  void DrawDataCard();
  void DrawMovedData(); // in place of all pages and other windows
};

} // namespace launcher

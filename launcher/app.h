// Everything that the launcher knows and does. Pages draw its states and record what the player chose, actions do that,
// and jobs do slow work on threads of their own.
//
// The UI thread owns everything that isn't atomic and has no lock named beside it. It takes the jobs' results once in
// each frame.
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

// Each state is a plain struct of what belongs together. Its header lies beside the actions on it.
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

  // Shows the window until the player closes it, and returns the exit code.
  int Run();
  void EndWork(); // stops all threads and waits for them, but leaves the game alone

  // Replaces a state: `Set(TradeState{})` lets one begin anew.
  template <typename State>
  void Set(State state) {
    static_cast<State&>(*this) = std::move(state);
  }

  // ---- Settings and first start (actions/settings.cpp, actions/first_start.cpp)
  void LoadSettings();
  void FollowLanguage();
  void ChoosePreset(engine::settings::Preset preset);
  void AskFirstStart(); // asks where to keep the data, and which preset to begin with
  void AnswerDataFirst(bool portable);
  // Starts the launcher again in the new data folder. Pass it no disc: the settings that came along name the disc's new
  // place, the command line would name the old one.
  void RestartForData(const std::vector<std::string>& arguments = {});

  // ---- Window and frame (run.cpp, main_loop.cpp, frame.cpp, pages/)
  void LoadLook(Display& display); // fonts and style, for the scale
  void Frame();
  void ShowPage(Page wanted); // nothing else changes the page
  // Opens a window that nobody has just asked for. Does nothing and returns false while another window is open, or
  // while the player types, drags or presses something: the next key or click is meant for that.
  bool OpenByItself(const std::string& id) const;
  void DrawBrowser(); // call this once in each frame, in the window that is to stay open behind it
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
  // Lets Escape and the controller's back button cancel the window that is in front when the frame begins, and no
  // other. On a page itself only the button counts.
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
  // no dialog. `done` runs on the UI thread, outside the frame, but never if the player gives up.
  void BrowseFor(const pad::FileBrowser::Request& request, std::function<void(const std::string& path)> done);
  void Shortcut(bool desktop);

  // ---- Mods (actions/mods.cpp, pages/mods.cpp)
  void ReloadMods();
  void SaveMods();
  void SaveAgain(); // the player's changes that couldn't be saved before
  void RebuildReview();
  // Says so when the save that the game loads was begun with the mod and it is off now, or the other way round.
  std::string TellBegunOtherwise(const std::string& mod, bool is_on) const;
  void InitModServices();

  modtools::Tools mod_tools;
  modupd::Updater mod_updater{mod_tools};

  // ---- Reports (actions/reports.cpp)
  // Name the report or the session: another may have been chosen since the player was asked for a file.
  void ExportReport(const std::string& report, const std::string& path);
  void SaveSession(std::string session, const std::string& path);

  // ---- Save slots (actions/slots.cpp, actions/slot_list.cpp, pages/save_*.cpp)
  // Switches to the saves of the disc's edition, and drops what was chosen or offered for the others. Does nothing and
  // returns false when they are in use already, or while changes wait in the save editor.
  bool UseSavesOfDisc();
  void LookAtSlots(bool force);
  const engine::memcard::slots::Slot* OpenSlot() const;
  // Says why the saves may neither be changed nor played: a game has them, whoever started it, or a launcher moves or
  // removes all of the data. Returns nothing while they are free.
  Text WhoHasSaves();
  Text SlotsLocked(); // says why, as last seen, or nothing: for pages, which ask with every frame
  // Call this right before a change: no other launcher then touches the data until the frame ends. False with the
  // reason when somebody else has the saves.
  bool TakeSaves(Text& why);
  bool SlotDone(bool ok, const Text& text);
  void ActiveSaveChanged();
  void SaveChanged(const std::string& id); // of a slot, by something that the player did here
  bool ChooseSlot(const std::string& id);
  // Opens a slot that was just added, and makes the game load it. If only that fails, the sentence says that the slot
  // is there, so that nobody adds it twice. Returns nothing when all is done.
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
  std::filesystem::path ActiveRoot() const; // the card root of the save that the game loads
  bool OpenSummary(SaveSummary& out);
  void DrawSaveContents(const SaveSummary& summary);

  Job<SaveSummary> summary_job;

  // ---- Backups (actions/backups.cpp, pages/save_backups.cpp)
  std::filesystem::path BackupsFolder();
  void LookAtBackups(bool force);
  void RestoreBackup();
  void DrawBackups(bool compact);

  // ---- Imports, trades and creatures of other saves (actions/imports.cpp, actions/trades.cpp, pages/save_*.cpp)
  void ImportFind();
  void TakeImportOffers(); // once a frame
  void ImportClose();
  void ImportChooseFile();
  bool ImportPick(const std::string& text);
  bool ImportConfirm(int edition);
  bool ImportSlot(const std::string& file);
  std::string ImportName(const std::filesystem::path& file, const GameInfo::ImportCheck& check) const;
  bool ImportCommit(const std::filesystem::path& file, const GameInfo::ImportCheck& check);
  // Pass the slot for which a file was chosen: another may be open by then.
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
  // Calls `next` at once, or when the player has agreed to lose the changes that wait in the save editor.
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
  Text DataLocked(); // says why the data can't be moved or removed now, or nothing while it can
  // Keeps games and converters from starting, whoever starts them, until `GiveBackAllData`. Returns false, with the
  // reason, while the data is locked, by those too. `target` is the folder to which the data is to be moved.
  bool ClaimAllData(Text& why, const std::filesystem::path& target = {});
  void GiveBackAllData();
  void AskMoveData(bool portable);
  void StartMoveData();
  void TakeMovedData(); // once a frame
  // Looks whether the data still lies in the folder in use. If somebody has moved it, ends all work and closes the save
  // editor, and the launcher can only start again: what it wrote would be lost, and would keep the data from coming
  // back. `kInDoubt`: do nothing in this frame, since a file that is being written may name another place for a moment.
  DataPlace LeaveIfDataIsGone();
  void LeaveMovedData(const Text& news);
  void AskRemoveData();
  void RemoveAllData();
  void OpenDataFolder();
  void DrawDataCard();
  void DrawMovedData(); // in place of all pages and other windows
};

} // namespace launcher

// The launcher's window with everything it knows. Pages draw from these members and record what the player chose,
// actions do it, jobs do what is slow on threads of their own.
//
// The UI thread owns everything that has no lock named beside it and isn't atomic. It takes the jobs' results once a
// frame.
#pragma once

#include "engine/i18n/i18n.h"
#include "engine/memcard/backups.h"
#include "engine/mods/mod_list.h"
#include "engine/mods/notice.h"
#include "engine/mods/review.h"
#include "engine/saveslots/slots.h"
#include "engine/settings_ui/controls_panel.h"
#include "engine/update/layout.h"
#include "launcher/actions/imports.h"
#include "launcher/actions/open_save.h"
#include "launcher/actions/save_editor.h"
#include "launcher/actions/slot_list.h"
#include "launcher/actions/trades.h"
#include "launcher/background.h"
#include "launcher/extra/extra.h"
#include "launcher/game/game_info.h"
#include "launcher/jobs/save_summary.h"
#include "launcher/look/style.h"
#include "launcher/mod_services/mod_tools.h"
#include "launcher/mod_services/mod_updater.h"
#include "launcher/pad/gamepads.h"
#include "launcher/pad/pad.h"
#include "launcher/pictures/pictures.h"
#include "launcher/reports/reports.h"
#include "launcher/sys/job.h"
#include "launcher/sys/sys.h"
#include "platform/player_data.h"
#include "platform/user_folder.h"

#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

namespace engine::presence {
class Client;
}

namespace launcher {

class Display;

enum class Page : int { kDisc, kExtra, kPreset, kSettings, kControls, kMods, kSave, kReports };

struct PageName {
  Page page;
  const char* id;    // in logs and scripts
  const char* label; // in English
};
// The pages that there are, in the order of the navigation.
inline constexpr PageName kPageIds[] = {{Page::kDisc, "disc", engine::i18n::TrLater("Disc")},
                                        {Page::kExtra, "extra", engine::i18n::TrLater("Extra assets")},
                                        {Page::kPreset, "preset", engine::i18n::TrLater("Preset")},
                                        {Page::kSettings, "settings", engine::i18n::TrLater("Settings")},
                                        {Page::kControls, "controls", engine::i18n::TrLater("Controls")},
                                        {Page::kMods, "mods", engine::i18n::TrLater("Mods")},
                                        {Page::kSave, "save", engine::i18n::TrLater("Save##page")},
                                        {Page::kReports, "reports", engine::i18n::TrLater("Reports")}};

inline constexpr const char* kGamesCard = "Card A";

enum class UpdateState { kNone, kChecking, kNewest, kOffered, kInstalling, kInstalled, kFailed };
enum class DataState { kNone, kAsked, kCopying, kChecking, kFinished, kShown };
enum class RemoveState { kAsked, kRemoved, kSomeLeft };
enum class Answer { kNone, kSlots, kBackups, kData, kMods };
enum class AskedBy { kChange, kFrame }; // a page that asks in every frame may get the answer of a moment ago

// A state is a plain struct of what begins and ends together, beside the actions on it.
class App : public SlotListState,
            public SlotQuestionState,
            public OpenSaveState,
            public SummaryState,
            public ImportState,
            public TradeState,
            public MonsState,
            public SaveEditorState {
public:
  explicit App(const GameInfo& description);
  ~App(); // waits for every thread, but leaves the game alone
  App(const App&) = delete;
  App& operator=(const App&) = delete;

  // Start, main loop and end; returns the exit code.
  int Run();

  // Puts a state in the place of the one that there is.
  template <typename State>
  void Set(State state) {
    static_cast<State&>(*this) = std::move(state);
  }

  // ---- Settings (actions/settings.cpp)
  void LoadSettings();
  void ReadSettings();
  void TakeOthersSettings();    // which the game, or another launcher, has saved
  void SaveSettingsIfChanged(); // a failure is told once for each change, not with every frame
  void SaveSettings();          // tries again what couldn't be saved before
  void FollowLanguage();
  void ChoosePreset(engine::settings::Preset preset);
  // launcher.ini: which questions of the first start were answered
  void ReadLauncherState();
  void SaveLauncherState();

  const GameInfo& info;
  engine::settings::Registry settings;
  engine::settings::SavedState saved_settings; // as last saved, or tried to be
  engine::settings::SavedState settings_in_file;
  std::optional<std::string> settings_file_text; // as last read or written
  std::vector<std::string> settings_messages;    // notes about settings.ini
  Text settings_error;                           // why it couldn't be saved
  bool settings_existed = false;
  bool preset_asked = false;
  bool preset_pending = false;
  bool data_asked = false;
  bool data_pending = false;
  std::optional<std::string> followed_language;

  // ---- Window and frame (run.cpp, main_loop.cpp, frame.cpp, pages/)
  void LoadLook(Display& display); // fonts and style, for the scale
  void Frame();
  void ShowPage(Page wanted); // nothing else changes the page
  void PageTitle(const char* title, const std::string& subtitle);
  int GroundIndex() const; // in `grounds`, or -1
  // Escape and the controller's back button cancel the window that is in front when the frame begins, and no other. On
  // a page itself only the button counts.
  void TakeBackPress(bool escape);
  bool BackPressed() const; // for the window that is being drawn
  // Opens a window that nobody has just asked for. False, and nothing happens, while another one is open or the player
  // types, drags or presses something: the next key or click is meant for that.
  bool OpenByItself(const std::string& id) const;
  // A result line stays in its place; while it is new, the page scrolls to it.
  void Answered(Answer line);
  void ShowIfNew(Answer line) const; // of the item just drawn
  void DrawBrowser();                // once a frame; called in a window, it leaves that open behind it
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

  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
  Fonts fonts;
  float window_scale = 1; // the display's
  float window_zoom = 1;  // larger in a window that is large for its display's scale
  float scale = 1;        // of everything drawn: larger in controller mode
  bool rebuild_fonts = false;
  bool quit = false;
  Page page = Page::kDisc;
  std::pair<Page, bool> page_drawn{Page::kDisc, false}; // last, and whether as the save editor
  std::optional<ImGuiID> cancelled_window;              // in this frame
  Answer new_answer = Answer::kNone;
  int new_answer_frames = 0;
  bool browser_drawn = false;           // in this frame
  engine::settings_ui::Options options; // for the pages of settings
  std::string settings_tab_wanted;      // ids of tabs
  std::string settings_tab;
  std::vector<std::string> settings_tabs;
  std::string extra_tab_wanted;
  std::string extra_tab;
  std::vector<std::string> extra_tabs;
  bool show_welcome = false; // requests to open a window
  bool menu_wanted = false;
  bool ask_data = false;
  bool ask_updates = false;
  std::string not_opened_path; // what the system couldn't open
  std::string play_refusal;    // why Play is disabled
  ImGuiID play_button_id = 0;
  bool language_changed = false; // on the Play bar

  // ---- Controllers (actions/controllers.cpp)
  void SetController(bool on);

  engine::settings_ui::ControlsPanel controls;
  Gamepads gamepads;
  pad::Input pad_input;
  pad::Keyboard keyboard;
  pad::FileBrowser browser;
  bool controller_mode = false;
  bool pad_forced = false; // the mode stays
  bool focus_nav = false;  // moves of the focus, due in the next frame
  bool nav_focused = false;
  bool enter_page = false;
  int enter_page_countdown = 0;
  float prompt_bar_height = 0;
  std::vector<std::uint16_t> test_keys; // count as held on the Controls page
  std::uint64_t adapter_probed_at = 0;
  int adapter_logged_state = -1;

  // ---- Disc (jobs/disc_worker.cpp, jobs/disc_pictures.cpp, actions/disc.cpp)
  void SelectDisc(const std::string& path);
  void StartWorker(const std::string& disc); // ends the one that runs
  void StopWorker();
  void StartDiscWork(bool prepare); // reads the active save; `prepare`: then pictures and shaders
  void TakeWorkerEnd();
  void TakeDiscResults();             // once a frame
  const DiscVerdict* Verdict() const; // of the chosen disc; null until it is there
  void MakeDiscIcon(const std::string& disc, const std::string& disc_id, const StopFlag& stop);
  bool DiscPlayable(std::string& reason);
  bool DiscHasChanged() const; // since its check began: replaced, or unplugged
  std::string NamesDisc();     // the disc that save hooks may use; empty: none
  std::string RememberedPlainDisc() const;
  std::string ResolvedIconId();
  void ApplyIconChoice();

  Background background;
  int pictures_seen = 0;
  std::optional<std::string> applied_icon;
  std::filesystem::path icon_file; // empty: the program's own icon
  Texture icon_texture;
  std::vector<Texture> own_icon_textures;
  std::vector<Texture> disc_icon_textures;
  std::vector<std::pair<std::string, Text>> grounds; // ids and labels of the launcher's backgrounds
  std::vector<Texture> ground_textures;

  // ---- Play (actions/play.cpp)
  void Play(bool force); // `force`: the player has read the warning about the disc
  void WatchGame();

  sys::Process* game = nullptr;
  bool game_running = false;
  bool play_pending = false;     // until the worker is ready
  std::string play_pending_disc; // for which the player wanted it
  bool confirm_play = false;
  Text play_error;

  // ---- The status in the chat app (actions/presence.cpp)
  void UpdatePresence();

  std::shared_ptr<engine::presence::Client> presence;
  std::uint64_t presence_looked_at = 0; // 0: never
  std::int64_t presence_start = 0;      // in Unix seconds; 0: not yet shown

  // ---- Script (script/)
  void RunScript(); // once a frame
  void DoStep(const std::string& step);

  std::vector<std::string> script;
  std::size_t script_next = 0;
  int script_frames = 0;
  std::string script_wait;
  std::string shot_path;            // takes a picture of the next frame
  bool script_close = false;        // the open window closes in this frame
  std::deque<pad::Btn> pad_buttons; // pressed one after the other
  int pad_button_frames = 0;

  // ---- Files and the system (actions/dialogs.cpp, actions/system.cpp)
  // Asks for a file or folder with the system's dialog, or with `browser` in controller mode and where the system has
  // no dialog. `done` runs on the UI thread, outside the frame; when the player gives up, never.
  void BrowseFor(const pad::FileBrowser::Request& request, std::function<void(const std::string& path)> done);
  void OpenInSystem(const std::filesystem::path& path);
  void Shortcut(bool desktop);
  void TakeDialogAnswers();

  // Outlives the launcher if a dialog does.
  struct DialogAnswers {
    std::mutex mutex;
    std::vector<std::function<void()>> waiting;
  };
  std::shared_ptr<DialogAnswers> dialog_answers = std::make_shared<DialogAnswers>();
  std::string shortcut_message;
  bool shortcut_made = false;

  // ---- Mods (actions/mods.cpp, pages/mods.cpp)
  void ReloadMods();
  void SaveMods();
  void RebuildReview();
  void ForgetReview();     // and what is known about the mods' folders
  std::string ModTarget(); // the disc's target key; empty while there is no verdict
  void InitModUpdater();
  void InitModTools();

  engine::mods::ModList mods;
  engine::mods::ModList mods_saved; // `mods` as last read or saved
  bool mods_outdated = false;       // somebody else has changed the file: it is read before the next frame
  std::vector<engine::mods::ModFolder> mod_folders;
  std::vector<engine::mods::Notice> mod_load_messages;
  Text mods_error;
  std::vector<engine::mods::ReviewRow> review; // points into `mod_folders`
  std::string review_target;                   // the disc for which it holds
  bool review_dirty = true;
  std::map<std::string, std::string> review_needs;
  std::map<std::string, std::string> review_support;
  std::map<std::string, std::string> review_applies; // when their changes take effect
  std::map<std::string, modupd::PreviousInfo> review_previous;
  struct ModMessage {
    std::string text;
    bool ok = true;
  };
  std::vector<ModMessage> mod_messages;  // the last six
  std::vector<float> mod_row_heights;    // as last drawn, 0 where they aren't known
  std::pair<float, float> mod_rows_room; // the width and scale for which they hold
  std::string new_list_name;
  modtools::Tools mod_tools;
  modupd::Updater mod_updater{mod_tools};

  // ---- Save slots (actions/slots.cpp, actions/slot_list.cpp, pages/save_*.cpp)
  struct EditionSaves {
    std::string edition; // empty for the plain game
    std::filesystem::path folder;
  };
  std::filesystem::path SavesFolder();
  std::vector<EditionSaves> SavesOfAllEditions() const;
  // From here on the saves are those of this edition. What was chosen or offered for the others is dropped.
  void UseEdition(const std::string& edition);
  void LookAtSlots(bool force);
  const engine::memcard::slots::Slot* OpenSlot() const;
  bool SavesInUse(); // by a game, whoever started it
  bool SlotsLocked(std::string& why, AskedBy asked_by = AskedBy::kChange);
  bool SlotDone(bool ok, const std::string& text);
  void ActiveSaveChanged();
  void SaveChanged(const std::string& id); // of a slot, by something that the player did here
  bool MakeActive(const std::string& id, std::string& error);
  bool ChooseSlot(const std::string& id);
  bool NewSlot(const std::string& name);
  bool RenameSlot(const std::string& name);
  bool DuplicateSlot();
  bool DeleteSlot();
  bool ExportSlot(const std::string& id, const std::string& path);
  void ExportAllSaves(const std::filesystem::path& folder);
  int CountSaves() const; // those that go with the data folder
  // To the trash, or to the folder that takes its place.
  bool BinFolder(const std::filesystem::path& folder, std::string& error,
                 sys::OtherDisk other_disk = sys::OtherDisk::kCopy);
  void DrawSlots();
  void DrawSlotBox(const engine::memcard::slots::Slot& slot, bool locked, bool& duplicate);
  void DrawThumbnail(const std::filesystem::path& picture, float height, float max_width);

  std::uint64_t saves_in_use_seen_at = 0; // 0: never
  bool saves_in_use = false;              // by a game that this launcher hasn't started
  std::uint64_t data_moved_seen_at = 0;   // 0: never
  bool data_moved = false;                // to another folder, while this launcher was open
  struct Thumb {
    Texture texture; // none without a file that can be read
    ImVec2 size;
    std::filesystem::file_time_type file_time;
    std::uint64_t looked_at = 0; // 0: never
  };
  std::map<std::string, Thumb> thumbs; // by path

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
  struct ExtraState {
    const GameInfo::ExtraSource& source;
    extra::DiscCheck disc_check;
    extra::MakeJob job;
    std::optional<extra::MakeJob::Snapshot> last_result;
    Text make_message;
    bool show_answer = false; // the row scrolls to what became of a pressed button

    Job<extra::Findings> look;
    bool look_again = false;
    bool looked = false;
    extra::Findings found{.products = std::vector<extra::Status>(source.products.size())};
  };

  void ExtraStart();
  void ExtraPoll();
  void ExtraLook(int source);
  void ExtraLookAgain(int source); // and at the chosen file
  void TakeExtraLook(int source);
  void ExtraSelectDisc(int source, const std::string& path);
  void ExtraMake(int source, bool confirmed);
  void ExtraCancel(int source);
  void ExtraRemove(int source);
  bool ConverterRuns() const; // then the data folder has to stay where it is
  std::filesystem::path ExtraFolder(const GameInfo::ExtraSource& source) const;
  extra::MadeFolders ExtraFolders(const GameInfo::ExtraSource& source) const; // with those of its products

  std::vector<std::unique_ptr<ExtraState>> extra_jobs; // one for each source
  int extra_warning = -1;                              // sources whose question is to open
  int remove_extra = -1;
  bool close_extra_warning = false;

  // ---- Reports (actions/reports.cpp, pages/reports.cpp, pages/play_sessions.cpp)
  void LookAtReports(bool force);
  void LookAtSessions();
  void DeleteReport();
  // These name the report or the session: another may have been chosen since the player was asked for a file.
  void ExportReport(const std::string& report, const std::string& path);
  void SaveSession(std::string session, const std::string& path);
  void DrawSessionWindow();

  std::vector<reports::Report> reports;
  std::uint64_t reports_looked_at = 0; // 0: never
  std::string chosen_report;
  std::string report_message;
  bool report_message_ok = false;
  reports::ExportOptions export_options;
  Texture report_picture;
  std::optional<std::string> report_picture_of;
  SDL_Point report_picture_size{};
  std::vector<reports::Session> sessions;
  std::size_t chosen_session = 0;
  reports::SessionBundle session_bundle;
  std::optional<std::string> bundle_key; // of the session in `session_bundle`
  bool session_window = false;
  std::string session_message;
  bool session_message_ok = false;

  // ---- Updates of the program (actions/updates.cpp, jobs/update_*.cpp)
  void FindVersions();
  void StartUpdates();      // at the launcher's start
  void TakeUpdateResults(); // once a frame
  void AnswerUpdateQuestion(bool check_at_start);
  void StartUpdateCheck(bool asked);
  void StartUpdateInstall(bool new_folder);
  void SkipUpdate();
  bool GoBackVersion(std::string& error);
  void RestartLauncher();
  void ReadUpdaterState();
  void SaveUpdaterState();
  std::string NewestInstalled() const;
  std::string FolderVersionOf(const std::string& folder) const;

  engine::update::Layout layout;
  struct UpdateNews {
    UpdateState state = UpdateState::kNone;
    engine::update::Manifest manifest;
    Text message;
    bool offer = false; // its window is to open
  };
  Job<UpdateNews> update_job;
  Progress<std::uint64_t> update_progress; // bytes
  std::atomic<bool> update_unpacking{false};
  UpdateState update_state = UpdateState::kNone;
  engine::update::Manifest update_manifest;
  Text update_message;
  bool updates_asked = false;
  std::string skipped_version;
  std::string update_folder;
  bool open_offer = false;
  bool open_go_back = false;
  Text restart_message;

  // ---- The folder of the player's data (actions/data_folder.cpp, jobs/data_move.cpp)
  void AskFirstStart(); // where the data is kept, and which preset to begin with
  void AnswerDataFirst(bool portable);
  void RestartForData();
  std::string DataFolderProblem() const;                          // empty unless a folder stands in for the player's
  std::string DataMovedAway(AskedBy asked_by = AskedBy::kChange); // empty while the folder is still the one in use
  PlayerData DataOfPlayer() const;
  bool DataLocked(std::string& reason, AskedBy asked_by = AskedBy::kChange);
  void AskMoveData(bool portable);
  void StartMoveData();
  void TakeMovedData(); // once a frame
  void AskRemoveData();
  void RemoveAllData();
  void OpenDataFolder();
  void DrawDataCard();

  std::optional<PortUserLocation> data_location; // as the card first saw it: each look tries to write
  Job<> data_job;
  std::atomic<DataState> data_state{DataState::kNone};
  std::atomic<std::uint64_t> data_done_files{0};
  std::atomic<std::uint64_t> data_done_bytes{0};
  std::uint64_t data_total_files = 0;
  std::uint64_t data_total_bytes = 0;
  bool data_to_portable = false;
  std::filesystem::path data_from;
  std::filesystem::path data_to;
  std::string data_message;
  bool data_message_ok = false;
  bool open_data_move = false;
  bool open_data_remove = false;
  RemoveState remove_state = RemoveState::kAsked;
  int remove_saves = 0;
};

} // namespace launcher

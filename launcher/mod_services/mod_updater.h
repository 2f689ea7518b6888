// Looks for newer versions of mods, installs them, and turns mods on with what they need.
#pragma once

#include "engine/mods/order.h"
#include "engine/modupdate/install.h"
#include "engine/modupdate/saves.h"
#include "engine/modupdate/shared_list.h"
#include "launcher/game/game_info.h"
#include "launcher/mod_services/mod_tools.h"
#include "launcher/sys/job.h"

#include <deque>
#include <map>
#include <memory>
#include <set>

namespace launcher::modupd {

struct Ui;
class Window;
using engine::modupdate::PreviousInfo;
using engine::modupdate::SavePlace;

struct Host {
  std::filesystem::path mods_folder;
  std::filesystem::path state_folder;
  const engine::modcheck::GameRules* rules = nullptr;
  bool read_only = false;
  engine::mods::ModList* mod_list = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::function<std::string()> target;                        // empty while the disc isn't known
  std::function<std::vector<SavePlace>()> save_places;        // of all editions
  std::function<std::vector<std::string>()> playthrough_mods; // that the save in use can't go on without
  // Why mods can't be changed, such as a game that reads them while it runs; empty when they can.
  std::function<engine::i18n::Text()> who_has_mods;
  std::function<bool(engine::i18n::Text& why)> mods_locked; // as of now; if not, they stay free until the frame ends
  std::function<void()> save_mod_list;
  std::function<void()> reload_mods;
  std::function<void()> give_up_play; // which may be waiting for a mod that can't be had
  std::function<bool(const std::filesystem::path& version)> to_trash; // tells the player when it can't
  std::function<void(const std::string& text)> log;                   // any thread
  std::function<void(const std::filesystem::path& name, bool save, std::function<void(const std::string& path)> done)>
      choose_file;
  std::function<engine::i18n::Text(const std::filesystem::path& file)> save_refusal; // empty: the file may be written
  std::function<void(const engine::i18n::Text& text)> notice;
  std::function<void(const engine::i18n::Text& text)> aside;   // a notice for which the page stays where it is
  std::function<void(const engine::i18n::Text& text)> failure; // a notice of something that didn't work
};

// All of it belongs to the UI thread; jobs get copies.
class Updater {
public:
  explicit Updater(modtools::Tools& tools) : tools_(tools) {}

  void Init(const Host& host); // which has every function set
  void OnStart();
  bool WaitPending() const; // until the result of a job is there
  void Poll();
  void EndWork() { job_.Drop(); }
  void Draw(const Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void RequestCheck(bool by_player);
  // Whether there is an update of the mod. `text` gets the reason when it can't be trusted.
  bool Offers(const std::string& id, std::string& version, std::string* text) const;
  PreviousInfo Previous(const std::string& id) const;
  // Checks a mod and turns it on in the list that is active now, with what it needs.
  void BeginTurnOn(const std::string& id);
  bool TurnsOn() const; // until every mod that is to go on is on, or the player has kept it off
  bool HasWindow() const { return !wanted_.empty(); } // that the player has yet to read, or waits in front of
  // Whether each mod that the game will use was checked as it is now. Otherwise it is now, and `TurnsOn` until that is
  // done.
  bool ReadyToPlay();
  void SortList(bool report);
  void AskRollBack(const std::string& id);
  void StartExport();
  void StartImport();

private:
  // A mod as the last job saw it.
  struct Item {
    std::string id;
    std::string name;
    std::string version; // the installed one
    std::filesystem::path folder;
    std::string author_key;
    std::string updates; // the address that is asked
    bool is_new = false;
    engine::modupdate::Offer offer{};
    bool key_confirmed = false; // by the player, where the old key didn't announce the new one

    std::string Label() const;
    std::string WhyNothing() const; // there is to install; empty when there is something
    bool CanBeSkipped() const;
    bool CanBeDownloaded() const;
  };

  struct Download {
    Item item;
    engine::modupdate::Staged staged;
    engine::modupdate::Change change{};
    std::vector<engine::modupdate::Playthrough> playthroughs{};
    std::vector<std::string> remarks{}; // that the player accepts with the install

    bool ConcernsSaves() const;
  };

  struct Outcome {
    std::vector<Item> items;
    std::optional<Download> download;
  };

  // A mod that the player wants on, and the list that was active then.
  struct Wish {
    std::string id;
    std::string profile;
  };

  // What stands in its way.
  struct Needs {
    Wish wish;
    std::string name;
    std::vector<std::string> also_turn_on; // ids
    std::vector<engine::mods::Requirements::Missing> missing;
    std::vector<std::string> problems;

    bool CanBeMet() const { return missing.empty() && problems.empty(); }
  };

  // What the player is in the middle of while mods are fetched.
  struct Errand {
    bool asked = false;          // by the player, who waits for what comes of it
    std::string name;            // of the mod that is fetched
    std::optional<Wish> turn_on; // waits for that mod
    bool from_list = false;
    std::deque<engine::modupdate::ImportRow> rows; // of the list, to be fetched one after the other
    std::vector<std::string> missed;               // why mods of the list aren't installed
  };

  // A mod and the version that the player may want back.
  struct Return {
    std::string id;
    PreviousInfo kept;
    std::vector<engine::modupdate::Playthrough> playthroughs;
  };

  // The first one that is wanted is open.
  enum class Question : std::int32_t { kCheck, kOffers, kInstall, kRefused, kRollBack, kNeeds, kList };

  engine::modupdate::Folders Folders() const {
    return {host_.mods_folder, host_.state_folder, temp_folder_, host_.to_trash};
  }
  const engine::mods::ModFolder* FindMod(const std::string& id) const {
    return engine::mods::FindById(*host_.mods, id);
  }
  bool IsOn(const std::string& id, const std::string& profile) const;
  std::vector<std::string> UncheckedMods() const; // that the game will use
  void CheckBeforePlay(const std::string& id);
  void Log(const std::string& text) const { host_.log("modupdates: " + text); }
  void FindTempFolder();
  void SaveChoices() const;

  // Jobs (jobs.cpp)
  void StartCheck();
  void StartFetchNew(const std::string& id, const std::string& updates);
  static Item ItemOf(const engine::mods::ModFolder& mod);
  void StartAsking(std::vector<Item> items);
  void ShowProgress();
  void StartDownload(const Item& item);
  Download FetchDownload(const Item& item, const std::vector<SavePlace>& save_places, const std::string& disc,
                         engine::modupdate::Update update, const StopFlag& stop);
  void TakeOutcome(Outcome outcome);
  void TakeOffers();

  // Answers of the player (actions.cpp)
  void AnswerCheck(bool yes, bool always);
  void Skip(Item item);
  void ConfirmKey(Item& item);
  std::optional<engine::mods::ModList> ForgetIfDeleted(const std::string& id);
  void FinishInstall();
  void KeepCurrent();
  void DropDownload();
  void Dismiss(Question question);
  void GoOn(const std::string& missed);
  void GiveUpPlay() const;
  void RollBack();
  void TurnOn(const Wish& wish);
  void TurnOnWithNeeds();
  void CheckNeeded(const Needs& needs, std::size_t next);
  void TurnOnNow(const Wish& wish, const std::vector<std::string>& also_turn_on);
  void FetchNeeded(const engine::mods::Requirements::Missing& missing);

  // Lists from other players (lists.cpp)
  void ExportList(const std::string& path);
  void ImportList(const std::string& path);
  void RePlan();
  void ApplyList();
  // Checks the mods from row `next` on that would go on, and then applies the plan without those that were kept off.
  void CheckListed(const std::shared_ptr<engine::modupdate::ImportPlan>& plan, const std::string& profile,
                   std::size_t next);
  void ApplyChecked(const engine::modupdate::ImportPlan& plan, const std::string& profile);
  std::deque<engine::modupdate::ImportRow> DownloadableRows() const;
  void DownloadList();
  void FetchNextOfList();
  void EndList();
  void TellOfList();

  // Script steps (steps.cpp). False for an unknown one.
  bool DoUpdateStep(const std::string& argument);
  void DoNeedsStep(const std::string& argument);
  bool DoListStep(const std::string& argument);
  void UseScriptAnswers();
  void Answer(Question question, const std::string& word);
  void AnswerNeeds(const std::string& word);

  // Windows (windows.cpp, offers.cpp). Answers take back the question.
  void DrawCheck(const Ui& ui, Window& window);
  void DrawOffers(const Ui& ui, Window& window);
  void DrawProgress(const Ui& ui, Window& window);
  void DrawOffer(const Ui& ui, Item& item);
  void DrawNews(const Ui& ui, const Item& item) const;
  void DrawInstall(const Ui& ui, Window& window);
  void DrawSaves(const Ui& ui, const Download& download) const;
  void DrawPlaythroughs(const Download& download, engine::modupdate::Playthrough::Answer answer,
                        const char* prospect) const;
  void DrawRefused(const Ui& ui, Window& window);
  void DrawRollBack(const Ui& ui, Window& window);
  void DrawNeeds(const Ui& ui, Window& window);
  bool DrawMissing(const Ui& ui, const engine::mods::Requirements::Missing& missing) const;
  void DrawList(const Ui& ui, Window& window);

  Host host_;
  modtools::Tools& tools_;
  std::string temp_folder_ = "tmp";
  engine::modupdate::Choices choices_;
  std::set<Question> wanted_;
  std::map<Question, std::string> script_answers_; // each waits for its question
  bool script_skips_ = false;                      // the next offer that can be skipped
  std::vector<Item> items_;
  std::optional<Download> download_; // waits for the player's answer
  Errand errand_;
  bool check_after_answer_ = false;
  bool check_next_ = false; // once the download that the player has given up has ended
  Return return_;
  Needs needs_;
  std::vector<std::string> left_out_; // of the next game, as the player wants it
  engine::modupdate::SharedList shared_list_;
  engine::modupdate::ImportPlan import_plan_;
  std::vector<std::string> import_missed_; // by the last downloads
  bool downloading_ = false;               // otherwise a running job asks for updates
  std::atomic<std::uint64_t> done_bytes_{0};
  std::uint64_t total_bytes_ = 0;
  Job<Outcome> job_; // the last member: its work uses the others
};

} // namespace launcher::modupd

// Checks mods and packs them for others.
#pragma once

#include "engine/mods/checked_mods.h"
#include "engine/modupdate/pack.h"
#include "launcher/game/game_info.h"
#include "launcher/sys/job.h"
#include "platform/disc/disc_lease.h"

#include <deque>
#include <optional>
#include <set>

namespace launcher::modupd {
struct Ui;
class Window;
} // namespace launcher::modupd

namespace launcher::modtools {

// Words that stand for what a check remarked on a mod's files, wherever they lie: without the warnings of the game's
// loader and, if there are any, with them too. Nothing when there is nothing that could be accepted for good: no
// warning, or a problem.
std::vector<std::string> RemarksIn(const engine::modcheck::Report& report);

struct Host {
  std::filesystem::path mods_folder;
  const engine::modcheck::GameRules* rules = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::function<std::string()> disc_path; // empty: no disc is chosen
  // Both run on the thread that does the work. Not set: the game has no deeper check.
  std::function<bool(const std::string& disc, engine::mods::LoadOptions& out, std::string& error)> open_disc;
  std::function<void()> close_disc;
  std::function<void(const std::string& suggested_name, std::function<void(const std::string& path)> done)> choose_zip;
  std::function<engine::i18n::Text(const std::filesystem::path& file)> save_refusal; // empty: the file may be written
  std::function<void(const std::filesystem::path& path)> show_in_system;
  std::function<void(const engine::i18n::Text& text)> notice;
  std::function<void(const std::string& text)> log;
  std::filesystem::path work_folder;
  std::filesystem::path checked_file; // for `CheckedMods`
};

// All of it belongs to the UI thread; jobs get copies.
class Tools {
public:
  void Init(const Host& host); // which has every function set but those for the disc
  bool WaitPending() const;    // until there is nothing left to do or the player has to answer
  bool Busy() const { return job_.Running() || checked_.has_value(); }
  bool HasWindow() const { return window_open_; } // that the player has yet to read
  void Poll();
  void EndWork() { job_.Drop(); }
  void Draw(const modupd::Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void StartCheck(const std::string& id);
  void StartPack(const std::string& id); // asks where to
  // Checks a mod that is to go on, and asks the player if anything is found. `done` learns whether it may be used,
  // perhaps at once.
  using Checked = std::function<void(bool may_be_used)>;
  void BeforeOn(const std::string& id, Checked done);
  // Why the game will use a mod that nobody switches on now: it is on already, or the playthrough goes on with it
  // though it is off.
  enum class Use { kIsOn, kPlaythrough };
  // As it is now, whatever the player has changed since. Nothing when the game won't use the mod.
  using UseNow = std::function<std::optional<Use>()>;
  // The same for such a mod. The player isn't asked once the game won't use it any more.
  void BeforePlay(const std::string& id, UseNow use, Checked done);
  bool HasPending() const { return checked_ || !waiting_.empty(); } // until each `done` was called
  enum class Pending : bool { kToGoOn, kAny };                      // or because the game will use it
  bool IsPending(const std::string& id, Pending which) const;
  // The player has read remarks and wants the mod all the same: the same ones on the same files aren't asked about
  // again.
  void Accept(const std::string& id, const std::vector<std::string>& remarks);
  std::string DiscPath() const { return host_.disc_path(); }
  // Any thread. Opens the disc for as long as the work takes. That gets null when the disc can't be used, and `why`
  // says so.
  void WithDisc(const std::string& disc, const StopFlag& stop, std::string& why,
                const std::function<void(const engine::mods::LoadOptions* load)>& work) const;
  // Whether the mod may be used with the files that it has now.
  bool WasChecked(const engine::mods::ModFolder& mod) const;

private:
  enum class Kind : std::int32_t { kCheck, kPack, kCheckBeforeOn };

  struct Task {
    Kind kind = Kind::kCheck;
    std::string id;
    std::string name;
    std::string version;
    std::filesystem::path folder;
    std::string disc;
    std::string zip;       // where to pack to
    std::string content{}; // as it was when the check began
  };

  struct Result {
    Task task;
    engine::i18n::Text failure; // why the work didn't come to its end
    engine::modcheck::Report report;
    std::vector<std::string> remarks; // for `Accept`
    std::string disc_note;            // why the disc wasn't used
    engine::modcheck::PackResult pack;
    bool saved = false; // the zip is where the player wants it
    std::string save_error;
    std::string update_file_error;

    std::size_t Count(engine::modcheck::Severity severity) const { return report.Count(severity); }
  };

  const engine::mods::ModFolder* Find(const std::string& id) const { return engine::mods::FindById(*host_.mods, id); }
  void Log(const std::string& text) const { host_.log("modtools: " + text); }
  void PackTo(const std::string& id, const std::string& zip);

  struct Waiting {
    std::string id;
    Checked done;
    UseNow use{}; // not set for a mod that is to go on
  };

  Task TaskFor(Kind kind, const engine::mods::ModFolder& mod) const;
  void Start(const Task& task);
  JobEnd<Result> Run(const Task& task, const StopFlag& stop) const;
  bool OpenDisc(const std::string& disc, const StopFlag& stop, port_disc::DiscLease& lease,
                engine::mods::LoadOptions& load, std::string& why) const;
  void Pack(const engine::modcheck::Options& check, Result& result) const;
  void TakeResult(Result result);
  void Enqueue(Waiting mod);
  void CheckNextWaiting();
  std::optional<Use> UseOfChecked() const; // nothing once there is none
  bool NobodyUsesChecked() const;
  bool KnowsRemarks() const;
  void Decide(const Task& task, bool may_be_used,
              std::vector<std::string> remarks = {}); // for all who wait for that mod
  void Close(bool may_be_used);
  void UseScriptAnswer();

  static engine::i18n::Text Verdict(const engine::modcheck::Report& report);
  static std::string DeepNote(const Result& result);

  void DrawResult(const modupd::Ui& ui) const;
  void DrawPacked(const modupd::Ui& ui) const;
  void DrawFindings(const modupd::Ui& ui) const;
  void DrawGroup(const modupd::Ui& ui, engine::modcheck::Category category, engine::modcheck::Severity severity,
                 const char* title) const;
  void DrawButtons(const modupd::Ui& ui);

  Host host_;
  Task running_;
  Result result_; // of the last task
  bool window_open_ = false;
  std::optional<bool> script_answer_;                      // whether the mod may be used; it waits for its window
  std::deque<Waiting> waiting_;                            // mods to be checked, one after the other
  std::optional<Waiting> checked_;                         // the one whose turn it is
  std::set<std::pair<std::string, std::string>> approved_; // ids and contents that need no further check
  engine::mods::CheckedMods known_;
  Job<Result> job_; // the last member: its work uses the others
};

} // namespace launcher::modtools

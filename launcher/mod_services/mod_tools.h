// Checks mods and packs them for others.
#pragma once

#include "engine/mods/checked_mods.h"
#include "engine/modupdate/pack.h"
#include "launcher/mod_services/host.h"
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

// Fingerprints of a mod's files with what a check remarked on them: one without the warnings of the game's loader and,
// if there are any, one with them. None when there is a problem, or no warning: then there is nothing to accept for
// good.
std::vector<std::string> RemarksIn(const engine::modcheck::Report& report);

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
};

engine::i18n::Text Verdict(const engine::modcheck::Report& report);

// All of it belongs to the UI thread; jobs get copies.
class Tools {
public:
  void Init(const ModHost& host);
  bool WaitPending() const; // until there is nothing left to do or the player has to answer
  bool Busy() const { return job_.Running() || AsksAboutUse(); }
  bool HasWindow() const { return window_open_; } // that the player has yet to read
  void Poll();
  void EndWork() { job_.Drop(); }
  void Draw(const modupd::Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void StartCheck(const std::string& id);
  void StartPack(const std::string& id); // asks where to

  // Why a mod is to be used.
  enum class Use {
    kSwitchOn,    // the player switches it on
    kIsOn,        // it is on, so the next game will use it
    kPlaythrough, // it is off, but the playthrough of the next game goes on with it
  };
  using Checked = std::function<void(bool may_be_used)>;
  // Both check a mod and ask the player if anything is found: one that he switches on, or one that the next game will
  // use. `done` learns the answer, perhaps at once. That of `BeforePlay` hears nothing if the player gives up playing.
  void BeforeOn(const std::string& id, Checked done) { CheckFirst({id, true, std::move(done)}); }
  void BeforePlay(const std::string& id, Checked done) { CheckFirst({id, false, std::move(done)}); }
  bool HasPending() const { return !waiting_.empty(); }          // while any `done` waits for its answer
  std::optional<Use> UseOfPending(const std::string& id) const;  // nothing when no answer about the mod is needed
  std::optional<Use> UseInNextGame(const std::string& id) const; // nothing for a mod that it leaves out

  // Remembers that the player has read these remarks and wants the mod all the same. The same remarks on the same files
  // aren't asked about again.
  void Accept(const std::string& id, const std::vector<std::string>& remarks);
  // Any thread. Opens the disc for as long as the work takes. That gets null when the disc can't be used, and `why`
  // says so.
  void WithDisc(const std::string& disc, const StopFlag& stop, std::string& why,
                const std::function<void(const engine::mods::LoadOptions* load)>& work) const;
  // Tells whether the mod may be used with the files that it has now.
  bool WasChecked(const engine::mods::ModFolder& mod) const;

private:
  // `CheckFirst` puts a mod in the queue, `CheckNextWaiting` starts its check, `TakeResult` opens the window if the
  // player has to be asked, and `Answer` calls `done`.
  struct Waiting {
    std::string id;
    bool is_switched_on = false; // by the player; if not, it is for the next game
    Checked done;
  };

  void Log(const std::string& text) const { host_.log("modtools: " + text); }
  void PackTo(const std::string& id, const std::string& zip);

  Task TaskFor(Kind kind, const engine::mods::ModFolder& mod) const;
  void Start(const Task& task);
  JobEnd<Result> Run(const Task& task, const StopFlag& stop) const;
  bool OpenDisc(const std::string& disc, const StopFlag& stop, port_disc::DiscLease& lease,
                engine::mods::LoadOptions& load, std::string& why) const;
  void Pack(const engine::modcheck::Options& check, Result& result) const;
  void TakeResult(Result result);
  void CheckFirst(Waiting mod);
  void CheckNextWaiting();
  bool AsksAboutUse() const { return window_open_ && result_.task.kind == Kind::kCheckBeforeOn; }
  void Decide(bool may_be_used); // about the mod that `result_` is of
  void Answer(const std::string& id, bool may_be_used);
  void Close(bool may_be_used);
  void GiveUpPlay();
  void UseScriptAnswer();
  void DrawButtons(const modupd::Ui& ui, Use use);

  ModHost host_;
  Task running_;
  Result result_; // of the last task
  bool window_open_ = false;
  std::optional<bool> script_answer_; // whether the mod may be used; it waits for its window
  std::deque<Waiting> waiting_;       // the first is being checked, or asked about, unless something else goes on
  engine::mods::CheckedMods known_;   // what the game may use
  // Ids and contents of those without a problem: until the launcher ends, they go on without another check.
  std::set<std::pair<std::string, std::string>> sound_;
  Job<Result> job_; // the last member: its work uses the others
};

} // namespace launcher::modtools

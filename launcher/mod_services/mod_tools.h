// Checks mods and packs them for others.
#pragma once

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

struct Host {
  std::filesystem::path mods_folder;
  const engine::modcheck::GameRules* rules = nullptr;
  const std::vector<engine::mods::ModFolder>* mods = nullptr;
  std::function<std::string()> disc_path; // empty: no disc is chosen
  // Both run on the thread that does the work. Not set: the game has no deeper check.
  std::function<bool(const std::string& disc, engine::mods::LoadOptions& out, std::string& error)> open_disc;
  std::function<void()> close_disc;
  std::function<void(const std::string& suggested_name, std::function<void(const std::string& path)> done)> choose_zip;
  std::function<void(const std::filesystem::path& path)> show_in_system;
  std::function<void(const std::string& id)> turn_on;
  std::function<void(const std::string& text)> notice;
  std::function<void(const std::string& text)> log;
  std::filesystem::path work_folder;
};

// All of it belongs to the UI thread; jobs get copies.
class Tools {
public:
  void Init(const Host& host); // which has every function set but those for the disc
  bool WaitPending() const;    // until there is nothing left to do or the player has to answer
  bool Busy() const { return job_.Running(); }
  void Poll();
  void Draw(const modupd::Ui& ui);
  void DoStep(const std::string& name, const std::string& argument, bool& ok);

  void StartCheck(const std::string& id);
  void StartPack(const std::string& id); // asks where to
  void BeforeOn(const std::string& id);  // checks a mod and switches it on
  // Only checks it, and asks the player if anything is found. `done` learns whether it may go on, perhaps at once.
  using Checked = std::function<void(bool may_go_on)>;
  void BeforeOn(const std::string& id, Checked done);

private:
  enum class Kind : std::int32_t { kCheck, kPack, kCheckBeforeOn };

  struct Task {
    Kind kind = Kind::kCheck;
    std::string id;
    std::string name;
    std::string version;
    std::filesystem::path folder;
    std::string disc;
    std::string zip; // where to pack to

    std::string VersionKey() const { return id + "|" + version; }
  };

  struct Result {
    Task task;
    std::string failure; // why the work didn't come to its end
    engine::modcheck::Report report;
    std::string disc_note; // why the disc wasn't used
    engine::modcheck::PackResult pack;
    bool saved = false; // the zip is where the player wants it
    std::string save_error;
    std::string update_file_error;

    std::size_t Count(engine::modcheck::Severity severity) const { return report.Count(severity); }
  };

  const engine::mods::ModFolder* Find(const std::string& id) const { return engine::mods::FindById(*host_.mods, id); }
  void Log(const std::string& text) const { host_.log("modtools: " + text); }
  void PackTo(const std::string& id, const std::string& zip);

  void Start(Kind kind, const engine::mods::ModFolder& mod, const std::string& zip);
  JobEnd<Result> Run(const Task& task, const StopFlag& stop) const;
  bool OpenDisc(const std::string& disc, port_disc::DiscLease& lease, engine::mods::LoadOptions& load,
                std::string& why) const;
  void Pack(const engine::modcheck::Options& check, Result& result) const;
  void TakeResult(Result result);
  void CheckNextWaiting();
  void Close(bool switch_on);
  void UseScriptAnswer();

  static std::string Verdict(const engine::modcheck::Report& report);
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
  std::optional<bool> script_answer_;                   // whether to switch on; it waits for its window
  std::deque<std::pair<std::string, Checked>> waiting_; // mods to be switched on, once they are checked
  Checked checked_;                                     // of the one whose turn it is
  std::set<std::string> approved_;                      // versions that need no further check
  Job<Result> job_;                                     // the last member: its work uses the others
};

} // namespace launcher::modtools

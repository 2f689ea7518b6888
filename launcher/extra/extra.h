// Making assets from other games' discs: the check of a chosen disc, one run of a converter, and what is made already.
#pragma once

#include "launcher/extra/made_folders.h"
#include "launcher/game/game_info.h"
#include "launcher/sys/job.h"

#include <algorithm>
#include <mutex>

namespace launcher::sys {
struct Process;
}

namespace launcher::extra {

struct Status {
  enum State : std::int32_t { kNotMade, kReady, kOutOfDate, kNoConverter };

  State state = kNotMade;
  std::int32_t count = 0;
  std::string version;
  Text short_line;
  Text explanation;
  bool unfinished = false; // a stopped run goes on with it
};

// What is made of a source, and whether it can be made anew.
struct Findings {
  std::filesystem::path converter;
  bool converter_present = false;
  std::string converter_version;
  Status status;
  std::vector<Status> products; // in the source's order
  std::vector<std::string> names;

  bool Unfinished() const { return std::ranges::any_of(products, &Status::unfinished); }
};

class DiscCheck {
public:
  enum State : int { kNothing, kChecking, kRight, kOtherGame, kUnreadable };

  // Waits until the earlier check has ended.
  void Start(const GameInfo::ExtraSource& source, const std::string& path, const GameInfo::ExtraAssets& assets);
  void Poll();
  State state() const { return answer_.state; }
  const Text& message() const { return answer_.message; }
  const std::string& path() const { return path_; } // the file that is, or was, checked

private:
  struct Answer {
    State state = kNothing;
    Text message;
  };

  Answer answer_;
  std::string path_;
  Job<Answer> job_;
};

struct MakeRequest {
  std::filesystem::path program;
  std::vector<std::string> arguments;
  MadeFolders folders;
  std::filesystem::path data_folder; // the player's: a converter lies too deep to find a portable one by itself
};

class MakeJob {
public:
  enum Phase : std::int32_t { kIdle, kRunning, kDone, kFailed, kWrongDisc, kCancelled };

  struct Snapshot {
    Phase phase = kIdle;
    std::uint64_t step = 0;
    std::uint64_t steps = 0;
    std::string text;
    std::string stage;
    std::uint64_t stage_from = 0; // percent of the whole run
    std::uint64_t stage_to = 100;
    std::uint64_t made = 0;
    std::uint64_t not_made = 0;
    std::uint64_t bytes = 0;
    Text message;
  };

  // Gives false, with a sentence in `error`, when the converter doesn't start.
  bool Start(const MakeRequest& request, Text& error);
  void Cancel() { job_.Stop(); }
  bool Poll(); // true once, when the run has ended
  bool running() const { return job_.Running(); }
  Snapshot Get() const;

private:
  JobEnd<> Run(sys::Process* converter, const StopFlag& stop);
  void End(Phase phase, const Text& message);

  std::atomic<bool> wrong_disc_{false}; // the run failed because of the disc
  mutable std::mutex mutex_;            // guards the snapshot
  Snapshot snapshot_;
  Job<> job_;
};

} // namespace launcher::extra

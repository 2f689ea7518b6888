// Making assets from other games' discs: the check of a chosen disc, one run of a converter, and what is made already.
#pragma once

#include "launcher/game_info.h"

#include <mutex>
#include <thread>

namespace launcher::sys {
struct Process;
}

namespace launcher::extra {

struct Status {
  enum State : std::int32_t { kNotMade, kReady, kOutOfDate, kNoConverter };

  State state = kNotMade;
  std::int32_t count = 0;
  std::string version;
  std::string short_line;
  std::string explanation;
};

// Of the further things that a run makes.
struct SecondStatus {
  Status::State state = Status::kNotMade;
  std::string short_line;
  std::string explanation;
  std::int32_t species = 0;
};

class DiscCheck {
public:
  enum State : int { kNothing, kChecking, kRight, kOtherGame, kUnreadable };

  ~DiscCheck() {
    if (thread_.joinable()) thread_.join();
  }

  // Waits for the check before this one.
  void Start(const GameInfo::ExtraSource& source, const std::string& path, const GameInfo::ExtraAssets& assets);
  State state() const { return state_; }
  std::string message() const;
  std::string path() const; // of the file that is, or was, checked

private:
  std::thread thread_;
  std::atomic<State> state_{kNothing};
  mutable std::mutex mutex_; // guards the next two
  std::string message_;
  std::string path_;
};

struct MakeRequest {
  std::filesystem::path program;
  std::vector<std::string> arguments;
  std::filesystem::path out;
  std::filesystem::path out2; // these two may be empty
  std::filesystem::path out3;
  std::filesystem::path output_file; // takes what the converter says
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
    std::uint64_t second_count = 0;
    std::uint64_t bytes = 0;
    std::string message;
  };

  ~MakeJob() {
    Cancel();
    if (thread_.joinable()) thread_.join();
  }

  // False with a sentence in `error` when the converter doesn't start.
  bool Start(const MakeRequest& request, std::string& error);
  void Cancel() { cancel_requested_ = true; }
  bool running() const { return running_; }
  Snapshot Get() const;

private:
  void Run(const MakeRequest& request, sys::Process* converter);

  std::thread thread_;
  std::atomic<bool> running_{false};
  std::atomic<bool> cancel_requested_{false};
  mutable std::mutex mutex_; // guards the snapshot
  Snapshot snapshot_;
};

} // namespace launcher::extra

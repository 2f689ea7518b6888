// Does slow work on a thread of its own. The work ends as done, failed with a sentence, or stopped, and whoever takes
// the result has to say what becomes of each.
#pragma once

#include "base/crash_stack.h"
#include "engine/i18n/text.h"
#include "launcher/sys/stop_flag.h"

#include <chrono>
#include <exception>
#include <functional>
#include <future>
#include <string>
#include <variant>

namespace launcher {

struct JobDone {}; // the result of work that has no other
struct JobFailed {
  engine::i18n::Text sentence;
};
struct JobStopped {};

template <typename Result = JobDone>
using JobEnd = std::variant<JobStopped, JobFailed, Result>;

// Describes the exception that is being handled, and logs it.
JobFailed UnexpectedFailure();

// One thread owns a job and makes all calls. Declare a job behind the members that its work uses.
template <typename Result = JobDone>
class Job {
public:
  // An exception counts as a failure. Return `JobStopped` only if the work was stopped before it was done.
  using Work = std::function<JobEnd<Result>(const StopFlag& stop)>;

  ~Job() { Drop(); }

  // Drops the work that still runs.
  void Start(Work work) {
    Drop();
    try {
      end_ = std::async(std::launch::async, [this, work = std::move(work)] {
        const base::CrashStack stack;
        return work(stop_);
      });
    } catch (...) { // there is no thread to be had
      std::promise<JobEnd<Result>> refusal;
      refusal.set_exception(std::current_exception());
      end_ = refusal.get_future();
    }
  }

  // Stays true until `Take` has handed over the end.
  bool Running() const { return end_.valid(); }

  void Stop() { stop_ = Running(); }

  // Stops the work and waits for it. Nobody hears how it ended.
  void Drop() {
    Stop();
    if (Running()) end_.wait();
    end_ = {};
    stop_ = false;
  }

  // Calls one of the three functions once the work has ended. It may start the next work. Returns false while there is
  // nothing to take.
  bool Take(const std::function<void(Result result)>& done,
            const std::function<void(const engine::i18n::Text& sentence)>& failed,
            const std::function<void()>& stopped) {
    if (!Running() || end_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return false;
    JobEnd<Result> end = End();
    if (Result* const result = std::get_if<Result>(&end)) {
      done(std::move(*result));
    } else if (const JobFailed* const failure = std::get_if<JobFailed>(&end)) {
      failed(failure->sentence);
    } else {
      stopped();
    }
    return true;
  }

private:
  JobEnd<Result> End() {
    try {
      return end_.get();
    } catch (...) {
      return UnexpectedFailure();
    }
  }

  StopFlag stop_{false};
  std::future<JobEnd<Result>> end_;
};

// Runs an action at the end of its scope, however that is left.
class AtEnd {
public:
  explicit AtEnd(std::function<void()> action) : action_(std::move(action)) {}
  ~AtEnd() { action_(); }
  AtEnd(const AtEnd&) = delete;
  AtEnd& operator=(const AtEnd&) = delete;

private:
  std::function<void()> action_;
};

} // namespace launcher

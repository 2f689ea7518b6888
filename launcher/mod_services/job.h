// Slow work of one of the launcher's services: one job at a time, whose result comes back to the UI thread.
#pragma once

#include "launcher/game_info.h"
#include "launcher/sys/text.h"

#include <chrono>
#include <exception>
#include <functional>
#include <future>
#include <optional>

namespace launcher {

template <typename Result>
class Job {
public:
  // Waits for the end of the work, which should look at `stop`.
  ~Job() { stop = true; }

  // Until the result is taken.
  bool Running() const { return result_.valid(); }

  void Start(std::function<Result()> work) {
    stop = false;
    result_ = std::async(std::launch::async, std::move(work));
  }

  // The result, once. Work that failed unexpectedly has an empty one.
  std::optional<Result> Take() {
    if (!Running() || result_.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return std::nullopt;
    try {
      return result_.get();
    } catch (const std::exception& error) {
      Log(std::string("background work failed: ") + error.what());
      return Result{};
    }
  }

  StopFlag stop{false};

private:
  std::future<Result> result_;
};

} // namespace launcher

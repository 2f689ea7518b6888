// Keeps the player's status in the Discord app on the same computer up to date. The app may be missing, come later, be
// restarted or be slow: nobody waits for it, since a thread does all the work.
#pragma once

#include "engine/presence/messages.h"

#include <chrono>
#include <memory>
#include <thread>

namespace engine::presence {

struct Config {
  std::string client_id;     // the launcher's pictures are registered under this id
  std::string test_endpoint; // the only socket to try: a path, or a name in the temporary folder
  std::chrono::milliseconds min_send_interval{15'000};
  std::chrono::milliseconds retry{30'000};
  std::chrono::milliseconds slow_retry{300'000}; // the wait after `fast_retries` failures in a row
  std::int32_t fast_retries = 10;
  std::chrono::milliseconds io_timeout{2'000};
  std::chrono::milliseconds stop_wait{3'000};
  bool log = false; // writes to standard error
};

class Client {
public:
  Client();
  ~Client();
  Client(const Client&) = delete;
  Client& operator=(const Client&) = delete;

  // All of these return at once; `Stop` may take `stop_wait` to clear the status.
  void Start(const Config& config);
  void Set(const Activity& activity);
  void Clear();
  void Stop();

  bool Running() const { return worker_ != nullptr; }
  bool Connected() const;

private:
  class Impl;

  std::shared_ptr<Impl> worker_; // shared with the thread, which may end later
  std::thread thread_;
};

} // namespace engine::presence

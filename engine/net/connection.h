// Brings two players with the same room code together and carries their messages. A thread of its own does all the
// work on the network; any other may ask, and never waits for it except in `close`.
#pragma once

#include "engine/net/status.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <string_view>
#include <thread>

namespace zorvnet {

class Connection {
public:
  // Uses the public helper servers.
  static ConnectionConfig defaultConfig();

  ~Connection() { close(); }

  // A connection runs once. When this says false at the first call, the status tells why.
  bool start(std::string_view room_code, const ConnectionConfig& config);
  ConnectionStatus status() const;

  // False unless connected, and for a message that is too long or finds no room.
  bool send(base::ByteView message, bool reliable);
  // Takes the next message that has arrived, also after the end.
  bool receive(base::Bytes& message, bool* reliable = nullptr);

  // Gives what was sent up to a second to arrive, says goodbye, and waits for the thread.
  void close();

private:
  class Worker;

  void run(const std::string& room_code, ConnectionConfig config);
  void Fail(Failure failure); // needs the lock

  mutable std::mutex lock_; // guards all but the last two
  ConnectionStatus status_;
  std::deque<Msg> outbox_;
  std::uint64_t outbox_bytes_ = 0;
  std::deque<Msg> inbox_;
  std::thread worker_;
  std::mutex closing_; // held while waiting for the worker, so that a second caller waits too
  std::atomic<bool> stop_ = false;
};

} // namespace zorvnet

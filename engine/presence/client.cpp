/*
 * Keeps one thread that finds Discord's socket, shakes hands and sends the latest wanted activity.
 * `Client` only stores wishes and the request to stop in `Impl`, under a mutex; the thread looks
 * at them once a turn and does all socket work without the lock. Each turn connects if needed,
 * takes what the app has sent, and then sends the wish if it is new and the last message is long
 * enough ago. A lost connection forgets what was shown, so the wish is sent again on the next one.
 */
#include "engine/presence/client.h"

#include "base/crash_stack.h"
#include "base/environment.h"
#include "base/text.h"
#include "engine/presence/link.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <optional>
#include <system_error>
#include <utility>
#include <vector>

namespace engine::presence {
namespace {

using base::Environment;
using Clock = std::chrono::steady_clock;

// Also the longest time before an idle thread sees a new wish, since `Want` doesn't wake it.
constexpr milliseconds kTurn{200};
// Caps the wait after a lost connection: with the default `retry` of 30 seconds the thread tries
// again after 3, as the app may just be restarting.
constexpr milliseconds kLongestWaitAfterDrop{3'000};

// Lists where the app may listen: in the folders for sockets, and below them in those of its sandboxed installations.
std::vector<std::string> Candidates(const std::string& test_endpoint) {
  // A test endpoint replaces the whole list, so a test can't reach a real app by accident.
  if (test_endpoint.find('/') != test_endpoint.npos) return {test_endpoint};
  if (!test_endpoint.empty()) {
    const std::string folder = Environment("TMPDIR");
    return {(folder.empty() ? "/tmp" : folder) + "/" + test_endpoint};
  }

  std::vector<std::string> bases;
  for (std::string folder : {Environment("XDG_RUNTIME_DIR"), Environment("TMPDIR"), Environment("TMP"),
                             Environment("TEMP"), std::string("/tmp")}) {
    while (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
    // The same folder is often named by several variables. Slashes at the end are gone by now, so
    // "/tmp/" and "/tmp" count as one.
    if (!folder.empty() && std::find(bases.begin(), bases.end(), folder) == bases.end()) bases.push_back(folder);
  }
  std::vector<std::string> paths;
  for (const std::string& folder : bases) {
    for (const char* const below : {"", "/snap.discord", "/snap.discord-canary", "/app/com.discordapp.Discord",
                                    "/app/com.discordapp.DiscordCanary", "/app/com.discordapp.DiscordPTB"}) {
      // Ten sockets in each of six places make 60 paths for a folder. The order matters, because
      // the first one that completes the handshake is taken.
      for (int i = 0; i < 10; ++i) paths.push_back(folder + below + "/discord-ipc-" + std::to_string(i));
    }
  }
  return paths;
}

bool Contains(const std::string& text, std::string_view part) { return text.find(part) != text.npos; }

} // namespace

// Holds the thread and what it shares with the client. It may outlive both, so it uses nothing that ends with the
// program.
class Client::Impl {
public:
  explicit Impl(const Config& config)
      : config_(config), candidates_(Candidates(config.test_endpoint)), link_(config.io_timeout) {}

  bool connected() const { return connected_; }

  // Replaces the wish before it: of two calls within one turn only the second is ever seen. An
  // empty one asks for the status to be cleared.
  void Want(std::optional<Activity> activity) {
    const std::lock_guard lock(mutex_);
    desired_ = std::move(activity);
  }

  // False when the thread hasn't ended in time.
  bool Stop() {
    // The wait gives the mutex back, which the thread needs to see the request and to report its
    // end. Both sides wait on `changed_`, each for its own flag.
    std::unique_lock lock(mutex_);
    stop_requested_ = true;
    changed_.notify_all();
    return changed_.wait_for(lock, config_.stop_wait, [&] { return finished_; });
  }

  void Work() {
    const base::CrashStack stack;
    // An exception that left the thread would end the whole program. Here it ends only the status,
    // and the steps below still let `Stop` return.
    try {
      while (Turn()) {
      }
    } catch (const std::exception& error) {
      Log("ended", error.what());
    }
    // Closes first, because the program may go on to its end as soon as `finished_` is seen.
    link_.Close();
    connected_ = false;
    const std::lock_guard lock(mutex_);
    finished_ = true;
    changed_.notify_all();
  }

private:
  // Does one turn of the thread's work; false after the last one.
  bool Turn() {
    std::optional<Activity> desired;
    {
      std::unique_lock lock(mutex_);
      // Sleeps for one turn unless a stop is asked for, which wakes it at once.
      if (changed_.wait_for(lock, kTurn, [&] { return stop_requested_; })) {
        // Sending may wait for the app, and `Want` and `Stop` must not be held up by that. This
        // last clearing doesn't go through `IsDue`, so no send interval delays it.
        lock.unlock();
        if (connected_) Send(std::nullopt);
        return false;
      }
      desired = desired_;
    }
    if (!connected_ && !Reconnect()) return true;
    // Comes before sending, so that a connection closed since the last turn is noticed before a
    // message is lost on it.
    Pump();
    if (connected_ && IsDue(desired)) Send(desired);
    // Reached without a connection only if it was lost in this very turn; failed attempts have
    // returned above, with a wait of their own.
    if (!connected_) next_attempt_ = Clock::now() + std::min(config_.retry, kLongestWaitAfterDrop);
    return true;
  }

  bool Reconnect() {
    if (Clock::now() < next_attempt_) return false;
    if (TryConnect()) {
      failures_ = 0;
      return true;
    }
    ++failures_;
    // With the defaults, failures 1 to 9 are each followed by 30 seconds and those from the tenth
    // on by 300, until a connection succeeds.
    next_attempt_ = Clock::now() + (failures_ >= config_.fast_retries ? config_.slow_retry : config_.retry);
    // Logged for the first failure in a row only, or a missing app would fill the log.
    if (failures_ == 1) {
      Log(access_denied_ ? "Discord may be running as administrator (access to its connection was denied); run it "
                           "normally to show the status; trying again later"
                         : "no chat program found; trying again later");
    }
    return false;
  }

  bool TryConnect() {
    access_denied_ = false;
    for (const std::string& path : candidates_) {
      if (const int error = link_.Open(path); error != 0) {
        // Stays set when later paths are merely missing, so one denied socket is enough to choose
        // the other message.
        access_denied_ |= error == EACCES || error == EPERM;
        if (!config_.test_endpoint.empty()) Log("cannot open", path + " (error " + std::to_string(error) + ")");
        continue;
      }
      Log("connecting", path);
      // Something else may listen on the path, so an open socket counts only once it has answered.
      // Otherwise the next path is tried.
      if (ShakeHands()) {
        connected_ = true;
        used_ = false;
        Log("ready");
        return true;
      }
      link_.Close();
    }
    return false;
  }

  bool ShakeHands() {
    if (!link_.Send(Opcode::kHandshake, BuildHandshake(config_.client_id))) return false;
    // Other frames may come before the expected one and are skipped. The deadline is checked
    // between reads, so a read begun just before it can still wait for its own `io_timeout`.
    const Clock::time_point deadline = Clock::now() + config_.io_timeout;
    Frame frame;
    while (Clock::now() < deadline && link_.Read(frame, config_.io_timeout) == Link::Result::kFrame) {
      if (frame.opcode == Opcode::kClose) return false;
      if (frame.opcode == Opcode::kFrame && Contains(frame.text, "READY")) return true;
    }
    return false;
  }

  // Tells whether the app has to be told. A new connection shows nothing, so there is nothing to clear. Quick changes
  // wait, or the app would ignore them.
  bool IsDue(const std::optional<Activity>& desired) const {
    // Once this connection has been used, anything that differs from the last message is due, a
    // clearing included.
    if (used_ ? desired == last_sent_ : !desired.has_value()) return false;
    // `last_sent_at_` outlives a lost connection, so the interval holds across a reconnect too.
    // With 15 seconds, a change 4 seconds after a message waits 11 more, and only the newest wish
    // goes out.
    return !last_sent_at_ || Clock::now() - *last_sent_at_ >= config_.min_send_interval;
  }

  void Send(const std::optional<Activity>& activity) {
    const auto pid = static_cast<std::uint32_t>(getpid());
    ++nonce_;
    const std::string message = activity ? BuildSetActivity(*activity, pid, nonce_) : BuildClearActivity(pid, nonce_);
    // Nothing is noted as sent, so the same wish is due again after the next connection.
    if (!link_.Send(Opcode::kFrame, message)) return Drop("write failed");
    // Noted before the answer is read: an activity that the app refuses is not sent over and over.
    last_sent_ = activity;
    last_sent_at_ = Clock::now();
    used_ = true;
    if (activity) {
      Log("activity sent", activity->details + " / " + activity->state);
    } else {
      Log("activity cleared");
    }
    ReadAnswers();
  }

  void ReadAnswers() {
    constexpr int kMostAnswers = 4;
    constexpr std::size_t kLongestShown = 200;
    Frame frame;
    for (int i = 0; i < kMostAnswers; ++i) {
      // Only the first read waits; the others take what has already arrived. An answer that comes
      // later is picked up by `Pump`.
      const Link::Result result = link_.Read(frame, i == 0 ? config_.io_timeout : milliseconds(0));
      if (result == Link::Result::kNothing) return;
      if (result == Link::Result::kBroken || frame.opcode == Opcode::kClose) return Drop("closed after a send");
      if (frame.opcode == Opcode::kPing && !Pong(frame)) return;
      if (frame.opcode != Opcode::kFrame) continue;
      if (Contains(frame.text, "\"evt\":\"ERROR\"")) Log("refused", frame.text.substr(0, kLongestShown));
      if (Contains(frame.text, "\"cmd\":\"SET_ACTIVITY\"")) return;
    }
  }

  // Takes what the app sent without being asked.
  void Pump() {
    // Limits one turn, so an app that keeps talking can't hold the thread here. What is left is
    // read in the next turn.
    constexpr int kMostFrames = 8;
    Frame frame;
    for (int i = 0; i < kMostFrames; ++i) {
      const Link::Result result = link_.Read(frame, milliseconds(0));
      if (result == Link::Result::kNothing) return;
      if (result == Link::Result::kBroken || frame.opcode == Opcode::kClose) return Drop("closed by the other side");
      if (frame.opcode == Opcode::kPing && !Pong(frame)) return;
    }
  }

  // Sends the ping's text back unchanged. False means that the connection has been dropped, so the
  // caller must stop reading.
  bool Pong(const Frame& ping) {
    if (link_.Send(Opcode::kPong, ping.text)) return true;
    Drop("write failed");
    return false;
  }

  // Leaves the time of the last message and the nonce alone. With `used_` and `last_sent_` reset,
  // a wished activity counts as new again.
  void Drop(const char* reason) {
    link_.Close();
    connected_ = false;
    used_ = false;
    last_sent_.reset();
    Log("disconnected", reason);
  }

  void Log(const char* text, const std::string& detail = "") const {
    if (config_.log) std::fprintf(stderr, "[presence] %s%s%s\n", text, detail.empty() ? "" : ": ", detail.c_str());
  }

  const Config config_;
  const std::vector<std::string> candidates_;
  std::atomic<bool> connected_{false}; // the app has answered

  std::mutex mutex_; // guards the next four
  std::condition_variable changed_;
  bool stop_requested_ = false;
  bool finished_ = false;
  std::optional<Activity> desired_;

  // Only the thread uses what follows.
  Link link_;
  // Empty both after a clearing and before the first message; `used_` tells these apart.
  std::optional<Activity> last_sent_;
  std::optional<Clock::time_point> last_sent_at_;
  bool used_ = false; // this connection has shown something
  Clock::time_point next_attempt_;
  std::int32_t failures_ = 0; // failed connections in a row
  std::uint32_t nonce_ = 0;
  bool access_denied_ = false;
};

Client::Client() = default;
// Destroying a thread that is neither joined nor detached would end the program.
Client::~Client() { Stop(); }

// While a worker exists, a second call changes nothing, not even the settings.
void Client::Start(const Config& config) {
  if (Running()) return;
  auto worker = std::make_shared<Impl>(config);
  try {
    // The lambda holds its own share of `Impl`, which keeps it alive if the thread outlives the
    // client. `worker_` is set only after the thread has started, so a failure leaves the client
    // not running.
    thread_ = std::thread([worker] { worker->Work(); });
  } catch (const std::system_error&) {
    return; // the status isn't worth bothering the player
  }
  worker_ = std::move(worker);
}

// Without a worker the activity is dropped, not kept for a later `Start`.
void Client::Set(const Activity& activity) {
  if (worker_) worker_->Want(activity);
}

void Client::Clear() {
  if (worker_) worker_->Want(std::nullopt);
}

void Client::Stop() {
  // Empties `worker_` first, so `Running` is false from here on and another call returns at once.
  const std::shared_ptr<Impl> worker = std::exchange(worker_, nullptr);
  if (!worker) return;
  if (worker->Stop()) {
    thread_.join();
  } else {
    // A thread stuck beyond `stop_wait` is left to itself rather than holding up the program.
    thread_.detach();
  }
}

bool Client::Connected() const { return worker_ && worker_->connected(); }

} // namespace engine::presence

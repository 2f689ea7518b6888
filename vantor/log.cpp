#include "vantor/log.h"

#include "base/text.h"
#include "vantor/log_files.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <unistd.h>

namespace vantor {
namespace {

struct LevelLook {
  std::string_view name;
  const char* highlight;
};
constexpr std::array<LevelLook, 6> kLevels = {{{"TRACE", "\x1B[90m"},
                                               {"DEBUG", "\x1B[36m"},
                                               {"INFO", "\x1B[0m"},
                                               {"WARNING", "\x1B[33m"},
                                               {"ERROR", "\x1B[31m"},
                                               {"FATAL", "\x1B[1;31m"}}};

const LevelLook& look_of(LogLevel level) {
  static constexpr LevelLook kUnknown = {"??", "\x1B[0m"};
  const auto number = static_cast<std::size_t>(level);
  return number < kLevels.size() ? kLevels[number] : kUnknown;
}

} // namespace

std::string_view to_string(LogLevel level) { return look_of(level).name; }

std::optional<LogLevel> level_from_string(std::string_view text) {
  if (base::SameIgnoringCase(text, "WARN")) return LogLevel::WARNING;
  for (std::size_t i = 0; i < kLevels.size(); ++i) {
    if (base::SameIgnoringCase(text, kLevels[i].name)) return static_cast<LogLevel>(i);
  }
  return std::nullopt;
}

namespace log {
namespace {

constexpr std::size_t kBootstrapCapacity = 1024;

using Filter = std::function<bool(const Message&)>;

struct StoredMessage {
  LogLevel level;
  std::string module;
  std::string text;

  explicit StoredMessage(const Message& message) : level(message.level), module(message.module), text(message.text) {}
  Message view() const { return {level, module, text}; }
};

// Drops the oldest beyond `capacity`.
void remember(std::deque<StoredMessage>& messages, std::uint64_t capacity, const Message& message) {
  if (capacity == 0) return;
  messages.emplace_back(message);
  while (messages.size() > capacity) messages.pop_front();
}

// Everything in here is guarded by `mutex`, and every function expects it to be held.
struct State {
  std::mutex mutex;
  Options options;
  std::shared_ptr<const Filter> filter;
  LogLevel level = LogLevel::INFO;
  std::vector<std::pair<std::string, LogLevel>> module_levels;
  detail::LogFile file;
  std::deque<StoredMessage> ring;
  std::deque<StoredMessage> bootstrap;
  std::vector<std::shared_ptr<Sink>> sinks;
  bool highlight = false;
  bool initialized = false;

  LogLevel level_of(std::string_view module) const {
    LogLevel found = level;
    std::size_t longest = 0;
    for (const auto& [prefix, module_level] : module_levels) {
      if (!module.starts_with(prefix) || prefix.size() < longest) continue;
      longest = prefix.size();
      found = module_level;
    }
    return found;
  }

  bool flushes(LogLevel message_level) const { return message_level >= options.flush_level; }

  void write_console(const Message& message) const {
    if (!options.console) return;
    std::FILE* stream = message.level >= LogLevel::ERROR ? stderr : stdout;
    const LevelLook& look = look_of(message.level);
    std::fprintf(stream, "%s[%.*s | %.*s]%s ", highlight ? look.highlight : "", static_cast<int>(look.name.size()),
                 look.name.data(), static_cast<int>(message.module.size()), message.module.data(),
                 highlight ? "\x1B[0m" : "");
    std::fwrite(message.text.data(), 1, message.text.size(), stream);
    std::fputc('\n', stream);
    if (flushes(message.level)) std::fflush(stream);
  }

  void write_file(const Message& message, bool flush_now) const {
    if (file.stream == nullptr) return;
    const std::string_view name = to_string(message.level);
    std::fprintf(file.stream, "[%.*s | %.*s] ", static_cast<int>(name.size()), name.data(),
                 static_cast<int>(message.module.size()), message.module.data());
    std::fwrite(message.text.data(), 1, message.text.size(), file.stream);
    std::fputc('\n', file.stream);
    if (flush_now) std::fflush(file.stream);
  }

  // Writes the message to every output but the console.
  void record(const Message& message) {
    const bool flush_now = flushes(message.level);
    write_file(message, flush_now);
    remember(ring, options.ring_capacity, message);
    for (const auto& sink : sinks) {
      sink->write(message);
      if (flush_now) sink->flush();
    }
  }

  void write(const Message& message) {
    write_console(message);
    if (initialized) {
      record(message);
    } else {
      remember(bootstrap, kBootstrapCapacity, message);
    }
  }

  void flush() const {
    if (options.console) {
      std::fflush(stdout);
      std::fflush(stderr);
    }
    if (file.stream != nullptr) std::fflush(file.stream);
    for (const auto& sink : sinks) sink->flush();
  }

  void close_file();
  void update_min_level() const;
};

// This object is never destroyed: threads and exit handlers log to the very end.
State& state() {
  static State& instance = *new State;
  return instance;
}

// These are read without the lock. A stale value only costs a lock, or lets one message through to the exact test.
constinit std::atomic<LogLevel> min_level = LogLevel::TRACE;
constinit std::atomic<bool> init_done = false;
constinit std::atomic<int> open_descriptor = -1;

void State::close_file() {
  if (file.stream == nullptr) return;
  open_descriptor = -1;
  std::fclose(file.stream);
  file = {};
}

void State::update_min_level() const {
  LogLevel lowest = level;
  for (const auto& entry : module_levels) lowest = std::min(lowest, entry.second);
  min_level = lowest;
}

// Hands what was logged before `init` to the outputs that didn't exist yet.
void replay(const std::deque<StoredMessage>& messages, const Filter& filter) {
  State& log = state();
  for (const StoredMessage& stored : messages) {
    const Message message = stored.view();
    if (!detail::enabled(message.level, message.module) || (filter && filter(message))) continue;
    const std::lock_guard lock(log.mutex);
    log.record(message);
  }
}

} // namespace

void init(const Options& options) {
  State& log = state();
  std::deque<StoredMessage> earlier;
  {
    const std::lock_guard lock(log.mutex);
    log.close_file();
    log.options = options;
    if (log.options.file_prefix.empty()) log.options.file_prefix = "vantor";
    log.filter = options.filter ? std::make_shared<const Filter>(options.filter) : nullptr;
    log.level = options.level;
    log.ring.clear();
    log.update_min_level();
    log.highlight = isatty(STDOUT_FILENO) == 1;
    log.initialized = true;
    earlier.swap(log.bootstrap);
    if (!options.directory.empty()) log.file = detail::open_log_file(log.options);
    if (log.file.stream != nullptr) open_descriptor = fileno(log.file.stream);
  }
  init_done = true;
  replay(earlier, options.filter);

  const std::lock_guard lock(log.mutex);
  log.write_file({LogLevel::INFO, "vantor::log", "File logging initialized"}, true);
}

void shutdown() {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  log.flush();
  log.close_file();
}

void flush() {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  log.flush();
}

LogLevel level() {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  return log.level;
}

void set_level(LogLevel level) {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  log.level = level;
  log.update_min_level();
}

void set_module_level(std::string_view module, LogLevel level) {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  const auto entry = std::find_if(log.module_levels.begin(), log.module_levels.end(),
                                  [module](const auto& candidate) { return candidate.first == module; });
  if (entry != log.module_levels.end()) {
    entry->second = level;
  } else {
    log.module_levels.emplace_back(module, level);
  }
  log.update_min_level();
}

void clear_module_levels() {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  log.module_levels.clear();
  log.update_min_level();
}

void add_sink(std::shared_ptr<Sink> sink) {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  log.sinks.push_back(std::move(sink));
}

void visit_ring(const std::function<void(const Message&)>& visitor) {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  for (const StoredMessage& message : log.ring) visitor(message.view());
}

const char* file_path() {
  State& log = state();
  const std::lock_guard lock(log.mutex);
  return log.file.stream != nullptr ? log.file.path.c_str() : nullptr;
}

int file_descriptor() { return open_descriptor; }

namespace detail {

bool enabled(LogLevel level, std::string_view module) {
  if (level == LogLevel::FATAL || !init_done) return true;
  if (level < min_level) return false;
  State& log = state();
  const std::lock_guard lock(log.mutex);
  return level >= log.level_of(module);
}

void write(LogLevel level, std::string_view module, std::string_view text) {
  const Message message{level, module, text};
  State& log = state();
  std::unique_lock lock(log.mutex);
  if (const std::shared_ptr<const Filter> filter = log.filter; filter && level != LogLevel::FATAL) {
    // Ask the filter without the lock, for it may take its time. The copy outlives a concurrent `init`.
    lock.unlock();
    if ((*filter)(message)) return;
    lock.lock();
  }
  log.write(message);
}

void write_fatal(std::string_view module, std::string_view text) {
  State& log = state();
  std::unique_lock lock(log.mutex);
  log.write({LogLevel::FATAL, module, text});
  log.flush();
  const std::function<void(std::string_view)> handler = log.options.fatal_handler;
  lock.unlock();
  if (handler) handler(text);
  std::abort();
}

} // namespace detail
} // namespace log
} // namespace vantor

// The process's log. Each message has a level and a module, and goes to the console, a file, a ring of recent messages
// and the program's own sinks. Any thread may log. Before `log::init`, messages are printed at once and kept for the
// other outputs.
#pragma once

#include "vantor/duvire_log_level.h"

#include <fmt/format.h>

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vantor {

enum class LogLevel : std::uint32_t { TRACE, DEBUG, INFO, WARNING, ERROR, FATAL };

std::string_view to_string(LogLevel level);
// Reads a level's name in any letter case, and "WARN" too.
std::optional<LogLevel> level_from_string(std::string_view text);

namespace log {

// A message points into the caller's data, which lasts during the call only.
struct Message {
  LogLevel level;
  std::string_view module;
  std::string_view text;
};

struct Options {
  LogLevel level = LogLevel::INFO;
  LogLevel flush_level = LogLevel::WARNING; // messages of this level and above are flushed
  bool console = true;
  std::filesystem::path directory{}; // an empty path means no log file
  std::string file_prefix = "vantor";
  std::vector<std::string> legacy_prefixes{}; // older files with these prefixes are pruned too
  std::uint32_t max_files = 10;               // this counts the new file
  std::uint64_t max_total_bytes = 100 << 20;
  std::uint64_t ring_capacity = 1024;
  std::function<bool(const Message&)> filter{}; // true drops the message; never asked about FATAL
  std::function<void(std::string_view)> fatal_handler{};
};

// Sinks are called one at a time, with the log locked: a sink must not log.
class Sink {
public:
  virtual ~Sink() = default;
  virtual void write(const Message& message) = 0;
  virtual void flush() = 0;
};

// Starts a new log file and empties the ring. A further call keeps sinks and module levels.
void init(const Options& options);
// Closes the log file. The other outputs go on.
void shutdown();
void flush();

LogLevel level();
void set_level(LogLevel level);
// Sets the level of every module whose name begins with `module`. The longest matching name decides.
void set_module_level(std::string_view module, LogLevel level);
void clear_module_levels();

void add_sink(std::shared_ptr<Sink> sink);
// Shows `visitor` the recent messages, oldest first. It must not log.
void visit_ring(const std::function<void(const Message&)>& visitor);

// Without a log file these return null and -1. The text is valid until the next `init` or `shutdown`.
const char* file_path();
int file_descriptor();

// The function that the graphics layer calls for each of its messages.
DuvireLogCallback duvire_callback();
LogLevel from_duvire_level(DuvireLogLevel level);
DuvireLogLevel to_duvire_level(LogLevel level);

namespace detail {
bool enabled(LogLevel level, std::string_view module);
// Writes the message whatever its level is: ask `enabled` first.
void write(LogLevel level, std::string_view module, std::string_view text);
// Writes and flushes everywhere, calls the program's handler and aborts.
[[noreturn]] void write_fatal(std::string_view module, std::string_view text);
} // namespace detail

} // namespace log

// The log as one module sees it.
class Log {
public:
  constexpr explicit Log(const char* module) : module_(module) {}

  template <typename... Args>
  void report(LogLevel level, fmt::format_string<Args...> format, Args&&... args) const {
    if (level == LogLevel::FATAL) log::detail::write_fatal(module_, fmt::format(format, std::forward<Args>(args)...));
    if (!log::detail::enabled(level, module_)) return;
    log::detail::write(level, module_, fmt::format(format, std::forward<Args>(args)...));
  }

private:
  const char* module_;
};

} // namespace vantor

template <>
struct fmt::formatter<vantor::LogLevel> : fmt::formatter<std::string_view> {
  template <typename Context>
  auto format(vantor::LogLevel level, Context& context) const {
    return fmt::formatter<std::string_view>::format(vantor::to_string(level), context);
  }
};

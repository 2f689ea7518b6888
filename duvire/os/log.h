// The layer's log: named channels, one threshold, one sink. Any thread may log.
#pragma once

#include "duvire/os/config.h"

#include <fmt/format.h>

#include <atomic>
#include <cstdlib>
#include <utility>

namespace duvire {

inline DuvireLogLevel log_level() { return std::atomic_ref(g_config.log_level).load(std::memory_order_relaxed); }
inline void set_log_level(DuvireLogLevel level) {
  std::atomic_ref(g_config.log_level).store(level, std::memory_order_relaxed);
}

// Passes the message to the game's callback, or else prints it to standard error. It tests no level.
void log_internal(DuvireLogLevel level, const char* module, const char* message, unsigned int length);

// A channel, one for each source file: `constexpr Module Log{"duvire::gx"};`
struct Module {
  const char* name;

  template <typename... Args>
  void report(DuvireLogLevel level, fmt::format_string<Args...> format, Args&&... args) const {
    if (log_level() <= level) write(level, format, fmt::make_format_args(args...));
  }

  template <typename... Args>
  void debug(fmt::format_string<Args...> format, Args&&... args) const {
    report(DUVIRE_LOG_DEBUG, format, std::forward<Args>(args)...);
  }

  template <typename... Args>
  void info(fmt::format_string<Args...> format, Args&&... args) const {
    report(DUVIRE_LOG_INFO, format, std::forward<Args>(args)...);
  }

  template <typename... Args>
  void warn(fmt::format_string<Args...> format, Args&&... args) const {
    report(DUVIRE_LOG_WARNING, format, std::forward<Args>(args)...);
  }

  template <typename... Args>
  void error(fmt::format_string<Args...> format, Args&&... args) const {
    report(DUVIRE_LOG_ERROR, format, std::forward<Args>(args)...);
  }

  // Ends the process, also when the threshold hides the message.
  template <typename... Args>
  [[noreturn, gnu::cold]] void fatal(fmt::format_string<Args...> format, Args&&... args) const {
    report(DUVIRE_LOG_FATAL, format, std::forward<Args>(args)...);
    std::abort();
  }

  // Formats and passes on a message that the threshold lets through.
  void write(DuvireLogLevel level, fmt::string_view format, fmt::format_args args) const;
};

} // namespace duvire

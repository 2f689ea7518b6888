// The log's ways in for C code and for the graphics layer.
#include "vantor/log.h"
#include "vantor/log_c.h"

#include <cstdio>

namespace vantor::log {
namespace {

LogLevel from_c_level(int level) { return level >= 0 && level <= 5 ? static_cast<LogLevel>(level) : LogLevel::INFO; }

void dispatch(LogLevel level, std::string_view module, std::string_view text) {
  if (level == LogLevel::FATAL) detail::write_fatal(module, text);
  if (detail::enabled(level, module)) detail::write(level, module, text);
}

void on_duvire_message(DuvireLogLevel level, const char* module, const char* message, std::uint32_t length) {
  dispatch(from_duvire_level(level), module != nullptr ? module : "duvire",
           message != nullptr ? std::string_view(message, length) : std::string_view());
}

} // namespace

DuvireLogCallback duvire_callback() { return on_duvire_message; }

LogLevel from_duvire_level(DuvireLogLevel level) {
  switch (level) {
  case DUVIRE_LOG_DEBUG:
    return LogLevel::DEBUG;
  case DUVIRE_LOG_WARNING:
    return LogLevel::WARNING;
  case DUVIRE_LOG_ERROR:
    return LogLevel::ERROR;
  case DUVIRE_LOG_FATAL:
    return LogLevel::FATAL;
  default:
    return LogLevel::INFO;
  }
}

DuvireLogLevel to_duvire_level(LogLevel level) {
  switch (level) {
  case LogLevel::TRACE:
  case LogLevel::DEBUG:
    return DUVIRE_LOG_DEBUG;
  case LogLevel::WARNING:
    return DUVIRE_LOG_WARNING;
  case LogLevel::ERROR:
    return DUVIRE_LOG_ERROR;
  case LogLevel::FATAL:
    return DUVIRE_LOG_FATAL;
  default:
    return DUVIRE_LOG_INFO;
  }
}

} // namespace vantor::log

using namespace vantor;

void vantor_log_write(int level, const char* module, const char* message) {
  log::dispatch(log::from_c_level(level), module != nullptr ? module : "app", message != nullptr ? message : "");
}

void vantor_log_vprintf(int level, const char* module, const char* format, va_list arguments) {
  if (format == nullptr) return vantor_log_write(level, module, nullptr);
  const LogLevel known = log::from_c_level(level);
  const std::string_view name = module != nullptr ? module : "app";
  if (!log::detail::enabled(known, name)) return;

  va_list again;
  va_copy(again, arguments);
  const int length = std::vsnprintf(nullptr, 0, format, again);
  va_end(again);
  if (length < 0) return log::dispatch(LogLevel::ERROR, "vantor::log", "Log message formatting failed");

  std::string text(static_cast<std::size_t>(length), '\0');
  std::vsnprintf(text.data(), text.size() + 1, format, arguments);
  log::dispatch(known, name, text);
}

void vantor_log_printf(int level, const char* module, const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  vantor_log_vprintf(level, module, format, arguments);
  va_end(arguments);
}

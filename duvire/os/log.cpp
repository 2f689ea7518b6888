#include "duvire/os/log.h"

#include <array>
#include <cstdio>
#include <string>
#include <string_view>

namespace duvire {
namespace {

std::string_view level_name(DuvireLogLevel level) {
  constexpr std::array<std::string_view, 5> kNames{"debug", "info", "warning", "error", "fatal"};
  const auto index = static_cast<std::size_t>(level);
  return index < kNames.size() ? kNames[index] : "unknown";
}

} // namespace

void log_internal(DuvireLogLevel level, const char* module, const char* message, unsigned int length) {
  if (module == nullptr) module = "";
  if (g_config.log_callback != nullptr) return g_config.log_callback(level, module, message, length);

  // The line goes out in one write, so that those of several threads stay whole, and a closed stream makes nothing
  // throw.
  const std::string line = fmt::format("[{}] [{}] {}\n", level_name(level), module, std::string_view(message, length));
  std::fwrite(line.data(), 1, line.size(), stderr);
}

void Module::write(DuvireLogLevel level, fmt::string_view format, fmt::format_args args) const {
  const std::string message = fmt::vformat(format, args);
  log_internal(level, name, message.c_str(), static_cast<unsigned int>(message.size()));
}

} // namespace duvire

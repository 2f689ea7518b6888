#include "testkit/graphics/captured_log.h"

#include "duvire/os/log.h"

#include <algorithm>
#include <mutex>

namespace testkit {
namespace {

std::mutex g_mutex;
std::vector<std::string> g_messages;

void Capture(DuvireLogLevel level, const char*, const char* message, std::uint32_t length) {
  const std::scoped_lock lock(g_mutex);
  g_messages.emplace_back(message, length);
  if (level == DUVIRE_LOG_FATAL) fmt::print(stderr, "{}\n", g_messages.back());
}

} // namespace

CapturedLog::CapturedLog(DuvireLogLevel level) : level_before_(duvire::log_level()) {
  g_messages.clear();
  duvire::g_config.log_callback = Capture;
  duvire::set_log_level(level);
}

CapturedLog::~CapturedLog() {
  duvire::g_config.log_callback = nullptr;
  duvire::set_log_level(level_before_);
}

std::vector<std::string> CapturedLog::Messages() const {
  const std::scoped_lock lock(g_mutex);
  return g_messages;
}

int CapturedLog::Count(std::string_view text) const {
  const auto holds_text = [text](const std::string& message) { return message.find(text) != message.npos; };
  return static_cast<int>(std::ranges::count_if(Messages(), holds_text));
}

} // namespace testkit

// Collects what the graphics layer logs, from any thread, while it lives. Make one at a time, and let it outlive the
// layer's threads.
#pragma once

#include "duvire/os/config.h"

#include <string>
#include <string_view>
#include <vector>

namespace testkit {

class CapturedLog {
public:
  // A fatal message still goes to standard error too.
  explicit CapturedLog(DuvireLogLevel level = DUVIRE_LOG_DEBUG);
  ~CapturedLog();
  CapturedLog(const CapturedLog&) = delete;
  CapturedLog& operator=(const CapturedLog&) = delete;

  std::vector<std::string> Messages() const;
  // How many messages hold the text.
  int Count(std::string_view text) const;

private:
  DuvireLogLevel level_before_;
};

} // namespace testkit

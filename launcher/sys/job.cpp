#include "launcher/sys/job.h"

#include "launcher/sys/text.h"

namespace launcher {

JobFailed UnexpectedFailure() {
  std::string reason = "?";
  try {
    throw;
  } catch (const std::exception& error) {
    reason = error.what();
  } catch (...) {
  }
  Log("background work failed: " + reason);
  return {engine::i18n::Text("The launcher couldn't finish this (%s).", reason)};
}

} // namespace launcher

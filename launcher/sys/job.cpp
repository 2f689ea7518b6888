#include "launcher/sys/job.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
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
  return {base::Fmt(engine::i18n::Tr("The launcher couldn't finish this (%s)."), reason.c_str())};
}

} // namespace launcher

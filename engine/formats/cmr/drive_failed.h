// How a run fails when a drive does.
#pragma once

#include "engine/formats/cmr/fail.h"

namespace cmr {

// A drive that reports an error, a full disk, a folder that can't be written, or a source that has changed or gone
// since it was opened. That is no fault of the creature at hand, so it ends the run, also where other failures are only
// noted.
struct DriveFailed : Fail {
  using Fail::Fail;
};

} // namespace cmr

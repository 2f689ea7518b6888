// How a disc, a dump or a folder fails when the drive does.
#pragma once

#include "engine/formats/cmr/fail.h"

namespace cmr {

// A drive that reports an error, or a source that has changed or gone since it was opened. That is no fault of the
// creature whose file is read, so it ends the run, also where other failures are only noted.
struct ReadFailed : Fail {
  using Fail::Fail;
};

} // namespace cmr

// Makes failures of the handheld dump's readers and converters the same as the battle converter's.
#pragma once

#include "engine/formats/cmr/fail.h"

namespace n3ds {

using cmr::Fail;
using cmr::kFaultyData;
using cmr::kUnusableInput;

} // namespace n3ds

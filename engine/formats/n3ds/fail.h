// The reading of a handheld dump and the conversion of its models fail as the battle converter does.
#pragma once

#include "engine/formats/cmr/fail.h"

namespace n3ds {

using cmr::Fail;
using cmr::kFaultyData;
using cmr::kUnusableInput;

} // namespace n3ds

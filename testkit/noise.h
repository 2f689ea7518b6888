// Makes bytes that don't compress and are the same on every run.
#pragma once

#include "base/bytes.h"

namespace testkit {

base::Bytes Noise(std::size_t count, std::uint64_t seed = 0);

} // namespace testkit

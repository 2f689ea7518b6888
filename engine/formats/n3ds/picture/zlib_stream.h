// Compresses and unpacks the streams inside PNG files. The writer is our own so that its bytes never depend on a
// library's version.
#pragma once

#include "base/bytes.h"

namespace n3ds {

// Tests neither the stream's header nor its checksum. Throws `std::runtime_error`, also beyond 64 MB.
base::Bytes zlib_inflate(base::ByteView stream);

// Takes less than 2 GB.
base::Bytes zlib_deflate(base::ByteView input);

} // namespace n3ds

// The two wrappings of an archive's members: LZ11 compression, and "PC" packages of several pieces.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <vector>

namespace n3ds {

// Unpacks at most `limit` bytes unless that is 0; the input behind them isn't read. Throws for a damaged stream.
base::Bytes lz11(base::ByteView stream, std::uint64_t limit = 0);

// Unpacks a stream; what isn't one comes back as it is.
base::Bytes lz11_maybe(base::Bytes bytes, std::uint64_t limit = 0);

// Does the same for the short records that the species have. A plain one may begin with a whole stream of a byte or
// two, so only a stream with nothing but padding behind it is unpacked. Throws for a member that is too long to be a
// record.
base::Bytes unpack_record(base::Bytes member);

// Gives no pieces of a damaged package, and sets `*ok` to false.
std::vector<base::Bytes> pc_split(base::ByteView package, bool* ok = nullptr);

} // namespace n3ds

// Unpacks deflated data piece by piece without ever holding more than one piece of it.
#pragma once

#include "base/bytes.h"

#include <zlib.h>

#include <algorithm>
#include <array>

namespace engine::zip {

// Each value is zlib's window: for a bare stream, as in ZIP, or for one with zlib's own header and checksum, as in PNG.
enum class Wrapping { kNone = -15, kZlib = 15 };

class Inflater {
public:
  explicit Inflater(Wrapping wrapping) : started_(inflateInit2(&stream_, static_cast<int>(wrapping)) == Z_OK) {}
  ~Inflater() {
    if (started_) inflateEnd(&stream_);
  }
  Inflater(const Inflater&) = delete;
  Inflater& operator=(const Inflater&) = delete;

  bool started() const { return started_; }

  // Tells whether the stream has reached its end in order.
  bool finished() const { return finished_; }

  // Gives the number of packed bytes that the stream has taken so far.
  std::uint64_t taken() const { return stream_.total_in; }

  // Shows `take` what the next packed bytes hold, in pieces. False when they are damaged or `take` returns false. Bytes
  // after the stream's end are ignored.
  template <typename Take>
  bool Unpack(base::ByteView packed, Take take) {
    while (!finished_) {
      const std::size_t given = std::min<std::size_t>(packed.size(), kMostAtOnce);
      stream_.next_in = const_cast<Bytef*>(packed.data());
      stream_.avail_in = static_cast<uInt>(given);
      stream_.next_out = piece_.data();
      stream_.avail_out = static_cast<uInt>(piece_.size());
      const int result = inflate(&stream_, Z_NO_FLUSH);
      // Nothing more can come of the bytes that were given so far.
      if (result == Z_BUF_ERROR) return true;
      if (result != Z_OK && result != Z_STREAM_END) return false;
      finished_ = result == Z_STREAM_END;
      packed = packed.subspan(given - stream_.avail_in);
      if (!take(base::ByteView(piece_).first(piece_.size() - stream_.avail_out))) return false;
    }
    return true;
  }

private:
  static constexpr std::size_t kMostAtOnce = std::size_t{1} << 30;

  z_stream stream_{};
  std::array<std::uint8_t, 65536> piece_;
  bool started_;
  bool finished_ = false;
};

} // namespace engine::zip

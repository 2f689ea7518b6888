/*
 * Derives identifiers from SHA-1, either over both ends of a dump or over a whole file hashed in
 * pieces by several workers.
 */
#include "engine/formats/n3ds/support/fingerprint.h"

#include "base/text.h"
#include "engine/formats/cmr/support/workers.h"
#include "platform/disc/sha1.h"

#include <algorithm>
#include <vector>

namespace n3ds {
namespace {

// Part of the fingerprint's definition: another size gives other digits for the same file.
constexpr std::size_t kPieceSize = 4 << 20;

} // namespace

std::string sha1_hex(base::ByteView bytes) {
  // Room for 40 digits and the closing zero.
  char hex[41];
  PortSha1Hex(bytes.data(), bytes.size(), hex);
  return hex;
}

std::string dump_fingerprint(const std::string& path) {
  const ByteFile dump(path);
  const std::string size = std::to_string(dump.size);
  // Keeps the second offset from falling below zero; a dump under 1 MiB is hashed whole, twice.
  const std::uint64_t end_length = std::min<std::uint64_t>(dump.size, 1 << 20);

  base::BigEndianWriter hashed;
  hashed.Text(size).Add(dump.read(0, end_length)).Add(dump.read(dump.size - end_length, end_length));
  return size + "-" + sha1_hex(hashed.bytes()).substr(0, 16);
}

std::string contents_fingerprint(const ByteFile& file, int threads) {
  // The extra piece takes the remainder: 10 MiB gives 4, 4 and 2. Each job fills its own slot, so
  // the order of finishing doesn't matter.
  std::vector<std::string> pieces(file.size / kPieceSize + 1);
  cmr::run_jobs(pieces.size(), threads,
                [&](std::size_t index) { pieces[index] = sha1_hex(file.read(index * kPieceSize, kPieceSize)); });
  const std::string all = base::Join(pieces, "");
  return sha1_hex(base::Bytes(all.begin(), all.end())).substr(0, 16);
}

} // namespace n3ds

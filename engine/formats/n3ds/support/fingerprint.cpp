#include "engine/formats/n3ds/support/fingerprint.h"

#include "engine/formats/n3ds/dump/byte_file.h"
#include "platform/disc/sha1.h"

#include <algorithm>

namespace n3ds {

std::string sha1_hex(base::ByteView bytes) {
  char hex[41];
  PortSha1Hex(bytes.data(), bytes.size(), hex);
  return hex;
}

std::string dump_fingerprint(const std::string& path) {
  const ByteFile dump(path);
  const std::string size = std::to_string(dump.size);
  const std::uint64_t end_length = std::min<std::uint64_t>(dump.size, 1 << 20);

  base::BigEndianWriter hashed;
  hashed.Text(size).Add(dump.read(0, end_length)).Add(dump.read(dump.size - end_length, end_length));
  return size + "-" + sha1_hex(hashed.bytes()).substr(0, 16);
}

} // namespace n3ds

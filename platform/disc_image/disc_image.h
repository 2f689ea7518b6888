// Reads the discs of two consoles out of image files, whatever container they are kept in.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>

namespace disc_image {

// Why this thread's last failed operation failed: a sentence without its capital and its full stop.
const std::string& LastError();

// Bytes that any thread may read at any time and from any offset.
class Source {
public:
  virtual ~Source() = default;
  virtual std::uint64_t size() const = 0;

  // Fills `out` from `offset` on. False when the source doesn't hold all of that or can't be read.
  virtual bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const = 0;

  // The size of the blocks in which the bytes are stored. Reading is fastest from one multiple of it to another.
  virtual std::uint64_t block_size() const { return 1; }
};

enum class Format { kIso, kCiso, kGcz, kNfs, kRvz, kWbfs, kWia, kTgc };

struct Disc {
  Format format = Format::kIso;
  std::shared_ptr<const Source> content;
  // The data of partitions that a container keeps decrypted and apart from the disc. The key is the place on the disc
  // where the data began.
  std::map<std::uint64_t, std::shared_ptr<const Source>> partitions;
};

// Opens an image of any kind. The file's content tells the kind, not its name.
std::optional<Disc> OpenDisc(const std::filesystem::path& path);

// The length of the first bytes of a disc and of its data partition, which hold the game's id, the marks of its console
// and its title.
inline constexpr std::size_t kHeaderSize = 0x440;
bool IsGameCube(base::ByteView header);
bool IsWii(base::ByteView header);

} // namespace disc_image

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

// Bytes that any thread may read at any place.
class Source {
public:
  virtual ~Source() = default;
  virtual std::uint64_t size() const = 0;

  // Fills `out` from `offset` on. False when the source doesn't hold all of that or can't be read.
  virtual bool Read(std::uint64_t offset, std::span<std::uint8_t> out) const = 0;

  // What is stored in blocks of this size is read fastest from one multiple of it to another.
  virtual std::uint64_t block_size() const { return 1; }
};

enum class Format { kIso, kCiso, kGcz, kNfs, kRvz, kWbfs, kWia, kTgc };

struct Disc {
  Format format = Format::kIso;
  std::shared_ptr<const Source> content;
  // Some containers keep the data of partitions decrypted and apart from the disc: by the place where it began there.
  std::map<std::uint64_t, std::shared_ptr<const Source>> partitions;
};

// Goes by the file's content, not by its name.
std::optional<Disc> OpenDisc(const std::filesystem::path& path);

// The game's id, the marks of its console and its title stand in the first bytes of a disc and of its data partition.
inline constexpr std::size_t kHeaderSize = 0x440;
bool IsGameCube(base::ByteView header);
bool IsWii(base::ByteView header);

} // namespace disc_image

// Files of a GameCube memory card: single `.gci` files and the images of whole cards.
#pragma once

#include "base/bytes.h"

#include <array>
#include <filesystem>
#include <string>
#include <vector>

namespace engine::memcard {

inline constexpr std::size_t kBlockSize = 8192;
inline constexpr std::size_t kEntrySize = 64;
inline constexpr std::uint32_t kNoComment = 0xFFFFFFFF;
// The longest file that can be of interest: a directory entry can't count more blocks.
inline constexpr std::uint64_t kLargestFile = kEntrySize + 0xFFFF * std::uint64_t{kBlockSize};

// The 64 bytes with which a card lists a file. `MakeGci` writes `raw`, so make a change there if it is to last.
struct DirEntry {
  std::array<std::uint8_t, kEntrySize> raw{};
  std::string game_code;  // always four characters
  std::string maker_code; // always two characters
  std::uint8_t banner_flags = 0;
  std::string file_name;
  std::uint32_t mod_time = 0; // seconds since 2000-01-01
  std::uint32_t image_offset = 0;
  std::uint16_t icon_format = 0;
  std::uint16_t icon_speed = 0;
  std::uint8_t permissions = 0;
  std::uint8_t copy_count = 0;
  std::uint16_t first_block = 0;
  std::uint16_t block_count = 0;
  std::uint32_t comment_offset = 0; // the place in the file's data, or `kNoComment`
};

struct CardFile {
  DirEntry entry;
  base::Bytes data;
};

struct CardImageInfo {
  std::uint32_t blocks = 0;
  std::int32_t directory_copy = -1; // the copy that was used, 0 or 1
  std::int32_t table_copy = -1;
  std::vector<std::string> notes; // what was noticed or skipped
};

struct CardSums {
  std::uint16_t sum = 0;
  std::uint16_t inverse = 0;
  bool operator==(const CardSums&) const = default;
};

// Reads the fields as they stand, without checking them.
DirEntry ParseDirEntry(base::ByteView bytes);

// Computes the two checksums that a card keeps of its own tables, over whole 16-bit words.
CardSums CardChecksum(base::ByteView bytes);

// All readers below return false after a failure, with a reason in `error` that begins in lower case for a caller's
// sentence.

// Changes `file` only on success. `MakeGci` gives back the very bytes that were read.
bool ReadGci(base::ByteView bytes, CardFile& file, std::string& error);
base::Bytes MakeGci(const CardFile& file);

// Reads the files of a whole card. One whose chain of blocks is broken is left out, with a note.
bool ReadCardImage(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error);

// Reads a `.gci` file or the image of a card. The size tells which it is.
bool LoadCardFiles(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error);

// Whether a file is a `.gci` file or the image of a card, whatever its name is. Reads only as much as it needs to tell.
// A damaged image counts, and so does a file of the right size that can't be read. The temporary file of a replacement
// doesn't.
bool HoldsCardFiles(const std::filesystem::path& path);

// Reads a regular file that is no longer than any file of a memory card.
bool ReadWholeFile(const std::filesystem::path& path, base::Bytes& bytes);

} // namespace engine::memcard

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
// A directory entry can't count more blocks, so no file of interest is longer.
inline constexpr std::uint64_t kLargestFile = kEntrySize + 0xFFFF * std::uint64_t{kBlockSize};

// The 64 bytes with which a card lists a file. `MakeGci` writes `raw`: a change that is to last is made there.
struct DirEntry {
  std::array<std::uint8_t, kEntrySize> raw{};
  std::string game_code;  // always four characters
  std::string maker_code; // always two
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
  std::uint32_t comment_offset = 0; // in the file's data, or `kNoComment`
};

struct CardFile {
  DirEntry entry;
  base::Bytes data;
};

struct CardImageInfo {
  std::uint32_t blocks = 0;
  std::int32_t directory_copy = -1; // which of the two was used
  std::int32_t table_copy = -1;
  std::vector<std::string> notes; // what was noticed or skipped
};

struct CardSums {
  std::uint16_t sum = 0;
  std::uint16_t inverse = 0;
  bool operator==(const CardSums&) const = default;
};

// Takes whatever the first 64 bytes say.
DirEntry ParseDirEntry(base::ByteView bytes);

// The two checksums of a card's own tables, over whole 16-bit words.
CardSums CardChecksum(base::ByteView bytes);

// All readers below: false with a reason in `error`, which begins in lower case for a caller's sentence.

// `file` changes only on success. `MakeGci` gives back the very bytes that were read.
bool ReadGci(base::ByteView bytes, CardFile& file, std::string& error);
base::Bytes MakeGci(const CardFile& file);

// The readable files of a whole card. One whose chain of blocks is broken is left out, with a note.
bool ReadCardImage(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error);

// Either of the two, told apart by the size.
bool LoadCardFiles(base::ByteView bytes, std::vector<CardFile>& files, CardImageInfo& info, std::string& error);

// Whether a file is a `.gci` file or the image of a card, whatever its name is. Reads no more than tells that, and
// takes a damaged image, or what has the size but can't be read, for one. What a replacement has left that never took
// the place of the old file counts as nothing.
bool HoldsCardFiles(const std::filesystem::path& path);

// A regular file that may be one of a memory card.
bool ReadWholeFile(const std::filesystem::path& path, base::Bytes& bytes);

} // namespace engine::memcard

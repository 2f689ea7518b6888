// The part of a disc that holds the game: its header, its main program and its files.
#pragma once

#include "platform/disc_image/disc_image.h"

#include <string_view>
#include <vector>

namespace disc_image {

struct DiscFile {
  std::string path;         // has the disc's spelling, without a slash in front
  std::uint32_t offset = 0; // the number in the file table, which counts words on Wii discs
  std::uint32_t size = 0;
};

class DataPartition {
public:
  // Opens the partition. Ordinary Wii images are encrypted and need the console's common key, which the player supplies
  // in `wii_key_file`: 16 bytes or 32 hexadecimal digits.
  static std::optional<DataPartition> Open(const Disc& disc, const std::filesystem::path& wii_key_file);

  std::optional<base::Bytes> ReadHeader() const;
  std::optional<base::Bytes> ReadMainProgram() const;

  // Lists the files in the order of the file table.
  std::optional<std::vector<DiscFile>> ReadFileTable() const;

  // Reads a part of a file. False also when the file reaches beyond the disc.
  bool ReadFile(const DiscFile& file, std::uint32_t offset, std::span<std::uint8_t> out) const;
  bool Holds(const DiscFile& file) const;

private:
  std::uint64_t Place(std::uint32_t stored_offset) const { return std::uint64_t{stored_offset} << shift_; }

  std::shared_ptr<const Source> data_;
  unsigned shift_ = 0;
};

// Lists the files of a table as it is stored on the disc, up to the first entry that makes no sense.
std::vector<DiscFile> ParseFileTable(base::ByteView table);

// Finds a file by its path. Letter case and leading slashes don't matter. Null when there is no such file.
const DiscFile* FindFile(const std::vector<DiscFile>& files, std::string_view path);

} // namespace disc_image

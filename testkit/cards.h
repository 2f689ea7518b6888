// Makes up files of GameCube memory cards and images of whole cards.
#pragma once

#include "engine/memcard/card_file.h"

#include <string>
#include <string_view>
#include <vector>

namespace testkit {

// Makes a file whose data is padded to whole blocks. The comment is written into the data, at the place that the entry
// names.
engine::memcard::CardFile MakeCardFile(std::string_view game_code, std::string_view file_name, base::Bytes data,
                                       std::string_view comment = {});

// Overwrites bytes of the entry, and parses its members anew.
void SetEntry(engine::memcard::CardFile& file, std::size_t offset, std::string_view bytes);

struct PlacedFile {
  engine::memcard::CardFile file;
  std::vector<std::uint16_t> blocks; // the file's blocks on the card, in file order
};
base::Bytes MakeCardImage(const std::vector<PlacedFile>& files, std::uint16_t mbit = 4);

// Makes the checksums of a directory copy (blocks 1, 2) or an allocation-table copy (3, 4) right again.
void SealCardTable(base::Bytes& image, std::size_t block);

} // namespace testkit

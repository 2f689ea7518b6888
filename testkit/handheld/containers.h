// Puts the containers of a handheld game together byte by byte, without the library that reads them.
#pragma once

#include "base/bytes.h"

#include <map>
#include <string>
#include <vector>

namespace testkit {

// Makes an archive. An empty file gets no slot.
base::Bytes MakeGarc(const std::vector<base::Bytes>& files);
base::Bytes MakePcPackage(const std::vector<base::Bytes>& pieces);
// Packs a file, but only its runs of one byte.
base::Bytes MakeLz11(base::ByteView plain);
// Makes a text file. Line i has the made-up key 0x5679 + i * 0x1235, which turns by five bits.
base::Bytes MakeTextFile(const std::vector<std::u16string>& lines);

struct HandheldFile {
  base::Bytes content;
  std::uint64_t claimed_size = 0; // the size in the file table, when that is more than the real one
};
using HandheldFiles = std::map<std::string, HandheldFile>;

// The place where the table of folders starts. The root is the first, 24 bytes long, and its first child the second.
inline constexpr std::size_t kHandheldFolderTable = 0x1028;
base::Bytes MakeHandheldFileSystem(const HandheldFiles& files);

} // namespace testkit

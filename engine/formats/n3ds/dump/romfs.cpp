#include "engine/formats/n3ds/dump/romfs.h"

#include "base/text.h"
#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/dump/partition.h"
#include "engine/formats/n3ds/fail.h"

#include <algorithm>

namespace n3ds {
namespace {

using base::LittleEndian;

std::string sentence_of(Refusal refusal, std::uint64_t title_id) {
  switch (refusal) {
  case Refusal::kOtherPackage:
    return "this is not a 3DS game file the converter can read (a .3ds, .cci or decrypted .cia).";
  case Refusal::kPackageCutShort:
    return "this .cia looks cut short or damaged: the game data is not where its header says.";
  case Refusal::kPackageEncrypted:
    return "this .cia is encrypted. The converter only reads decrypted copies and does not decrypt anything itself: "
           "re-export the game decrypted with your own dumping tool.";
  case Refusal::kUpdate:
    return "this .cia is the game's update, not the game itself. Choose the game's own .cia.";
  case Refusal::kExtraContent:
    return "this .cia is the game's downloadable content (DLC), not the game itself. Choose the game's own .cia.";
  case Refusal::kNoGame:
    return cmr::sf("this .cia is not a game (its title id is %016llX).", static_cast<unsigned long long>(title_id));
  case Refusal::kNoPartition:
    return "The file is not a decrypted 3DS cartridge dump the converter can read (not NCCH).";
  case Refusal::kPartitionEncrypted:
    return "this dump is encrypted; only decrypted dumps are supported (the tool does not decrypt)";
  default:
    return "The file is not a decrypted 3DS cartridge dump the converter can read (not NCSD).";
  }
}

void check(Refusal refusal, std::uint64_t title_id = 0) {
  if (refusal != Refusal::kNone) throw Fail(sentence_of(refusal, title_id), kUnusableInput);
}

void require_sound(bool sound, const char* what = "its file table can't be read.") {
  if (!sound) throw Fail(std::string("this dump looks cut short or damaged: ") + what, kUnusableInput);
}

// Turns the text into ASCII unit by unit: pairs of surrogates stay apart.
std::string utf16_ascii(base::ByteView units) {
  const LittleEndian in(units);
  std::string text;
  for (std::uint64_t at = 0; in.Holds(at, 2); at += 2) base::AppendUtf8(in.U16(at), text);
  return text;
}

// Holds the folders or the files. An entry ends with the length of its name, which follows it.
class Table {
public:
  Table(base::Bytes bytes, std::uint64_t entry_size)
      : bytes_(std::move(bytes)), entry_size_(entry_size), visits_left_(bytes_.size() / entry_size) {}

  // No more entries are handed out than the table has room for, which ends chains that loop.
  LittleEndian visit(std::uint32_t offset) {
    const LittleEndian in(bytes_);
    require_sound(visits_left_-- > 0 && in.Holds(offset, entry_size_));
    return LittleEndian(in.Slice(offset));
  }

  std::string path_of(const LittleEndian& entry, const std::string& prefix) const {
    constexpr std::uint64_t kLongestPath = 1024;
    const base::ByteView name = entry.Slice(entry_size_, entry.U32(entry_size_ - 4));
    require_sound(name.size() <= 2 * kLongestPath);
    std::string path = prefix + utf16_ascii(name);
    require_sound(path.size() <= kLongestPath);
    return path;
  }

private:
  base::Bytes bytes_;
  std::uint64_t entry_size_;
  std::uint64_t visits_left_;
};

struct Tree {
  static constexpr std::uint32_t kNone = 0xFFFFFFFF;
  static constexpr std::uint64_t kSibling = 4, kFirstChild = 8, kFirstFile = 12, kDataOffset = 8, kDataSize = 16;
  static constexpr int kDeepest = 100;

  void walk(const LittleEndian& folder, const std::string& parent, int level) {
    require_sound(level <= kDeepest);
    std::string prefix = folders.path_of(folder, parent);
    if (prefix.size() > parent.size()) prefix += '/';
    for (std::uint32_t at = folder.U32(kFirstFile); at != kNone;) {
      const LittleEndian entry = files.visit(at);
      found[files.path_of(entry, prefix)] = {entry.U64(kDataOffset), entry.U64(kDataSize)};
      at = entry.U32(kSibling);
    }
    for (std::uint32_t at = folder.U32(kFirstChild); at != kNone;) {
      const LittleEndian child = folders.visit(at);
      walk(child, prefix, level + 1);
      at = child.U32(kSibling);
    }
  }

  Table folders;
  Table files;
  std::map<std::string, Extent>& found;
};

} // namespace

RomFs::RomFs(ByteFile dump, std::uint64_t ncch_offset) : file(std::move(dump)) {
  constexpr std::uint64_t kHashTreeHeader = 0x60, kLevel3Header = 0x28, kFolderEntry = 24, kFileEntry = 32;
  constexpr std::uint64_t kLargestTable = 8 << 20; // a hundred thousand files and more
  const PartitionHeader partition = read_partition_header(file, ncch_offset);
  check(partition.refusal);
  product_code = partition.product_code;

  const base::Bytes tree_bytes = file.read(partition.file_system, kHashTreeHeader);
  const LittleEndian hash_tree(tree_bytes);
  if (tree_bytes.size() < kHashTreeHeader || hash_tree.Text(0, 4) != "IVFC")
    throw Fail("not IVFC: this dump looks cut short or damaged.", kUnusableInput);
  level3_offset = partition.file_system + base::RoundUp(hash_tree.U32(8) + kHashTreeHeader, 0x1000);

  const base::Bytes header_bytes = file.read(level3_offset, kLevel3Header);
  const LittleEndian header(header_bytes);
  require_sound(header_bytes.size() == kLevel3Header);
  data_offset = header.U32(0x24);
  const auto table_at = [&](std::uint64_t field) {
    require_sound(header.U32(field + 4) <= kLargestTable);
    return file.read(level3_offset + header.U32(field), header.U32(field + 4));
  };
  Tree tree{{table_at(0x0C), kFolderEntry}, {table_at(0x1C), kFileEntry}, files};
  tree.walk(tree.folders.visit(0), "", 0);
  for (const auto& [path, extent] : files) {
    const bool is_there = extent.size == 0 || offset_sum(where(path).offset, extent.size) <= file.size;
    require_sound(is_there, "it ends before the game's files do.");
  }
}

Extent RomFs::where(const std::string& path) const {
  const auto found = files.find(path);
  if (found == files.end()) throw Fail("no such file in the RomFS: " + path);
  return {offset_sum(level3_offset + data_offset, found->second.offset), found->second.size};
}

base::Bytes RomFs::read(const std::string& path) const {
  const Extent extent = where(path);
  if (extent.size > kLargestMember) throw Fail("file too large in the RomFS: " + path);
  return file.read(extent.offset, extent.size);
}

std::uint64_t find_ncch(const ByteFile& file, int partition) {
  const GamePlace place = locate_game(file, partition);
  check(place.refusal, place.title_id);
  return place.offset;
}

RomFs open_dump(const std::string& path, int partition) {
  const ByteFile file(path);
  return RomFs(file, find_ncch(file, partition));
}

} // namespace n3ds

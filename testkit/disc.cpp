/*
 * Lays out a whole disc image in memory: header, loader, program, file table, then the files.
 * MakeDiscImage turns the flat list of paths into a tree, measures the file table, places the
 * files behind it, and builds the table again with the true offsets. Noise, if asked for, goes in
 * before the real parts are copied over it. Files lie in the order of the Disc's list, while the
 * table is sorted by name, so the two orders can differ.
 */
#include "testkit/disc.h"

#include "base/files.h"
#include "base/text.h"
#include "testkit/noise.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace testkit {
namespace {

constexpr std::size_t kCluster = 0x8000;
constexpr std::size_t kHeaderSize = 0x440;
constexpr std::size_t kSecondHeaderSize = 0x2000;
constexpr std::size_t kLoader = kHeaderSize + kSecondHeaderSize;
constexpr std::size_t kGapBeforeFiles = 0x13000;
constexpr std::size_t kGapBehindBigFile = 0x2A0C4;
constexpr std::size_t kBigFile = 0x1000;
constexpr std::uint32_t kMemorySize = 0x1800000;
constexpr std::uint32_t kMemoryEnd = 0x81800000;

// A folder or file of the disc's tree, in the order of its file table.
struct Node {
  std::string name;
  const DiscFile* file = nullptr; // null for a folder
  std::vector<Node> children;

  // Finds a child by its exact name or adds it as a folder. Adding may move the siblings in
  // memory, so a reference from an earlier call must not be kept.
  Node& Child(std::string_view wanted) {
    const auto found = std::find_if(children.begin(), children.end(), [&](const Node& n) { return n.name == wanted; });
    if (found != children.end()) return *found;
    return children.emplace_back(Node{std::string(wanted), nullptr, {}});
  }

  // Walks down one path part at a time and makes what is missing. "a/b" gives the node b within a.
  Node& Descendant(std::string_view path) {
    const std::size_t slash = path.find('/');
    Node& child = Child(path.substr(0, slash));
    return slash == path.npos ? child : child.Descendant(path.substr(slash + 1));
  }

  void Sort() {
    std::sort(children.begin(), children.end(),
              [](const Node& a, const Node& b) { return base::AsciiLower(a.name) < base::AsciiLower(b.name); });
    for (Node& child : children) child.Sort();
  }
};

Node MakeTree(const Disc& disc) {
  Node root;
  // The tree points into `disc.files`, so the disc must outlive it. A path listed twice gives one
  // node, for the later file.
  for (const DiscFile& file : disc.files) root.Descendant(file.path).file = &file;
  for (const std::string& folder : disc.empty_folders) root.Descendant(folder);
  root.Sort();
  return root;
}

using Offsets = std::map<std::string, std::uint64_t>;

class FileTable {
public:
  FileTable(const Node& root, const Offsets& offsets) : offsets_(offsets) {
    AddFolder(root, 0);
    // Name offsets count from the end of the entries, so the names may follow only when the last
    // entry is in. NextIndex also relies on `entries_` holding nothing but entries until then.
    entries_.Text(names_);
  }
  base::Bytes Take() { return entries_.Take(); }

private:
  static constexpr std::size_t kEntrySize = 12;
  static constexpr std::uint32_t kFolder = 1U << 24;

  std::uint32_t NextIndex() const { return static_cast<std::uint32_t>(entries_.size() / kEntrySize); }

  std::uint32_t AddName(const std::string& name) {
    const auto at = static_cast<std::uint32_t>(names_.size());
    names_.append(name).push_back('\0');
    return at;
  }

  void AddFolder(const Node& folder, std::uint32_t parent) {
    const std::uint32_t index = NextIndex();
    const std::uint32_t name = index == 0 ? 0 : AddName(folder.name); // the root has no name
    // The last number is a placeholder, because the end of the folder is known only after its
    // children are added.
    entries_.U32(kFolder | name).U32(parent).U32(0);
    for (const Node& child : folder.children) {
      if (child.file != nullptr) {
        AddFile(child);
      } else {
        AddFolder(child, index);
      }
    }
    // Fills in the index behind the folder's last descendant. With a root, one folder and one file
    // in it, both folders get 3; for the root that is the number of entries.
    entries_.Put(index * kEntrySize + 8, NextIndex());
  }

  void AddFile(const Node& node) {
    const auto offset = offsets_.find(node.file->path);
    // The measuring pass has no offsets yet and writes 0, which takes as much room as the real
    // number.
    entries_.U32(AddName(node.name))
        .U32(offset == offsets_.end() ? 0 : static_cast<std::uint32_t>(offset->second))
        .U32(static_cast<std::uint32_t>(node.file->content.size()));
  }

  const Offsets& offsets_;
  base::BigEndianWriter entries_;
  std::string names_;
};

// Places the files one after another, with gaps like those of a real disc.
Offsets PlaceFiles(const Disc& disc, std::size_t first) {
  Offsets offsets;
  std::size_t at = first;
  for (const DiscFile& file : disc.files) {
    offsets[file.path] = at;
    // Offsets stay multiples of 4, which MakeWiiDisc needs to turn them into words. With gaps on,
    // a file of 5000 bytes puts the next one 5000 + 0x2A0C4 bytes on.
    at = base::RoundUp(at + file.content.size(), 4);
    if (disc.gaps_between_files && file.content.size() > kBigFile) at += kGapBehindBigFile;
  }
  return offsets;
}

std::uint32_t Region(const std::string& game_id) {
  switch (game_id.size() > 3 ? game_id[3] : 'E') {
  case 'J':
    return 0;
  case 'P':
    return 2;
  default:
    return 1;
  }
}

base::Bytes MakeLoader() {
  constexpr std::uint32_t kCodeSize = 0x200;
  base::BigEndianWriter loader;
  // A head of 32 bytes: 16 for the text, then the entry address, the code size and two zeros.
  loader.Text("2001/01/01").Zeros(6).U32(0x81200000).U32(kCodeSize).U32(0).U32(0);
  loader.U32(0x4E800020).Zeros(kCodeSize - 4); // the loader returns at once
  return loader.Take();
}

// Fills a cluster with the noise of real discs: a lagged Fibonacci sequence grown from 17 words.
void FillWithDiscNoise(std::span<std::uint8_t> cluster, std::uint64_t seed) {
  constexpr std::size_t kLong = 521;
  constexpr std::size_t kShort = 32;
  std::array<std::uint32_t, kLong> words{};
  const base::Bytes seed_bytes = Noise(17 * 4, seed);
  for (std::size_t i = 0; i < 17; ++i) words[i] = base::BigEndian(seed_bytes).U32(4 * i);
  for (std::size_t i = 17; i < kLong; ++i) words[i] = words[i - 17] << 23 ^ words[i - 16] >> 9 ^ words[i - 1];

  const auto step = [&] {
    // Works in place and in rising order: the first 32 words mix with old ones from the end, word
    // 0 with word 489, and the later ones with words already renewed in this round.
    for (std::size_t i = 0; i < kLong; ++i) words[i] ^= words[i < kShort ? i + kLong - kShort : i - kShort];
  };
  for (int i = 0; i < 4; ++i) step();
  for (std::size_t at = 0, word = 0; at < cluster.size(); ++at) {
    // The second byte takes bits 18 to 25, so it shares two bits with the first, and bits 16 and
    // 17 are never used. A shift of 16 would give different noise.
    constexpr std::array<int, 4> kShifts = {24, 18, 8, 0};
    cluster[at] = static_cast<std::uint8_t>(words[word] >> kShifts[at % 4]);
    if (at % 4 == 3 && ++word == kLong) {
      step();
      word = 0;
    }
  }
}

void FillGaps(base::Bytes& content, std::size_t from) {
  // The noise starts anew at each cluster, seeded with the cluster's number. So whole clusters are
  // filled from the start of the disc and the part before `from` is cleared afterwards; starting
  // at `from` would shift the pattern.
  for (std::size_t at = 0; at < content.size(); at += kCluster) {
    FillWithDiscNoise(std::span(content).subspan(at, std::min(kCluster, content.size() - at)), at / kCluster);
  }
  std::fill_n(content.begin(), from, std::uint8_t{0});
}

} // namespace

DiscImage MakeDiscImage(const Disc& disc) {
  const Node tree = MakeTree(disc);
  const base::Bytes loader = MakeLoader();
  const std::size_t dol_at = base::RoundUp(kLoader + loader.size(), 0x100);
  const std::size_t table_at = base::RoundUp(dol_at + disc.main_dol.size(), 0x100);
  // Builds the table once just for its size, which depends on the names and not on the offsets.
  // FileTable keeps a reference to the empty map, so it has to be used up within this statement.
  const std::size_t table_end = table_at + FileTable(tree, {}).Take().size();
  const std::size_t files_at = base::RoundUp(table_end, 0x800) + kGapBeforeFiles;

  DiscImage image;
  image.offsets = PlaceFiles(disc, files_at);
  const base::Bytes table = FileTable(tree, image.offsets).Take();
  std::size_t end = files_at;
  // The end comes from the files themselves, so a gap behind the last one isn't counted. Without
  // files it stays at `files_at`.
  for (const DiscFile& file : disc.files) end = std::max(end, image.offsets[file.path] + file.content.size());

  image.size = std::max<std::uint64_t>(disc.size, base::RoundUp(end, kCluster));
  image.content.resize(end);
  // Must come before the Overwrite calls, since it writes over the whole content.
  if (disc.noise_in_gaps) FillGaps(image.content, table_end);

  base::BigEndianWriter header;
  header.Text(disc.game_id.substr(0, 6)).Zeros(6 - std::min<std::size_t>(disc.game_id.size(), 6));
  header.U8(disc.disc_number).U8(disc.version).Zeros(0x14).U32(0xC2339F3D);
  // Cut so that at least one zero stands between the title and 0x400.
  header.Text(disc.title.substr(0, 0x3DF));
  header.Zeros(0x420 - header.size());
  const auto table_size = static_cast<std::uint32_t>(table.size());
  header.U32(static_cast<std::uint32_t>(dol_at)).U32(static_cast<std::uint32_t>(table_at));
  // The table's address puts it right below the end of memory: 100 bytes take 128, which gives
  // 0x817FFF80.
  header.U32(table_size).U32(table_size).U32(kMemoryEnd - static_cast<std::uint32_t>(base::RoundUp(table_size, 32)));
  header.U32(static_cast<std::uint32_t>(files_at)).U32(static_cast<std::uint32_t>(end - files_at)).U32(0);
  header.U32(0).U32(kMemorySize).Zeros(0x10).U32(Region(disc.game_id));

  image.Overwrite(0, header.bytes());
  image.Overwrite(kLoader, loader);
  image.Overwrite(dol_at, disc.main_dol);
  image.Overwrite(table_at, table);
  for (const DiscFile& file : disc.files) image.Overwrite(image.offsets[file.path], file.content);
  return image;
}

// Doesn't grow the content, so the bytes have to fit behind `offset`.
void DiscImage::Overwrite(std::size_t offset, base::ByteView bytes) {
  std::copy(bytes.begin(), bytes.end(), content.begin() + static_cast<std::ptrdiff_t>(offset));
}

base::Bytes DiscImage::ToBytes() const {
  base::Bytes bytes = content;
  bytes.resize(size);
  return bytes;
}

std::error_code DiscImage::Write(const std::filesystem::path& path) const {
  std::error_code error = base::ReplaceFileUnflushed(path, content);
  // Stretches the file to its full size only if the content was written; otherwise the first error
  // is returned.
  if (!error) std::filesystem::resize_file(path, size, error);
  return error;
}

} // namespace testkit

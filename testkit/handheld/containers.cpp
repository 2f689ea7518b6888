#include "testkit/handheld/containers.h"

#include <algorithm>
#include <bit>

namespace testkit {
namespace {

using Writer = base::LittleEndianWriter;

constexpr std::uint32_t kNone = 0xFFFFFFFF;

std::uint32_t SizeOf(const auto& list) { return static_cast<std::uint32_t>(list.size()); }

void AddName(Writer& table, const std::string& name) {
  table.U32(2 * SizeOf(name));
  for (const char c : name) table.U16(static_cast<std::uint8_t>(c));
  table.PadTo(4);
}

// A tree of folders and files. Each new entry becomes the first of its folder's chain.
struct FileTree {
  std::uint32_t PutFirst(std::uint32_t link, std::uint32_t entry) {
    const std::uint32_t former = base::LittleEndian(folders.bytes()).U32(link);
    folders.Put(link, entry);
    return former;
  }

  std::uint32_t FolderOf(const std::string& path) {
    const std::size_t slash = path.rfind('/');
    const std::string folder = slash == std::string::npos ? "" : path.substr(0, slash);
    if (known.contains(folder)) return known[folder];
    const std::uint32_t parent = folder.empty() ? 0 : FolderOf(folder), entry = SizeOf(folders);
    const std::uint32_t sibling = folder.empty() ? kNone : PutFirst(parent + 8, entry);
    AddName(folders.U32(parent).U32(sibling).U32(kNone).U32(kNone).U32(kNone), folder.substr(folder.rfind('/') + 1));
    return known[folder] = entry;
  }

  void Add(const std::string& path, const HandheldFile& file) {
    const std::uint32_t folder = FolderOf(path), sibling = PutFirst(folder + 12, SizeOf(files));
    files.U32(folder)
        .U32(sibling)
        .U64(data.size())
        .U64(std::max<std::uint64_t>(file.content.size(), file.claimed_size));
    AddName(files.U32(kNone), path.substr(path.rfind('/') + 1));
    data.Add(file.content).PadTo(16);
  }

  Writer folders, files, data;
  std::map<std::string, std::uint32_t> known;
};

} // namespace

base::Bytes MakeGarc(const std::vector<base::Bytes>& files) {
  Writer table, data, out;
  for (const base::Bytes& file : files) {
    table.U32(file.empty() ? 0 : 1);
    if (!file.empty()) table.U32(SizeOf(data)).U32(SizeOf(data) + SizeOf(file)).U32(SizeOf(file));
    data.Add(file).PadTo(4);
  }
  out.Text("CRAG").U32(28).Zeros(20).Text("OTAF").U32(16).Zeros(8);
  out.Text("BTAF").U32(12 + SizeOf(table)).U32(SizeOf(files)).Add(table.bytes()).Text("BMIF").U32(12).U32(SizeOf(data));
  out.Put(0x10, SizeOf(out));
  return out.Add(data.bytes()).Take();
}

base::Bytes MakePcPackage(const std::vector<base::Bytes>& pieces) {
  Writer out;
  out.Text("PC").U16(static_cast<std::uint16_t>(pieces.size())).Zeros(4 * pieces.size() + 4);
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    out.Put(4 + 4 * i, SizeOf(out));
    out.Add(pieces[i]).PadTo(4);
  }
  out.Put(4 + 4 * pieces.size(), SizeOf(out));
  return out.Take();
}

base::Bytes MakeLz11(base::ByteView plain) {
  base::Bytes out = Writer().U32(SizeOf(plain) << 8 | 0x11).Take();
  for (std::size_t at = 0; at < plain.size();) {
    const std::size_t flags = out.size();
    out.push_back(0);
    for (std::uint8_t bit = 0x80; bit != 0 && at < plain.size(); bit >>= 1) {
      std::size_t run = 0;
      while (at > 0 && run < 16 && at + run < plain.size() && plain[at + run] == plain[at - 1]) ++run;
      if (run < 3) {
        out.push_back(plain[at++]);
        continue;
      }
      out[flags] |= bit;
      out.insert(out.end(), {static_cast<std::uint8_t>((run - 1) << 4), 0});
      at += run;
    }
  }
  return out;
}

base::Bytes MakeTextFile(const std::vector<std::u16string>& lines) {
  Writer table, units;
  const std::uint32_t first_line = 4 + 8 * SizeOf(lines);
  for (std::size_t i = 0; i < lines.size(); ++i) {
    table.U32(first_line + SizeOf(units)).U32(SizeOf(lines[i]) + 1);
    auto key = static_cast<std::uint16_t>(0x5679 + i * 0x1235);
    for (const char16_t unit : lines[i] + u'\0') {
      units.U16(static_cast<std::uint16_t>(unit ^ key));
      key = std::rotl(key, 5);
    }
    units.PadTo(4);
  }
  const std::uint32_t size = first_line + SizeOf(units);
  return Writer()
      .U32(SizeOf(lines) << 16 | 1)
      .U32(size)
      .U32(0)
      .U32(16)
      .U32(size)
      .Add(table.bytes())
      .Add(units.bytes())
      .Take();
}

base::Bytes MakeHandheldFileSystem(const HandheldFiles& files) {
  constexpr std::uint32_t kHeader = 0x28;
  FileTree tree;
  for (const auto& [path, file] : files) tree.Add(path, file);
  const std::uint32_t file_table = kHeader + SizeOf(tree.folders);
  Writer out;
  out.Text("IVFC").U32(0x10000).U32(0x20).PadTo(0x1000).U32(kHeader).Zeros(8).U32(kHeader).U32(SizeOf(tree.folders));
  out.Zeros(8).U32(file_table).U32(SizeOf(tree.files)).U32(file_table + SizeOf(tree.files));
  return out.Add(tree.folders.bytes()).Add(tree.files.bytes()).Add(tree.data.bytes()).Take();
}

} // namespace testkit

#include "platform/disc_image/data_partition.h"

#include "base/text.h"

namespace disc_image {
namespace {

constexpr std::uint64_t kEntry = 12;

// These limits keep a table of a few megabytes from growing into gigabytes of paths.
constexpr std::uint64_t kMostEntries = 1 << 20;
constexpr std::uint64_t kMostPathBytes = 64 << 20;
constexpr std::size_t kLongestName = 256;
constexpr std::size_t kMostLevels = 64;

struct OpenFolder {
  std::uint64_t end; // the index after its last descendant
  std::size_t path_size;
};

// Whether a file may have this name. One that would lead elsewhere is refused, for files are also written out by their
// paths.
bool IsName(std::string_view name) {
  return !name.empty() && name.size() < kLongestName && name != "." && name != ".." &&
         name.find('/') == std::string_view::npos;
}

} // namespace

std::vector<DiscFile> ParseFileTable(base::ByteView table) {
  const base::BigEndian in(table);
  const std::uint64_t count = in.U32(8);
  if (count == 0 || count > kMostEntries || !in.Holds(0, kEntry * count)) return {};

  std::vector<DiscFile> files;
  std::string path;
  std::uint64_t path_bytes = 0;
  std::vector<OpenFolder> folders{{count, 0}};
  for (std::uint64_t i = 1; i < count; ++i) {
    while (folders.back().end <= i) folders.pop_back();
    const std::uint64_t at = kEntry * i;
    const std::uint32_t kind_and_name = in.U32(at);
    const std::string_view name = in.Text(kEntry * count + (kind_and_name & 0xFFFFFF), kLongestName);
    if (!IsName(name)) return files;
    path.resize(folders.back().path_size);
    path += name;

    const bool is_folder = kind_and_name >> 24 != 0;
    if (is_folder) {
      const std::uint64_t end = in.U32(at + 8);
      if (end <= i || end > folders.back().end || folders.size() > kMostLevels) return files;
      path += '/';
      folders.push_back({end, path.size()});
      continue;
    }
    path_bytes += path.size();
    if (path_bytes > kMostPathBytes) return files;
    files.push_back({path, in.U32(at + 4), in.U32(at + 8)});
  }
  return files;
}

const DiscFile* FindFile(const std::vector<DiscFile>& files, std::string_view path) {
  path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
  for (const DiscFile& file : files) {
    if (base::SameIgnoringCase(file.path, path)) return &file;
  }
  return nullptr;
}

} // namespace disc_image

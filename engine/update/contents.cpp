// Tells what a package has brought into a folder from what the player has put there.
#include "base/files.h"
#include "base/split.h"
#include "engine/update/download.h"
#include "engine/update/internal.h"

#include <algorithm>
#include <optional>

namespace engine::update::detail {
namespace {

namespace fs = std::filesystem;

constexpr char kListFile[] = "package_files.txt"; // as sha256sum reads and writes it
constexpr std::uint64_t kLongestList = 64 << 20;

// A line for each file and link below the folder but the list, sorted. Nothing when one can't be read.
std::optional<std::vector<std::string>> Contents(const fs::path& folder) {
  std::vector<std::string> lines;
  std::error_code problem;
  for (fs::recursive_directory_iterator entry(folder, problem), end; !problem && entry != end;
       entry.increment(problem)) {
    const std::string name = entry->path().lexically_relative(folder);
    const fs::file_type type = entry->symlink_status(problem).type();
    if (problem || type == fs::file_type::directory || name == kListFile) continue;
    std::string digest, error;
    if (type == fs::file_type::symlink) {
      digest = Sha256Hex("link to " + fs::read_symlink(*entry, problem).string());
    } else if (type != fs::file_type::regular || !Sha256File(*entry, digest, error)) {
      return {};
    }
    lines.push_back(digest + "  " + name);
  }
  if (problem) return {};
  std::ranges::sort(lines);
  return lines;
}

} // namespace

bool NoteContents(const fs::path& folder) {
  const auto lines = Contents(folder);
  if (!lines) return false;
  std::string list;
  for (const std::string& line : *lines) list += line + "\n";
  return !base::ReplaceFile(folder / kListFile, list);
}

bool HoldsOnlyItsPackage(const fs::path& folder) {
  std::error_code error;
  const auto list = base::ReadTextFile(folder / kListFile, kLongestList, error);
  if (!list) return false;
  std::vector<std::string> noted = base::Split(*list, '\n');
  std::ranges::sort(noted);
  const auto found = Contents(folder);
  return found && std::ranges::includes(noted, *found);
}

} // namespace engine::update::detail

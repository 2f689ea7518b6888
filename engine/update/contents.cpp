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

constexpr char kListFile[] = "package_files.txt"; // sha256sum can read and write it
constexpr std::uint64_t kLongestList = 64 << 20;
constexpr std::size_t kDigestLength = 64 + 2; // the digest, and the blanks behind it

// Lists the folder's files with their checksums, but for the list itself.
std::optional<std::vector<std::string>> Contents(const fs::path& folder) {
  auto lines = Sha256Lines(folder);
  if (lines) std::erase_if(*lines, [](const std::string& line) { return line.substr(kDigestLength) == kListFile; });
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

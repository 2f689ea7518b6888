// Checks and tidies folders that were just unpacked.
#include "base/folders.h"
#include "base/bytes.h"
#include "base/fail.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"

#include <algorithm>
#include <array>
#include <fstream>

namespace engine::update::detail {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using i18n::Tr;

constexpr int kMostLinks = 40; // one behind the other; the system follows no more

// Doesn't follow links: a link is a link even where its target is missing.
fs::file_type TypeOf(const fs::path& path) {
  std::error_code error;
  return fs::symlink_status(path, error).type();
}

// Follows a link step by step, so that not even a part of its way lies outside.
bool StaysInside(const fs::path& folder, const fs::path& link) {
  // "at" is the way so far below the folder, without links, and "ahead" holds the parts still to
  // go, the next one last. For a link "a/l" to "../b", "at" is "a" when "l" is met. Its target's
  // parts go on top, ".." takes "a" away, and "b" is left. With "../../b" the second ".." finds
  // "at" empty, which is outside.
  std::vector<fs::path> at, ahead;
  const auto go = [&](const fs::path& path) {
    const std::vector<fs::path> parts(path.begin(), path.end());
    ahead.insert(ahead.end(), parts.rbegin(), parts.rend());
  };
  int links = 0;
  for (go(link); !ahead.empty();) {
    const fs::path part = ahead.back();
    ahead.pop_back();
    if (part.empty() || part == ".") continue;
    if (part == "..") {
      if (at.empty()) return false;
      at.pop_back();
      continue;
    }
    fs::path here = folder;
    for (const fs::path& above : at) here /= above;
    here /= part;
    // A part that doesn't exist is treated like a plain folder or file, so a dangling link is
    // judged as well.
    if (TypeOf(here) != fs::file_type::symlink) {
      at.push_back(part);
      continue;
    }
    std::error_code error;
    const fs::path target = fs::read_symlink(here, error);
    // The count also ends links that lead in a circle.
    if (error || target.is_absolute() || ++links > kMostLinks) return false;
    go(target);
  }
  return true;
}

bool IsProgram(const fs::path& file) {
  std::array<std::uint8_t, 4> start{};
  // In a file of fewer than four bytes the rest stay 0.
  std::ifstream(file, std::ios::binary).read(reinterpret_cast<char*>(start.data()), start.size());
  constexpr std::uint32_t kPrograms[] = {0xCAFEBABE, 0xCEFAEDFE, 0xCFFAEDFE, 0xFEEDFACE, 0xFEEDFACF, 0x7F454C46};
  const std::uint32_t magic = base::BigEndian{start}.U32(0);
  return magic >> 16 == 0x2321 /* #! */ || std::ranges::find(kPrograms, magic) != std::end(kPrograms);
}

} // namespace

bool CantWrite(const fs::path& file, std::error_code reason, std::string& error) {
  return Fail(error, base::Fmt(Tr("a file couldn't be written: %s (%s)"), file.c_str(), reason.message().c_str()));
}

// Judges by what is left, so a folder that was never there counts as removed.
bool RemoveFolder(const fs::path& path) {
  std::error_code error;
  fs::remove_all(path, error);
  return TypeOf(path) == fs::file_type::not_found;
}

bool LinksStayInside(const fs::path& folder, std::string& error) {
  const auto leaves = [&](const fs::path& link) {
    return Fail(error, base::Fmt(Tr("the package holds a link that leaves its folder: %s"), link.c_str()));
  };
  // UseInnerFolder() may pass a "game" that is itself a link.
  if (TypeOf(folder) == fs::file_type::symlink) return leaves(folder.filename());
  std::error_code problem;
  // Doesn't go into linked folders. An error ends the loop early, which the last line tells from a
  // proper end.
  for (fs::recursive_directory_iterator entry(folder, problem), end; entry != end; entry.increment(problem)) {
    const fs::path name = entry->path().lexically_relative(folder);
    if (TypeOf(entry->path()) == fs::file_type::symlink && !StaysInside(folder, name)) return leaves(name);
  }
  return !problem || Fail(error, Tr("the package can't be read"));
}

int RestoreExecutableBits(const fs::path& folder) {
  constexpr fs::perms kForAll = fs::perms::owner_exec | fs::perms::group_exec | fs::perms::others_exec;
  int changed = 0;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
    std::error_code error;
    const fs::perms mode = file.status(error).permissions();
    // Changing a link's permissions would change the file it leads to.
    if (error || file.is_symlink(error) || (mode & fs::perms::owner_exec) != fs::perms::none) return true;
    if (!IsProgram(file)) return true;
    fs::permissions(file, kForAll, fs::perm_options::add, error);
    changed += error ? 0 : 1;
    return true;
  });
  return changed;
}

// True means only that nothing failed. Where no usable inner folder is found, everything stays as
// it was and the result is true as well.
bool UseInnerFolder(const fs::path& folder, const std::vector<std::string>& files, std::string& error) {
  if (FolderUsable(folder, files)) return true;
  std::vector<fs::path> inner;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    if (TypeOf(entry) == fs::file_type::directory) inner.push_back(entry);
  }
  // Files beside the one folder don't matter, but a second folder leaves the choice open.
  if (inner.size() != 1) return true;
  // The files may also lie one step deeper, as in "package/game".
  if (!FolderUsable(inner[0], files)) inner[0] /= "game";
  if (!FolderUsable(inner[0], files)) return true;
  // Links to what lies around the folder would lead elsewhere once it has left its wrapping folder.
  if (!LinksStayInside(inner[0], error)) return false;

  // The inner folder has to wait under another name beside the outer one, because the outer one
  // must be gone before its name is free.
  fs::path aside = folder;
  aside += kInner;
  RemoveFolder(aside);
  std::error_code problem;
  fs::rename(inner[0], aside, problem);
  if (problem) return Fail(error, Tr("the package's inner folder couldn't be taken out: ") + problem.message());
  if (!RemoveFolder(folder)) {
    RemoveFolder(aside);
    return Fail(error, Tr("the unpacked package couldn't be tidied up"));
  }
  fs::rename(aside, folder, problem);
  if (!problem) return true;
  // By now the outer folder is gone too, so a failure here leaves nothing of the package.
  RemoveFolder(aside);
  return Fail(error, Tr("the package's inner folder couldn't be put in place: ") + problem.message());
}

} // namespace engine::update::detail

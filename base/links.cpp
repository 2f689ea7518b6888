/*
 * Follows links by hand, since a link may lead to something that doesn't exist. `BehindLinks`
 * follows only the last part of a path, while `Resolved` applies it to the first link found
 * anywhere in the path and repeats until nothing changes.
 */
#include "base/links.h"

#include "base/files.h"

namespace base {
namespace {

// Links that form a circle would otherwise keep the loops running forever.
constexpr int kMostLinks = 40;

// Resolves the first link in the path and keeps the rest as it is.
std::filesystem::path BehindFirstLink(const std::filesystem::path& path) {
  std::filesystem::path behind;
  bool is_found = false;
  for (const std::filesystem::path& part : path) {
    behind /= part;
    std::error_code error;
    if (is_found || !std::filesystem::is_symlink(behind, error)) continue;
    behind = BehindLinks(behind);
    is_found = true;
  }
  return behind;
}

} // namespace

std::filesystem::path BehindLinks(std::filesystem::path file) {
  std::error_code error;
  for (int links = 0; links < kMostLinks && std::filesystem::is_symlink(file, error); ++links) {
    const std::filesystem::path target = std::filesystem::read_symlink(file, error);
    if (error) break;
    file = file.parent_path() / target; // an absolute target replaces the folder
  }
  return file;
}

bool IsMissing(const std::filesystem::path& path) {
  std::error_code error;
  std::filesystem::path found = path;
  while (!found.empty() &&
         std::filesystem::symlink_status(found, error).type() == std::filesystem::file_type::not_found) {
    found = found.parent_path();
  }
  // The climb stopped at the nearest name that is there. For "/m/x/y" with a real folder "/m" that
  // is "/m", so the path is missing; if "/m" is a dangling link, `exists` follows it and the
  // answer is false. An empty `found` means that no part of a relative path is there.
  return found.empty() || (found != path && std::filesystem::exists(found, error));
}

std::filesystem::path Resolved(const std::filesystem::path& path, std::error_code& error) {
  std::filesystem::path resolved = std::filesystem::absolute(path, error);
  for (int links = 0; !error && links < kMostLinks; ++links) {
    // The target put in below may hold ".." or further links, so each round cleans the path again.
    resolved = std::filesystem::weakly_canonical(resolved, error); // keeps links that lead to nothing
    const std::filesystem::path behind = BehindFirstLink(resolved);
    if (behind == resolved) break;
    resolved = behind;
  }
  return WithoutTrailingSeparators(resolved);
}

} // namespace base

/*
 * Derives the ".tmp" work names from a run's folders and clears folders away under claims, so that
 * runs don't pull files from under each other. A run calls ClaimWork and RemoveLeftovers before
 * its converter starts, then FreeWorkNames to note what wasn't there yet, and WorkToTrash on those
 * names if nothing came of it. RemoveLeftovers and RemoveMade touch nothing until they hold all
 * the folders.
 */
#include "launcher/extra/made_folders.h"

#include "base/folders.h"
#include "engine/formats/made_folder.h"
#include "launcher/sys/sys.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>
#include <cerrno>
#include <ranges>
#include <unistd.h>

namespace launcher::extra {
namespace {

namespace fs = std::filesystem;
using engine::formats::MadeFolder;
using engine::i18n::Text;

bool TakeAll(port_claim::FolderClaims& claims, const MadeFolders& folders) {
  // Stops at the first refusal. What was taken before that stays with `claims`, so a caller that
  // gives up must drop the object.
  return std::ranges::all_of(folders, [&](const fs::path& folder) { return claims.Take(folder); });
}

std::vector<fs::path> WorkNames(const MadeFolders& folders) {
  std::vector<fs::path> names;
  for (const fs::path& folder : folders) {
    // A name that ends in a slash would put it inside.
    if (!folder.filename().empty()) names.emplace_back(folder.string() + ".tmp");
  }
  return names;
}

} // namespace

bool ClaimWork(port_claim::FolderClaims& claims, const MadeFolders& folders) {
  return TakeAll(claims, WorkNames(folders));
}

bool RemoveLeftovers(const MadeFolders& folders) {
  port_claim::FolderClaims claims;
  if (!TakeAll(claims, folders)) return false;
  std::error_code error; // the next run replaces what stays
  for (const fs::path& folder : folders) {
    // Work that a later run can go on with bears another ending and stays.
    for (const auto ending : {MadeFolder::kUnfinished, MadeFolder::kGen4Source}) {
      fs::remove_all(MadeFolder(folder).Beside(ending), error);
    }
  }
  return true;
}

std::vector<fs::path> FreeWorkNames(const MadeFolders& folders) {
  std::vector<fs::path> names = WorkNames(folders);
  std::erase_if(names, [](const fs::path& name) {
    std::error_code error;
    // A link counts as taken even when its target is gone, and so does a name that can't be looked
    // at.
    return fs::symlink_status(name, error).type() != fs::file_type::not_found;
  });
  return names;
}

std::vector<Text> WorkToTrash(const std::vector<fs::path>& work_names) {
  std::vector<Text> told;
  for (const fs::path& name : work_names) {
    // rmdir refuses files, links and folders that hold something, so those go on to the trash.
    if (rmdir(name.c_str()) == 0 || errno == ENOENT) continue; // nobody misses an empty folder
    Text failure;
    const bool went = sys::ToRecycleBin(name, failure, sys::OtherDisk::kNo);
    told.push_back(went ? Text("The run may have left %s: it is in the trash now.", name.string()) : failure);
  }
  return told;
}

std::optional<std::error_code> RemoveMade(const MadeFolders& folders) {
  port_claim::FolderClaims claims;
  if (!ClaimWork(claims, folders) || !TakeAll(claims, folders)) return std::nullopt;
  std::error_code first_error;
  for (const fs::path& folder : folders | std::views::reverse) {
    const MadeFolder made(folder);
    for (const fs::path& place : made.WithAllBeside()) {
      // The way leads through the unfinished name, which RemoveLeftovers clears: a removal cut
      // short doesn't leave half a folder under the real name.
      const std::error_code error = base::RemoveByWayOf(place, made.Beside(MadeFolder::kUnfinished));
      if (!first_error) first_error = error;
    }
  }
  return first_error;
}

Text InUseText() {
  return Text("These files are still being made by another run. Wait until it has ended, then try again.");
}

} // namespace launcher::extra

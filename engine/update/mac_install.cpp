// Unpacks a new application bundle and lets it wait beside the running one.
#include "base/fail.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"
#include "engine/update/mac.h"
#include "engine/update/zip.h"

#include <algorithm>

namespace engine::update::detail {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using i18n::Tr;

bool IsApp(const fs::directory_entry& entry) { return base::IsFolder(entry) && entry.path().extension() == ".app"; }

// Finds the one application of an unpacked package, which may be wrapped in a folder together with other things.
bool FindApp(const fs::path& unpacked, fs::path& app, std::string& error) {
  std::vector<fs::directory_entry> entries = base::ListFolder(unpacked);
  std::vector<fs::path> folders;
  for (const fs::directory_entry& entry : entries) {
    std::error_code unused;
    // A linked folder can't count as the wrapper, so the second listing below never leads out of
    // the unpacked package through a link.
    if (!IsApp(entry) && base::IsFolder(entry) && !entry.is_symlink(unused)) folders.push_back(entry);
  }
  // A package with only `Game/` on top, which holds `Game.app` and a readme, is wrapped: the inner
  // list replaces the outer one, and the readme is passed over. With `Game.app` and the readme
  // both on top, nothing is wrapped and the readme is an error.
  const bool is_wrapped = folders.size() == 1 && std::ranges::none_of(entries, IsApp);
  if (is_wrapped) entries = base::ListFolder(folders[0]);
  int apps = 0;
  for (const fs::directory_entry& entry : entries) {
    if (IsApp(entry)) {
      app = entry;
      ++apps;
    } else if (!is_wrapped) {
      return Fail(error,
                  base::Fmt(Tr("the package holds something besides the app: %s"), entry.path().filename().c_str()));
    }
  }
  // With several apps `app` holds the last one listed, so it means something only when this
  // returns true.
  return apps == 1 || Fail(error, "the package should hold exactly one app");
}

bool CheckApp(const fs::path& app, const InstallRequest& request, std::string& error) {
  const fs::path programs = app / "Contents/MacOS";
  if (!FolderUsable(programs, request.files)) {
    return Fail(error, "the package is incomplete (the app should hold the launcher and the game)");
  }
  if (!LinksStayInside(app, error)) return false;
  RestoreExecutableBits(app);
  const std::string version = FolderVersion(programs);
  // The versions are compared as texts: a package that says 1.2.0 doesn't fit a manifest that says
  // 1.2.
  if (version == request.manifest.version) return true;
  return Fail(error,
              base::Fmt(Tr("the package holds version %s, not %s"), version.c_str(), request.manifest.version.c_str()));
}

bool LetWait(const fs::path& app, const fs::path& waiting, const fs::path& name, std::string& error) {
  if (!RemoveFolder(waiting)) return Fail(error, "an earlier waiting update couldn't be removed");
  std::error_code problem;
  fs::create_directories(waiting, problem);
  // The contents are flushed before the rename, so that after a power cut the waiting place can't
  // hold an app whose files never reached the disk.
  problem = base::FlushTree(app);
  if (!problem) fs::rename(app, waiting / name, problem);
  if (!problem) return true;
  // Takes the waiting folder away again, since one without an app would look like an update that
  // waits.
  RemoveFolder(waiting);
  return Fail(error, base::Fmt(Tr("the new app couldn't be put in its waiting place: %s"), problem.message().c_str()));
}

} // namespace

bool InstallMacApp(const InstallRequest& request, std::string& new_folder, std::string& error,
                   const std::function<bool()>& stop) {
  // Both folders lie in the state folder, so the app is moved by a rename and not copied. Only an
  // app that passed every check gets from `pending.partial` to `pending`.
  const fs::path state = MacStateFolder(request.layout), unpacked = state / "pending.partial";
  if (!RemoveFolder(unpacked)) {
    return Fail(error, base::Fmt(Tr("an earlier unfinished update couldn't be removed: %s"), unpacked.c_str()));
  }
  const Unfinished remove(unpacked);
  fs::path app;
  // Each step needs the one before it, and the first failure skips the rest with its own sentence
  // in `error`.
  if (!ExtractZip(request.package, unpacked, error, stop) || !FindApp(unpacked, app, error) ||
      !CheckApp(app, request, error) || !LetWait(app, state / "pending", request.layout.app.filename(), error)) {
    return false;
  }
  new_folder = "pending";
  return true;
}

} // namespace engine::update::detail

#include "engine/modupdate/install.h"

#include "base/fail.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/manifest.h"
#include "engine/modupdate/internal.h"

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using modcheck::PathText;

bool Exists(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

void Remove(const fs::path& path) {
  std::error_code unused;
  fs::remove_all(path, unused);
}

// After a failure the folder is where it was. If it could be copied but not removed, the copy stays too.
bool MoveFolder(const fs::path& from, const fs::path& to, std::string& error) {
  const auto fail = [&](const std::string& why) { return Fail(error, "couldn't move " + PathText(from) + ": " + why); };
  if (Exists(to)) return fail("there is already something at " + PathText(to));
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::rename(from, to, problem);
  if (!problem) return base::FlushName(to), true;
  // Perhaps it lies on another disk.
  fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks, problem);
  if (!problem) problem = base::FlushTree(to);
  if (!problem) problem = base::FlushName(to);
  if (problem) {
    Remove(to);
    return fail(problem.message());
  }
  fs::remove_all(from, problem);
  return !problem || fail(problem.message());
}

std::string VersionOf(const fs::path& mod) {
  mods::Manifest manifest;
  std::string error;
  return mods::ReadManifest(mod, manifest, error) ? manifest.version : "";
}

// The "~" can't be in an id. An operation that was cut short may have left the player's only copy of a mod in such a
// folder, so none is ever used again.
fs::path NewWorkFolder(const fs::path& kept) {
  fs::path folder;
  int number = 1;
  do {
    folder = kept;
    folder += "~" + std::to_string(number++);
  } while (Exists(folder));
  return folder;
}

// Puts `from` in the mod's place, and the mod in that of the version that was kept before. A failure leaves the mod
// where it was, or else `error` tells where it is.
bool Replace(const fs::path& mod, const fs::path& from, const fs::path& kept, InstallResult& result) {
  const fs::path work = NewWorkFolder(kept);
  const fs::path old = work / "mod";
  const auto give_up = [&] {
    result.untouched = !Exists(old);
    if (result.untouched) return Remove(work), false;
    return Fail(result.error, result.error + "; the version you had is in " + PathText(old));
  };
  if (!MoveFolder(mod, old, result.error)) return give_up();
  if (!MoveFolder(from, mod, result.error)) {
    std::string unused;
    MoveFolder(old, mod, unused);
    return give_up();
  }
  WriteText(work / "info.json", "{\"version\": " + JsonEscape(VersionOf(old)) +
                                    ", \"date\": " + JsonEscape(base::LocalTime("%Y-%m-%d %H:%M")) + "}\n");
  Remove(kept);
  std::error_code error;
  fs::rename(work, kept, error);
  result.kept_previous = !error;
  return true;
}

} // namespace

InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id,
                      const fs::path& mod_folder, const std::string& key) {
  InstallResult result;
  if (!mods::ValidModId(mod_id)) {
    result.error = "\"" + mod_id + "\" is not a valid mod id";
    return result;
  }
  if (const std::error_code problem = base::FlushTree(staged.mod)) {
    result.error = "couldn't move " + PathText(staged.mod) + ": " + problem.message();
    return result;
  }
  const fs::path target = mod_folder.empty() ? folders.mods / mod_id : mod_folder;
  if (!mod_folder.empty() && base::IsFolder(target)) {
    if (!Replace(target, staged.mod, folders.Previous() / mod_id, result)) return result;
  } else if (Exists(target)) {
    result.error = "There is already a folder " + PathText(target) + " in the mods folder.";
    return result;
  } else if (!MoveFolder(staged.mod, target, result.error)) {
    return result;
  }

  if (!key.empty()) {
    KeyStore store = LoadKeys(folders);
    store.keys[base::AsciiLower(mod_id)] = key;
    result.key_lost = !SaveKeys(folders, store);
  }
  DropStaged(staged);
  result.ok = true;
  result.folder = target;
  return result;
}

PreviousInfo Previous(const Folders& folders, const std::string& mod_id) {
  const fs::path kept = folders.Previous() / mod_id;
  if (!mods::ValidModId(mod_id) || !base::IsFolder(kept / "mod")) return {};
  const std::string text = ReadText(kept / "info.json", kMostStateBytes);
  json::Value info;
  json::Reader{text}.Document(info);
  const std::string version = TextIn(info, "version");
  return {true, version.empty() ? VersionOf(kept / "mod") : version, TextIn(info, "date")};
}

bool RollBack(const Folders& folders, const std::string& mod_id, const fs::path& mod_folder, std::string& error) {
  if (!Previous(folders, mod_id).exists || !base::IsFolder(mod_folder)) {
    return Fail(error, "There is no earlier version of this mod to go back to.");
  }
  const fs::path kept = folders.Previous() / mod_id;
  InstallResult result;
  return Replace(mod_folder, kept / "mod", kept, result) || Fail(error, result.error);
}

} // namespace engine::modupdate

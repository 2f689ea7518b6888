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

// A name like the folder's that is free. The "~" can't be in an id. An operation that was cut short may have left the
// player's only copy of a mod under such a name, so none is ever used again.
fs::path FreeName(const fs::path& like) {
  fs::path name;
  int number = 1;
  do {
    name = like;
    name += "~" + std::to_string(number++);
  } while (Exists(name));
  return name;
}

// Lets the mod and the other version change places, so that there is a mod at every moment. Where they lie on two
// disks, the other version goes beside the mod first.
bool Exchange(const fs::path& mod, const fs::path& other, InstallResult& result) {
  fs::path beside;
  std::error_code problem = base::Swap(other, mod, FreeName(other));
  if (problem == std::errc::cross_device_link) {
    beside = FreeName(mod);
    if (!MoveFolder(other, beside, result.error)) return false;
    problem = base::Swap(beside, mod, FreeName(beside));
  }
  std::string unused;
  result.untouched = beside.empty() || MoveFolder(beside, other, unused);
  return !problem || Fail(result.error, "couldn't replace " + PathText(mod) + ": " + problem.message());
}

// Puts `fresh` in the mod's place, and the mod in that of the version that was kept before. A failure leaves both where
// they were.
bool Replace(const fs::path& mod, const fs::path& fresh, const fs::path& kept, InstallResult& result) {
  const fs::path work = FreeName(kept);
  const fs::path old = work / "mod";
  std::error_code error;
  const fs::path linked = fs::is_symlink(mod, error) ? fs::canonical(mod, error) : fs::path();
  const auto give_up = [&] {
    if (!Exists(old)) Remove(work);
    return false;
  };
  if (!MoveFolder(fresh, old, result.error)) return give_up();
  if (!Exchange(mod, old, result)) {
    std::string unused;
    MoveFolder(old, fresh, unused);
    return give_up();
  }
  if (!linked.empty()) { // the link may have told the way from where it was
    fs::remove(old, error);
    fs::create_directory_symlink(linked, old, error);
  }
  WriteText(work / "info.json", "{\"version\": " + JsonEscape(VersionOf(old)) +
                                    ", \"date\": " + JsonEscape(base::LocalTime("%Y-%m-%d %H:%M")) + "}\n");
  Remove(kept);
  fs::rename(work, kept, error);
  result.kept_previous = !error && base::IsFolder(kept / "mod");
  return true;
}

// Where the earlier version of a mod is kept. A newer one may write the id in other letters.
fs::path KeptFolder(const Folders& folders, const std::string& mod_id) {
  for (const fs::directory_entry& kept : base::ListFolder(folders.Previous())) {
    if (base::SameIgnoringCase(kept.path().filename().string(), mod_id)) return kept;
  }
  return folders.Previous() / mod_id;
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
    if (!Replace(target, staged.mod, KeptFolder(folders, mod_id), result)) return result;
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
  const fs::path kept = KeptFolder(folders, mod_id);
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
  const fs::path kept = KeptFolder(folders, mod_id);
  InstallResult result;
  return Replace(mod_folder, kept / "mod", kept, result) || Fail(error, result.error);
}

} // namespace engine::modupdate

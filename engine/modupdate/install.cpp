#include "engine/modupdate/install.h"

#include "base/fail.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/finder.h"
#include "engine/mods/manifest.h"
#include "engine/modupdate/internal.h"
#include "platform/claim/folder_claim.h"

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

// The copy is whole and on the disk, or not there.
std::error_code CopyFolder(const fs::path& from, const fs::path& to) {
  Remove(to);
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::copy(from, to, fs::copy_options::recursive | fs::copy_options::copy_symlinks, problem);
  if (!problem) problem = base::FlushTree(to);
  if (!problem) problem = base::FlushName(to);
  if (problem) Remove(to);
  return problem;
}

// After a failure the folder is where it was. From another disk it is copied; what can't be removed there stays.
bool MoveFolder(const fs::path& from, const fs::path& to, std::string& error) {
  const auto fail = [&](const std::string& why) { return Fail(error, "couldn't move " + PathText(from) + ": " + why); };
  if (Exists(to)) return fail("there is already something at " + PathText(to));
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::rename(from, to, problem);
  if (!problem) return base::FlushName(to), true;
  problem = CopyFolder(from, to);
  if (problem) return fail(problem.message());
  Remove(from);
  return true;
}

std::string VersionOf(const fs::path& mod) {
  mods::Manifest manifest;
  std::string error;
  return mods::ReadManifest(mod, manifest, error) ? manifest.version : "";
}

struct Description {
  std::string version;
  std::string date;
};

// A version of a mod that lies beside those in the mods folder.
struct Version {
  fs::path folder;

  fs::path Mod() const { return folder / "mod"; }
  fs::path Info() const { return folder / "info.json"; }
  fs::path Replaced() const { return folder / "replaced"; } // takes the place of `Mod` once that is in the mods folder

  bool Describe(const std::string& version) const {
    return WriteText(Info(), "{\"version\": " + JsonEscape(version) +
                                 ", \"date\": " + JsonEscape(base::LocalTime("%Y-%m-%d %H:%M")) + "}\n");
  }

  // Otherwise the mod hasn't changed places yet with the one that it is to replace: that one is described.
  bool IsAsDescribed() const { return Exists(Mod()) && Exists(Info()) && Read().version == VersionOf(Mod()); }

  Description Read() const {
    const std::string text = ReadText(Info(), kMostStateBytes);
    json::Value info;
    json::Reader{text}.Document(info);
    return {TextIn(info, "version"), TextIn(info, "date")};
  }
};

// Beside the folders of the versions that are kept, by the mods' ids, are for a moment those of a new version that
// takes a mod's place, and of a kept one that goes. The "~" can't be in an id.
constexpr std::string_view kNew = "~new";
constexpr std::string_view kOld = "~old";

fs::path WithEnding(fs::path name, std::string_view ending) { return name += ending; }

// A link would lead elsewhere from the folder of kept versions.
void MakeLinkAbsolute(const fs::path& mod, const fs::path& temporary) {
  std::error_code error;
  if (!fs::is_symlink(mod, error) || fs::read_symlink(mod, error).is_absolute()) return;
  const fs::path target = fs::canonical(mod, error);
  base::MakeFolders(temporary.parent_path());
  if (!error) fs::create_directory_symlink(target, temporary, error);
  if (!error) fs::rename(temporary, mod, error);
}

// Each disk gets its copy first, so that only renames are left.
std::error_code ExchangeOverDisks(const Folders& folders, const fs::path& mod, const Version& other) {
  const fs::path fresh = folders.BesideMods() / "mod";
  const fs::path aside = folders.BesideMods() / "aside";
  std::error_code problem = CopyFolder(other.Mod(), fresh);
  if (!problem) problem = CopyFolder(mod, other.Replaced());
  if (!problem) problem = base::Swap(fresh, mod, aside);
  if (problem) return problem;
  problem = base::Swap(other.Replaced(), other.Mod(), WithEnding(other.Mod(), kOld));
  if (problem) base::Swap(fresh, mod, aside);
  return problem;
}

// Lets the mod and another version change places, so that there is a mod at every moment. After a failure both are
// where they were.
bool Exchange(const Folders& folders, const fs::path& mod, const Version& other, std::string& error) {
  MakeLinkAbsolute(mod, folders.BesideMods() / "link");
  std::error_code problem = base::Swap(other.Mod(), mod, other.Replaced());
  if (problem == std::errc::cross_device_link) {
    problem = ExchangeOverDisks(folders, mod, other);
    Remove(other.Replaced());
  }
  Remove(folders.BesideMods());
  return !problem || Fail(error, "couldn't replace " + PathText(mod) + ": " + problem.message());
}

// The folders that aren't those of a kept version alone.
std::vector<fs::path> LeftBehind(const Folders& folders) {
  std::vector<fs::path> left;
  for (const fs::directory_entry& entry : base::ListFolder(folders.Previous())) {
    const std::string name = entry.path().filename().string();
    if (name.ends_with(kNew) || name.ends_with(kOld) || Exists(Version{entry.path()}.Replaced())) left.push_back(entry);
  }
  return left;
}

// Puts the replaced version in the place of the one that was kept before.
bool Keep(const Version& replaced, const fs::path& kept, std::string& error) {
  const fs::path old = WithEnding(kept, kOld);
  Remove(old);
  std::error_code unused, problem;
  fs::rename(kept, old, unused);
  fs::rename(replaced.folder, kept, problem);
  if (problem) fs::rename(old, kept, unused);
  Remove(old);
  return !problem || Fail(error, "couldn't move " + PathText(replaced.folder) + ": " + problem.message());
}

// Of an exchange that was broken off. False when the mod isn't where it belongs yet.
bool FinishExchange(const Folders& folders, const Version& other, const std::string& id, const mods::ModFolder* mod) {
  if (!Exists(other.Replaced())) return true;
  std::string unused;
  if (mod == nullptr) return MoveFolder(other.Replaced(), folders.mods / id, unused); // the new one wasn't there yet
  const bool is_in_place = Exists(other.Mod()) && VersionOf(other.Mod()) != mod->manifest.version;
  Remove(is_in_place ? other.Replaced() : other.Mod());
  return is_in_place || MoveFolder(other.Replaced(), other.Mod(), unused);
}

// What was broken off before it could tell how it ended.
void Finish(const Folders& folders) {
  Remove(folders.BesideMods());
  std::vector<fs::path> left = LeftBehind(folders);
  if (left.empty()) return;
  std::vector<mods::Message> unused;
  const std::vector<mods::ModFolder> mods = mods::FindMods(folders.mods, unused);
  for (const fs::path& folder : left) {
    const std::string name = folder.filename().string();
    const std::string id = name.substr(0, name.find('~'));
    const Version version{folder};
    if (!FinishExchange(folders, version, id, mods::FindById(mods, id)) || name == id) continue;
    std::string error;
    const bool has_replaced = name.ends_with(kNew) && version.IsAsDescribed();
    if (!has_replaced || Keep(version, folders.Previous() / id, error)) Remove(folder);
  }
}

// Puts `fresh` in the mod's place and keeps the mod. After a failure the mod and the version that was kept before are
// where they were.
bool Replace(const Folders& folders, const fs::path& mod, const fs::path& fresh, const fs::path& kept,
             std::string& error) {
  const Version version{WithEnding(kept, kNew)};
  bool done = MoveFolder(fresh, version.Mod(), error);
  if (done && !version.Describe(VersionOf(mod))) done = Fail(error, "couldn't write " + PathText(version.Info()));
  if (done && Exchange(folders, mod, version, error)) {
    std::string unused;
    if (Keep(version, kept, error) || !Exchange(folders, mod, version, unused))
      return true; // or the next start keeps it
  }
  Remove(version.folder);
  return false;
}

// One launcher at a time changes versions.
bool Begin(const Folders& folders, port_claim::FolderClaims& claims, std::string& error) {
  if (!claims.Take(folders.Previous())) return Fail(error, "another launcher is changing mods");
  Finish(folders);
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
    port_claim::FolderClaims claims;
    if (!Begin(folders, claims, result.error)) return result;
    if (!Replace(folders, target, staged.mod, KeptFolder(folders, mod_id), result.error)) return result;
    result.kept_previous = true;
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
  const Version kept{KeptFolder(folders, mod_id)};
  if (!mods::ValidModId(mod_id) || !base::IsFolder(kept.Mod())) return {};
  const Description told = kept.Read();
  const std::string version = VersionOf(kept.Mod());
  return {true, version.empty() ? told.version : version, told.date};
}

bool RollBack(const Folders& folders, const std::string& mod_id, const fs::path& mod_folder, std::string& error) {
  if (!Previous(folders, mod_id).exists || !base::IsFolder(mod_folder)) {
    return Fail(error, "There is no earlier version of this mod to go back to.");
  }
  port_claim::FolderClaims claims;
  if (!Begin(folders, claims, error)) return false;
  const Version kept{KeptFolder(folders, mod_id)};
  const std::string version = VersionOf(mod_folder);
  if (!Exchange(folders, mod_folder, kept, error)) return false;
  kept.Describe(version);
  return true;
}

void FinishBrokenOff(const Folders& folders) {
  port_claim::FolderClaims claims;
  if (claims.Take(folders.Previous())) Finish(folders);
}

} // namespace engine::modupdate

#include "engine/modupdate/install.h"

#include "base/fail.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/finder.h"
#include "engine/mods/manifest.h"
#include "engine/modupdate/internal.h"
#include "engine/update/download.h"
#include "platform/claim/folder_claim.h"

#include <optional>
#include <set>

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

// On each of the two disks, what is only half there has a name under which nobody takes it for a version of a mod.
fs::path HalfInMods(const Folders& folders) { return folders.BesideMods() / "half"; }
fs::path HalfInState(const Folders& folders) { return folders.Previous() / "~half"; }

// Below the folder for state.
void RemoveVersion(const Folders& folders, const fs::path& folder) {
  if (Exists(folder)) base::RemoveByWayOf(folder, HalfInState(folders));
}

// The copy is whole and on the disk, or not there. `half` is on its disk.
std::error_code CopyFolder(const fs::path& from, const fs::path& to, const fs::path& half) {
  Remove(half);
  base::MakeFolders(half.parent_path());
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::copy(from, half, fs::copy_options::recursive | fs::copy_options::copy_symlinks, problem);
  if (!problem) problem = base::FlushTree(half);
  if (!problem) fs::rename(half, to, problem);
  if (!problem) problem = base::FlushName(to);
  if (problem) Remove(half);
  return problem;
}

// After a failure the folder is where it was. From another disk it is copied; what can't be removed there stays.
bool MoveFolder(const Folders& folders, const fs::path& from, const fs::path& to, const fs::path& half,
                std::string& error) {
  const auto fail = [&](const std::string& why) { return Fail(error, "couldn't move " + PathText(from) + ": " + why); };
  if (Exists(to)) return fail("there is already something at " + PathText(to));
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::rename(from, to, problem);
  if (!problem) return base::FlushName(to), true;
  problem = CopyFolder(from, to, half);
  if (problem) return fail(problem.message());
  RemoveVersion(folders, from);
  return true;
}

// Puts a folder where no mod is.
bool MoveToMods(const Folders& folders, const fs::path& from, const fs::path& to, std::string& error) {
  const bool done = MoveFolder(folders, from, to, HalfInMods(folders), error);
  Remove(folders.BesideMods());
  return done;
}

// The same for two folders only if they hold the same files. Empty when one can't be read.
std::string DigestOf(const fs::path& folder) {
  std::set<std::string> files;
  bool is_read = true;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
    std::string digest, unused;
    is_read = update::Sha256File(file, digest, unused);
    files.insert(digest + " " + PathText(file.path().lexically_relative(folder)));
    return is_read;
  });
  return is_read ? update::Sha256Hex(base::Join(files, "\n")) : "";
}

std::string VersionOf(const fs::path& mod) {
  mods::Manifest manifest;
  std::string error;
  return mods::ReadManifest(mod, manifest, error) ? manifest.version : "";
}

struct Description {
  std::string version;
  std::string date;
  std::string digest; // where the version doesn't tell it from the mod that it changes places with
};

// A version of a mod that lies beside those in the mods folder.
struct Version {
  fs::path folder;

  fs::path Mod() const { return folder / "mod"; }
  fs::path Info() const { return folder / "info.json"; }
  fs::path Replaced() const { return folder / "replaced"; } // takes the place of `Mod` once that is in the mods folder

  bool Describe(const std::string& version, const std::string& digest = "") const {
    return WriteText(Info(), "{\"version\": " + JsonEscape(version) +
                                 ", \"date\": " + JsonEscape(base::LocalTime("%Y-%m-%d %H:%M")) +
                                 (digest.empty() ? "" : ", \"digest\": " + JsonEscape(digest)) + "}\n");
  }

  // Otherwise the mod hasn't changed places yet with the one that it is to replace: that one is described.
  bool IsAsDescribed() const {
    if (!Exists(Mod()) || !Exists(Info())) return false;
    const Description told = Read();
    return told.version == VersionOf(Mod()) && (told.digest.empty() || told.digest == DigestOf(Mod()));
  }

  Description Read() const {
    const std::string text = ReadText(Info(), kMostStateBytes);
    json::Value info;
    json::Reader{text}.Document(info);
    return {TextIn(info, "version"), TextIn(info, "date"), TextIn(info, "digest")};
  }
};

// Beside the folders of the versions that are kept, by the mods' ids, are for a moment those of a new version that
// takes a mod's place, and of a kept one that goes. The "~" can't be in an id.
constexpr std::string_view kNew = "~new";
constexpr std::string_view kOld = "~old";

fs::path WithEnding(fs::path name, std::string_view ending) { return name += ending; }

// A link would lead elsewhere from the folder of kept versions.
std::error_code MakeLinkAbsolute(const fs::path& mod, const fs::path& temporary) {
  std::error_code error;
  if (!fs::is_symlink(mod, error) || fs::read_symlink(mod, error).is_absolute()) return error;
  const fs::path target = fs::canonical(mod, error);
  base::MakeFolders(temporary.parent_path());
  if (!error) fs::create_directory_symlink(target, temporary, error);
  if (!error) fs::rename(temporary, mod, error);
  return error;
}

// Each disk gets its copy first, so that only renames are left.
std::error_code ExchangeOverDisks(const Folders& folders, const fs::path& mod, const Version& other) {
  const fs::path fresh = folders.BesideMods() / "mod";
  const fs::path aside = folders.BesideMods() / "aside";
  std::error_code problem = CopyFolder(other.Mod(), fresh, HalfInMods(folders));
  if (!problem) problem = CopyFolder(mod, other.Replaced(), HalfInState(folders));
  if (!problem) problem = base::Swap(fresh, mod, aside);
  if (problem) return problem;
  problem = base::Swap(other.Replaced(), other.Mod(), HalfInState(folders));
  if (problem) base::Swap(fresh, mod, aside);
  return problem;
}

// Lets the mod and another version change places, so that there is a mod at every moment. After a failure both are
// where they were.
bool Exchange(const Folders& folders, const fs::path& mod, const Version& other, std::string& error) {
  std::error_code problem = MakeLinkAbsolute(mod, folders.BesideMods() / "link");
  if (!problem) problem = base::Swap(other.Mod(), mod, other.Replaced());
  if (problem == std::errc::cross_device_link) {
    problem = ExchangeOverDisks(folders, mod, other);
    RemoveVersion(folders, other.Replaced());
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
  // The new one wasn't there yet.
  if (mod == nullptr) return MoveToMods(folders, other.Replaced(), folders.mods / id, unused);
  // Between two disks, one of the two that lie here is a copy of the mod. One without a manifest is half removed.
  bool is_in_place = false;
  if (base::IsFile(other.Mod() / mods::kManifestFile)) {
    const std::string here = DigestOf(other.Mod()), there = DigestOf(mod->folder);
    if (here.empty() || there.empty()) return false;
    is_in_place = here != there;
  }
  RemoveVersion(folders, is_in_place ? other.Replaced() : other.Mod());
  return is_in_place || MoveFolder(folders, other.Replaced(), other.Mod(), HalfInState(folders), unused);
}

// What was broken off before it could tell how it ended.
void Finish(const Folders& folders) {
  Remove(folders.BesideMods());
  Remove(HalfInState(folders));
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
    if (!has_replaced || Keep(version, folders.Previous() / id, error)) RemoveVersion(folders, folder);
  }
}

// Puts `fresh` in the mod's place and keeps the mod. After a failure the mod and the version that was kept before are
// where they were.
bool Replace(const Folders& folders, const fs::path& mod, const fs::path& fresh, const fs::path& kept,
             std::string& error) {
  const Version version{WithEnding(kept, kNew)};
  bool done = MoveFolder(folders, fresh, version.Mod(), HalfInState(folders), error);
  const std::string old = VersionOf(mod);
  const std::string digest = old == VersionOf(version.Mod()) ? DigestOf(mod) : "";
  if (done && !version.Describe(old, digest)) done = Fail(error, "couldn't write " + PathText(version.Info()));
  if (done && Exchange(folders, mod, version, error)) {
    std::string unused;
    if (Keep(version, kept, error) || !Exchange(folders, mod, version, unused))
      return true; // or the next start keeps it
  }
  RemoveVersion(folders, version.folder);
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

// As it is now, whatever it was when the player was asked about it.
std::optional<mods::ModFolder> FindMod(const Folders& folders, const std::string& mod_id) {
  std::vector<mods::Message> unused;
  const std::vector<mods::ModFolder> mods = mods::FindMods(folders.mods, unused);
  const mods::ModFolder* const mod = mods::FindById(mods, mod_id);
  return mod == nullptr ? std::nullopt : std::optional(*mod);
}

bool IsSameVersion(const mods::ModFolder& mod, const fs::path& other) {
  return mod.manifest.version == VersionOf(other) && DigestOf(mod.folder) == DigestOf(other);
}

} // namespace

InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id, Was was,
                      const std::string& key) {
  InstallResult result;
  if (!mods::ValidModId(mod_id)) {
    result.error = "\"" + mod_id + "\" is not a valid mod id";
    return result;
  }
  if (const std::error_code problem = base::FlushTree(staged.mod)) {
    result.error = "couldn't move " + PathText(staged.mod) + ": " + problem.message();
    return result;
  }
  port_claim::FolderClaims claims;
  if (!Begin(folders, claims, result.error)) return result;
  const std::optional<mods::ModFolder> mod = FindMod(folders, mod_id);
  const fs::path target = mod ? mod->folder : folders.mods / mod_id;
  if (mod && was == Was::kInstalled) {
    result.kept = Previous(folders, mod_id);
    if (!result.kept.exists || !IsSameVersion(*mod, staged.mod)) { // otherwise another launcher has installed it
      if (!Replace(folders, target, staged.mod, KeptFolder(folders, mod_id), result.error)) return result;
      result.kept = {.exists = true, .version = mod->manifest.version};
    }
  } else if (Exists(target)) {
    result.error = "There is already a folder " + PathText(target) + " in the mods folder.";
    return result;
  } else if (!MoveToMods(folders, staged.mod, target, result.error)) {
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

bool RollBack(const Folders& folders, const std::string& mod_id, const std::string& version, std::string& error) {
  port_claim::FolderClaims claims;
  if (!Begin(folders, claims, error)) return false;
  const std::optional<mods::ModFolder> mod = FindMod(folders, mod_id);
  const PreviousInfo previous = Previous(folders, mod_id);
  if (!mod || !previous.exists || previous.version != version) {
    const bool is_done = mod && mod->manifest.version == version; // by another launcher
    return is_done || Fail(error, i18n::Tr("The mod has changed since you were asked, so nothing was done. Look at it "
                                           "again."));
  }
  const Version kept{KeptFolder(folders, mod_id)};
  if (!Exchange(folders, mod->folder, kept, error)) return false;
  kept.Describe(mod->manifest.version);
  return true;
}

void FinishBrokenOff(const Folders& folders) {
  port_claim::FolderClaims claims;
  if (claims.Take(folders.Previous())) Finish(folders);
}

} // namespace engine::modupdate

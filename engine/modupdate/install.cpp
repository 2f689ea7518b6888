#include "engine/modupdate/install.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/links.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/finder.h"
#include "engine/mods/manifest.h"
#include "engine/modupdate/internal.h"
#include "engine/update/download.h"
#include "platform/claim/folder_claim.h"

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using i18n::Fail;
using i18n::Text;
using modcheck::PathText;

// Copies from a disc have folders that can neither be moved nor emptied.
void MakeWritable(const fs::path& folder) {
  std::error_code error, unused;
  if (fs::is_symlink(folder, error) || !base::IsFolder(folder)) return;
  fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, unused);
  for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    if (entry->is_symlink(unused) || !entry->is_directory(unused)) continue;
    fs::permissions(*entry, fs::perms::owner_all, fs::perm_options::add, unused);
  }
}

void Remove(const fs::path& path) {
  std::error_code unused;
  MakeWritable(path);
  fs::remove_all(path, unused);
}

// On each of the two disks, what is only half there has a name under which nobody takes it for a version of a mod.
fs::path HalfInMods(const Folders& folders) { return folders.BesideMods() / "half"; }
fs::path HalfInState(const Folders& folders) { return folders.Previous() / "~half"; }

// Below the folder for state.
void RemoveVersion(const Folders& folders, const fs::path& folder) {
  if (base::IsMissing(folder)) return;
  MakeWritable(folder);
  base::RemoveByWayOf(folder, HalfInState(folders));
}

// The copy is whole and on the disk, or not there. `half` is on its disk.
std::error_code CopyFolder(const fs::path& from, const fs::path& to, const fs::path& half) {
  Remove(half);
  if (!base::IsMissing(half)) return std::make_error_code(std::errc::directory_not_empty);
  base::MakeFolders(half.parent_path());
  base::MakeFolders(to.parent_path());
  std::error_code problem;
  fs::copy(from, half, fs::copy_options::recursive | fs::copy_options::copy_symlinks, problem);
  if (!problem) problem = base::FlushTree(half);
  if (!problem) problem = base::RenameToFreeName(half, to);
  if (!problem) problem = base::FlushName(to);
  if (problem) Remove(half);
  return problem;
}

// From the folder for state to where nothing is. After a failure the folder is where it was. From another disk it is
// copied; what can't be removed there stays.
std::error_code MoveFolder(const Folders& folders, const fs::path& from, const fs::path& to, const fs::path& half) {
  base::MakeFolders(to.parent_path());
  std::error_code problem = base::RenameToFreeName(from, to);
  if (!problem) base::FlushName(to);
  if (!problem || problem == std::errc::file_exists) return problem;
  problem = CopyFolder(from, to, half);
  if (!problem) RemoveVersion(folders, from);
  return problem;
}

std::error_code MoveToMods(const Folders& folders, const fs::path& from, const fs::path& to) {
  const std::error_code problem = MoveFolder(folders, from, to, HalfInMods(folders));
  Remove(folders.BesideMods());
  return problem;
}

// Nothing when it can't be read.
std::optional<std::string> VersionOf(const fs::path& mod) {
  mods::Manifest manifest;
  std::string error;
  return mods::ReadManifest(mod, manifest, error) ? std::optional(manifest.version) : std::nullopt;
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

  std::error_code Describe(const std::string& version) const {
    return base::ReplaceFile(Info(), "{\"version\": " + JsonEscape(version) +
                                         ", \"date\": " + JsonEscape(base::LocalTime("%Y-%m-%d %H:%M")) + "}\n");
  }

  // Nothing when it can't be read.
  std::optional<Description> Read() const {
    const std::string text = ReadText(Info(), kMostStateBytes);
    json::Value info;
    if (!json::Reader{text}.Document(info)) return {};
    return Description{TextIn(info, "version"), TextIn(info, "date")};
  }
};

// Beside the folders of the versions that are kept, by the mods' ids, is for a moment that of a new version that takes
// a mod's place. The "~" can't be in an id.
constexpr std::string_view kNew = "~new";

std::string IdOf(const fs::path& folder) {
  const std::string name = folder.filename().string();
  return name.substr(0, name.find('~'));
}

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
// where they were, and `Finish` puts the rest in order.
std::error_code Exchange(const Folders& folders, const fs::path& mod, const Version& other) {
  MakeWritable(mod);
  MakeWritable(other.Mod());
  std::error_code problem = MakeLinkAbsolute(mod, folders.BesideMods() / "link");
  if (!problem) problem = base::Swap(other.Mod(), mod, other.Replaced());
  if (problem == std::errc::cross_device_link) {
    problem = ExchangeOverDisks(folders, mod, other);
    if (!problem) RemoveVersion(folders, other.Replaced());
  }
  Remove(folders.BesideMods());
  return problem;
}

// Under a name that no mod's id has, where nothing looks for it.
void SetAside(const Folders& folders, const fs::path& version, const std::string& id) {
  const auto name = [&](int number) { return folders.Previous() / (id + "~" + std::to_string(number)); };
  int number = 1;
  while (base::RenameToFreeName(version, name(number)) == std::errc::file_exists) ++number;
}

// Puts the replaced version in the place of the one that was kept before, which goes to the trash.
void Keep(const Folders& folders, const Version& replaced, const fs::path& kept) {
  std::error_code unused; // `Finish` tries again
  if (!base::IsMissing(kept)) {
    MakeWritable(kept);
    if (!folders.to_trash || !folders.to_trash(kept)) SetAside(folders, kept, IdOf(kept));
  }
  fs::rename(replaced.folder, kept, unused);
}

// Puts the new version in the mod's place and keeps the mod. After a failure the mod and the version that was kept
// before are where they were, and `Finish` puts the rest in order.
std::error_code Replace(const Folders& folders, const mods::ModFolder& mod, const fs::path& fresh,
                        const fs::path& kept) {
  const Version version{fs::path(kept) += kNew};
  std::error_code problem = MoveFolder(folders, fresh, version.Mod(), HalfInState(folders));
  if (!problem) problem = version.Describe(mod.manifest.version);
  if (!problem) problem = Exchange(folders, mod.folder, version);
  if (!problem) Keep(folders, version, kept);
  return problem;
}

// The folders that aren't those of a kept version alone.
std::vector<fs::path> LeftBehind(const Folders& folders) {
  std::vector<fs::path> left;
  for (const fs::directory_entry& entry : base::ListFolder(folders.Previous())) {
    const std::string name = entry.path().filename().string();
    if (name.ends_with(kNew) || !base::IsMissing(Version{entry}.Replaced())) left.push_back(entry);
  }
  return left;
}

// A link may lead to a disk that isn't there just now.
bool IsHalfRemoved(const fs::path& mod) {
  std::error_code unused;
  return !fs::is_symlink(mod, unused) && base::IsMissing(mod / mods::kManifestFile);
}

// Whether `version` is the mod's own, and not `other`. The player may have changed the mod since they were copied.
bool IsTheModsOwn(const fs::path& version, const fs::path& other, const mods::ModFolder& mod) {
  const std::optional<std::string> number = VersionOf(version), other_number = VersionOf(other);
  return number == mod.manifest.version && other_number && other_number != number;
}

// Of the two versions that lie here, takes away the one that the mod is too. Only a copy is removed. Where nothing
// tells which one that is, both stay.
void TakeSpareAway(const Folders& folders, const Version& other, const std::string& id, const mods::ModFolder& mod) {
  const fs::path versions[] = {other.Replaced(), other.Mod()};
  const auto files = update::Sha256Lines(mod.folder);
  for (const fs::path& version : versions) {
    if (IsHalfRemoved(version) || (files && update::Sha256Lines(version) == files)) {
      return RemoveVersion(folders, version);
    }
  }
  if (IsTheModsOwn(versions[0], versions[1], mod)) return SetAside(folders, versions[0], id);
  if (IsTheModsOwn(versions[1], versions[0], mod)) SetAside(folders, versions[1], id);
}

// Of an exchange that was broken off.
void FinishExchange(const Folders& folders, const Version& other, const std::string& id, const mods::ModFolder* mod) {
  const fs::path replaced = other.Replaced();
  if (base::IsMissing(replaced)) return;
  if (mod == nullptr) { // the new one wasn't there yet
    MoveToMods(folders, replaced, folders.mods / id);
    return;
  }
  if (!base::IsMissing(other.Mod())) TakeSpareAway(folders, other, id, *mod);
  base::RenameToFreeName(replaced, other.Mod());
}

// Of an update that was broken off before or after the exchange. What can't be read stays.
void FinishUpdate(const Folders& folders, const Version& version, const fs::path& kept) {
  if (base::IsMissing(version.Info()) || IsHalfRemoved(version.Mod())) return RemoveVersion(folders, version.folder);
  const std::optional<Description> replaced = version.Read();
  const std::optional<std::string> here = VersionOf(version.Mod());
  if (!replaced || !here) return;
  if (replaced->version == *here) return Keep(folders, version, kept);
  RemoveVersion(folders, version.folder);
}

// What was broken off before it could tell how it ended.
void Finish(const Folders& folders) {
  Remove(folders.BesideMods());
  Remove(HalfInState(folders));
  const std::vector<fs::path> left = LeftBehind(folders);
  if (left.empty()) return;
  std::vector<mods::Message> unused;
  const std::vector<mods::ModFolder> mods = mods::FindMods(folders.mods, unused);
  for (const fs::path& folder : left) {
    const Version version{folder};
    const std::string id = IdOf(folder);
    const fs::path kept = folders.Previous() / id;
    FinishExchange(folders, version, id, mods::FindById(mods, id));
    const bool is_update = folder.filename().string().ends_with(kNew);
    if (is_update && base::IsMissing(version.Replaced())) FinishUpdate(folders, version, kept);
  }
}

// One launcher at a time changes versions. It touches no mod of which the only copy of a version may still lie where a
// broken off change left it.
bool Begin(const Folders& folders, const std::string& mod_id, port_claim::FolderClaims& claims, Text& error) {
  if (!claims.Take(folders.Previous())) return Fail(error, Text("another launcher is changing mods"));
  Finish(folders);
  for (const fs::path& left : LeftBehind(folders)) {
    if (!base::SameIgnoringCase(IdOf(left), mod_id)) continue;
    return Fail(error,
                Text("an earlier update of the mod was broken off, and what is left of it in %s can't be put in order",
                     PathText(left)));
  }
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

Text Changed() { return Text("the mod has changed since you were asked"); }

Text CouldntMove(const fs::path& folder, std::error_code problem) {
  return Text("couldn't move %s: %s", PathText(folder), problem.message());
}

Text CouldntReplace(const mods::ModFolder& mod, std::error_code problem) {
  return Text("couldn't replace %s: %s", PathText(mod.folder), problem.message());
}

bool Add(const Folders& folders, const fs::path& fresh, const fs::path& target, Text& error) {
  const std::error_code problem = MoveToMods(folders, fresh, target);
  if (problem == std::errc::file_exists) {
    return Fail(error, Text("There is already a folder %s in the mods folder", PathText(target)));
  }
  return !problem || Fail(error, CouldntMove(fresh, problem));
}

// `before` is the version that the player was told of.
bool Update(const Folders& folders, const mods::ModFolder& mod, const std::string& before, const fs::path& fresh,
            PreviousInfo& kept, Text& error) {
  const std::string& version = mod.manifest.version;
  kept = Previous(folders, mod.manifest.id);
  if (kept.exists && kept.version == before && version == VersionOf(fresh)) return true; // by another launcher
  if (version != before) return Fail(error, Changed());
  const std::error_code problem = Replace(folders, mod, fresh, KeptFolder(folders, mod.manifest.id));
  kept = {.exists = true, .version = version};
  return !problem || Fail(error, CouldntReplace(mod, problem));
}

} // namespace

InstallResult Install(const Folders& folders, const Staged& staged, const std::string& mod_id,
                      const std::optional<std::string>& before, const std::string& key) {
  InstallResult result;
  if (!mods::ValidModId(mod_id)) {
    result.error = Text("\"%s\" is not a valid mod id", mod_id);
    return result;
  }
  if (const std::error_code problem = base::FlushTree(staged.mod)) {
    result.error = CouldntMove(staged.mod, problem);
    return result;
  }
  port_claim::FolderClaims claims;
  if (!Begin(folders, mod_id, claims, result.error)) return result;
  const std::optional<mods::ModFolder> mod = FindMod(folders, mod_id);
  result.folder = mod ? mod->folder : folders.mods / mod_id;
  result.ok = mod && before ? Update(folders, *mod, *before, staged.mod, result.kept, result.error)
                            : Add(folders, staged.mod, result.folder, result.error);
  if (!result.ok) {
    Finish(folders);
    return result;
  }

  if (!key.empty()) {
    KeyStore store = LoadKeys(folders);
    store.keys[base::AsciiLower(mod_id)] = key;
    result.key_lost = !SaveKeys(folders, store);
  }
  DropStaged(staged);
  return result;
}

PreviousInfo Previous(const Folders& folders, const std::string& mod_id) {
  const Version kept{KeptFolder(folders, mod_id)};
  if (!mods::ValidModId(mod_id) || !base::IsFolder(kept.Mod())) return {};
  const Description told = kept.Read().value_or(Description{});
  return {true, VersionOf(kept.Mod()).value_or(told.version), told.date};
}

bool RollBack(const Folders& folders, const std::string& mod_id, const std::string& version, Text& error) {
  port_claim::FolderClaims claims;
  if (!Begin(folders, mod_id, claims, error)) return false;
  const std::optional<mods::ModFolder> mod = FindMod(folders, mod_id);
  const PreviousInfo previous = Previous(folders, mod_id);
  if (!mod || !previous.exists || previous.version != version) {
    const bool is_done = mod && mod->manifest.version == version; // by another launcher
    return is_done || Fail(error, Changed());
  }
  const Version kept{KeptFolder(folders, mod_id)};
  if (const std::error_code problem = Exchange(folders, mod->folder, kept)) {
    Finish(folders);
    return Fail(error, CouldntReplace(*mod, problem));
  }
  kept.Describe(mod->manifest.version);
  return true;
}

void FinishBrokenOff(const Folders& folders) {
  port_claim::FolderClaims claims;
  if (claims.Take(folders.Previous())) Finish(folders);
}

} // namespace engine::modupdate

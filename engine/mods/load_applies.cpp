// Tells by a mod's files whether it may be switched in the middle of a playthrough.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/layout.h"
#include "engine/mods/loader.h"
#include "engine/mods/review.h"

#include <algorithm>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// Tells the types of archive entries, reading each archive once.
class EntryTypes {
public:
  explicit EntryTypes(const DiscView* disc) : disc_(disc) {}

  // Goes from the name to the archive, the entry's number and its type. Each step needs the one
  // before it, and a failure on the way gives kUnknownEntryType instead of an error.
  int TypeOf(const std::string& name) {
    const std::optional<EntryPath> path = SplitEntryPath(name);
    if (!path || disc_ == nullptr || !disc_->read) return kUnknownEntryType;
    const base::Bytes& bytes = Read(path->archive);
    FsysArchive archive;
    FsysEntryInfo entry;
    std::uint32_t number = 0;
    std::string error;
    const bool is_known = Fsys_Open(bytes.data(), bytes.size(), &archive) &&
                          ResolveEntry(archive, path->archive, path->entry, number, error) &&
                          Fsys_Entry(&archive, number, &entry);
    return is_known ? static_cast<int>(entry.type) : kUnknownEntryType;
  }

private:
  // Gives nothing for an archive that can't be read.
  const base::Bytes& Read(const std::string& archive) {
    // The key is in lower case, so "A.fsys" and "a.fsys" share one slot. A failed read leaves the
    // slot empty, which keeps the disc from being asked again.
    const auto [place, is_new] = archives_.try_emplace(base::AsciiLower(archive));
    const auto on_disc = std::find_if(disc_->files.begin(), disc_->files.end(),
                                      [&](const auto& file) { return base::SameIgnoringCase(file, archive); });
    if (is_new && on_disc != disc_->files.end() && !disc_->read(*on_disc, place->second)) place->second.clear();
    return place->second;
  }

  const DiscView* disc_;
  std::map<std::string, base::Bytes> archives_;
};

// Says why the mod can't be switched at any time; empty when it can.
std::string WhyNotAnyTime(const ModFolder& mod, const MediaTest& is_media, const DiscView* disc) {
  // The checks go from the manifest and the mod's folders to the archives on the disc. The first
  // reason found ends them, so archives are read only when nothing else spoke against the mod.
  if (mod.manifest.scripts) return Tr("it runs scripts (scripts/)");
  // The empty target stands for every game, so a folder that serves just one game counts as well.
  const auto has = [&](std::string_view kind) { return !LayoutFiles(mod.folder, "", kind, true).empty(); };
  ModChanges changes = ChangesOf(mod, "");
  for (auto* const names : {&changes.files, &changes.archive_entries, &changes.table_files}) {
    // Sorted so that the reason names the same file each time, whatever order the names came in.
    std::sort(names->begin(), names->end());
  }
  if (!changes.table_files.empty()) {
    return Fmt(Tr("it changes the game's tables (data/%s)"), changes.table_files.front().c_str());
  }
  if (has("objects")) return Tr("it adds people, zones, chests or music to rooms (objects/)");
  if (has("texts")) return Tr("it adds text to rooms (texts/)");
  if (has("battle")) return Tr("it changes the rules of battles (battle/)");
  if (has("common_script")) return Tr("it changes the common script (common_script/)");

  for (const std::string& name : changes.files) {
    // Without a media test nothing passes, so the first replaced file is reason enough.
    if (is_media && is_media(name, kWholeFile)) continue;
    return Fmt(Tr("it replaces %s, which isn't only pictures or sound"), name.c_str());
  }
  EntryTypes types(disc);
  for (const std::string& name : changes.archive_entries) {
    // An unknown type still goes to the media test, which may judge by the name alone.
    const int type = types.TypeOf(name);
    if (is_media && is_media(name, type)) continue;
    return Fmt(type == kUnknownEntryType ? Tr("it replaces %s inside an archive, which isn't only pictures or sound "
                                              "(or can't be checked without the disc)")
                                         : Tr("it replaces %s inside an archive, which isn't only pictures or sound"),
               name.c_str());
  }
  return {};
}

} // namespace

AppliesVerdict CheckApplies(const ModFolder& mod, const MediaTest& is_media, const DiscView* disc) {
  const Applies declared = mod.manifest.applies;
  AppliesVerdict verdict = {.declared = declared, .effective = declared};
  // Only a claim of AnyTime is put to the test. The files can tighten it but never loosen what the
  // mod declares: one that declares AnyTime and has scripts ends with NewPlaythrough as
  // `effective` and the reason in `why`.
  if (declared != Applies::AnyTime || mod.texture_pack) return verdict; // the game takes only pictures from a pack
  verdict.why = WhyNotAnyTime(mod, is_media, disc);
  if (!verdict.why.empty()) verdict.effective = Applies::NewPlaythrough;
  return verdict;
}

} // namespace engine::mods

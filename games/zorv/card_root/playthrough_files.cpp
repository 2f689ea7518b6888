/*
 * Finds the game's save on the memory card, derives the key that names its playthrough files, and
 * replaces the save without parting it from its extension file. SaveIdOnCard goes from the card
 * folder to the first file with a save in it, and from the save's data to its key. ReplaceCardSave
 * runs in a fixed order: backup, the caller's files, a temporary file, the staged extension, a
 * last look at the card, the commit, and then the settling of the extension. Paths start at
 * CardRoot, so a CardRootScope on the calling thread redirects them.
 */
#include "games/zorv/card_root/playthrough_files.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/links.h"
#include "base/text.h"
#include "engine/i18n/text.h"
#include "engine/memcard/backups.h"
#include "engine/memcard/card_file.h"
#include "engine/memcard/save_extension.h"
#include "engine/memcard/turn.h"
#include "engine/playthrough/record.h"
#include "engine/saveslots/slots.h"
#include "games/zorv/card_root/card_root.h"

#include <algorithm>
#include <array>
#include <ctime>

namespace zorv::playthrough {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
namespace saveext = engine::saveext;

// Names the folder inside a region, the folder under "playthroughs" and the card in the backups,
// so a change here loses sight of existing files.
constexpr const char* kCard = "Card A";
constexpr const char* kSaveName = "VorlingZORV";
constexpr const char* kAnyRegion = "GQV";

// This is 32-bit FNV-1a; the product wraps by design. The cast matters where char is signed: a
// UTF-8 byte above 127 would otherwise be sign-extended and give another hash. The result is part
// of file names, so it must stay the same on every platform.
std::uint32_t HashOf(std::string_view text) {
  std::uint32_t hash = 2166136261;
  for (const char c : text) hash = (hash ^ static_cast<std::uint8_t>(c)) * 16777619;
  return hash;
}

// Drops the directory entry in front, since ids and hashes are taken from the save's data alone.
base::ByteView DataOf(base::ByteView gci) { return base::BigEndian(gci).Slice(memcard::kEntrySize); }

// Backs up a save with its extension file, and with the one that the new save's will replace.
bool BackUp(const fs::path& file, const base::Bytes& gci, const SaveId& new_id, std::string& reason) {
  std::vector<memcard::backups::Companion> companions;
  // With an empty folder this is the bare file name, which differs from the old save's when the
  // key changes.
  const std::string replaced = saveext::FileFor("", new_id.key);
  engine::i18n::Text problem;
  if (memcard::backups::FindCompanions(SetupFolder(), gci, {replaced}, companions, problem)) {
    memcard::backups::AddWith(memcard::backups::FolderFor(CardRoot()), kCard, file.filename(), gci, companions,
                              std::time(nullptr), memcard::backups::kKept, &problem);
  }
  // Success is judged by `problem` alone, which both calls above can fill.
  return problem.empty() || base::Fail(reason, problem.English());
}

saveext::Loaded ExtensionOf(base::ByteView data) {
  const SaveId id = SaveIdOf(data);
  // A save that can't be read has no key to look under and gets a default result.
  return id.found ? saveext::Load(SetupFolder(), id.key, saveext::Hash64(data)) : saveext::Loaded();
}

} // namespace

fs::path CardFolder() {
  const fs::path root = CardRoot(), usual = root / "USA" / kCard;
  // A folder that can't be reached is not missing, so it is chosen here and not passed over for
  // another region's.
  if (!base::IsMissing(usual)) return usual;
  for (const fs::path& region : memcard::slots::RegionFolders(root)) {
    if (!base::IsMissing(region / kCard)) return region / kCard;
  }
  return usual;
}

fs::path SetupFolder() { return CardRoot() / "playthroughs" / kCard; }

bool IsSave(const memcard::CardFile& file) {
  // Only the first three characters of the code are compared, so GQVE and GQVP both pass.
  return file.entry.file_name == kSaveName && file.entry.game_code.starts_with(kAnyRegion);
}

fs::path FindCardFile(const fs::path& card_folder, const FileTest& takes) {
  std::vector<fs::directory_entry> entries = base::ListFolder(card_folder);
  std::ranges::stable_sort(entries, {}, [](const fs::directory_entry& entry) {
    // false sorts before true, which puts ".gci" first among equal stems. The comparison is
    // case-sensitive, and other endings of one stem keep the order in which the folder was listed.
    return std::pair(entry.path().stem(), entry.path().extension() != ".gci");
  });
  for (const fs::directory_entry& entry : entries) {
    if (!memcard::HoldsCardFiles(entry)) continue;
    // A file that can't be read is skipped, not reported; HasUnreadFile finds that out afterwards.
    // `takes` is not called again once it has accepted a file, so what it stored belongs to the
    // file returned.
    if (base::Bytes bytes; memcard::ReadWholeFile(entry, bytes) && takes(entry, bytes)) return entry;
  }
  return {};
}

bool SaveIn(base::ByteView card_file, base::Bytes& data) {
  std::vector<memcard::CardFile> files;
  memcard::CardImageInfo info;
  std::string unused;
  // `data` is left as it was unless a save is found.
  if (!memcard::LoadCardFiles(card_file, files, info, unused)) return false;
  const auto save = std::ranges::find_if(files, IsSave);
  if (save == files.end()) return false;
  data = std::move(save->data);
  return true;
}

bool FindSave(const fs::path& card_folder, base::Bytes& data, fs::path& file) {
  // The test fills `data` as a side effect while it searches.
  file = FindCardFile(card_folder, [&](const auto&, base::ByteView content) { return SaveIn(content, data); });
  return !file.empty();
}

bool HasUnreadFile(const fs::path& card_folder) {
  std::error_code unread;
  const std::vector<fs::directory_entry> entries = base::ListFolder(card_folder, unread);
  // No folder means no save, but a folder that is there and can't be listed may hold one.
  if (unread) return !base::IsMissing(card_folder);
  return std::ranges::any_of(entries, [](const fs::directory_entry& entry) {
    std::error_code unknown;
    base::Bytes unused;
    if (!entry.exists(unknown)) return true; // a link to a disk that isn't plugged in
    // An entry that is passed over as no card file still counts when its name says that it should
    // be one.
    if (!memcard::HoldsCardFiles(entry)) return entry.path().extension() == ".gci";
    return !memcard::ReadWholeFile(entry, unused);
  });
}

SaveId SaveIdOf(base::ByteView data) {
  SaveId unread;
  save::Save save;
  save::ReadReport report;
  // On failure the result carries the reader's reason and has `found` false and an empty key.
  return save::ReadSave(data, save, report, unread.error) ? SaveIdOf(save) : unread;
}

SaveId SaveIdOf(const save::Save& save) {
  SaveId id;
  id.found = true;
  id.trainer = save::ToUtf8(save.trainer);
  id.trainer_id = save.trainer_id();
  id.secret_id = save.secret_id();
  // Trainer number 0x1234 and the name "a", whose hash is e40c292c, give "pt_00001234_e40c292c".
  // Changing the format would cut existing saves off from their files.
  id.key = base::Fmt("pt_%08x_%08x", save.trainer_number, HashOf(id.trainer));
  return id;
}

SaveId SaveIdOnCard() {
  SaveId id;
  const fs::path folder = CardFolder();
  base::Bytes data;
  fs::path file;
  if (base::IsMissing(folder)) {
    id.error = "no memory card yet";
  } else if (!FindSave(folder, data, file)) {
    id.error =
        HasUnreadFile(folder) ? "the save on the memory card can't be read" : "no Vorling ZORV save on the memory card";
  } else {
    id = SaveIdOf(data);
    // Set even when the data could not be read, so a file here doesn't mean that `found` is true.
    id.file = file;
  }
  return id;
}

fs::path SetupFileFor(const SaveId& id) { return engine::playthrough::FileFor(SetupFolder(), id.key); }

fs::path PictureFileFor(const SaveId& id) { return SetupFolder() / (id.key + ".png"); }

bool KeepExtensionPaired(base::ByteView before, base::ByteView after) {
  const SaveId id = SaveIdOf(before);
  // Looks under the key of the old data, and has nothing to pair when no file lies there.
  if (!id.found || base::IsMissing(saveext::FileFor(SetupFolder(), id.key))) return true;
  return saveext::Repair(SetupFolder(), id.key, before, after);
}

bool StageExtension(base::ByteView old_gci, base::ByteView new_gci, std::string& error) {
  // The extension is read under the old save's key but staged under the new one's, as a new name
  // changes the key.
  const std::string key = SaveIdOf(DataOf(new_gci)).key;
  if (key.empty()) return true;
  saveext::Loaded extension = ExtensionOf(DataOf(old_gci));
  // Stops here because going on would leave the new save without data that may well exist.
  if (extension.state == saveext::State::Unread) return base::Fail(error, "the save's extension file can't be read");
  // Another save of this trainer may have been played in a newer version.
  const bool is_its_own = extension.file.save_hash == saveext::Hash64(DataOf(old_gci));
  if (extension.state == saveext::State::TooNew && is_its_own) {
    return base::Fail(error, "the save's extension file was written by a newer version");
  }
  // Only an extension that matches the old save is carried over; one that belongs to another save
  // of the trainer is no reason to stop.
  if (extension.state != saveext::State::Paired) return true;
  // Both must name the new save, since a load compares the hash with that of the save's data.
  extension.file.id = key;
  extension.file.save_hash = saveext::Hash64(DataOf(new_gci));
  return saveext::Stage(SetupFolder(), key, extension.file) ||
         base::Fail(error, "the save's extension file could not be written");
}

void SettleExtension(base::ByteView old_gci, base::ByteView new_gci, bool replaced) {
  const std::string key = SaveIdOf(DataOf(new_gci)).key;
  if (key.empty()) return;
  // The hash of whichever save is on the card now decides which extension file counts.
  const std::uint64_t hash = saveext::Hash64(DataOf(replaced ? new_gci : old_gci));
  const saveext::State state = saveext::Load(SetupFolder(), key, hash).state;
  // A program that looked at the old save in between has removed what was staged for the new one.
  if (replaced && state == saveext::State::Stale) {
    saveext::Repair(SetupFolder(), key, DataOf(old_gci), DataOf(new_gci));
  }
}

bool ReplaceCardSave(const fs::path& file, const base::Bytes& old_gci, const base::Bytes& new_gci, std::string& error,
                     const std::function<bool(std::string& error)>& after_backup) {
  // For failures before the commit, when the card still holds what it did.
  const auto fail = [&](const std::string& why) { return base::Fail(error, why + "; the card was not changed"); };
  const SaveId id = SaveIdOf(DataOf(new_gci));
  std::string reason = id.error;
  if (!id.found) return fail("the new save can't be read (" + reason + ")");
  if (!BackUp(file, old_gci, id, reason)) return fail("no backup could be made first (" + reason + ")");
  if (after_backup && !after_backup(reason)) return fail(reason);

  // The new save is first written in full to a file beside the old one, so a full disk shows up
  // before the card's file is touched.
  base::FileReplacement replacement(file, ".remap.tmp");
  replacement.Write(new_gci);
  const std::error_code unwritten = replacement.Finish();
  if (unwritten) return fail("the new save file could not be written (" + unwritten.message() + ")");
  if (!StageExtension(old_gci, new_gci, reason)) return fail(reason);
  // A game that was started meanwhile may have saved.
  base::Bytes on_card;
  // Compares the whole file with the version that the change was based on. One that can't be read
  // counts as changed, since its progress could be lost.
  const bool is_changed = !memcard::ReadWholeFile(file, on_card) || on_card != old_gci;
  const std::error_code problem = is_changed ? std::error_code() : replacement.Commit();
  // Runs whether or not the save was replaced, and before the returns below, because something may
  // have been staged by now.
  SettleExtension(old_gci, new_gci, !is_changed && !problem);
  if (is_changed) return fail("the save was changed meanwhile");
  return !problem || base::Fail(error, "the new save file could not be put in place: " + problem.message());
}

bool RemapCardSave(const SaveId& id, const save::IdRemap& remap, std::size_t& changed, std::string& error) {
  changed = 0;
  const auto fail = [&](const std::string& sentence) {
    error = sentence;
    return false;
  };
  // Both are checked, since SaveIdOnCard can give a file whose save was not readable, and SaveIdOf
  // gives no file at all.
  if (!id.found || id.file.empty()) return fail(id.error.empty() ? "no save on the card" : id.error);
  // Taken before the read and held until the return, so that reading, renumbering and replacing
  // fall into one turn.
  const memcard::Turn turn(CardRoot(), memcard::kLongestWaitOfGame);
  base::Bytes bytes;
  if (!memcard::ReadWholeFile(id.file, bytes)) return fail("the save file can't be read");
  memcard::CardFile file;
  std::string reason;
  if (!memcard::ReadGci(bytes, file, reason)) {
    return fail("the save is not a .gci file (a card image can't be adjusted: " + reason + ")");
  }
  if (!save::RemapIds(file.data, remap, changed, error)) return false;
  // Without a change the save is not rewritten and no backup is made.
  if (changed == 0 || ReplaceCardSave(id.file, bytes, memcard::MakeGci(file), error)) return true;
  // The count is of ids changed on the card, and none were if the replacement failed.
  changed = 0;
  return false;
}

bool LooksOrSound(const std::string& name, int kind) {
  constexpr std::array kKinds = {6, 9, 17, 20, 21, 22, 23, 25};
  // Outside an archive there is no type to go by, so the ending decides, in any case: "Intro.THP"
  // passes.
  if (kind == -1) {
    const std::string extension = base::AsciiLower(fs::path(name).extension().string());
    return extension == ".thp" || extension == ".samp";
  }
  // A kind below -1 is not in the list and gives false, so a file whose type is unknown is not
  // taken for mere looks or sound.
  return std::ranges::find(kKinds, kind) != kKinds.end();
}

} // namespace zorv::playthrough

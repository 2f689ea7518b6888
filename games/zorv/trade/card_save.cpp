/*
 * Loads a save from a card file and replaces it in two steps. Stage makes a backup and writes the
 * new file beside the old one under a temporary name; Commit renames it into place, and Drop
 * removes it instead. Stage and Commit first compare the file on the card with the bytes kept in
 * `gci`, so a save made in the meantime isn't overwritten. The save's extension file goes along:
 * it is staged after the save and settled after the rename or the drop. A staged file that is
 * still there later tells NewsOfLastTrade that a trade was cut short.
 */
#include "games/zorv/trade/card_save.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/links.h"
#include "base/text.h"
#include "engine/i18n/text.h"
#include "engine/memcard/backups.h"
#include "engine/memcard/turn.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"

#include <algorithm>

namespace zorv::trade {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using base::Fail;
using save::layout::kSaveSize;

// Fills in all fields but the folder.
bool TakeSave(const fs::path& file, base::ByteView content, CardSave& card) {
  // Everything is read into a local first, so a file that doesn't fit leaves the card as it was.
  memcard::CardFile read;
  std::string unused;
  if (!memcard::ReadGci(content, read, unused) || !playthrough::IsSave(read)) return false;
  if (read.entry.game_code != "GQVE" || read.data.size() < kSaveSize) return false;
  read.data.resize(kSaveSize);
  // `file` may refer to the card's own member, as it does in Commit. That works because the new
  // value is built in full before it is assigned.
  card = {.file = file, .folder = card.folder, .data = std::move(read.data), .gci = {content.begin(), content.end()}};
  return true;
}

// The folder above REGION/Card A, however the save was named to us.
fs::path CardRootOf(const CardSave& card) {
  std::error_code unused;
  // The path is made absolute because a bare file name has no parent folders to look at.
  // "/cards/USA/Card A/x.gci" gives "/cards"; a file in a folder of another name gives the folder
  // it was loaded from.
  const fs::path card_folder = fs::absolute(card.file, unused).lexically_normal().parent_path();
  return card_folder.filename() == "Card A" ? card_folder.parent_path().parent_path() : card.folder;
}

// The staged file stays when a game ends before the new save is put in place or dropped.
fs::path StagedFor(const CardSave& card) {
  // Links are followed first, so the staged file lies beside the real file. Commit's rename then
  // stays within one folder and doesn't replace the link itself.
  fs::path staged = base::BehindLinks(card.file);
  return staged += ".trade.tmp";
}

// The staged file has its own name from the first byte, so a game that ends here leaves nothing that nobody knows of.
bool WriteStaged(const CardSave& card, base::ByteView gci, std::string& reason) {
  const fs::path staged = StagedFor(card);
  if (const std::error_code problem = base::ReplaceFile(staged, gci, "")) return Fail(reason, problem.message());
  std::error_code unused; // a disk without permissions
  // The rename puts this file in the old one's place, so it takes over the old permissions, with
  // the owner's right to write added.
  fs::permissions(staged, fs::status(card.file, unused).permissions() | fs::perms::owner_write, unused);
  return true;
}

// The friend reads the reason too, so it names no folder of this PC.
bool BackUp(const CardSave& card, std::string& reason) {
  std::vector<memcard::backups::Companion> files;
  engine::i18n::Text names_the_file;
  if (!memcard::backups::FindCompanions(playthrough::SetupFolder(), card.gci, {}, files, names_the_file)) {
    return Fail(reason, "the save's extension file can't be read");
  }
  files.push_back({card.file.filename(), card.gci});

  const std::string name = std::string(memcard::backups::kOfTrade) + base::LocalTime("%Y%m%d_%H%M%S");
  const fs::path folder = memcard::backups::FolderFor(card.folder) / name;
  std::error_code problem = base::MakeFolders(folder);
  for (const memcard::backups::Companion& file : files) {
    // After the first problem no more files are written, and that problem is the one reported.
    if (!problem) problem = base::ReplaceFile(folder / file.name, file.data);
  }
  return !problem || Fail(reason, problem.message());
}

bool IsStillOnCard(const CardSave& card, std::string& error) {
  base::Bytes on_card;
  if (!memcard::ReadWholeFile(card.file, on_card)) return Fail(error, "The save on the card can't be read again.");
  // The whole file is compared, not just the save data, since `gci` is what the new file was or
  // will be built from.
  return on_card == card.gci || Fail(error, "The save has changed since the trade began.");
}

void Drop(const CardSave& card) {
  const CardRootScope scope(CardRootOf(card));
  std::error_code unused;
  // Without a staged file there is nothing to settle, so a second call does nothing. Stage stages
  // the extension only after this file is written, which makes the file a sufficient sign.
  if (!fs::remove(StagedFor(card), unused)) return;
  playthrough::SettleExtension(card.gci, card.gci, false);
}

bool Stage(const CardSave& card, base::ByteView data, std::string& error) {
  if (data.size() != kSaveSize) return Fail(error, "The new save has the wrong size.");
  memcard::CardFile changed;
  // This text stands for the case that the file can be parsed but its data is too small.
  std::string reason = "it is too short";
  if (!memcard::ReadGci(card.gci, changed, reason) || changed.data.size() < kSaveSize) {
    return Fail(error, "The old save file can't be read again: " + reason);
  }
  // Only the first kSaveSize bytes are replaced. The directory entry and any data behind the save
  // come from the old file.
  std::ranges::copy(data, changed.data.begin());
  const base::Bytes gci = memcard::MakeGci(changed);

  const CardRootScope scope(CardRootOf(card));
  // The order matters: the backup is made from `gci`, so that must still be what the card holds,
  // and nothing new is written before the backup exists.
  if (!IsStillOnCard(card, error)) return false;
  if (!BackUp(card, reason)) return Fail(error, "The backup copy of the save could not be made: " + reason + ".");
  if (WriteStaged(card, gci, reason) && playthrough::StageExtension(card.gci, gci, reason)) return true;
  Drop(card);
  return Fail(error, "The new save could not be written: " + reason + ".");
}

bool Commit(CardSave& card, std::string& error) {
  const CardRootScope scope(CardRootOf(card));
  // The turn is taken before the comparison and held until the end, so checking and replacing
  // happen in the same turn. It comes after the scope because it asks for the card root.
  const memcard::Turn turn(CardRoot(), memcard::kLongestWaitOfGame);
  if (!IsStillOnCard(card, error)) return false;
  const fs::path replaced = base::BehindLinks(card.file);
  std::error_code problem;
  fs::rename(StagedFor(card), replaced, problem);
  if (problem) return Fail(error, "The save could not be replaced.");
  base::FlushName(replaced);

  // TakeSave below overwrites `gci`, but settling the extension needs both the old and the new
  // file.
  const base::Bytes old = card.gci;
  base::Bytes gci;
  // If this fails, the next look at the save settles the extension file.
  if (memcard::ReadWholeFile(card.file, gci) && TakeSave(card.file, gci, card)) {
    playthrough::SettleExtension(old, gci, true);
  }
  // The rename has already happened, so the trade counts as saved even if the file couldn't be
  // read back. The card then still holds the old bytes.
  return true;
}

// Whether there may be a save at the path although none is found: perhaps its disk isn't plugged in.
bool HasUnreadSave(const fs::path& path) {
  base::Bytes unused;
  // A path that is known to be missing isn't an unread save; one that exists, or can't be looked
  // up, and doesn't read is.
  if (!base::IsFolder(path)) return !base::IsMissing(path) && !memcard::ReadWholeFile(path, unused);
  const auto is_unread = [&](const fs::path& file) {
    return file.extension() == ".gci" && !memcard::ReadWholeFile(file, unused);
  };
  return playthrough::HasUnreadFile(path / "USA" / "Card A") || std::ranges::any_of(base::ListFolder(path), is_unread);
}

} // namespace

bool LoadCardSave(const fs::path& path, CardSave& card, std::string& error) {
  // This test also fills the card when it succeeds, so the search has its result as soon as a file
  // is accepted.
  const auto takes = [&](const fs::path& file, base::ByteView content) {
    return file.extension() == ".gci" && TakeSave(file, content, card);
  };
  const auto is_in = [&](const fs::path& folder) { return !playthrough::FindCardFile(folder, takes).empty(); };
  const bool is_folder = base::IsFolder(path);
  base::Bytes content;
  // The card folder below the path goes first, and a save found there ends the search before the
  // path's own files are tried.
  const bool found = is_folder ? is_in(path / "USA" / "Card A") || is_in(path)
                               : memcard::ReadWholeFile(path, content) && TakeSave(path, content, card);
  // Asked before the plain "no save" answer, so that a player whose save exists but can't be read
  // isn't told to start one.
  if (!found && HasUnreadSave(path)) return Fail(error, "The save on the memory card can't be read.");
  if (!found) return Fail(error, "There is no Vorling ZORV save here yet. Play and save once first.");
  card.folder = is_folder ? path : path.parent_path();
  return true;
}

Writer WriterFor(CardSave& card) {
  // All three steps hold a reference to the caller's card, so Commit can put the new save into it.
  return {.stage = [&](const base::Bytes& data, std::string& error) { return Stage(card, data, error); },
          .commit = [&](std::string& error) { return Commit(card, error); },
          .drop = [&] { Drop(card); }};
}

std::string NewsOfLastTrade(const CardSave& card) {
  std::error_code unused;
  // Removing the file is also the question whether it was there, which is why the news comes once.
  // Don't call this between Stage and Commit: it would take away the file that Commit renames.
  if (!fs::remove(StagedFor(card), unused)) return "";
  return "The game ended while a trade was being finished. Nothing was saved on this PC. If your friend's game did "
         "save, the trade can be redone; check your Vorling.";
}

} // namespace zorv::trade

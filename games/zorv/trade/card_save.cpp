#include "games/zorv/trade/card_save.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/memcard/backups.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"

#include <algorithm>

namespace zorv::trade {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using base::Fail;
using save::layout::kSaveSize;

// Fills in all but the folder.
bool TakeSave(const fs::path& file, base::ByteView content, CardSave& card) {
  memcard::CardFile read;
  std::string unused;
  if (!memcard::ReadGci(content, read, unused) || !playthrough::IsSave(read)) return false;
  if (read.entry.game_code != "GQVE" || read.data.size() < kSaveSize) return false;
  read.data.resize(kSaveSize);
  card = {.file = file, .data = std::move(read.data), .gci = {content.begin(), content.end()}};
  return true;
}

// The folder above REGION/Card A, however the save was named to us.
fs::path CardRootOf(const CardSave& card) {
  std::error_code unused;
  const fs::path card_folder = fs::absolute(card.file, unused).lexically_normal().parent_path();
  return card_folder.filename() == "Card A" ? card_folder.parent_path().parent_path() : card.folder;
}

bool BackUp(const CardSave& card, const base::Bytes& gci) {
  std::vector<memcard::backups::Companion> files;
  std::string unused;
  if (!memcard::backups::FindCompanions(playthrough::SetupFolder(), gci, {}, files, unused)) return false;
  files.push_back({card.file.filename(), gci});

  const fs::path folder = memcard::backups::FolderFor(card.folder) / base::LocalTime("online_trade_%Y%m%d_%H%M%S");
  const auto copy = [&](const memcard::backups::Companion& file) {
    return !base::ReplaceFile(folder / file.name, file.data);
  };
  return !base::MakeFolders(folder) && std::ranges::all_of(files, copy);
}

} // namespace

bool LoadCardSave(const fs::path& path, CardSave& card, std::string& error) {
  const auto takes = [&](const fs::path& file, base::ByteView content) {
    return file.extension() == ".gci" && TakeSave(file, content, card);
  };
  const auto is_in = [&](const fs::path& folder) { return !playthrough::FindCardFile(folder, takes).empty(); };
  const bool is_folder = base::IsFolder(path);
  base::Bytes content;
  const bool found = is_folder ? is_in(path / "USA" / "Card A") || is_in(path)
                               : memcard::ReadWholeFile(path, content) && TakeSave(path, content, card);
  if (!found) return Fail(error, "There is no Vorling ZORV save here yet. Play and save once first.");
  card.folder = is_folder ? path : path.parent_path();
  return true;
}

bool WriteCardSave(const CardSave& card, base::ByteView data, std::string& error) {
  using End = playthrough::Replacement::End;
  if (data.size() != kSaveSize) return Fail(error, "The new save has the wrong size.");
  memcard::CardFile changed;
  std::string reason = "it is too short";
  if (!memcard::ReadGci(card.gci, changed, reason) || changed.data.size() < kSaveSize) {
    return Fail(error, "The old save file can't be read again: " + reason);
  }
  std::ranges::copy(data, changed.data.begin());

  const CardRootScope scope(CardRootOf(card));
  base::Bytes on_card; // after an earlier trade, no longer `card.gci`
  if (!memcard::ReadWholeFile(card.file, on_card) || !BackUp(card, on_card)) {
    return Fail(error, "The backup copy of your save could not be made, so nothing was changed.");
  }
  const End end = playthrough::ReplaceBackedUpSave(card.file, on_card, memcard::MakeGci(changed), ".trade.tmp").end;
  if (end == End::kNotPutInPlace) return Fail(error, "The save could not be replaced.");
  return end == End::kReplaced || Fail(error, "The new save could not be written.");
}

} // namespace zorv::trade

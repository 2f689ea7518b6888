/*
 * Reads the disc's plain tables and holds one slot's save between reading and writing.
 * SlotSave::Read keeps the file's raw bytes beside the parsed save. Write uses those bytes twice:
 * to notice that the file has changed since, and as the base into which MakeFile puts the new
 * data. A caller therefore reads first, changes a copy of save(), and hands that copy to Write.
 */
#include "games/zorv/launcher/save_pages/slot_save.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/memcard/card_file.h"
#include "engine/memcard/turn.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/launcher/saves.h"
#include "platform/claim/folder_claim.h"

#include <algorithm>

namespace zorv {
namespace {

namespace fs = std::filesystem;
namespace memcard = engine::memcard;
using base::Fmt;
using engine::i18n::Tr;

bool IsName(const std::string& text) { return text.find_first_not_of("?- ") != text.npos; }

} // namespace

// The other methods dereference what this loads, so they may be called only after it has returned
// true.
bool PlainGame::Read(const std::string& disc, Text& error) {
  if (disc.empty()) {
    return Fail(error,
                Text("Choose your Vorling ZORV disc on the Disc page first: it has the lists of Vorling, moves and "
                     "items."));
  }
  const launcher::StopFlag never{false};
  disc_ = NamesFrom(disc, never);
  return (disc_.rules != nullptr && !disc_.failed) ||
         Fail(error, Text("The lists of Vorling, moves and items could not be read from the disc."));
}

bool PlainGame::HasItem(std::uint32_t number) const {
  // The range check must come before the name is looked up. Number 0 stands for no item.
  return number != 0 && number < rules().Counts().items && IsName(disc_.names->Item(number));
}

bool PlainGame::HasMove(std::uint32_t number) const {
  return number != 0 && number < rules().Counts().moves && IsName(disc_.names->Move(number));
}

Text PlainGame::SpeciesName(std::uint32_t number) const {
  const std::string name = disc_.names->Species(number);
  return rules().FindSpecies(number) != nullptr && IsName(name) ? name : Text("Vorling #%d", static_cast<int>(number));
}

std::string PlainGame::ItemName(std::uint32_t number) const {
  if (number == 0) return Tr("(none)");
  return HasItem(number) ? disc_.names->Item(number) : Fmt(Tr("item #%d"), static_cast<int>(number));
}

std::string PlainGame::MoveName(std::uint32_t number) const {
  if (number == 0) return Tr("(none)");
  return HasMove(number) ? disc_.names->Move(number) : Fmt(Tr("move #%d"), static_cast<int>(number));
}

bool IsFree(const fs::path& folder) { return PortFolderClaim_IsFree(folder.c_str()); }

bool SlotSave::Read(const fs::path& slot, const fs::path& file, Text& error) {
  slot_ = slot;
  file_ = file;
  if (file.empty()) return Fail(error, Text("There is no save here yet. Play and save once first."));
  memcard::CardFile card_file;
  // ReadWholeFile gives no reason of its own, so this one stands when it fails.
  std::string reason = "its file is damaged or can't be opened";
  if (!memcard::ReadWholeFile(file, gci_) || !memcard::ReadGci(gci_, card_file, reason) ||
      !save::ReadSave(card_file.data, save_, report_, reason)) {
    return Fail(error, Text("The save on the memory card can't be read: %s", Text::OfKey(reason)));
  }
  // The disc's lists don't fit a save of another game.
  error = WrongEditionText(save::DetectEdition(save_));
  return error.empty();
}

bool SlotSave::MakeFile(const save::Save& changed, base::Bytes& gci, std::string& reason) const {
  const base::ByteView old_data = std::span(gci_).subspan(memcard::kEntrySize, save::layout::kSaveSize);
  const base::Bytes data = save::WriteSaveFile(old_data, changed, report_, false, reason);
  // The entry in front of the save data stays as it was. When WriteSaveFile returns nothing, the
  // copy does nothing and the result is false.
  gci = gci_;
  std::ranges::copy(data, gci.begin() + memcard::kEntrySize);
  return !data.empty();
}

bool SlotSave::Write(const save::Save& changed, playthrough::Mark mark, const FreeTest& is_free, Text& error) const {
  // Held until the return, so that the checks and the write fall into the same turn.
  const memcard::Turn turn(slot_);
  if (!is_free(slot_) || !is_free(file_.parent_path())) {
    return Fail(error, Text("Close the game first: it has the memory card open."));
  }
  // One differing byte is enough to refuse. Write doesn't renew `gci_`, so after a write that
  // changed the file, Read must run again before the next one.
  if (base::Bytes on_card; !memcard::ReadWholeFile(file_, on_card) || on_card != gci_) {
    return Fail(error, Text("This save was changed since you opened it here, so nothing was written."));
  }
  const CardRootScope scope(slot_);
  base::Bytes gci;
  std::string reason;
  return (MakeFile(changed, gci, reason) && playthrough::CommitEditedSave(file_, gci_, gci, mark, reason)) ||
         Fail(error, Text("The save was not written: %s.", reason));
}

} // namespace zorv

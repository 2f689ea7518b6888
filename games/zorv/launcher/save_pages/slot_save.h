// The save of a slot while a page of the launcher changes it, and the disc's tables that the page goes by.
#pragma once

#include "engine/i18n/text.h"
#include "games/zorv/card_root/edited_save.h"
#include "games/zorv/launcher/disc_names.h"
#include "games/zorv/save/save.h"

#include <filesystem>
#include <functional>
#include <string>

namespace zorv {

using engine::i18n::Text;

// The species, items and moves of the game without mods.
class PlainGame {
public:
  // Returns false with a sentence when the disc's tables can't be used.
  bool Read(const std::string& disc, Text& error);

  const legality::Rules& rules() const { return *disc_.rules; }

  // The tables have rows that the game doesn't use; those have no name.
  bool HasItem(std::uint32_t number) const;
  bool HasMove(std::uint32_t number) const;

  // These return "item #400" and the like for what the game doesn't have, and "(none)" for nothing.
  Text SpeciesName(std::uint32_t number) const;
  std::string ItemName(std::uint32_t number) const;
  std::string MoveName(std::uint32_t number) const;

private:
  NamesOfDisc disc_;
};

using FreeTest = std::function<bool(const std::filesystem::path& folder)>;

// Whether no running game holds a folder.
bool IsFree(const std::filesystem::path& folder);

class SlotSave {
public:
  // `file` is what `SaveFileOf` finds in the folder `slot`. False with a sentence.
  bool Read(const std::filesystem::path& slot, const std::filesystem::path& file, Text& error);

  const save::Save& save() const { return save_; }
  const std::filesystem::path& slot() const { return slot_; }
  const std::filesystem::path& file() const { return file_; }

  // Puts `changed` on the card, unless a game holds it or the file is no longer what was read. False with a sentence,
  // and the card as it was.
  bool Write(const save::Save& changed, playthrough::Mark mark, const FreeTest& is_free, Text& error) const;

private:
  bool MakeFile(const save::Save& changed, base::Bytes& gci, std::string& reason) const;

  std::filesystem::path slot_;
  std::filesystem::path file_;
  base::Bytes gci_;
  save::Save save_;
  save::ReadReport report_;
};

} // namespace zorv

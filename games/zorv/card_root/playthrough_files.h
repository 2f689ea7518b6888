// Ties the playthrough record and the extension file to the save on the memory card.
//
//   CARD ROOT/USA/Card A/            the card's files, one of them the save
//   CARD ROOT/playthroughs/Card A/   KEY.json and KEY.ext for the save with that key
#pragma once

#include "base/bytes.h"
#include "engine/memcard/card_file.h"
#include "games/zorv/save/save.h"

#include <filesystem>
#include <functional>
#include <string>

namespace zorv::playthrough {

// The key comes from the trainer's number and name alone, so that a save keeps its files wherever its card file goes.
struct SaveId {
  bool found = false;
  std::string key;
  std::string trainer;
  std::uint32_t trainer_id = 0;
  std::uint32_t secret_id = 0;
  std::filesystem::path file;
  std::string error; // why no save was found
};

// The memory card's folder, which may be on a disk that isn't plugged in; USA/Card A when there is none yet.
std::filesystem::path CardFolder();
std::filesystem::path SetupFolder();

// Whether a file of a memory card is the game's save, of whatever region.
bool IsSave(const engine::memcard::CardFile& file);

// The first file of a card folder that `takes` accepts; empty when there is none. Files are in order of their names
// without the endings, and of one name the `.gci` file comes first: "save.gci", "save.bak", "save (copy).gci".
using FileTest = std::function<bool(const std::filesystem::path& file, base::ByteView content)>;
std::filesystem::path FindCardFile(const std::filesystem::path& card_folder, const FileTest& takes);

// The game's save in a file of a card. `data` is what follows its directory entry.
bool SaveIn(base::ByteView card_file, base::Bytes& data);

// The save that the game loads from a card folder: the first that `FindCardFile` meets.
bool FindSave(const std::filesystem::path& card_folder, base::Bytes& data, std::filesystem::path& file);

// Whether a card folder in which no save is found may have one all the same: it or one of its files can't be opened, or
// a `.gci` file was cut short.
bool HasUnreadFile(const std::filesystem::path& card_folder);

SaveId SaveIdOf(base::ByteView data);
SaveId SaveIdOf(const save::Save& save);
SaveId SaveIdOnCard();

// The playthrough record of a save.
std::filesystem::path SetupFileFor(const SaveId& id);
std::filesystem::path PictureFileFor(const SaveId& id);

// Call this after a save's data was changed in place. True when there was nothing to do.
bool KeepExtensionPaired(base::ByteView before, base::ByteView after);

// Call this before a changed save replaces the one on the active card, both given as whole `.gci` files. It stages the
// new save's extension file. False, with the reason, when the old one can't be read or the new one written.
bool StageExtension(base::ByteView old_gci, base::ByteView new_gci, std::string& error);
// Call this after the replacement. It keeps the extension file that belongs to the save on the card, which is the old
// save unless that was `replaced`.
void SettleExtension(base::ByteView old_gci, base::ByteView new_gci, bool replaced);

// Replaces a save on the active card with the usual backup first. `after_backup` writes what else must be there before
// the save is replaced, and stops it by failing. False with a sentence, and the card as it was.
bool ReplaceCardSave(const std::filesystem::path& file, const base::Bytes& old_gci, const base::Bytes& new_gci,
                     std::string& error, const std::function<bool(std::string& error)>& after_backup = {});

// Renumbers the ids inside the save on the card and counts the changes.
bool RemapCardSave(const SaveId& id, const save::IdRemap& remap, std::size_t& changed, std::string& error);

// Whether a replaced file of the disc changes only pictures or sound. `kind` is its type in an archive of the game, -1
// for a file outside of them, and lower when it couldn't be looked up.
bool LooksOrSound(const std::string& name, int kind);

} // namespace zorv::playthrough

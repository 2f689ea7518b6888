// Writes a save that the player has changed in the launcher, and keeps its playthrough with it.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>

namespace zorv::playthrough {

enum class Mark { kNone, kCheatsUsed };

// Replaces the save `file` on the active card, after a backup. Both versions are whole `.gci` files.
//
// A save whose trainer has a new name has a new key, under which it gets copies of its playthrough's files; the old
// ones stay for the backups. The record is written before the save, so that no interruption leaves a changed save
// without its mark. False with a sentence, and the card as it was.
bool CommitEditedSave(const std::filesystem::path& file, const base::Bytes& old_gci, const base::Bytes& new_gci,
                      Mark mark, std::string& error);

} // namespace zorv::playthrough

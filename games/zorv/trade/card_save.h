// Finds the save that a trade works on, and writes it back.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <string>

namespace zorv::trade {

struct CardSave {
  std::filesystem::path file;
  std::filesystem::path folder; // whose "save_backups" takes the backups
  base::Bytes data;             // the save
  base::Bytes gci;              // the whole file as it was read
};

// The American game's save in a card root or a card folder, or in one `.gci` file. False with a sentence.
bool LoadCardSave(const std::filesystem::path& path, CardSave& card, std::string& error);

// Backs the file up with its extension file, then replaces the save in it; the extension file follows. False with a
// sentence, and the card as it was.
bool WriteCardSave(const CardSave& card, base::ByteView data, std::string& error);

} // namespace zorv::trade

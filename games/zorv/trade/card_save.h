// Finds the save that a trade works on, and writes it back.
#pragma once

#include "games/zorv/trade/trader.h"

#include <filesystem>

namespace zorv::trade {

struct CardSave {
  std::filesystem::path file;
  std::filesystem::path folder; // its "save_backups" takes the backups
  base::Bytes data;             // the save
  base::Bytes gci;              // the whole file as it was read
};

// Loads the American game's save from a card root, a card folder or one `.gci` file. False with a sentence.
bool LoadCardSave(const std::filesystem::path& path, CardSave& card, std::string& error);

// The writer's first step backs the file up, with its extension file. A save that has changed since it was loaded isn't
// replaced. The card must outlive the writer, and holds the new save after the second step.
Writer WriterFor(CardSave& card);

// After a game that ended between the writer's two steps, tells once what its player must know. Ask when the trade
// screen opens.
std::string NewsOfLastTrade(const CardSave& card);

} // namespace zorv::trade

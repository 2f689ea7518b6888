// The two made-up discs that the model converters work on: the battle game's, and a fuller one of the game itself.
// Species, moves and items are called "Mon0001" (in capitals on the battle disc), "Move0001" and "Item0001".
#pragma once

#include "testkit/disc.h"
#include "testkit/models/models.h"

#include <optional>
#include <vector>

namespace testkit {

// A model on both discs. On the game's disc it lies in "pkx_001.fsys" and so on, as a member with the battle model's
// name.
struct DiscModel {
  int number = 0;
  std::optional<BattleModel> battle{};
  std::optional<GameModel> game{};
};

// Makes a few models. "mon001" and "mon007:main" convert, 2 repeats the first name, and "mon004" is damaged behind its
// name. The Gen 4 creatures "mon387" and "mon390:main" find their stand-ins in 1 and 7. Only the game has 18 and 25.
std::vector<DiscModel> FewModels();

// Makes 250 pairs that convert, and the same two Gen 4 creatures. Large ones are the size of real models.
std::vector<DiscModel> ManyModels(bool large);

// "RWNE01", laid out as the game's own disc is, with tables, texts, menu pictures and cries.
//   - Moves 355 to 411 share their effect with an older one. 41 machines teach what none of the game's does.
//   - Every third species evolves into the next; 100 into 390 by item 80, and 101 into 391 at level 30.
//   - The cry of 400 is too long for the game; every fourth has one channel.
Disc BattleDisc(const std::vector<DiscModel>& models = FewModels());

// Makes only the disc's "common.fsys" and "mes_common.fsys", which a Gen 4 source folder has too.
std::vector<DiscFile> BattleTables();

// Makes the `GameDisc` with all that packs are made from. Species rows 1 to 386 have their own number, and 413 and 414
// are 438 and 446. Item 90 is "TM01". Shops 9 to 11 share the goods 72 to 78.
Disc ConverterGameDisc(const std::vector<DiscModel>& models = FewModels());

} // namespace testkit

// Makes up the game with creatures that evolve when they are traded, and saves that fit its rules.
#pragma once

#include "games/zorv/legality/legality.h"
#include "testkit/disc.h"
#include "testkit/saves.h"

namespace testkit {

inline constexpr std::uint16_t kEvolvesByTrade = 4; // Tidewisp evolves into the next species
inline constexpr std::uint16_t kEvolved = 5; // this is "Flutkäfer", which learns move 65, with 15 PP, at level 12
inline constexpr std::uint16_t kEvolvesWithItem = 7; // Sparkit evolves into Mr. Quill
inline constexpr std::uint16_t kEvolutionItem = 4;
inline constexpr std::uint16_t kStopsEvolutionItem = 2;

Disc TradeDisc();
const zorv::legality::Rules& TradeRules();

// Makes a creature with the stats that those rules give it, and 3 HP short.
MadeUpVorling LegalVorling(std::uint16_t species, std::u16string nickname, std::uint16_t item = 0);

// Makes a save with this party: a Mossling, one that evolves when traded, a purified Shadow, a Shadow and an egg.
MadeUpSave TradeSave(std::u16string trainer, std::uint32_t trainer_number);

// Makes a save of MODDY that was played with mods. Its party: one that fits the plain game; one with move 400 before
// its own, item 999 and stats too high; one of species 400; one with move 400 alone; a Shadow.
engine::memcard::CardFile ModdedSaveFile(zorv::save::ByteOrder order = zorv::save::ByteOrder::kGameCube);

} // namespace testkit

// A made-up game whose tables say all that a trade asks, and saves whose creatures fit it.
#pragma once

#include "games/zorv/legality/legality.h"
#include "testkit/common_module.h"
#include "testkit/disc.h"
#include "testkit/saves.h"

namespace testkit {

// Species 1 to 9 are creatures, species 10 isn't.
inline constexpr std::uint16_t kEvolvesByTrade = 4;  // Tidewisp, into the next
inline constexpr std::uint16_t kEvolved = 5;         // "Flutkäfer", which learns move 4 at level 12
inline constexpr std::uint16_t kEvolvesWithItem = 7; // Sparkit, into Mr. Quill
inline constexpr std::uint16_t kEvolutionItem = 4;
inline constexpr std::uint16_t kStopsEvolutionItem = 2;

CommonModule TradeModule();
Disc TradeDisc();
const zorv::legality::Rules& TradeRules();

// With the stats that those rules give it, and 3 HP short.
MadeUpVorling LegalVorling(std::uint16_t species, std::u16string nickname, std::uint16_t item = 0);

// The party: a Mossling, one that evolves when traded, a purified Shadow, a Shadow and an egg.
MadeUpSave TradeSave(std::u16string trainer, std::uint32_t trainer_number);

} // namespace testkit

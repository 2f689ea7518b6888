// More Shadows: gives trainers who have no Shadow one in place of their strongest creature. It is an option of its own,
// with or without the randomizer.
#pragma once

#include "engine/mods/data.h"
#include "games/zorv/randomizer/result.h"

namespace zorv::randomizer {

struct MoreShadowsPlan {
  std::int32_t amount = 0; // 0 none, 1 few, 2 many, 3 all
  std::uint64_t seed = 0;
};

// How many rows the tables of Shadows have in such a playthrough.
constexpr std::uint32_t MoreShadowsRows() { return 383; }

// These read and write a plan as a save's record keeps it: "many:42". The text for the amount 0 is empty.
bool ParseMoreShadows(std::string_view text, MoreShadowsPlan& plan);
std::string MoreShadowsText(std::int32_t amount, std::uint64_t seed);

// `result` is the randomizer's for the same playthrough, or null; the values of `out` count over its own. False with a
// phrase in `error`.
bool GenerateMoreShadows(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read,
                         const MoreShadowsPlan& plan, const Result* result, bool gen4,
                         engine::randomizer::ModOutput& out, std::string& error, bool gen57 = false);

} // namespace zorv::randomizer

// Randomizes a playthrough. The same settings and the same disc give the same result, on every PC and in every version.
#pragma once

#include "engine/mods/data.h"
#include "games/zorv/randomizer/result.h"

#include <filesystem>

namespace zorv::randomizer {

// Returns false with a phrase in `error`; `out` is of no use then. Without `starter_base` the game's usual starter
// counts.
bool Generate(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read_file,
              const engine::randomizer::Settings& settings, Result& out, std::string& error,
              const StarterBase* starter_base = nullptr);

// Writes the result as a mod, with a spoiler log, over the files of an earlier one. False with a phrase.
bool WriteMod(const Result& result, const engine::randomizer::Settings& settings, const std::filesystem::path& folder,
              std::string& error);

} // namespace zorv::randomizer

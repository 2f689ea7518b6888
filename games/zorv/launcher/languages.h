// The languages that the game can show: English, and those of the player's language packs.
#pragma once

#include "launcher/game/game_info.h"

#include <filesystem>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace zorv::languages {

struct Pack {
  std::set<std::string, std::less<>> ids; // "ge"

  bool Has(std::string_view id) const { return ids.contains(id); }
};

// Reads the pack in the "extra_assets" of a data or settings folder. A pack that is missing or can't be read adds
// nothing.
Pack ReadPack(const std::filesystem::path& folder);

// Whether the player can make a pack from a disc of another edition.
bool CanBeMade();

// Lists ids and names, English first.
std::vector<launcher::Labelled> Available(const Pack& pack);

} // namespace zorv::languages

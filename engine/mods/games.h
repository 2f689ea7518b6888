// Tells which games a mod is made for. The game being played is named by a target key: the disc's id, followed for a
// derived game by "#" and its word ("GQVE01#tessiv"). Mods name games by game codes. A code is a disc's id, or its
// first three or four characters, which stand for every region or one, or a game word such as "tessiv".
#pragma once

#include "engine/mods/manifest.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace engine::mods {

// `variant` is the game's word. The main game's word, or none, leaves the id alone.
std::string MakeTarget(std::string_view disc_id, std::string_view variant);

bool GameCodeMatches(std::string_view code, std::string_view target);

// Splits a code into the game, with game words resolved, and the variant in small letters.
std::pair<std::string, std::string> ParseCode(std::string_view code);

// `name` must be in capitals.
bool ValidGameFolderName(std::string_view name);

// Without a target every game is supported.
bool SupportsGame(const Manifest& manifest, std::string_view target);
bool SupportsGameCodes(const std::vector<std::string>& codes, std::string_view target);

// Reads the game list of the `mod.json` in that folder; empty when it can't be used.
std::vector<std::string> ReadGameCodes(const std::filesystem::path& folder);

// Gives an empty name for a game that isn't known.
std::string GameNameOf(std::string_view code, bool short_form);

// Writes "ZORV + Tessiv".
std::string GameTag(const std::vector<std::string>& codes);
std::string GameTag(const Manifest& manifest);
std::string TargetName(std::string_view target);

// Writes "Made for Brimhall, not ZORV."
std::string NotForTargetText(const Manifest& manifest, std::string_view target);

// How a mod serves one entry of its game list.
struct GameSupport {
  enum Level : std::int32_t { kFull, kSharedPartsOnly, kNothing };

  std::string code;
  std::string title; // both names are empty for a game that isn't known
  std::string short_name;
  Level level = kFull;
  std::vector<std::string> folders; // the mod's game folders for it, in capitals
};

std::vector<GameSupport> SupportOf(const std::filesystem::path& folder, const Manifest& manifest);
std::string SupportText(const std::vector<GameSupport>& supports, bool translate);

} // namespace engine::mods

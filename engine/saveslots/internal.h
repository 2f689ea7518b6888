// Holds what the list of slots and the operations on it share.
#pragma once

#include "engine/saveslots/slots.h"

#include <array>
#include <cstdint>

namespace engine::memcard::slots {

inline constexpr std::uint32_t kHighestNumber = 99999999;

// The game and the player's other programs give these names to the regions of a card root.
inline constexpr std::array<std::string_view, 3> kRegions = {"USA", "EUR", "JAP"};
inline constexpr std::array<std::string_view, 2> kCards = {"Card A", "Card B"};

// Gives F/saves.
std::filesystem::path SavesFolder(const std::filesystem::path& folder);

// Gives the number in an id such as "s2"; 0 for every other text.
std::uint32_t NumberOf(std::string_view id);

// Gives the ids of the slot folders on disk, listed or not, in the order of their numbers.
std::vector<std::string> FoldersFound(const std::filesystem::path& folder);

// Saves a list that tells of something that `work` does. Nothing is done unless the list can be written, and the list
// in force only changes once `work` has succeeded.
bool SaveAfter(const std::function<bool(std::string& error)>& work, const std::filesystem::path& folder,
               const Index& index, std::string& error);

} // namespace engine::memcard::slots

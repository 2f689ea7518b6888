// Makes the tables, names and texts of the made-up game.
#pragma once

#include "testkit/common_module.h"
#include "testkit/disc.h"

#include <vector>

namespace testkit {

// Makes the common module with a small game in it: species, moves, items and rooms that have names. Two species share
// theirs.
CommonModule GameModule();

// Makes the bank with the names and a few messages. `more` adds others by their numbers.
base::Bytes GameTexts(const std::map<std::uint32_t, std::string>& more = {});
inline constexpr std::uint32_t kOddMessage = 900; // this message has a line feed, quotes and a backslash
inline constexpr std::uint32_t kGreeting = 901;   // this message is "Hello,{00}trainer!"

// Makes the archives with the teams. Some of the tables are in two of them.
std::vector<DiscFile> TeamArchives();

// Makes "Jnfsys.toc", which names the rooms' archives and the one with the people that every room can show.
base::Bytes ArchiveList();

// Makes the archives that `ArchiveList` names. Each room has a script with one person and a message bank; "B1_1.fsys"
// is a room that no table names.
std::vector<DiscFile> RoomArchives();
inline constexpr std::uint32_t kKnownPerson = 1; // the row of "peopleInfoData" whose model is there

} // namespace testkit

// What the tables, names and texts of the made-up game say.
#pragma once

#include "games/zorv/data/disc_tables.h"
#include "testkit/common_module.h"
#include "testkit/disc.h"

#include <vector>

namespace testkit {

// The common module with a small game in it: species, moves, items and rooms that have names. Two species share theirs.
CommonModule GameModule();

// The bank with the names and a few messages.
base::Bytes GameTexts();
inline constexpr std::uint32_t kOddMessage = 900; // has a line feed, quotes and a backslash
inline constexpr std::uint32_t kGreeting = 901;   // "Hello,{00}trainer!"

// The rows of a table outside the common module.
base::Bytes RowsOf(const zorv::data::DiscTable& table);

// The archives with the teams. Some of the tables are in two of them.
std::vector<DiscFile> TeamArchives();

// "Jnfsys.toc", which names the rooms' archives.
base::Bytes ArchiveList();

} // namespace testkit

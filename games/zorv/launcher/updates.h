// Where updates of the program come from, and what they consist of.
#pragma once

#include "launcher/game/game_info.h"

namespace zorv {

inline constexpr char kThisVersion[] = "0.7.3"; // the version that is built here

// Returns the version that the program's folder names, or else `kThisVersion`.
std::string ProgramVersion(const std::filesystem::path& program_folder);

// Tests may name a feed on this computer.
void SetUpUpdates(launcher::GameInfo::Updates& updates, const std::filesystem::path& program_folder);

} // namespace zorv

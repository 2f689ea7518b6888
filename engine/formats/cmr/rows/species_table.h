// The game's species table, "vorling_data": how it is found in the common module, and what lies where in a row.
#pragma once

#include "base/bytes.h"

#include <cstddef>

namespace cmr {

class DiscSource;

// The last of the game's own rows; row 0 is blank.
inline constexpr int kLastSpeciesRow = 414;

// Offsets of big-endian fields.
namespace species_row {

inline constexpr std::size_t kSize = 292;

inline constexpr std::size_t kGrowth = 0, kCatchRate = 1, kSexRatio = 2; // 8 bits
inline constexpr std::size_t kExperience = 4, kFriendship = 6, kHeight = 8, kWeight = 10, kVoice = 12, kCry = 14,
                             kShout = 16, kNational = 18, kDexNumber = 20;                              // 16 bits
inline constexpr std::size_t kName = 24, kTypeName = 28, kSeenFlag = 36, kCaughtFlag = 40, kModel = 44; // 32 bits
inline constexpr std::size_t kTypes = 48, kAbilities = 50;                                              // 2 × 8 bits
inline constexpr std::size_t kMachines = 52, kTutors = 110;               // a byte for each
inline constexpr std::size_t kItems = 122, kEggMoves = 126, kStats = 142; // 2, 8 and 12 × 16 bits
// A slot holds the kind at 0, the parameter at 2 and the target's row at 4.
inline constexpr std::size_t kEvolutions = 166, kEvolutionSize = 6, kEvolutionSlots = 5;
// A slot holds the level at 0 and the move at 2.
inline constexpr std::size_t kMoves = 196, kMoveSize = 4, kMoveSlots = 20;
inline constexpr std::size_t kPictures = 276, kPicturesSize = 16;

} // namespace species_row

struct SpeciesTable {
  // Gives a row, which is shorter than `species_row::kSize` where the module ends.
  base::BigEndian row(int number) const;

  base::Bytes module; // "common_rel"
  std::size_t start = 0;
};

// Throws for a disc without the table.
SpeciesTable read_species_table(const DiscSource& zorv_disc);

} // namespace cmr

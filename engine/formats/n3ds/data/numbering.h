// Numbers and names the things of the handheld game in the game: the plan and the packs must agree on that.
#pragma once

#include "engine/formats/cmr/rows/numbering.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace n3ds {

inline constexpr int kFirstGen57Species = 494;
inline constexpr int kLastGen57Species = 807;
inline constexpr int kGen57SpeciesCount = kLastGen57Species - kFirstGen57Species + 1;

constexpr int gen57_species_row(int nat) { return nat + 26; }
constexpr int gen57_model_number(int nat) { return nat + 31; }
constexpr std::uint32_t gen57_archive_id(int nat) { return static_cast<std::uint32_t>(nat + 3706); }

inline constexpr std::uint32_t kGen57CryArchive = 4600;
// The forms' archives follow in the order of their list.
inline constexpr std::uint32_t kFirstFormArchive = kGen57CryArchive + 1;
using cmr::kModelFileId;

// The moves up to here are the game's own and have the same numbers in both games.
inline constexpr int kLastZorvMove = 354;
inline constexpr int kFirstGen57Move = 468;
inline constexpr int kLastGen57Move = 728;

// Twenty rows of the game's table lie between its own moves and the added ones.
constexpr int added_move_row(int move) { return move + 20; }

constexpr std::optional<int> move_zorv(std::int64_t move) {
  if (move < 1 || move > kLastGen57Move) return std::nullopt;
  const int number = static_cast<int>(move);
  return number <= kLastZorvMove ? number : added_move_row(number);
}

inline constexpr int kFairyType = 17;

// The game has no Fairy type, and its own type 9 is one that the handheld game lacks.
constexpr std::optional<int> type_zorv(int type) {
  if (type < 0 || type >= kFairyType) return std::nullopt;
  return type < 9 ? type : type + 1;
}

inline constexpr int kFirstNewAbility = 124;

// The names of models in the plan and in the results; each file is "pkx_" + name + ".fsys".
inline std::string species_item_name(int nat) { return "n3_" + std::to_string(nat); }
inline std::string form_item_name(int nat, int form) {
  return "n3f_" + std::to_string(nat) + "_" + std::to_string(form);
}

// Gives what follows the species in the name of a form's model group; `listed` is the "model" of its entry, or empty.
inline std::string form_model_code(std::string_view listed, std::string_view kind, int form) {
  if (!listed.empty()) return std::string(listed);
  if (kind == "mega" || kind == "primal") return "5" + std::to_string(form);
  return kind == "isleth" ? "61" : "00";
}

} // namespace n3ds

/*
 * Turns the bytes of one species row into named lists of numbers. `kFields` says where each field
 * lies, and `species_fields` walks that table in order once the row's length has been checked. To
 * add a field takes only a new entry there.
 */
#include "engine/formats/cmr/pack/species_fields.h"

#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/species_table.h"

namespace cmr {
namespace {

using namespace species_row;

struct FieldPlace {
  const char* name;
  std::size_t offset;
  std::size_t width;
  std::size_t count = 1;
  // Values that lie side by side need no stride. The parts of an evolution or a move are
  // interleaved, so they step by the size of the whole entry.
  std::size_t stride = width;
};

constexpr FieldPlace kFields[] = {
    {"growDataId", kGrowth, 1},
    {"get", kCatchRate, 1},
    {"sexRatio", kSexRatio, 1},
    {"giveExp", kExperience, 2},
    {"initFriend", kFriendship, 2},
    {"height", kHeight, 2},
    {"weight", kWeight, 2},
    {"numVorling", kNational, 2},
    {"numZukan", kDexNumber, 2},
    {"zokuseiDataId", kTypes, 1, 2},
    {"tokuseiDataId", kAbilities, 1, 2},
    {"wazaMcn", kMachines, 1, kPortMachines},
    {"teachWaza", kTutors, 1, 12},
    {"itemDataId", kItems, 2, 2},
    {"kowaza", kEggMoves, 2, 8},
    {"basisStatus", kStats, 2, 12},
    {"sinka.kind", kEvolutions, 1, kEvolutionSlots, kEvolutionSize},
    {"sinka.buff", kEvolutions + 2, 2, kEvolutionSlots, kEvolutionSize},
    {"sinka.vorlingDataId", kEvolutions + 4, 2, kEvolutionSlots, kEvolutionSize},
    {"waza.level", kMoves, 1, kMoveSlots, kMoveSize},
    {"waza.dataId", kMoves + 2, 2, kMoveSlots, kMoveSize},
};

} // namespace

std::vector<ZorvField> species_fields(base::ByteView row) {
  const base::BigEndian in(row);
  // Checked before the loop, so a row that fails gives no fields at all.
  if (!in.Holds(kMoves, kMoveSlots * kMoveSize)) throw Fail("pack: a species row is too short");

  std::vector<ZorvField> fields;
  for (const FieldPlace& place : kFields) {
    ZorvField& field = fields.emplace_back(place.name);
    for (std::size_t i = 0; i < place.count; ++i) {
      const std::size_t at = place.offset + i * place.stride;
      // Any width but 1 is read as two bytes, high byte first, so the table may hold only widths 1
      // and 2.
      field.values.push_back(place.width == 1 ? in.U8(at) : in.U16(at));
    }
  }
  return fields;
}

} // namespace cmr

// Makes a move's row of the game's move table.
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/moves/internal.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <algorithm>

namespace n3ds::moves {
namespace {

using cmr::Json;

constexpr int kNeverMisses = 101;

// The fields that are one bit of `MoveRec::flags` each.
constexpr std::pair<const char*, int> kFlagFields[] = {{"dageki", 0},   {"mamoru", 3},    {"majikku", 4},
                                                       {"yokodori", 5}, {"oumugaesi", 6}, {"bouon", 8}};

// The elements of the tables' "anim_status".
enum StatusAnimation { kRaises, kLowers, kOther };

// The game makes no test of accuracy at 0, but wants one for a status move that is aimed at a foe.
int accuracy_of(const MoveRec& record) {
  // 0 and 101 both mean that the record gives no real accuracy; other values pass unchanged.
  if (record.accuracy != kNeverMisses && record.accuracy != 0) return record.accuracy;
  // Targets 6 to 12 without 9 need no test. A status move with accuracy 101 thus gets 0 for target
  // 7, but 100 for target 9.
  const bool aims_at_no_foe = record.target >= 6 && record.target <= 12 && record.target != 9;
  return record.power > 0 || aims_at_no_foe ? 0 : 100;
}

// The row has room for one chance, so the first that is set wins: condition, then flinch, then the
// highest of the stat chances. A condition at 10 hides a flinch at 30. Moves without power get 0.
int effect_chance_of(const MoveRec& record) {
  if (record.power <= 0) return 0;
  if (record.inflict_chance != 0) return record.inflict_chance;
  if (record.flinch != 0) return record.flinch;
  return std::max({record.chance1, record.chance2, record.chance3});
}

const Json& status_animation_of(const Move& move, const Tables& tables) {
  if (const Json* planned = move.plan.find("anim_status")) return *planned;
  const auto [lowest, highest] = std::minmax({move.record.stage1, move.record.stage2, move.record.stage3});
  // A raise outweighs a drop: stages of -1 and 1 give the animation for raising.
  const std::size_t kind = highest > 0 ? kRaises : lowest < 0 ? kLowers : kOther;
  // Checks the length up to the chosen element before it is indexed.
  require_elements(tables.anim_status.items.size(), kind + 1, "gen57_tables.json", "anim_status");
  return tables.anim_status.items[kind];
}

// The tables' entry for the move's name comes first, even before the plan's "anim_status". Moves
// without power then use the status animation, and the others go by category and type, with type
// "0" as the fallback.
std::string animation_of(const Move& move, const Tables& tables) {
  const Json& status_animation = status_animation_of(move, tables);
  if (const Json* own = tables.anim.find(move.name)) return text_of(*own);
  if (move.record.power == 0) return text_of(status_animation);
  const Json& by_type = move.record.category == MoveRec::kPhysical ? tables.anim_phys : tables.anim_spec;
  const Json* of_type = by_type.find(std::to_string(move.record.type));
  return text_of(of_type ? *of_type : jget(by_type, "0"));
}

} // namespace

// Fields that are not set here come from the donor that "copy" names. The language affects nothing
// but "text".
Json row_of(const Move& move, const std::string& donor, const Tables& tables, const std::string& lang, Nuvo& dump) {
  const MoveRec& record = move.record;
  const Json* range = tables.range.find(std::to_string(record.target));
  Json text;
  text.set("name", move_upper(dump.line(lang, kMoveNames, record.id)));
  text.set("doc", move_desc(dump.line(lang, kMoveDescriptions, record.id)));

  Json row;
  row.set("copy", donor);
  row.set("pp", record.pp);
  row.set("zokuseiDataId", type_zorv(record.type).value_or(0));
  row.set("iryoku", record.power);
  row.set("avg", accuracy_of(record));
  // Keeps the low byte, so a negative priority is stored in two's complement: -7 becomes 249.
  row.set("pri", record.priority & 0xFF);
  // Categories above special are capped, as 3 becomes 2.
  row.set("pad37", std::min(record.category, MoveRec::kSpecial));
  // A target that the tables don't list falls back to range 0.
  row.set("rangeId", range ? range->integer : 0);
  for (const auto& [field, bit] : kFlagFields) row.set(field, record.flags >> bit & 1);
  // Set for damaging moves that have no flinch chance of their own.
  row.set("oujanosirusi", record.power > 0 && record.flinch == 0 ? 1 : 0);
  row.set("addFightKoukaAvg", effect_chance_of(record));
  // Set for Z-moves alone; other rows keep the donor's value.
  if (move.is_z_move()) row.set("yubiwohuru", 0);
  row.set("animation", animation_of(move, tables));
  row.set("text", std::move(text));
  // The type field can't tell this type apart, since it gets 0 there, so the row carries a mark of
  // its own.
  if (record.type == kFairyType) row.set("_fairy", true);
  return row;
}

} // namespace n3ds::moves

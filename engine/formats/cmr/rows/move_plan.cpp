/*
 * Chooses for each Gen 4 move a donor row among the game's own moves, and lists the choices as a
 * table. `Data` first reads the moves of both games and indexes them by name and by effect;
 * `make_plan` then goes through the new moves in order. An older move with the same effect is
 * preferred, the content's plan comes second, and plain damage or no offer is left for effects
 * that are not built yet.
 */
#include "engine/formats/cmr/rows/move_plan.h"

#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/rows/moves.h"
#include "engine/formats/cmr/rows/names.h"

#include <algorithm>

namespace cmr::move_plan {
namespace {

ZorvMove read_zorv_move(ZorvTables& tables, int row) {
  ZorvMove move;
  std::vector<ZorvField> fields;
  // A row that can't be read gives an empty move: the constructor of `Data` then keeps it out of
  // the name index, and `get` throws for its fields.
  if (!tables.row("waza_data", static_cast<std::uint32_t>(row), move.name, fields)) return {};
  for (const ZorvField& field : fields) {
    // Only the first value counts, taken as unsigned, so -1 would be kept as 4294967295. A field
    // without values is left out.
    if (!field.values.empty()) move.fields[field.name] = static_cast<std::uint32_t>(field.values.front());
  }
  return move;
}

// Finds the older move with the same effect that is most like this one, the first of several. What counts most is that
// the game runs it as it runs most of them.
int closest_move(const Data& data, const CmrMove& move, const std::vector<int>& candidates) {
  std::vector<std::int64_t> sequences;
  // One number serves both maps here, so this relies on an older move having the same number in
  // both games. The list is not empty, since `by_effect` gains an entry only along with a move.
  for (const int candidate : candidates) sequences.push_back(data.zorv_moves.at(candidate).get("seqId"));
  // Sequences 7, 9, 9 give 9; on a tie the first in the list wins.
  const std::int64_t usual =
      *std::ranges::max_element(sequences, {}, [&](std::int64_t id) { return std::ranges::count(sequences, id); });

  return *std::ranges::max_element(candidates, {}, [&](int candidate) {
    const CmrMove& older = data.cmr_moves.at(candidate);
    // Each weight exceeds the sum of those after it: a move with only the usual sequence scores 8
    // and beats one that matches in all else, which scores 4 + 2 + 1 = 7.
    return 8 * (data.zorv_moves.at(candidate).get("seqId") == usual) + 4 * (older.chance == move.chance) +
           2 * ((older.flags & 1) == (move.flags & 1)) + (older.move_class == move.move_class);
  });
}

Plan plan_not_built_yet(const Data& data, const MoveRules& rules, const CmrMove& move, const std::string& note) {
  constexpr int kPlainDamageRow = 1;
  // A status move has no damage to fall back on, so it keeps the default kind, not offered, and
  // the row -1.
  if (move.move_class == CmrMove::kStatus) return {.note = "effect not built yet"};
  return {.kind = MoveKind::copy,
          .xid = rules.plain_damage_move.empty() ? kPlainDamageRow : data.xid(rules.plain_damage_move),
          .note = std::string(base::TrimBlanks(note + " (not built yet: plain damage)"))};
}

// Decides on the kind, the donor and the note.
Plan plan_move(const Data& data, const MoveRules& rules, const CmrMove& move) {
  // This goes before the content, so a plan for a move with a shared effect is not looked at.
  if (const auto shared = data.by_effect.find(move.effect); shared != data.by_effect.end()) {
    const int donor = closest_move(data, move, shared->second);
    return {.kind = MoveKind::same_effect, .xid = donor, .note = "same effect as " + data.cmr_moves.at(donor).name};
  }
  if (rules.plans.empty()) return plan_not_built_yet(data, rules, move, "");

  const auto found = rules.plans.find(move.name);
  if (found == rules.plans.end()) throw Fail("no plan for Gen 4 move " + move.name);
  const MovePlanEntry& rule = found->second;
  // Returns before the donor's name is looked up, so such an entry may leave it empty.
  if (rule.kind == MoveKind::not_offered) return {.note = "not offered"};
  if (rule.kind == MoveKind::new_behaviour && !rules.implemented.contains(move.name)) {
    return plan_not_built_yet(data, rules, move, rule.note);
  }
  return {.kind = rule.kind, .xid = data.xid(rule.donor), .note = rule.note};
}

std::map<int, std::string> type_names(ZorvTables& tables, const PackContent& content) {
  if (!content.type_names.empty()) return content.type_names;
  try {
    const ZorvTables::Names names = tables.names("type");
    return {names.begin(), names.end()};
  } catch (const Fail&) {
    return {}; // numbers will do
  }
}

std::string listing_line(const Plan& plan, const Data& data, const std::map<int, std::string>& types) {
  constexpr int kLastType = 17;
  constexpr const char* kClasses[] = {"physical", "special", "status"};
  const CmrMove& move = plan.move;
  // A type above 17 or without a name appears as its number.
  const std::string type =
      move.type <= kLastType && types.contains(move.type) ? types.at(move.type) : std::to_string(move.type);
  return base::Fmt("%d\t%s\t%s\t%s\t%d\t%d\t%d\t%d\t%d\t%d\t%c\t%s\t%s\n", plan.id, move.name.c_str(), type.c_str(),
                   move.move_class <= CmrMove::kStatus ? kClasses[move.move_class] : "?", move.power, move.accuracy,
                   move.pp, move.priority, move.chance, move.effect, static_cast<char>(plan.kind),
                   plan.xid < 0 ? "" : data.zorv_moves.at(plan.xid).name.c_str(), plan.note.c_str());
}

} // namespace

std::int64_t ZorvMove::get(const std::string& field) const {
  const auto found = fields.find(field);
  if (found == fields.end()) throw Fail("waza_data has no field " + field);
  return found->second;
}

Data::Data(const CmrData& battle, ZorvTables& tables) {
  for (int row = 0; row < port_move(kFirstGen4Move); ++row) {
    const ZorvMove& move = zorv_moves[row] = read_zorv_move(tables, row);
    // Of two rows whose names are equal under `norm`, the later one is found.
    if (!move.name.empty()) by_name[norm(move.name)] = row;
  }
  for (int number = 1; number <= kLastGen4Move; ++number) {
    const CmrMove& move = cmr_moves[number] = battle.move(number);
    // Only older moves go in, so a new move can't become a donor by its effect. Ascending numbers
    // make the first of equally good candidates the lowest.
    if (number < kFirstGen4Move) by_effect[move.effect].push_back(number);
  }
}

int Data::xid(const std::string& name) const { return port_move_named(by_name, name); }

std::vector<Plan> make_plan(const Data& data, const MoveRules& rules) {
  std::vector<Plan> plans;
  for (int id = kFirstGen4Move; id <= kLastGen4Move; ++id) {
    const CmrMove& move = data.cmr_moves.at(id);
    // `plan_move` leaves the number and the move unset; they are filled in below.
    Plan& plan = plans.emplace_back(plan_move(data, rules, move));
    plan.id = id;
    plan.move = move;
  }
  return plans;
}

} // namespace cmr::move_plan

namespace cmr {

std::string gen4_moves_classification(const CmrData& data, ZorvTables& tables, const PackContent& content) {
  const move_plan::Data moves(data, tables);
  const std::map<int, std::string> types = move_plan::type_names(tables, content);
  // The columns must stay in the order in which `listing_line` prints its values.
  std::string text = "cmr_id\tname\ttype\tclass\tpower\tacc\tpp\tpri\tchance\teffect\tkind\tdonor\tnote\n";
  for (const move_plan::Plan& plan : make_plan(moves, content.moves)) {
    text += move_plan::listing_line(plan, moves, types);
  }
  return text;
}

} // namespace cmr

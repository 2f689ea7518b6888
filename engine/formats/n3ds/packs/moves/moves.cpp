/*
 * Builds the added moves in one pass over their numbers. For each, the English name finds the plan
 * entry, the donor is chosen from plan and record, and the battle effects are judged with that
 * donor in hand, since a close twin makes effect blocks needless. Then come a row for each
 * language and an entry of the report. Rows, specs and report share the unique name, which ties
 * them together.
 */
#include "engine/formats/n3ds/packs/moves/moves.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/moves/internal.h"

namespace n3ds {
namespace {

using cmr::Json;

std::set<std::string> texts_of(const Json& array) {
  std::set<std::string> texts;
  for (const Json& element : array.items) texts.insert(text_of(element));
  return texts;
}

// Replaces each character outside printable ASCII with one apostrophe, so "Café’s" with a curly
// apostrophe becomes "Caf''s". The tables' keys must be spelled the same way.
std::string ascii_name(const std::string& line) {
  std::string name;
  for (const char32_t code : to_u32(line)) name += code >= ' ' && code <= '~' ? static_cast<char>(code) : '\'';
  return name;
}

std::string unique_name(const std::string& name, std::set<std::string>& used) {
  std::string unique = name;
  // The test itself records the name as used. A third "Move0473" fails as it is and as "Move0473
  // (2)", then becomes "Move0473 (3)".
  for (int number = 2; !used.insert(unique).second; ++number) unique = name + " (" + std::to_string(number) + ")";
  return unique;
}

Json report_of(const MoveRec& record, const std::string& name, const std::string& donor, const moves::Battle& battle) {
  Json report;
  report.set("id", record.id);
  report.set("row", added_move_row(record.id));
  report.set("name", name);
  report.set("type", record.type);
  report.set("power", record.power);
  report.set("status", battle.status);
  report.set("donor", donor);
  report.set("effects", battle.effect_count);
  report.set("notes", jstrs(battle.notes));
  return report;
}

} // namespace

// The other members are read through `all`, so it must stay declared first. Apart from the three
// sets, they refer into `document`, which must outlive the tables.
moves::Tables::Tables(const Json& document)
    : all(jget(document, "moves")), features_done(texts_of(jget(all, "features_done"))),
      ok_pure(texts_of(jget(all, "ok_pure"))), partial_ok(texts_of(jget(all, "partial_ok"))), plan(jget(all, "plan")),
      stat(jget(all, "stat")), inflict(jget(all, "inflict")), anim(jget(all, "anim")),
      anim_phys(jget(all, "anim_phys")), anim_spec(jget(all, "anim_spec")), anim_status(jget(all, "anim_status")),
      range(jget(all, "range")), force_partial(jget(all, "force_partial")), partial(jget(all, "partial")),
      feature_of_prop(jget(all, "feature_of_prop")) {}

bool moves::Move::is_z_move() const {
  // The ranges have gaps: 719 is a Z-move, but 720 to 722 are not.
  const int id = record.id;
  return (id >= 622 && id <= 658) || (id >= 695 && id <= 703) || id == 719 || id >= 723;
}

bool moves::Move::plans(std::string_view key) const { return jtruthy(plan.find(key)); }

MovesBuilt build_all_moves(Nuvo& dump, const Json& tables_file, const Json& zorv_moves,
                           const std::vector<std::string>& langs) {
  const moves::Tables tables(tables_file);
  const moves::Donors donors(dump.moves(), zorv_moves);
  // Moves hold their plan by reference, so the empty one has to live as long as the loop.
  const Json no_plan = Json::object();

  MovesBuilt built{.specs = Json::object(), .report = Json::array()};
  built.rows.resize(langs.size());
  std::set<std::string> used_names;
  for (int id = kFirstGen57Move; id <= kLastGen57Move; ++id) {
    const std::string english = ascii_name(dump.line("en", kMoveNames, id));
    // Looked up by the name before it gets a number, so moves of the same name share one plan
    // entry.
    const Json* plan = tables.plan.find(english);
    const moves::Move move{.record = cmr::list_at(dump.moves(), id), .name = english, .plan = plan ? *plan : no_plan};
    const std::string name = unique_name(english, used_names);
    const moves::Donor donor = donors.choose(move, tables);
    const moves::Battle battle = moves::battle_of(move, donor, tables);

    // A move without a spec gets no entry here, but still has its rows and its report.
    if (!battle.spec.members.empty()) built.specs.set(name, battle.spec);
    for (std::size_t i = 0; i < langs.size(); ++i) {
      built.rows[i].emplace_back(name, moves::row_of(move, donor.name, tables, langs[i], dump));
    }
    built.report.items.push_back(report_of(move.record, name, donor.name, battle));
  }
  return built;
}

} // namespace n3ds

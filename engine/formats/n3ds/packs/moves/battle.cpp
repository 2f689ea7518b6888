// Describes a move to the game's battle engine, and judges how much of the move that covers.
#include "base/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/moves/internal.h"

namespace n3ds::moves {
namespace {

using cmr::Json;

constexpr char kFull[] = "full", kPartial[] = "partial", kDamageOnly[] = "damage only", kNameOnly[] = "name only";

// Values of `MoveRec::quality`.
constexpr int kInflicts = 1, kHitsAndInflicts = 4, kInflictsAndRaises = 5, kHitsAndLowers = 6, kHitsAndRaisesOwn = 7;

// The effect numbers from here on came after the game.
constexpr int kFirstNewEffect = 277;

// The notes explain the verdict in the report; they never reach the spec.
struct Blocks {
  std::vector<Json> effects;
  std::vector<std::string> notes;
};

bool aims_at_own_side(const MoveRec& record) { return record.target == 6 || record.target == 7; }

// `chance` is in percent; 0 stands for "always".
Json aimed(Json block, bool at_user, int chance = 0) {
  block.set("target", at_user ? "user" : "target");
  // Both 0 and 100 leave "chance" out, so a certain effect has a single form.
  if (chance >= 1 && chance <= 99) block.set("chance", chance);
  return block;
}

Json block_of(std::string_view kind, Json value) {
  Json block;
  block.set(kind, std::move(value));
  return block;
}

// Turns the record's three stat slots into blocks. All three share one side: the user for quality
// 7, or for a move without power that aims at its own side, unless its quality is 6. Otherwise it
// is the target.
void add_stat_changes(const MoveRec& record, const Tables& tables, Blocks& blocks) {
  const bool at_user = record.quality == kHitsAndRaisesOwn ||
                       (record.power == 0 && aims_at_own_side(record) && record.quality != kHitsAndLowers);
  const auto add = [&](int stat, int stages, int chance) {
    // A slot needs both a stat and a stage; with either at 0 it is unused.
    if (stat == 0 || stages == 0) return;
    const Json* name = tables.stat.find(std::to_string(stat));
    // A stat that the tables don't name yields a note in place of a block. The status is not
    // lowered for it.
    if (name == nullptr) return blocks.notes.push_back(base::Fmt("stat group %d is not data-driven", stat));
    Json block = block_of("stat", *name);
    block.set("stages", stages);
    blocks.effects.push_back(aimed(std::move(block), at_user, chance));
  };
  add(record.stat1, record.stage1, record.chance1);
  add(record.stat2, record.stage2, record.chance2);
  add(record.stat3, record.stage3, record.chance3);
}

// The blocks come out in a fixed order: stats, condition, flinch, heal, then recoil or drain.
Blocks blocks_of_record(const MoveRec& record, const Tables& tables) {
  Blocks blocks;
  std::vector<Json>& effects = blocks.effects;
  add_stat_changes(record, tables, blocks);
  const Json* condition = tables.inflict.find(std::to_string(record.inflict));
  const int quality = record.quality;
  // The condition counts just for these three qualities. With quality 8, for example, the record's
  // `inflict` is ignored.
  if (condition && (quality == kInflicts || quality == kHitsAndInflicts || quality == kInflictsAndRaises)) {
    effects.push_back(aimed(block_of("status", *condition), false, record.inflict_chance));
  }
  if (record.flinch != 0) effects.push_back(aimed(block_of("status", "flinch"), false, record.flinch));
  if (record.power == 0 && record.heal > 0) {
    effects.push_back(aimed(block_of("heal", record.heal), aims_at_own_side(record)));
  }
  // One signed field holds two effects: -33 becomes a recoil of 33, and 50 a drain of 50. A
  // positive value on a move without power gives nothing.
  if (record.recoil < 0) effects.push_back(block_of("recoil", -record.recoil));
  if (record.recoil > 0 && record.power != 0) effects.push_back(block_of("drain", record.recoil));
  return blocks;
}

// Names the features that a plan entry, a block or a rule needs and the game lacks.
std::set<std::string> missing_features(const Json& holder, const Tables& tables) {
  // The set sorts the names and drops duplicates, so the note made from it doesn't depend on the
  // order in the tables.
  std::set<std::string> missing;
  if (const Json* needs = holder.find("needs")) {
    for (const Json& feature : needs->items) {
      if (!tables.features_done.contains(text_of(feature))) missing.insert(text_of(feature));
    }
  }
  return missing;
}

Json strip_needs(const Json& object) {
  Json stripped = Json::object();
  for (const auto& [key, value] : object.members) {
    if (key != "needs") stripped.set(key, value);
  }
  return stripped;
}

// The steps that lead from a move to its `Battle`, in the order in which they must run.
class Judge {
public:
  // Keeps references to all three arguments, so they must outlive the judge.
  Judge(const Move& move, const Donor& donor, const Tables& tables) : move_(move), donor_(donor), tables_(tables) {}

  Battle run() {
    choose_blocks();
    weigh_needs();
    weigh_plan();
    weigh_lists();
    weigh_unbuilt_effect();
    Json spec = make_spec();
    add_properties(spec);
    // The spec is made before this line because `add_properties` may still lower the status and
    // add notes. The count is of the blocks that are left after `weigh_needs`.
    return {.status = status_, .notes = blocks_.notes, .effect_count = blocks_.effects.size(), .spec = std::move(spec)};
  }

private:
  bool does_damage() const { return move_.record.power > 0; }
  void note(std::string text) { blocks_.notes.push_back(std::move(text)); }

  // Lowers a full status alone: "damage only" and "name only" already say less than "partial" and
  // must not rise to it.
  void lower_to_partial() {
    if (status_ == kFull) status_ = kPartial;
  }

  // When this runs, such notes can come from the plan or from `force_partial`; the one on an
  // unbuilt effect is added in a later step.
  void drop_effect_notes() {
    std::erase_if(blocks_.notes, [](const std::string& text) { return text.starts_with("effect "); });
  }

  // Later sources win: the record's blocks give way to a donor that does it all, those to the
  // plan's "blocks", and "no_blocks" clears whatever is there. The first assignment also brings
  // the record's notes, which stay even if its blocks go.
  void choose_blocks() {
    blocks_ = blocks_of_record(move_.record, tables_);
    if (donor_.does_it_all) blocks_.effects.clear();
    if (const Json* planned = move_.plan.find("blocks")) blocks_.effects = planned->items;
    if (move_.plans("no_blocks")) blocks_.effects.clear();
  }

  void weigh_needs() {
    if (const std::set<std::string> missing = missing_features(move_.plan, tables_); !missing.empty()) {
      // Judged by the blocks as chosen, before the next step removes some: no power leaves the
      // name, power without blocks leaves the damage, and power with blocks is partial.
      status_ = !does_damage() ? kNameOnly : blocks_.effects.empty() ? kDamageOnly : kPartial;
      note("missing: " + base::Join(missing, ", "));
      // Blocks are tested for their own "needs" just when the plan entry lacks something too.
      // Otherwise they all stay.
      std::erase_if(blocks_.effects, [&](const Json& block) { return !missing_features(block, tables_).empty(); });
    }
    // "needs" is a matter between the tables and this builder, so it must not get into the spec.
    for (Json& block : blocks_.effects) block = strip_needs(block);
  }

  void weigh_plan() {
    if (move_.is_z_move()) {
      status_ = kDamageOnly;
      note("Z-move: not usable in this game (no Z-crystals); the row exists so move numbers stay in step");
    }
    if (move_.plans("note")) note(text_of(jget(move_.plan, "note")));
    // Without damage and blocks nothing is left but the name, unless the plan vouches for an
    // effect of its own or names a donor. The mere presence of "donor" is enough, even with an
    // empty text.
    if (!does_damage() && blocks_.effects.empty() && !move_.plans("own_effect") && !move_.plan.find("donor")) {
      status_ = kNameOnly;
    }
    if (const Json* why = tables_.force_partial.find(move_.name); why && status_ == kFull) {
      status_ = kPartial;
      note(text_of(*why));
    }
    if (move_.plans("own_effect") && move_.plans("note")) lower_to_partial();
  }

  // Applies the tables' verdicts by name. "partial" overrides whatever status came before, even
  // "name only", while "partial_ok" lifts "damage only" to full. Z-moves are left out, so that no
  // list can change their status.
  void weigh_lists() {
    if (move_.is_z_move()) return;
    if (const Json* why = tables_.partial.find(move_.name)) {
      status_ = kPartial;
      drop_effect_notes();
      note(text_of(*why));
    } else if (status_ == kDamageOnly && tables_.partial_ok.contains(move_.name)) {
      status_ = kFull;
      drop_effect_notes();
    }
  }

  // Catches moves that still count as full although their effect number is new and nothing vouches
  // for them. Effect 277 on a plain hit gives "damage only", and on a hit with a flinch block
  // "partial". It must follow the other steps, as it relies on their status.
  void weigh_unbuilt_effect() {
    const bool is_vouched_for = donor_.is_twin || move_.plans("ok") || move_.plans("needs") ||
                                tables_.ok_pure.contains(move_.name) || tables_.partial_ok.contains(move_.name);
    if (status_ != kFull || is_vouched_for || move_.record.effect < kFirstNewEffect) return;
    status_ = !blocks_.effects.empty() ? kPartial : does_damage() ? kDamageOnly : kNameOnly;
    note(base::Fmt("effect %d of the dump is not built", move_.record.effect));
  }

  Json make_spec() const {
    Json spec = Json::object();
    if (!blocks_.effects.empty()) spec.set("effects", Json::array(blocks_.effects));
    if (const Json* rules = move_.plan.find("power_rules")) {
      std::vector<Json> possible;
      for (const Json& rule : rules->items) {
        // A rule is dropped without a note or a lower status when one of its features is missing.
        if (missing_features(rule, tables_).empty()) possible.push_back(strip_needs(rule));
      }
      if (!possible.empty()) spec.set("power_rules", Json::array(std::move(possible)));
    }
    if (move_.plans("accuracy_rules")) spec.set("accuracy_rules", jget(move_.plan, "accuracy_rules"));
    return spec;
  }

  // Properties go straight into the spec. One that "feature_of_prop" doesn't list needs no feature
  // and is always set; one whose feature is missing is left out, noted, and makes a full move
  // partial.
  void add_properties(Json& spec) {
    const Json* properties = move_.plan.find("props");
    if (properties == nullptr) return;
    for (const auto& [property, value] : properties->members) {
      const Json* feature = tables_.feature_of_prop.find(property);
      if (feature == nullptr || tables_.features_done.contains(text_of(*feature))) {
        spec.set(property, value);
      } else {
        lower_to_partial();
        note("missing: " + text_of(*feature));
      }
    }
  }

  const Move& move_;
  const Donor& donor_;
  const Tables& tables_;
  Blocks blocks_;
  std::string status_ = kFull;
};

} // namespace

Battle battle_of(const Move& move, const Donor& donor, const Tables& tables) {
  return Judge(move, donor, tables).run();
}

} // namespace n3ds::moves

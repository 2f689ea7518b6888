// The data-mod file that adds the new species and changes the game's own.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/pack/species_fields.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/numbering.h"
#include "engine/formats/cmr/rows/texts.h"

namespace cmr::gen4 {
namespace {

constexpr char kNote[] =
    "Made by cmr_models: game data from the player's own discs, never kept in the source repository.";

constexpr char kEvolutionKind[] = "sinka.kind";
constexpr char kEvolutionParam[] = "sinka.buff";
constexpr char kEvolutionTarget[] = "sinka.vorlingDataId";

constexpr int kByStone = 7, kByHeldItem = 17; // kinds of evolution
constexpr int kStone = 96;
constexpr int kHeldItemTargetRow = 113;

// Names one element of an array field: `element("wazaMcn", 5)` gives "wazaMcn[5]".
std::string element(const char* field, int index) { return base::Fmt("%s[%d]", field, index); }

// Both species names are made one word each, since spaces part the line's fields. `param` is
// written as it comes.
std::string evolution_line(const std::string& source, int kind, const std::string& param, const std::string& target) {
  return "evo " + underscored(source) + " " + std::to_string(kind) + " " + param + " " + underscored(target) + "\n";
}

// Sets only what the creature has, so a row without a new face, icon or cry keeps what it had or
// copied.
void set_pictures_and_sounds(Json& row, const Creature& creature) {
  if (creature.species == kFinishedSpecies) row.set("voice", kVoiceOfFinishedSpecies);
  if (creature.face) {
    // These must be the two rows that `face_lines` writes for the species.
    const int first = face_row(creature.species);
    row.set("cgData.spriteId", Json::array({first, first + 1}));
  }
  if (creature.icon) {
    // The normal icon and its variant lie in neighbouring groups, just as `with_icons` adds them.
    const int first = icon_group(creature.species);
    row.set("cgData.zibbbodyId", Json::array({kIconMember.id(first), kIconMember.id(first + 1)}));
  }
  if (creature.cry) {
    row.set("nakigoeId", cry_number(creature.cry.index));
    row.set("voice", sound_row(creature.cry.index));
  }
}

void set_fields(Json& row, const Creature& creature) {
  for (const auto& [name, values] : species_fields(creature.personal)) {
    // A field with one value becomes a plain number, one with several an array.
    row.set(name, values.size() == 1 ? Json(values.front()) : Json::array_of(values));
  }
  row.set("mitaFlag", creature.seen_flag);
  row.set("tukamaetaFlag", creature.caught_flag);
  // One of the game's own rows keeps its model unless it gets a new one.
  if (creature.pkx || creature.is_new()) {
    // A new row without a model of its own gets the fallback, so that it doesn't keep the model of
    // the row it was copied from.
    row.set("pkxDataId", creature.pkx ? model_row(creature.pkx.index) : kFallbackModelRow);
  }
  set_pictures_and_sounds(row, creature);
}

// The category is optional: without one "typeName" isn't set, and the language field for it goes
// on with no texts.
Json texts_of(const Creature& creature, const PackContent& content) {
  Json texts;
  texts.set("name", upper_case(creature.key));
  const LangField names = {"name", gen4_lang_row(content, "species_name", creature.key)};
  LangField categories = {"typeName"};
  if (const auto category = content.categories.find(creature.species); category != content.categories.end()) {
    texts.set("typeName", upper_case(category->second));
    categories.texts = gen4_lang_row(content, "species_category", creature.key);
  }
  gen4_add_lang_fields(texts, {names, categories});
  return texts;
}

// Collects the document in two objects, new rows in `added_` and changes to the game's rows in
// `existing_`, with the evolutions that need a text line in `lines_`. The rows have to be added
// before the held-item evolution, which looks its species up in `added_`, and `finish` comes last.
class Builder {
public:
  Builder(const Creatures& creatures, const PackContent& content)
      : content_(content), keys_by_species_(keys_by_species(creatures)) {
    for (const Creature& creature : creatures) keys_by_row_[creature.row] = creature.key;
  }

  void add_row(const Creature& creature) {
    Json row;
    // Only a new row names a row to copy from and brings texts.
    if (creature.is_new()) row.set("copy", creature.copy_of);
    set_fields(row, creature);
    // Has to follow `set_fields`, whose target numbers it replaces.
    name_targets(row);
    if (creature.is_new()) row.set("text", texts_of(creature, content_));
    (creature.is_new() ? added_ : existing_).set(creature.key, std::move(row));
  }

  // A row could only hold this evolution as one by level, so a line takes its place.
  void add_held_item_evolution() {
    const EvolutionWords& words = content_.evolution_words;
    // Does nothing when the words name no such species or when it isn't among the new ones.
    Json* const row = words.held_item_species.empty() ? nullptr : added_.find(words.held_item_species);
    if (row == nullptr) return;
    for (const char* field : {kEvolutionKind, kEvolutionParam, kEvolutionTarget}) {
      // Clears every evolution slot of the row, not just one, so the text line is all that is
      // left.
      row->set(field, Json::array_of(std::array<int, species_row::kEvolutionSlots>{}));
    }
    lines_ += evolution_line(words.held_item_species, kByHeldItem, words.held_item, row_key(kHeldItemTargetRow));
  }

  // An evolution listed by item goes to the text lines even if the patch has a slot. The others
  // need a slot, and a patch with a negative one is dropped.
  void add_evolution(const ExistingPatch& patch) {
    const auto by_item = content_.item_evolutions.find(patch.target_name);
    if (by_item != content_.item_evolutions.end()) {
      const auto& [kind, param] = by_item->second;
      lines_ += evolution_line(row_key(patch.row), kind, param, map_at(keys_by_species_, patch.target));
    } else if (patch.slot >= 0) {
      fill_evolution_slot(patch);
    }
  }

  void add_machines(const ExistingMachines& machines) {
    Json& row = existing_.member(row_key(machines.row));
    // Sets single elements to 1, so the machines that aren't listed stay as the game has them.
    for (const int slot : machines.slots) row.set(element("wazaMcn", slot), 1);
  }

  // Moves the collected parts out, so the builder is spent afterwards.
  SpeciesDocument finish() {
    Json document;
    document.set("_note", kNote);
    document.member("add").set("vorling", std::move(added_));
    document.set("vorling", std::move(existing_));
    return {std::move(document), std::move(lines_)};
  }

private:
  // The loader numbers added rows itself, so the pack's own are called by their keys.
  void name_targets(Json& row) const {
    // A target that is the row of one of the creatures becomes that creature's key. Other numbers
    // stay.
    for (Json& target : row.member(kEvolutionTarget).items) {
      const auto key = keys_by_row_.find(target.integer);
      if (key != keys_by_row_.end()) target = key->second;
    }
  }

  // All new evolutions of one species name the same slot: the first keeps it.
  void fill_evolution_slot(const ExistingPatch& patch) {
    Json& row = existing_.member(row_key(patch.row));
    // The kind's presence marks the slot as taken, so the order of the patches decides which
    // evolution stays.
    if (row.find(element(kEvolutionKind, patch.slot))) return;
    // For a stone target, kind 7 and parameter 96 replace those of the patch.
    const bool by_stone = content_.evolution_words.stone_targets.contains(patch.target_name);
    row.set(element(kEvolutionKind, patch.slot), by_stone ? kByStone : patch.kind);
    row.set(element(kEvolutionParam, patch.slot), by_stone ? kStone : patch.param);
    row.set(element(kEvolutionTarget, patch.slot), map_at(keys_by_species_, patch.target));
  }

  // Held by reference, so the content must outlive the builder.
  const PackContent& content_;
  std::map<int, std::string> keys_by_species_;
  std::map<std::int64_t, std::string> keys_by_row_;
  Json added_ = Json::object();
  Json existing_ = Json::object();
  std::string lines_;
};

} // namespace

SpeciesDocument species_document(const Creatures& creatures, const SpeciesSet& species, const PackContent& content) {
  Builder builder(creatures, content);
  for (const Creature& creature : creatures) builder.add_row(creature);
  builder.add_held_item_evolution();
  for (const ExistingPatch& patch : species.patches) builder.add_evolution(patch);
  for (const ExistingMachines& machines : species.machines) builder.add_machines(machines);
  return builder.finish();
}

} // namespace cmr::gen4

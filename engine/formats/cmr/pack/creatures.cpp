// Deals out keys, models, cries and pictures to the species rows.
#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/numbering.h"

#include <algorithm>

namespace cmr::gen4 {
namespace {

// Every byte that is no ASCII letter ends a word.
std::string title_case(const std::string& name) {
  const std::string small = base::AsciiLower(name);
  std::string title = upper_case(name);
  // A letter is lowered only if a letter precedes it, so "o'neil-x" becomes "O'Neil-X".
  for (std::size_t i = 1; i < title.size(); ++i) {
    if (small[i - 1] >= 'a' && small[i - 1] <= 'z') title[i] = small[i];
  }
  return title;
}

// Gives the first match, or null if the species has none. The pointer leads into the list itself,
// so the list must outlive it and not be resized.
template <typename Thing>
const Thing* of_species(const std::vector<Thing>& things, int species) {
  const auto found = std::ranges::find(things, species, &Thing::species);
  return found == things.end() ? nullptr : &*found;
}

const PackModel* model_named(const std::map<std::string, const PackModel*>& models, const std::string& name) {
  const auto found = models.find(name);
  if (found == models.end()) throw Fail("The converted model " + name + " is missing.");
  return found->second;
}

} // namespace

Creatures gather_creatures(const std::vector<SpeciesRec>& rows, const std::map<std::string, const PackModel*>& models,
                           const Media& media) {
  Creatures creatures;
  // Models and cries are numbered separately and without gaps, in row order: if the first and
  // third rows have models, these get 0 and 1. Reordering the rows renumbers them.
  int model_count = 0, cry_count = 0;
  for (const SpeciesRec& row : rows) {
    Creature& creature = creatures.emplace_back(row);
    creature.key = creature.is_new() ? title_case(row.name) : row_key(row.row);
    // One row for two species would shift the numbers of all that follow.
    if (std::ranges::count(creatures, creature.key, &Creature::key) > 1) {
      throw Fail("two Gen 4 Vorling are named " + creature.key);
    }
    if (row.has_model) creature.pkx = {model_count++, model_named(models, row.model)};
    // This species keeps its key and model but gets no cry, face or icon, and uses up no cry
    // number.
    if (row.species == kFinishedSpecies) continue;

    if (const CryOut* cry = of_species(media.cries, row.species)) creature.cry = {cry_count++, cry};
    creature.face = of_species(media.faces, row.species);
    creature.icon = of_species(media.icons, row.species);
  }
  return creatures;
}

// The pointers lead into the given creatures, which must stay alive and in place. Creatures of
// equal species may come out in either order.
std::vector<const Creature*> by_national_number(const Creatures& creatures) {
  std::vector<const Creature*> sorted;
  for (const Creature& creature : creatures) sorted.push_back(&creature);
  std::ranges::sort(sorted, {}, &Creature::species);
  return sorted;
}

std::map<int, std::string> keys_by_species(const Creatures& creatures) {
  std::map<int, std::string> keys;
  // If a species occurs twice, the later creature's key wins.
  for (const Creature& creature : creatures) keys[creature.species] = creature.key;
  return keys;
}

} // namespace cmr::gen4

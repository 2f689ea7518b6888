/*
 * Derives the two text files of a pack from its first slot, first national number and count. Both
 * files run through the same index, so a creature has the same slot and number in each.
 * AddPackSpecies then adds both for each pack, under a folder of its own.
 */
#include "testkit/pack_species.h"

#include "base/text.h"
#include "testkit/fixtures.h"

namespace testkit {

std::string PackSpecies::RandomizerTxt() const {
  const std::string unused = " 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0";
  std::string text = "format 1\n";
  for (std::uint32_t i = 0; i < count; ++i) {
    // The remainder is taken before 35 is added, so stats stay between 35 and 94: index 9 gives
    // 63, which wraps to 3 and makes 38.
    const std::uint32_t slot = first_slot + i, stat = 35 + i * 7 % 60;
    // Creatures at even indices evolve into the next slot, and the others write 0. The last one
    // must not point past the pack: with 105 creatures, index 104 is even but has no successor.
    const bool evolves = i % 2 == 0 && i + 1 < count;
    // The third number is 1 for the last eight creatures and 0 for the rest.
    text += base::Fmt("sp %u %u %d %u %u %u 50 50 50 | %u %u | %u 0 | %u 0 0 0 0 | 1 1 4 25%s | 1 2 %u %u%s\n", slot,
                      first_national + i, i + 8 >= count, stat, stat, stat, i % 4, i % 3, 1 + i % 20,
                      evolves ? slot + 1 : 0, unused.c_str(), 3 + i % 40, 44 + i % 7, unused.c_str());
  }
  return text;
}

std::string PackSpecies::TablesTxt() const {
  std::string text = "format 1\n";
  for (std::uint32_t i = 0; i < count; ++i) {
    text += base::Fmt("species %u %u Mon_%04u\n", first_national + i, first_slot + i, first_national + i);
  }
  return text;
}

void AddPackSpecies(FixtureFolder& out) {
  out.Group("What the randomizer reads of packs");
  for (const auto& [name, pack] : {std::pair{"randomizer/gen4/", kGen4Species}, {"randomizer/gen57/", kGen57Species}}) {
    out.Add(name + std::string("randomizer.txt"), "a pack's species", std::string_view(pack.RandomizerTxt()));
    out.Add(name + std::string("tables.txt"), "their names", std::string_view(pack.TablesTxt()));
  }
}

} // namespace testkit

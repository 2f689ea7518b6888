// The game's switches. Their order, and that of their choices, is part of every code that players keep.
#include "games/zorv/randomizer/styles.h"

namespace zorv::randomizer {

// A setting is stored by its position: the values run in the order of this list, and each value is
// an index into that switch's choices. For "legendaries", 2 thus means "any". Inserting or moving
// an entry would give stored values another meaning. Styles and queries look switches up by key
// instead, so a renamed key must also change in kStyles and in the calls that name it.
const engine::randomizer::Schema& GetSchema() {
  // Puts "off" at 0 and "on" at 1 for the switches that share it. "starter.similar" has its own
  // list in reverse order, so that its value 0 means on.
  static const std::vector<std::string> kOffOn = {"off", "on"};
  // Built once, at the first call, so code that runs during start-up can already use it. The last
  // number of each entry never falls from one entry to the next, and the highest equals the
  // schema's version, 8.
  static const engine::randomizer::Schema kSchema = {
      .prefix = "ZORVR",
      .version = 8,
      .switches = {
          {"wild", "Randomize Zibb Spot Vorling", kOffOn, 1},
          {"wild.similar", "Zibb Spots: similar strength (BST)", kOffOn, 1},
          {"trainers", "Randomize trainers' Vorling (story)", kOffOn, 1},
          {"trainers.similar", "Trainers: similar strength (BST)", kOffOn, 1},
          {"trainers.moves", "Trainers: moves", {"kept", "natural (by level)"}, 1},
          {"trainers.no_dupes", "Trainers: no duplicate species in one team", kOffOn, 1},
          {"shadow", "Randomize which Vorling are Shadow", kOffOn, 1},
          {"shadow.similar", "Shadows: similar strength (BST)", kOffOn, 1},
          {"shadow.keep_aerolith", "Keep Shadow Aerolith", kOffOn, 1},
          {"items.ground", "Items on the ground", {"off", "random", "shuffle"}, 1},
          {"abilities", "Randomize abilities", kOffOn, 1},
          {"abilities.family", "Abilities: same within an evolution family", kOffOn, 1},
          {"tm_compat", "Who can learn each TM", {"off", "random"}, 1},
          {"legendaries", "Legendaries allowed", {"never", "only where the disc had one", "any"}, 1},
          {"tm_moves", "Which move each TM teaches", {"off", "random", "random, no one-hit-KO moves"}, 2},
          {"trainer_levels",
           "Trainers' Vorling: levels",
           {"kept", "+10%", "+20%", "+30%", "+50%", "matched to the new Vorling's strength"},
           3},
          {"trainer_items", "Trainers' Vorling: held items", {"kept", "random", "none"}, 3},
          {"trainer_natures", "Trainers' Vorling: natures", {"kept", "random"}, 3},
          {"shops", "Zibb Mart stock", {"off", "shuffled", "everyday goods", "anything"}, 4},
          {"tutor_moves", "Move tutor's moves", {"off", "random", "random, no one-hit-KO moves"}, 4},
          {"wild.scope", "Zibb Spots: scope", {"each spot its own", "same swap everywhere"}, 4},
          {"wild.types", "Zibb Spots: keep the type theme", {"off", "similar types"}, 4},
          {"wild_levels", "Zibb Spot Vorling: levels", {"kept", "+10%", "+20%", "+30%", "+50%"}, 4},
          {"gen4", "Include Gen 4 Vorling", kOffOn, 5},
          {"starter", "Randomize the starter", kOffOn, 6},
          {"starter.choice",
           "Starter: choice",
           {"random", "pick 1 of 3", kStarterName + std::string(" family only")},
           6},
          {"starter.similar", std::string("Starter: similar strength to ") + kStarterName, {"on", "off"}, 6},
          {"starter.moves", "Starter: moves", {"natural (by level)", "kept"}, 6},
          {"gen57", "Include Gen 5-7 Vorling", kOffOn, 7},
          {"items.named", "Items on the ground (random): only items that have a name", kOffOn, 8},
      }};
  // Every call returns the same object, so callers may hold on to the reference.
  return kSchema;
}

} // namespace zorv::randomizer

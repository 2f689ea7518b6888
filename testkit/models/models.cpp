/*
 * Supplies what both model makers share, a table of actions and a matrix for joints at rest, and
 * turns lists of model settings into fixture files. Both makers read the same action table, so the
 * two files of a pair agree in names, order and lengths. The lists only describe models; bytes are
 * made when AddModels calls Make on each side. A sound pair yields two files, while a damaged pair
 * yields just the side whose damage is set.
 */
#include "testkit/models/models.h"

#include "testkit/fixtures.h"
#include "testkit/models/internal.h"

#include <cmath>

namespace testkit {

std::span<const models::Action> models::Actions(bool large) {
  // The first six rows must keep the order of ActionNumber, since the makers use those names as
  // indices. The section numbers are all different except for -1, so a search by section finds one
  // row.
  static constexpr Action kActions[] = {
      {"wait", 0.5, 30, 0},        {"damage", 0.1, 15, 8},   {"tackle", 0.4, 30, 2},    {"kime", 0.3, 20, 1},
      {"down", 0.9, 40, 10},       {"tx_wink", 0.1, 10, -1}, {"punch", 0.8, 60, 3},     {"kick", 0.8, 66, 4},
      {"hikkaku", 0.8, 72, 5},     {"binta", 0.8, 78, 7},    {"wait_a", 0.8, 84, 6},    {"damege", 0.8, 90, 9},
      {"kime_a", 0.8, 96, 12},     {"kime_b", 0.8, 102, 13}, {"kyukoka", 0.8, 108, 14}, {"mamoru", 0.8, 114, 15},
      {"kuchu_wait", 0.8, 120, 16}};
  // The small models take the rows up to and including "tx_wink", which makes 6; the large ones
  // take all 17.
  return std::span(kActions).first(large ? std::size(kActions) : kWink + 1);
}

std::array<double, 12> models::InverseBind(const Point& place, double turn) {
  const double c = std::cos(turn), s = std::sin(turn);
  const auto [x, y, z] = place;
  // The turn is reversed, and the place is then turned back and negated: a joint at (0, 2, 0)
  // without a turn gets the translation (0, -2, 0). Subtracting from 0 gives a plain zero, where a
  // minus sign would give -0.0 and other bytes in the file.
  return {c, s, 0, 0 - (c * x + s * y), 0 - s, c, 0, s * x - c * y, 0, 0, 1, 0 - z};
}

std::vector<ModelPair> ModelPairs() {
  const BattleModel fire = {.name = "fire", .flame_joints = true};
  return {
      {"demo", "a small creature with a skinned body, eyes that wink and a see-through part"},
      {"shear", "the same with a bone that shears", {.shear = true}},
      {"fire", "with a flame that is taken from the game's model", fire, {.flames = true}},
      {"fire_mip_levels", "whose picture has mip levels", fire, {.flames = true, .flame_mip_levels = true}},
      {"palette_layer", "with a palette picture as the body's second layer", {.palette_layer = true}},
      {"bare_layer", "with a layer without a picture before that of the eyes", {.bare_layer_first = true}},
      {"flat_boxes", "the game's boxes have no extent", {}, {.flat_boxes = true}},
      {"large", "3,000 triangles and 17 animations", {.name = "large", .large = true}, {.large = true}},
  };
}

std::vector<ModelPair> DamagedModelPairs() {
  const struct {
    std::string file;
    std::string what;
    ModelDamage damage;
  } kinds[] = {
      {"sibling_loop", "a joint is its own sibling", ModelDamage::kSiblingLoop},
      {"child_loop", "a joint is its own descendant", ModelDamage::kChildLoop},
      {"cut_short", "half of the file is missing", ModelDamage::kCutShort},
      {"shared_picture", "thousands of pictures name the same megabyte", ModelDamage::kSharedPicture},
      {"endless_action", "an animation lasts two years", ModelDamage::kEndlessAction},
      {"endless_keys", "ten bytes ask for 2^60 keys", ModelDamage::kEndlessKeys},
  };
  std::vector<ModelPair> pairs;
  for (const auto& [file, what, damage] : kinds) {
    // Only the game's models know the endless keys, so six kinds give eleven pairs. In each pair
    // one side keeps its default settings.
    if (damage != ModelDamage::kEndlessKeys) pairs.push_back({"battle_" + file, what, {.damage = damage}});
    pairs.push_back({"game_" + file, what, {}, {.damage = damage}});
  }
  return pairs;
}

void AddModels(FixtureFolder& out) {
  out.Group("Creature models: each of the battle game has the game's own beside it, as .pkx");
  for (const ModelPair& pair : ModelPairs()) {
    out.Add("models/" + pair.file + ".sdr", pair.what, pair.battle.Make());
    out.Add("models/" + pair.file + ".pkx", "", pair.game.Make());
  }
  for (const ModelPair& pair : DamagedModelPairs()) {
    // The side with damage decides which maker runs and which ending the file gets.
    const bool is_battle = pair.battle.damage != ModelDamage::kNone;
    out.Add("models/damaged/" + pair.file + (is_battle ? ".sdr" : ".pkx"), pair.what,
            is_battle ? pair.battle.Make() : pair.game.Make());
  }
}

} // namespace testkit

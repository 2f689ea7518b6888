// How the flames of three creatures follow their bodies.
#include "engine/formats/cmr/convert/graft.h"

namespace cmr {

// Gives the fixed table of flame regions by model name. Each region lists its joints on the new
// model, then the game's joints at the same places, then the game's joints whose flames follow it.
// The table is built on the first call, which is thread-safe for a local static, and then shared.
const std::map<std::string, std::vector<GraftRegion>, std::less<>>& graft_table() {
  // In a region of two joints the anchors must be in the same order, as `FlameMover` pairs them by
  // position.
  static const std::map<std::string, std::vector<GraftRegion>, std::less<>> GRAFT_ZORV = {
      {"ashfoal",
       {{{"jnt3_1"}, {7}, {16, 17, 18}},
        {{"jnt8_1"}, {20}, {29, 30, 31}},
        {{"jnt4_1"}, {5}, {32, 33, 34, 35}},
        {{"jnt10_1"}, {39}, {47, 48}},
        {{"jnt2_1"}, {49}, {57, 58}},
        {{"jnt4_2", "head"}, {37, 64}, {77, 78, 79, 80, 81, 99, 100, 101}}}},
      {"gallop",
       {{{"jnt1_1"}, {6}, {15, 16}},
        {{"jnt9_1"}, {18}, {27, 28}},
        {{"jnt13_1"}, {36}, {43, 44}},
        {{"jnt14_1"}, {46}, {53, 54}},
        {{"jnt11_1"}, {4}, {30, 93, 94, 95, 96}},
        {{"jnt10_1", "jnt7_1"}, {2, 59}, {70, 4, 31, 32, 33, 34, 98, 99, 100, 101, 102}}}},
      {"fire",
       {{{"WL1j"}, {93}, {93}},
        {{"WL2_J"}, {94}, {94}},
        {{"WL3_J"}, {95}, {95}},
        {{"WR1_J"}, {110}, {110}},
        {{"WR2_J"}, {111}, {111}},
        {{"WR3_J"}, {112}, {112}},
        {{"KOSIjnt"}, {2}, {2, 99, 100, 101, 102, 103, 104, 108}}}},
  };
  return GRAFT_ZORV;
}

} // namespace cmr

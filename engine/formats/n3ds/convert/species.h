// One model group of the dump: a creature's model with its textures and motions.
#pragma once

#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/model/model.h"
#include "engine/formats/n3ds/model/motion.h"
#include "engine/formats/n3ds/model/texture.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace n3ds {

struct Species {
  // Gives the first motion of that name, or null when there is none.
  const KqMotion* mot(std::string_view name) const;
  // Gives the idle motion in place of a missing one. Throws when that is missing too.
  const KqMotion& motion_for(std::string_view role) const;

  KqModel model;
  Pictures textures;
  // The names are roles: "idle", "hit", "faint", "phys" and "special"; where there are such, the flames' "_fx" and the
  // eyes' "_blink".
  std::vector<std::pair<std::string, KqMotion>> motions;
  int group = 0;
};

// These throw for a group that is missing or damaged, and the first two for one without an idle motion.
Species load_species(const Garc& models, int group);
// Takes the three "PC" packages of a group.
Species parse_species(base::ByteView model, base::ByteView textures, base::ByteView motions);
KqModel load_model_only(const Garc& models, int group);

} // namespace n3ds

// Eyes blink by sliding their texture, which has a picture of the open, the half-closed and the closed eye.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/convert/species.h"

#include <array>
#include <string>
#include <vector>

namespace n3ds {

// The animations of a face, in the order of the records in a model file's header.
enum class Face { kSleep, kWake, kWink };

// These are values of v.
struct Levels {
  double open = 0;
  double half = 0;
  double closed = 0;
};

struct SlidingMaterial {
  std::string name;
  Vec2 rest; // where its texture is as the creature begins to idle
  Vec2 scale;
  Levels levels;
};

// Tells how far a material's texture is from its rest in each frame: u, then v.
struct Slide {
  std::string material;
  std::array<std::vector<double>, 2> offsets;
};

struct EyePlan {
  // Gives the slides as the motion of a role has them, snapped to quarters of the texture.
  std::vector<Slide> role_values(const KqMotion& motion, const std::vector<double>& times) const;
  // Gives the slides for the frames from 0 to `frames`, which is at least 1.
  std::vector<Slide> face_values(Face face, int frames) const;

  std::vector<SlidingMaterial> materials;
  int ties = 0; // choices of a level that could have gone another way
};

EyePlan plan_eyes(const Species& species, const cmr::Log& log);

} // namespace n3ds

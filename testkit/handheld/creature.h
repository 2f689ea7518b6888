// Made-up creatures of the handheld game, and a whole game that has them.
#pragma once

#include "base/bytes.h"
#include "testkit/handheld/containers.h"

#include <map>
#include <string>
#include <string_view>

namespace testkit {

enum class CreatureDamage {
  kNone,
  kCornerBeyondVertices,
  kTexturesCutShort,
  kRecordsOverlap,
  kTooManyBones,
  kTooManyAttributes,
  kEndlessMotion
};

// Four balls on the bones "Waist", "Head" and "TailA01": a skinned body, its outline, an eye that blinks and a flame.
// The eye is a strip with small indices, and the flame has constant weights. There is no motion for "special"; "hit"
// has rotation vectors, and "phys" scales the waist, which the head undoes.
struct HandheldCreature {
  int species = 25;
  int form = 0;          // the two digits in its textures' names
  int segments = 40;     // around the body; at 40 the model has 6,144 triangles
  int texture_edge = 32; // of its three textures: ETC1, RGBA4 and LA8
  CreatureDamage damage = CreatureDamage::kNone;

  // The three packages of its model group.
  base::Bytes Model() const;
  base::Bytes Textures() const;
  base::Bytes Motions() const;
};

// The piece of one texture.
base::Bytes MakeHandheldTexture(std::string_view name, int width, int height, int format, base::ByteView data);

// What the model archive claims: one that is smaller isn't taken for it.
inline constexpr std::uint64_t kModelArchiveSize = 400'000'032;

HandheldFile MakeModelArchive(const std::map<int, HandheldCreature>& groups);

// "Mon0001"; 25 is "Voltapi".
std::string HandheldSpeciesName(int species);

// The archives of models (the last file; with these groups), personal records, move lists and texts.
HandheldFiles HandheldGameFiles(const std::map<int, HandheldCreature>& groups);

} // namespace testkit

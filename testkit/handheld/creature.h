// Makes up creatures of the handheld game, and a whole game that has them.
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

// A creature of four balls on the bones "Waist", "Head" and "TailA01": a skinned body, its outline, an eye that blinks
// and a flame. The eye is a strip with small indices, and the flame has constant weights. There is no motion for
// "special"; "hit" has rotation vectors, and "phys" scales the waist, which the head undoes.
struct HandheldCreature {
  int species = 25;
  int form = 0;          // the two digits in its textures' names
  int segments = 40;     // the number around the body; at 40 the model has 6,144 triangles
  int texture_edge = 32; // the side of its three textures: ETC1, RGBA4 and LA8
  CreatureDamage damage = CreatureDamage::kNone;

  // Makes the three packages of the creature's model group.
  base::Bytes Model() const;
  base::Bytes Textures() const;
  base::Bytes Motions() const;
};

// Makes the piece of a package that holds one texture.
base::Bytes MakeHandheldTexture(std::string_view name, int width, int height, int format, base::ByteView data);

// The size that the model archive claims. A smaller archive isn't taken for it.
inline constexpr std::uint64_t kModelArchiveSize = 400'000'032;

HandheldFile MakeModelArchive(const std::map<int, HandheldCreature>& groups);

// The species' name, "Mon0001" and so on, but "Voltapi" for 25.
std::string HandheldSpeciesName(int species);

// Makes the archives of models (the last file; with these groups), personal records, move lists and texts.
HandheldFiles HandheldGameFiles(const std::map<int, HandheldCreature>& groups);

} // namespace testkit

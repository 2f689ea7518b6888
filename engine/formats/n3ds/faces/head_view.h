// Finds where the game's camera has to look to show a creature's head, or all of it.
#pragma once

#include "base/bytes.h"
#include "engine/formats/n3ds/model/model.h"

#include <string>

namespace n3ds {

// The place is in the world of the converted model.
struct FaceView {
  double x = 0;
  double y = 0;
  double z = 0;
  double r = 0; // the radius of what is in the picture
  double yaw = 18;
  double pitch = 6;
  std::string how; // how it was found

  bool operator==(const FaceView&) const = default;
};

// Says how much of the outline, from the top, makes the face of a species whose head the bones don't tell. Gives 0 for
// other species.
double framing_share(int species);

// Gives the model file in an archive of a pack, as it is stored. Throws when there is none.
base::Bytes fsys_pkx(base::ByteView archive);

// Gives the first 20 digits of the SHA-1.
std::string short_hash(base::ByteView bytes);
// A stored view is valid while this stays the same. `hash` is the short one of the model's archive.
std::string view_key(int species, const std::string& hash, bool wide);

// Finds the head on the handheld model and follows it into `pkx`, which was made from it; with `wide`, the whole body.
// A `gen4` model has its size in its joints. Gives false, and leaves `*out` alone, for a model with too few vertices.
// Throws when the two models don't belong together.
bool face_view(const KqModel& model, base::ByteView pkx, int species, bool wide, FaceView* out, bool gen4);

} // namespace n3ds

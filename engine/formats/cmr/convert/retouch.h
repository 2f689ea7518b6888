// The battle game tints and adds its texture layers in ways that the game can't. To make up for it, pictures are
// measured, and changes are baked into new ones.
#pragma once

#include "engine/formats/cmr/battle/sdr.h"
#include "engine/formats/cmr/model/model.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace cmr {

// Throws for a texture whose palette lies elsewhere.
Rgba decoded(const sdr::Texture& texture);

// Gives the mean luminance, from 0 to 1.
double brightness(const Rgba& picture);

// Whether a grey picture is a sheet of middle grey.
bool mid_sheet(const Rgba& picture);

// Gives the picture opaque, with its colours multiplied. Pixels that end up darker than the threshold become white.
Rgba dimmed(Rgba picture, double factor, int threshold);

// Fades out the frames in a sheet of several rectangles with white frames on a clear ground. Gives nothing for any
// other picture.
std::optional<Rgba> without_frames(Rgba picture);

// Does each of these changes once for a picture of a model. The battle game's textures are its first pictures.
class Retoucher {
public:
  Retoucher(const sdr::Sdr& sdr, Model& model, std::vector<std::string>& image_pass)
      : sdr_(sdr), model_(model), image_pass_(image_pass) {}

  double brightness_of(int texture) { return measure(texture).brightness; }
  bool is_mid_sheet(int texture) { return measure(texture).mid_sheet; }

  // These give the index of a picture that they may append.
  int dimmed_copy(int picture, double factor, int threshold = 0);
  int cleaned_sheet(int picture);

private:
  struct Measures {
    double brightness = 0;
    bool mid_sheet = false;
  };

  const Measures& measure(int texture);
  Rgba decode(int picture) const;
  int append(const Rgba& picture, GxFormat format, base::Bytes data, std::string pass);

  const sdr::Sdr& sdr_;
  Model& model_;
  std::vector<std::string>& image_pass_;
  std::map<int, Measures> measures_;
  std::map<std::string, int> dim_cache_;
  std::map<int, int> sheet_cache_;
};

} // namespace cmr

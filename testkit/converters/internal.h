// The parts that the makers of the converters' two discs share.
#pragma once

#include "base/bytes.h"
#include "testkit/disc.h"

#include <functional>
#include <string>

namespace testkit::converters {

inline constexpr std::uint32_t kPictureKind = 9, kPictureId = 0x1200;

// Makes a picture file with 256 colours, of which number 0 is transparent.
base::Bytes PalettePicture(int width, int height, const std::function<int(int x, int y)>& colour_at);

DiscFile ModelArchive(int number, const std::string& member, base::Bytes model);

} // namespace testkit::converters

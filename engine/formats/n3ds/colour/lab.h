// CIE Lab under daylight (D65), in which distances between colours are about as large as they look.
#pragma once

#include "engine/formats/cmr/model/matrix.h"

namespace n3ds::kqi {

inline constexpr double kDegreesPerRadian = 57.29577951308232;
inline constexpr double kRadiansPerDegree = 0.017453292519943295;

// Red, green and blue are from 0 to 255; the way back clamps them.
cmr::Vec3 rgb_to_lab(const cmr::Vec3& rgb);
cmr::Vec3 lab_to_rgb(const cmr::Vec3& lab);

double chroma_of(const cmr::Vec3& lab);
// Degrees from -180 to 180.
double hue_of(const cmr::Vec3& lab);
cmr::Vec3 lab_from(double lightness, double chroma, double hue);

} // namespace n3ds::kqi

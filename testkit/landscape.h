// Draws quiet landscapes, for pictures that need a background or show where somebody has been.
#pragma once

#include "testkit/picture.h"

namespace testkit {

struct Landscape {
  Colour sky;
  Colour horizon;
  Colour far_hills;
  Colour near_hills;
  Colour sun;
  double sun_x = 0.7; // the sun's place, as shares of the picture's sides
  double sun_y = 0.3;
  double place = 0;     // each number has other hills
  bool is_home = false; // a house with a light stands on the nearest hill, between trees
};

inline constexpr Landscape kDusk = {
    {26, 22, 58, 255}, {150, 96, 132, 255}, {84, 66, 112, 255}, {22, 20, 44, 255}, {255, 214, 170, 255}, 0.7, 0.65};
inline constexpr Landscape kMorning = {{96, 150, 206, 255},
                                       {250, 222, 178, 255},
                                       {126, 164, 158, 255},
                                       {46, 94, 74, 255},
                                       {255, 248, 220, 255},
                                       0.25,
                                       0.4,
                                       2.6,
                                       true};
inline constexpr Landscape kEvening = {{58, 44, 104, 255},
                                       {244, 150, 104, 255},
                                       {132, 78, 112, 255},
                                       {44, 30, 60, 255},
                                       {255, 226, 160, 255},
                                       0.62,
                                       0.5,
                                       5.1,
                                       true};

Picture Draw(int width, int height, const Landscape& landscape);

} // namespace testkit

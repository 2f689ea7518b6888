// Draws small pictures with the console's calls. All need a frame of a layer with main memory, after `GXInit`, and
// count in the console's 640 x 480 pixels.
#pragma once

#include <string_view>

#include "duvire/gx/api/gx.h"

namespace testkit {

inline constexpr GXColor kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255};
inline constexpr GXColor kYellow{255, 255, 0, 255}, kWhite{255, 255, 255, 255};

struct ScreenRect {
  float left, top, right, bottom;
};
inline constexpr ScreenRect kWholeScreen{0, 0, 640, 480};

// Positions are pixels from the top left; z runs from 0 (near) to -1 (far).
void UseScreenProjection();
// The view is 90 degrees from top to bottom, looking down -z, from 1 to 100.
void UsePerspective();

// GX_VTXFMT0 becomes x, y, z and a colour, and one TEV stage passes the colour on.
void UseColoredVertices();
void DrawRect(ScreenRect rect, GXColor color, float z = 0);

// GX_VTXFMT0 becomes x, y, z, s and t, and one TEV stage shows the texture, which is loaded into map 0.
void UseTexture(GXTexObj& texture);
void DrawTexturedRect(ScreenRect rect);

// Fills colour and depth.
void ClearScreen(GXColor color);

// The texture is 8 x 8 in GX_TF_RGB565 and unfiltered: red and green above, blue and white below.
GXTexObj QuarteredTexture();

// Draws a cube from -1 to 1 in GX_VTXFMT1, from a display list: positions, normals and texture coordinates, all
// indexed. Each face shows the whole texture. Replaces the vertex descriptor.
void DrawCube();

struct Scene {
  std::string_view name;
  void (*draw)();
};

// No scene clears the screen first.
//   init      nothing
//   triangle  red at (320, 80), green at (560, 400), blue at (80, 400)
//   strip     that triangle and a yellow band from y = 420 to 460, which come to one draw
//   cube      the cube with the quartered texture, 4 away and turned by 30 degrees about the vertical
//   copy      a red square with a green corner in the top left 128 x 128; copied, cleared, and shown from (320, 240) on
//   fog       a white screen at half the depth, in blue range fog
// Returns null if no scene has the name.
const Scene* FindScene(std::string_view name);

} // namespace testkit

// Makes faces of drawn pictures and of box icons. All pictures have 4 channels unless a function says otherwise.
#pragma once

#include "engine/formats/n3ds/picture/image.h"

namespace n3ds {

// Takes a picture of 3 or 4 channels, and a positive size.
Image8 pil_resize_lanczos(const Image8& picture, int width, int height);

// Puts the picture on black, as a disc with a smooth rim.
Image8 round_face(const Image8& picture, int side);

// Whether the share of the inscribed ellipse that the picture covers lies from `lowest` to `highest`.
bool face_ok(const Image8& picture, double lowest, double highest);

// Puts what is visible of the icon in the middle of a square of 84 pixels. Gives false, and leaves `face` alone, when
// nothing is.
bool box_icon_face(const Image8& icon, Image8* face);

} // namespace n3ds

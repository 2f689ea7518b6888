// The picture files of both games' menus: 8-bit indices in tiles, and a palette of RGB5A3 colours.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/picture/gx_tex.h"

namespace cmr {

inline constexpr char kFaceTooShort[] = "face: file too short";

Rgba decode_c8(base::ByteView file);

// Copies `model`, a file of the same width and height, with new indices and a new palette. A pixel becomes either
// transparent or opaque.
base::Bytes encode_c8(const Rgba& picture, base::ByteView model);

} // namespace cmr

// The textures of the handheld game.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/picture/gx_tex.h"

#include <cstdint>
#include <map>
#include <string>

namespace n3ds {

enum TextureFormat : std::uint32_t {
  kRgb565 = 0x02,
  kRgb8 = 0x03,
  kRgba8 = 0x04,
  kRgba4 = 0x16,
  kRgba5551 = 0x17,
  kLa8 = 0x23,
  kHiLo8 = 0x24,
  kL8 = 0x25,
  kA8 = 0x26,
  kLa4 = 0x27,
  kL4 = 0x28,
  kA4 = 0x29,
  kEtc1 = 0x2A,
  kEtc1A4 = 0x2B,
};

struct KqTexture {
  std::string name;
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::uint32_t format = 0;
  std::uint32_t spare = 0;
  base::Bytes data;
};

// The decoded textures of a model, by name.
using Pictures = std::map<std::string, cmr::Rgba>;

KqTexture parse_texture(base::ByteView piece);

// Throws for an unknown format, a size that the handheld can't draw, or too little data; only a compressed picture
// whose data ends early stays black from there on.
cmr::Rgba decode_texture(const KqTexture& texture);

} // namespace n3ds

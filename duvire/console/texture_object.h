// What is in the game's records of textures and palettes.
#pragma once

#include "duvire/console/types.h"

#include <cstdint>
#include <new>

// A texture as the game describes it, and as a texture map holds it. The first four words are register values.
struct GXTexObj_ {
  static constexpr std::uint32_t kUnset = 0xFFFFFFFF;
  static constexpr std::uint8_t kMipmapped = 0x01, kDirectColor = 0x02, kRefreshPending = 0x80;

  std::uint32_t mode0 = 0;
  std::uint32_t mode1 = 0;
  std::uint32_t image0 = kUnset;
  std::uint32_t image3 = 0;
  void* userData = nullptr;
  const void* data = nullptr;
  std::uint32_t width = 0; // 0: as `image0` says
  std::uint32_t height = 0;
  std::uint32_t format = kUnset; // unset: as `image0` says
  std::uint32_t tlut = 0;
  std::uint32_t objectId = 0;
  std::uint32_t version = 0;
  std::uint8_t flags = 0;

  // The two sizes are 0 where neither the record nor its register has one.
  std::uint32_t image_width() const { return width != 0 || image0 == kUnset ? width : (image0 & 0x3FF) + 1; }
  std::uint32_t image_height() const { return height != 0 || image0 == kUnset ? height : (image0 >> 10 & 0x3FF) + 1; }
  std::uint32_t image_format() const { return format != kUnset ? format : image0 >> 20 & 0xF; }
  float lod_bias() const { return static_cast<std::int8_t>(mode0 >> 9) / 32.0f; }

  bool operator==(const GXTexObj_&) const = default;
};
static_assert(sizeof(GXTexObj_) == sizeof(GXTexObj));

// A palette as the game describes it, and as a palette slot holds it.
struct GXTlutObj_ {
  static constexpr std::uint8_t kRefreshPending = 0x80;

  std::uint32_t formatWord = 0;
  std::uint32_t rawSource = 0;
  std::uint16_t entries = 0;
  const void* data = nullptr;
  std::uint32_t format = 0;
  std::uint32_t objectId = 0;
  std::uint32_t version = 0;
  std::uint8_t flags = 0;

  bool operator==(const GXTlutObj_&) const = default;
};
static_assert(sizeof(GXTlutObj_) == sizeof(GXTlutObj));

namespace duvire::gx {

// Opens a record that the game has initialised.
inline GXTexObj_& contents(GXTexObj& object) { return *std::launder(reinterpret_cast<GXTexObj_*>(object.bytes)); }
inline const GXTexObj_& contents(const GXTexObj& object) { return contents(const_cast<GXTexObj&>(object)); }
inline GXTlutObj_& contents(GXTlutObj& object) { return *std::launder(reinterpret_cast<GXTlutObj_*>(object.bytes)); }
inline const GXTlutObj_& contents(const GXTlutObj& object) { return contents(const_cast<GXTlutObj&>(object)); }

} // namespace duvire::gx

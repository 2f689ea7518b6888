#include "testkit/picture.h"

#include <algorithm>

namespace testkit {
namespace {

using Writer = base::BigEndianWriter;

constexpr std::size_t kHeaderSize = 128;

std::uint16_t Rgb565(Colour c) {
  return static_cast<std::uint16_t>((c.red >> 3) << 11 | (c.green >> 2) << 5 | c.blue >> 3);
}

// Opaque colours have 5 bits for each part, the others 4, and 3 for the alpha.
std::uint16_t Rgb5a3(Colour c) {
  if (c.alpha == 255)
    return static_cast<std::uint16_t>(0x8000 | (c.red >> 3) << 10 | (c.green >> 3) << 5 | c.blue >> 3);
  return static_cast<std::uint16_t>((c.alpha >> 5) << 12 | (c.red >> 4) << 8 | (c.green >> 4) << 4 | c.blue >> 4);
}

// Visits the pixels block by block, as the console stores them.
template <typename Visit>
void EachBlock(const Picture& picture, int block_width, int block_height, const Visit& visit) {
  for (int y = 0; y < picture.height; y += block_height) {
    for (int x = 0; x < picture.width; x += block_width) visit(x, y);
  }
}

template <typename Put>
base::Bytes Pixels(const Picture& picture, int block_width, int block_height, const Put& put) {
  Writer out;
  EachBlock(picture, block_width, block_height, [&](int left, int top) {
    for (int y = top; y < top + block_height; ++y) {
      for (int x = left; x < left + block_width; ++x) put(out, picture.At(x, y));
    }
  });
  return out.Take();
}

// Alpha and red of a block's pixels, then their green and blue.
base::Bytes Rgba8Pixels(const Picture& picture) {
  Writer out;
  EachBlock(picture, 4, 4, [&](int left, int top) {
    for (const bool first_half : {true, false}) {
      for (int i = 0; i < 16; ++i) {
        const Colour c = picture.At(left + i % 4, top + i / 4);
        out.U8(first_half ? c.alpha : c.green).U8(first_half ? c.red : c.blue);
      }
    }
  });
  return out.Take();
}

// One colour for every 4x4 pixels; the rest of them is transparent.
void PutCompressedBlock(Writer& out, const Picture& picture, int left, int top) {
  Colour colour;
  std::uint32_t indices = 0;
  for (int i = 0; i < 16; ++i) {
    const Colour c = picture.At(left + i % 4, top + i / 4);
    if (c.alpha != 0) colour = c;
    indices = indices << 2 | (c.alpha != 0 ? 0U : 3U);
  }
  out.U16(Rgb565(colour)).U16(Rgb565(colour)).U32(indices);
}

base::Bytes CompressedPixels(const Picture& picture) {
  Writer out;
  EachBlock(picture, 8, 8, [&](int x, int y) {
    PutCompressedBlock(out, picture, x, y);
    PutCompressedBlock(out, picture, x + 4, y);
    PutCompressedBlock(out, picture, x, y + 4);
    PutCompressedBlock(out, picture, x + 4, y + 4);
  });
  return out.Take();
}

// The indices of a picture that has no more colours than its palette.
PalettePixels IndexPixels(const Picture& picture, std::size_t colours, int block_height) {
  std::vector<std::uint16_t> palette;
  base::Bytes indices = Pixels(picture, 8, block_height, [&](Writer& out, Colour c) {
    const auto found = std::find(palette.begin(), palette.end(), Rgb5a3(c));
    out.U8(static_cast<std::uint8_t>(found - palette.begin()));
    if (found == palette.end()) palette.push_back(Rgb5a3(c));
  });
  palette.resize(colours);
  Writer stored_palette;
  for (const std::uint16_t colour : palette) stored_palette.U16(colour);
  return {std::move(indices), stored_palette.Take()};
}

PalettePixels IndexPixels16(const Picture& picture) {
  PalettePixels pixels = IndexPixels(picture, 16, 8);
  base::Bytes halves;
  for (std::size_t i = 0; i < pixels.indices.size(); i += 2) {
    halves.push_back(static_cast<std::uint8_t>(pixels.indices[i] << 4 | pixels.indices[i + 1]));
  }
  return {std::move(halves), std::move(pixels.palette)};
}

PalettePixels Encode(const Picture& picture, TextureFormat format) {
  switch (format) {
  case TextureFormat::kPalette16:
    return IndexPixels16(picture);
  case TextureFormat::kPalette256:
    return MakePalettePixels(picture);
  case TextureFormat::kIntensity:
    return {Pixels(picture, 8, 4, [](Writer& out, Colour c) { out.U8(c.alpha == 0 ? 0 : c.green); }), {}};
  case TextureFormat::kRgb565:
    return {Pixels(picture, 4, 4, [](Writer& out, Colour c) { out.U16(Rgb565(c)); }), {}};
  case TextureFormat::kRgba8:
    return {Rgba8Pixels(picture), {}};
  case TextureFormat::kRgb5a3:
    return {Rgb5a3Pixels(picture), {}};
  case TextureFormat::kCompressed:
    return {CompressedPixels(picture), {}};
  }
  return {};
}

} // namespace

PalettePixels MakePalettePixels(const Picture& picture) { return IndexPixels(picture, 256, 4); }

base::Bytes Rgb5a3Pixels(const Picture& picture) {
  return Pixels(picture, 4, 4, [](Writer& out, Colour c) { out.U16(Rgb5a3(c)); });
}

base::Bytes MakeTexture(const Picture& picture, TextureFormat format) {
  constexpr std::uint32_t kPaletteOfRgb5a3 = 3;
  const PalettePixels pixels = Encode(picture, format);
  Writer file;
  file.U16(static_cast<std::uint16_t>(picture.width)).U16(static_cast<std::uint16_t>(picture.height)).U32(0);
  file.U32(static_cast<std::uint32_t>(format)).U32(kPaletteOfRgb5a3).Zeros(kHeaderSize - 16);
  file.Put(40, static_cast<std::uint32_t>(kHeaderSize));
  if (!pixels.palette.empty()) file.Put(72, static_cast<std::uint32_t>(kHeaderSize + pixels.indices.size()));
  return file.Add(pixels.indices).Add(pixels.palette).Take();
}

} // namespace testkit

#include "testkit/graphics/packs.h"

#include <algorithm>

namespace testkit {
namespace {

base::LittleEndianWriter DdsHeader(std::uint32_t width, std::uint32_t height, std::uint32_t levels,
                                   std::string_view four_cc) {
  constexpr std::uint32_t kFlags = 0x21007, kHasFourCc = 0x4, kCaps = 0x401008;
  base::LittleEndianWriter out;
  out.Text("DDS ").U32(124).U32(kFlags).U32(height).U32(width).Zeros(8).U32(levels).Zeros(44);
  out.U32(32).U32(kHasFourCc).Text(four_cc).Zeros(20).U32(kCaps).Zeros(16);
  return out;
}

} // namespace

base::Bytes MakeBc1Dds(std::uint32_t width, std::uint32_t height, std::uint32_t levels, std::uint16_t color) {
  base::LittleEndianWriter out = DdsHeader(width, height, levels, "DXT1");
  for (std::uint32_t level = 0; level < levels; ++level) {
    const auto blocks = [&](std::uint32_t side) { return (std::max(side >> level, 1u) + 3) / 4; };
    for (std::uint32_t i = 0; i < blocks(width) * blocks(height); ++i) out.U16(color).U16(0).U32(0);
  }
  return out.Take();
}

base::Bytes MakeExtendedDds(std::uint32_t width, std::uint32_t height, std::uint32_t dxgi_format, std::size_t size) {
  constexpr std::uint32_t kFlat = 3, kLayers = 1;
  return DdsHeader(width, height, 1, "DX10").U32(dxgi_format).U32(kFlat).U32(0).U32(kLayers).U32(0).Zeros(size).Take();
}

base::Bytes WithNumber(base::Bytes file, std::size_t offset, std::uint32_t number) {
  base::PutNumber<std::endian::little>(file, offset, number);
  return file;
}

} // namespace testkit

#include "engine/modcheck/contents.h"
#include "engine/modcheck/shared.h"

#include <algorithm>
#include <cinttypes>
#include <optional>

namespace engine::modcheck {
namespace {

constexpr std::uint64_t kHeaderEnd = 128;
constexpr std::uint64_t kExtendedHeaderEnd = 148;

struct Header {
  explicit Header(const base::LittleEndian& in)
      : size(in.U32(4)), height(in.U32(12)), width(in.U32(16)), mip_maps(in.U32(28)), format_size(in.U32(76)),
        is_named((in.U32(80) & 0x4) != 0), is_rgb((in.U32(80) & 0x40) != 0), name(in.Text(84, 4)), bits(in.U32(88)),
        is_cube((in.U32(112) & 0x200) != 0) {}

  std::uint32_t size;
  std::uint32_t height;
  std::uint32_t width;
  std::uint32_t mip_maps;
  std::uint32_t format_size;
  bool is_named;
  bool is_rgb;
  std::string_view name; // the name of the compression
  std::uint32_t bits;    // bits of a pixel
  bool is_cube;
};

// Tells how many bytes a block of pixels takes; blocks are 4 or 1 pixels wide and high.
struct Layout {
  std::uint32_t block_side = 1;
  std::uint32_t block_bytes = 0;
};

// Gives nothing for a format whose size isn't known.
std::optional<Layout> LayoutOf(const Header& header) {
  if (header.is_named && header.name == "DXT1") return Layout{4, 8};
  if (header.is_named && (header.name == "DXT3" || header.name == "DXT5")) return Layout{4, 16};
  const bool whole_bytes = header.bits == 8 || header.bits == 16 || header.bits == 24 || header.bits == 32;
  if (!header.is_rgb || !whole_bytes) return std::nullopt;
  return Layout{1, header.bits / 8};
}

std::uint64_t LeastFileSize(const Header& header, const Layout& layout) {
  const auto blocks = [&](std::uint32_t side, std::uint32_t level) {
    return (std::uint64_t{std::max(side >> level, 1U)} + layout.block_side - 1) / layout.block_side;
  };
  std::uint64_t size = 0;
  for (std::uint32_t level = 0; level < std::max(header.mip_maps, 1U); ++level) {
    size += blocks(header.width, level) * blocks(header.height, level) * layout.block_bytes;
  }
  return kHeaderEnd + size * (header.is_cube ? 6 : 1);
}

// Says why the file can't be what its header says; empty when it can.
std::string Damage(const Header& header, std::uint64_t file_size) {
  if (header.mip_maps > 16) return "it says it has more than 16 mip levels";
  if (header.is_named && header.name == "DX10" && file_size < kExtendedHeaderEnd) {
    return "the extended header is cut off";
  }
  const std::optional<Layout> layout = LayoutOf(header);
  if (!layout) return "";
  const std::uint64_t least = LeastFileSize(header, *layout);
  if (file_size >= least) return "";
  return Fmt("the file is %" PRIu64 " bytes, its header needs at least %" PRIu64, file_size, least);
}

} // namespace

bool CheckDds(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report) {
  const auto damaged = [&](const std::string& reason) {
    report.Problem("dds-damaged", path, 0, "this DDS picture is damaged: " + reason);
    return false;
  };
  const base::LittleEndian in(bytes);
  if (!in.Holds(0, kHeaderEnd) || in.Text(0, 4) != "DDS ") return damaged("it does not start like a DDS file");
  const Header header(in);
  if (header.size != 124 || header.format_size != 32) return damaged("the header has the wrong size fields");

  const std::uint32_t side = limits.max_picture_side;
  if (header.width == 0 || header.height == 0 || header.width > side || header.height > side ||
      std::uint64_t{header.width} * header.height > limits.max_picture_pixels) {
    report.Unsafe(
        Severity::problem, "dds-too-big", path, 0,
        Fmt("this picture is %u x %u; the most the port accepts is %u on a side", header.width, header.height, side));
    return false;
  }
  const std::string damage = Damage(header, in.size());
  return damage.empty() || damaged(damage);
}

} // namespace engine::modcheck

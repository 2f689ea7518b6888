// Makes application icons and the files that hold them.
#include "base/files.h"
#include "launcher/pictures/pixels.h"

namespace launcher::icon {
namespace {

constexpr int kIconSide = 256;
constexpr Pixel kRim = {150, 96, 235, 255};
constexpr Pixel kPlate = {30, 14, 56, 255};
constexpr int kRimWidth = 8;
constexpr float kRimRadius = 51.2F;
// This is the rim's radius less the rim's width, 51.2 - 8 = 43.2. The corners of plate and rim so
// share a centre, 51.2 pixels from both edges, and the rim stays equally wide around them.
constexpr float kPlateRadius = 43.2F;

constexpr std::uint32_t kFileHeaderSize = 6, kEntrySize = 16, kBitmapHeaderSize = 40;
constexpr std::uint16_t kPlanes = 1, kBits = 32;

// Lays a pixel over another one, of which it covers a part.
Pixel Over(const Pixel& below, const Pixel& above, float coverage) {
  const float top = static_cast<float>(above[kAlpha]) / 255 * coverage;
  const float rest = static_cast<float>(below[kAlpha]) / 255 * (1 - top);
  const float alpha = rest + top;
  // Both pixels are invisible here, and the division below would be one by zero.
  if (alpha <= 0) return {};
  Pixel result;
  for (const std::size_t i : {kRed, kGreen, kBlue}) {
    // The sum is weighted by what shows of each colour, and dividing by the alpha gives back a
    // colour that isn't multiplied by it. Half a plate over the opaque rim gives a red of 150 *
    // 0.5 + 30 * 0.5 = 90.
    result[i] = ToByte((static_cast<float>(below[i]) * rest + static_cast<float>(above[i]) * top) / alpha);
  }
  result[kAlpha] = ToByte(alpha * 255);
  return result;
}

// Tells how much of a pixel lies in the icon's square, which has round corners and a margin around it.
float RoundedCover(int x, int y, int margin, float radius) {
  // Each pixel is tested at 16 points, in the middles of a 4x4 grid, so the cover comes in steps
  // of 1/16 and the edges look smooth.
  constexpr int kSamples = 4;
  const float low = static_cast<float>(margin);
  const float high = static_cast<float>(kIconSide - margin);
  // Gives how far a point lies past the nearest corner centre, and 0 between the centres, so that
  // straight edges pass the circle test. The clamp needs `low + radius` to be no more than `high -
  // radius`.
  const auto beyond_corner = [&](float at) { return at - std::clamp(at, low + radius, high - radius); };
  int inside = 0;
  for (int i = 0; i < kSamples * kSamples; ++i) {
    const float across = static_cast<float>(x) + (static_cast<float>(i % kSamples) + 0.5F) / kSamples;
    const float down = static_cast<float>(y) + (static_cast<float>(i / kSamples) + 0.5F) / kSamples;
    if (std::min(across, down) < low || std::max(across, down) > high) continue;
    const float dx = beyond_corner(across);
    const float dy = beyond_corner(down);
    if (dx * dx + dy * dy <= radius * radius) ++inside;
  }
  return static_cast<float>(inside) / (kSamples * kSamples);
}

// Size of a row of the mask that tells which pixels aren't drawn. The alpha tells it too, but a file needs the mask.
std::uint32_t MaskRowSize(const Image& image) { return static_cast<std::uint32_t>((image.width + 31) / 32 * 4); }

// Counts the colours and the mask but not the header. A picture of 16x16 has 64 bytes of colours
// and 4 of mask in a row, so 16 * 68 = 1088.
std::uint32_t BitmapSize(const Image& image) {
  return static_cast<std::uint32_t>(image.height) * (static_cast<std::uint32_t>(image.width) * 4 + MaskRowSize(image));
}

void AddEntry(base::LittleEndianWriter& out, const Image& image, std::uint32_t offset) {
  // A side has just one byte in the entry, and 256 is written as 0.
  const auto side = [](int pixels) { return static_cast<std::uint8_t>(pixels < 256 ? pixels : 0); };
  out.U8(side(image.width)).U8(side(image.height)).U16(0).U16(kPlanes).U16(kBits);
  out.U32(kBitmapHeaderSize + BitmapSize(image)).U32(offset);
}

void AddBitmap(base::LittleEndianWriter& out, const Image& image) {
  const auto width = static_cast<std::uint32_t>(image.width);
  const auto height = static_cast<std::uint32_t>(image.height);
  out.U32(kBitmapHeaderSize).U32(width).U32(height * 2).U16(kPlanes).U16(kBits); // twice the height: with the mask
  out.U32(0).U32(BitmapSize(image)).Zeros(16);
  // Rows in such a bitmap go from the bottom to the top, while an Image starts at the top.
  for (int y = image.height - 1; y >= 0; --y) {
    for (int x = 0; x < image.width; ++x) {
      const Pixel pixel = PixelAt(image, x, y);
      out.U8(pixel[kBlue]).U8(pixel[kGreen]).U8(pixel[kRed]).U8(pixel[kAlpha]);
    }
  }
  // A mask of zeros hides nothing, which leaves transparency to the alpha.
  out.Zeros(std::size_t{MaskRowSize(image)} * height);
}

} // namespace

Image Framed(const Image& image, int picture_size) {
  // The upper limit keeps `left` and `top` from being negative. A square picture of 236 starts at
  // (256 - 236) / 2 = 10.
  const Image picture = UpscaleTo(image, std::clamp(picture_size, 16, kIconSide));
  const int left = (kIconSide - picture.width) / 2;
  const int top = (kIconSide - picture.height) / 2;
  Image icon = Blank(kIconSide, kIconSide);
  for (int y = 0; y < kIconSide; ++y) {
    for (int x = 0; x < kIconSide; ++x) {
      const float plate = RoundedCover(x, y, kRimWidth, kPlateRadius);
      Pixel pixel = Over(Pixel{}, kRim, RoundedCover(x, y, 0, kRimRadius));
      pixel = Over(pixel, kPlate, plate);
      if (x >= left && x < left + picture.width && y >= top && y < top + picture.height) {
        // The plate's cover cuts the picture too, so its corners can't spill over the rim.
        pixel = Over(pixel, PixelAt(picture, x - left, y - top), plate);
      }
      SetPixel(icon, x, y, pixel);
    }
  }
  return icon;
}

std::vector<Image> IconSizes(const Image& image, const Image* small) {
  std::vector<Image> sizes;
  if (image.empty()) return sizes;
  for (const int size : {16, 24, 32, 48, 64, 128, 256}) {
    // Each size starts again from the source and not from the size before it, so losses don't add
    // up. The picture is doubled until it is wide enough and then shrunk: 100 becomes 200, 400 and
    // then 256.
    Image icon = size <= 32 && small != nullptr && !small->empty() ? *small : image;
    while (icon.width < size) icon = Scale2x(icon);
    if (icon.width != size || icon.height != size) icon = Shrink(icon, size, size);
    sizes.push_back(std::move(icon));
  }
  return sizes;
}

bool WriteIco(const std::filesystem::path& file, const std::vector<Image>& images) {
  if (images.empty()) return false;
  const auto count = static_cast<std::uint32_t>(images.size());
  base::LittleEndianWriter out;
  out.U16(0).U16(1).U16(static_cast<std::uint16_t>(count));
  // The bitmaps follow the header and all entries, so with seven pictures the first one starts at
  // 6 + 7 * 16 = 118. Offsets hold only while AddBitmap writes as many bytes as are added here,
  // and in the same order as the entries.
  std::uint32_t offset = kFileHeaderSize + kEntrySize * count;
  for (const Image& image : images) {
    AddEntry(out, image, offset);
    offset += kBitmapHeaderSize + BitmapSize(image);
  }
  for (const Image& image : images) AddBitmap(out, image);
  // An error here isn't reported by itself: the result of the function depends on the write that
  // follows.
  std::error_code ignored;
  std::filesystem::create_directories(file.parent_path(), ignored);
  return !base::ReplaceFileUnflushed(file, out.bytes(), ".partial");
}

} // namespace launcher::icon

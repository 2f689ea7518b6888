// Times the decoding of each of the console's texture formats, in bytes of pixels that come out.
#include "engine/formats/cmr/picture/gx_tex.h"
#include "testkit/bench.h"
#include "testkit/noise.h"

#include <string>

int main() {
  using namespace cmr;
  constexpr int kSide = 256;
  constexpr int kPictures = 100;
  constexpr std::size_t kPaletteBytes = 512;
  const std::pair<GxFormat, std::string> formats[] = {{kGxI4, "I4"},       {kGxI8, "I8"},         {kGxIa4, "IA4"},
                                                      {kGxIa8, "IA8"},     {kGxRgb565, "RGB565"}, {kGxRgb5a3, "RGB5A3"},
                                                      {kGxRgba8, "RGBA8"}, {kGxC14x2, "C14X2"},   {kGxCmpr, "CMPR"}};
  for (const auto& named : formats) {
    const GxFormat format = named.first;
    // The 512 bytes behind the texels are the palette of C14X2, 256 colours; higher indices are
    // cut to the last one. gx_decode ignores the surplus.
    const base::Bytes data = testkit::Noise(gx_level_bytes(format, kSide, kSide) + kPaletteBytes);
    const double seconds = testkit::BestSeconds([&] {
      for (int i = 0; i < kPictures; ++i) {
        format == kGxC14x2 ? gx_decode_c14x2(kSide, kSide, data, 2) : gx_decode(format, kSide, kSide, data);
      }
    });
    // A decoded pixel has 4 bytes, so one run yields 100 * 4 * 256 * 256 = 26214400 bytes, and 1
    // GB/s means about 26 ms.
    testkit::ExpectAtLeast(("decode " + named.second + ", GB/s").c_str(),
                           kPictures * 4.0 * kSide * kSide / seconds / 1e9, 1);
  }
}

/*
 * Builds JSON, PNG and DDS files in memory and hands them straight to CheckJsonLimits, CheckPng
 * and CheckDds. The structs Png and Dds describe a tiny sound picture by default, and a test
 * changes the fields it is about before the bytes are made. Helpers turn the resulting report into
 * a string, which is empty when nothing was found. Many cases sit on both sides of a limit, so the
 * numbers in them belong together.
 */
#include "engine/modcheck/contents.h"

#include "engine/modcheck/shared.h"
#include "testkit/picture.h"

#include <gmock/gmock.h>

#include <zlib.h>

namespace engine::modcheck {
namespace {

using testing::HasSubstr;

// Writes what was found as "code: text"; nothing for a file that passed without a word.
std::string Found(const Report& report) {
  std::string found;
  for (const Finding& finding : report.findings) found += finding.code + ": " + finding.text;
  return found;
}

// Gives the code and the line of the first finding. It also holds the check to its promise that it
// returns true exactly when it reports nothing.
std::string JsonFault(const std::string& text) {
  Report report;
  const bool passed = CheckJsonLimits("a.json", text, {}, report);
  EXPECT_EQ(passed, report.findings.empty());
  return passed ? "" : report.findings[0].code + " " + std::to_string(report.findings[0].line);
}

TEST(JsonLimits, KeepDeepAndBinaryTextsAway) {
  EXPECT_EQ(JsonFault(""), "");
  // Unclosed brackets pass, as this check looks at limits and not at the grammar. 64 levels are
  // allowed, and the 65th is reported on the line where it stands.
  EXPECT_EQ(JsonFault(std::string(64, '[')), "");
  EXPECT_EQ(JsonFault("\n\n" + std::string(65, '[')), "json-too-deep 3");
  // Brackets inside a string don't count. The next case has an escaped quote, which must not end
  // the string; the one after it has an empty string, after which counting must go on.
  EXPECT_EQ(JsonFault("\"" + std::string(65, '[') + "\""), "");
  EXPECT_EQ(JsonFault("\"\\\"" + std::string(65, '[') + "\""), "");
  EXPECT_EQ(JsonFault("\"\"" + std::string(65, '{')), "json-too-deep 1");
  // The length is given because the text holds a zero byte, at which a string made from the bare
  // literal would end.
  EXPECT_EQ(JsonFault(std::string("{\n\0}", 4)), "json-binary 2");
  EXPECT_EQ(JsonFault(std::string(8 << 20, ' ')), "");
  EXPECT_EQ(JsonFault(std::string((8 << 20) + 1, ' ')), "json-too-big 0");
}

struct Png {
  std::uint32_t width = 4;
  std::uint32_t height = 2;
  std::uint8_t depth = 8;
  std::uint8_t colour = 2;
  std::uint8_t interlace = 0;
  // Two rows, each with a filter byte and 4 pixels of 3 bytes: 2 * 13 = 26. It doesn't follow the
  // other fields, so a case that changes the size or the format of a sound picture must set it
  // too.
  std::size_t unpacked = 2 * (1 + 4 * 3);
  std::string before_data = {}; // the type of a chunk
  std::string after_end = {};
  bool has_end = true;
  bool has_data = true;

  // The length in front counts the data alone, while the checksum covers the type and the data.
  // That is why the position is noted after the length has been written.
  static void AddChunk(base::BigEndianWriter& out, std::string_view type, base::ByteView data) {
    out.U32(static_cast<std::uint32_t>(data.size()));
    const std::size_t summed = out.size();
    out.Text(type).Add(data);
    out.U32(Crc32(out.bytes().data() + summed, out.size() - summed, 0));
  }

  base::Bytes Make() const {
    base::BigEndianWriter header;
    header.U32(width).U32(height).U8(depth).U8(colour).U8(0).U8(0).U8(interlace);
    base::BigEndianWriter out;
    out.Text("\x89PNG\r\n\x1A\n");
    AddChunk(out, "IHDR", header.bytes());
    if (!before_data.empty()) AddChunk(out, before_data, {});
    if (has_data) {
      // The rows are all zeros, which is valid: filter type 0 leaves a row as it is.
      const base::Bytes rows(unpacked);
      base::Bytes packed(compressBound(rows.size()));
      // Goes in as the room in the buffer and comes back as the packed length. The second chunk
      // has to end there and not at the end of the larger buffer.
      uLongf size = packed.size();
      compress(packed.data(), &size, rows.data(), rows.size());
      // Encoders too split the data into several chunks.
      AddChunk(out, "IDAT", base::ByteView(packed).first(5));
      AddChunk(out, "IDAT", base::ByteView(packed).subspan(5, size - 5));
    }
    if (has_end) AddChunk(out, "IEND", {});
    return out.Text(after_end).Take();
  }
};

std::string PngFault(const base::Bytes& file) {
  Report report;
  CheckPng("a.png", file, {}, report);
  return Found(report);
}

TEST(PngCheck, TakesSoundPictures) {
  const base::Bytes file = testkit::MakePng(testkit::DrawFace(16, 12, {200, 40, 40, 255}));
  Report report;
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  EXPECT_TRUE(CheckPng("a.png", file, {}, report, &width, &height)) << report.Format();
  EXPECT_EQ(width, 16U);
  EXPECT_EQ(height, 12U);
  EXPECT_EQ(PngFault(Png().Make()), "");
  // At 1 x 1 just the first of the seven passes has a pixel: one filter byte and 3 bytes of colour
  // make 4. The empty passes must not count a filter byte.
  EXPECT_EQ(PngFault(Png{.width = 1, .height = 1, .interlace = 1, .unpacked = 4}.Make()), "");
  // The data has all seven passes: 1 + 1 + 1 + 2 + 2 + 4 + 4 rows, and the 64 pixels.
  EXPECT_EQ(PngFault(Png{.width = 8, .height = 8, .interlace = 1, .unpacked = 15 + 64 * 3}.Make()), "");
  // Nine pixels of one bit need 9 bits, rounded up to 2 bytes, and the filter byte makes 3. Colour
  // type 3 needs a palette chunk before the data.
  EXPECT_EQ(
      PngFault(Png{.width = 9, .height = 1, .depth = 1, .colour = 3, .unpacked = 3, .before_data = "PLTE"}.Make()), "");
}

TEST(PngCheck, TellsWhatIsWrong) {
  EXPECT_THAT(PngFault({}), HasSubstr("does not start like a PNG"));
  // One byte more than the 26 that the picture needs is already too much, and one byte less is
  // reported as missing data.
  EXPECT_THAT(PngFault(Png{.unpacked = 27}.Make()), HasSubstr("png-bomb"));
  EXPECT_THAT(PngFault(Png{.unpacked = 1 << 20}.Make()), HasSubstr("png-bomb"));
  EXPECT_THAT(PngFault(Png{.unpacked = 25}.Make()), HasSubstr("is 25 bytes, a 4 x 2 picture needs 26"));
  EXPECT_THAT(PngFault(Png{.has_data = false}.Make()), HasSubstr("can't be unpacked"));
  EXPECT_THAT(PngFault(Png{.has_end = false}.Make()), HasSubstr("it has no end chunk"));
  EXPECT_THAT(PngFault(Png{.colour = 3}.Make()), HasSubstr("needs a palette"));
  // PNG allows 8 and 16 bits for colour type 2, not 4.
  EXPECT_THAT(PngFault(Png{.depth = 4}.Make()), HasSubstr("that PNG doesn't have"));
  EXPECT_THAT(PngFault(Png{.width = 8192, .height = 8192}.Make()), HasSubstr("png-too-big"));
  // An empty side is reported under the same code as a side that is too long.
  EXPECT_THAT(PngFault(Png{.width = 0}.Make()), HasSubstr("png-too-big"));
  EXPECT_THAT(PngFault(Png{.after_end = "PK"}.Make()), testing::StartsWith("png-trailing"));

  base::Bytes file = Png().Make();
  // The header's checksum starts at 8 + 4 + 4 + 13 = 29, after signature, length, type and data,
  // so this flips a bit in its second byte.
  file[30] ^= 1; // the checksum of the header
  EXPECT_THAT(PngFault(file), HasSubstr("the chunk IHDR has a wrong checksum"));
  // Overwrites the length of the first chunk. Its data starts at 16, and 16 + 0xFFFFFFF0 is
  // exactly 2^32, which would wrap to 0 in 32 bits. The checksum is still wrong, so the length has
  // to be judged first.
  base::PutNumber<std::endian::big>(std::span(file), 8, 0xFFFFFFF0U);
  EXPECT_THAT(PngFault(file), HasSubstr("runs past the end"));
}

// Describes one 4 x 4 block of DXT1, which takes 8 bytes. The signature and header before it take
// 4 + 124 = 128, so the smallest sound file has 136.
struct Dds {
  std::uint32_t width = 4;
  std::uint32_t height = 4;
  std::uint32_t mip_maps = 0;
  std::string name = "DXT1";
  std::uint32_t format_flags = 4;
  std::uint32_t bits = 0;
  std::uint32_t caps = 0;
  std::size_t data = 8;

  std::string Fault() const {
    base::LittleEndianWriter out;
    out.Text("DDS ").U32(124).U32(0).U32(height).U32(width).U32(0).U32(0).U32(mip_maps).Zeros(44);
    // The name must have four characters, or all fields after it would shift.
    out.U32(32).U32(format_flags).Text(name).U32(bits).Zeros(20).U32(caps).Zeros(12 + data);
    Report report;
    const bool passed = CheckDds("a.dds", out.bytes(), {}, report);
    EXPECT_EQ(passed, report.findings.empty());
    return Found(report);
  }
};

TEST(DdsCheck, WantsAllThatTheHeaderPromises) {
  EXPECT_EQ(Dds().Fault(), "");
  EXPECT_THAT(Dds{.data = 7}.Fault(), HasSubstr("the file is 135 bytes, its header needs at least 136"));
  // A cube map has six faces: 128 + 6 * 8 = 176. DXT5 has blocks of 16 bytes, hence 144 in the
  // next case.
  EXPECT_THAT(Dds{.caps = 0x200}.Fault(), HasSubstr("at least 176"));
  EXPECT_THAT(Dds{.name = "DXT5"}.Fault(), HasSubstr("at least 144"));
  // The levels are 4 x 4, 2 x 2 and 1 x 1, and each takes a whole block, so 3 * 8 = 24. The extra
  // parentheses keep the comma between the fields from splitting the macro's arguments.
  EXPECT_EQ((Dds{.mip_maps = 3, .data = 24}.Fault()), "");
  EXPECT_THAT((Dds{.mip_maps = 17, .data = 1000}.Fault()), HasSubstr("more than 16 mip levels"));
  // Uncompressed pixels of 32 bits: 4 * 4 * 4 = 64 bytes and the 128 before them make 192, and the
  // file is one byte short. The name is four zero bytes to keep its place filled.
  EXPECT_THAT((Dds{.name = std::string(4, '\0'), .format_flags = 0x40, .bits = 32, .data = 63}.Fault()),
              HasSubstr("at least 192"));
  EXPECT_THAT(Dds{.name = "DX10"}.Fault(), HasSubstr("extended header"));
  // For a format it doesn't know the check asks for no data and reports nothing.
  EXPECT_EQ((Dds{.name = "ABCD", .data = 0}.Fault()), "");
  EXPECT_THAT(Dds{.width = 8193}.Fault(), HasSubstr("dds-too-big"));

  Report report;
  EXPECT_FALSE(CheckDds("a.dds", {}, {}, report));
}

} // namespace
} // namespace engine::modcheck

/*
 * Checks the way of a cry from the battle game's stream to the finished header, body and outline.
 * Streams are built by hand with noise for their sound, so a misplaced block shows up as a
 * difference in the bytes. Damage is tested by changing one word of a good file, or by cutting it
 * short, and comparing the message. The last tests run gen4_cries on a disc and on a source folder
 * held in memory.
 */
#include "engine/audio/stream.h"
#include "engine/formats/cmr/media/cries.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/converters/discs.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using base::Bytes;
using testing::ElementsAre;
using testkit::Noise;

// Keeps the three results of cry_build_zorv together. An exception passes out of the constructor,
// which the damage tests rely on.
struct Built {
  explicit Built(const CryStream& stream) { cry_build_zorv(stream, header, body, notes); }

  Bytes header, body;
  std::vector<std::string> notes;
};

// The rate is 32000, and each channel gets a set of zero coefficients.
CryStream stream_of(std::uint32_t samples, std::vector<Bytes> channels) {
  return {32000, samples, std::vector(channels.size(), AdpcmCoefs{}), std::move(channels)};
}

// `count` may reach beyond the end, in which case the part is shorter.
Bytes part(const Bytes& bytes, std::size_t from, std::size_t count) {
  return base::BigEndianWriter().Add(base::BigEndian(bytes).Slice(from, count)).Take();
}

// Fields of the file that `rstm` makes.
constexpr std::size_t kCodec = 72, kBlocks = kCodec + 20, kBlockSize = kCodec + 24, kRstmData = 256;

// The stream has three channels of 70 samples, in two blocks of 16 bytes and one of 12. The first coefficient is the
// channel's number.
Bytes rstm() {
  // HEAD lies at 40, so references count from 48: 24 leads to the stream information at 72 and 60
  // to the channel table at 108.
  base::BigEndianWriter out;
  out.Text("RSTM").Zeros(12).U32(40).Zeros(12).U32(36).Text("DATA");
  out.Text("HEAD").Zeros(8).U32(24).Zeros(12).U32(60);
  out.U8(2).Zeros(3).U16(22050).Zeros(6).U32(70).U32(kRstmData).U32(3).U32(16).U32(0).U32(12);
  // The table names three channels. References 88 and 96 lead to entries at 136 and 144, whose own
  // references 104 and 136 lead to coefficients at 152 and 184.
  out.U8(3).Zeros(7).U32(88).U32(0).U32(96).U32(0).U32(96);
  out.U32(0).U32(104).U32(0).U32(136).U16(0).Zeros(30).U16(1).PadTo(kRstmData);
  // Two blocks of 16 bytes for three channels make 96 bytes. The last block takes 32 for each
  // channel, though just 12 of them count.
  return out.Add(Noise(2 * 3 * 16 + 3 * 32)).Take();
}

// Writes four bytes, also over a smaller field. To set the one-byte codec to 1, the word is 1 <<
// 24.
Bytes with(Bytes file, std::size_t at, std::uint32_t word) {
  base::PutNumber<std::endian::big>(std::span(file), at, word);
  return file;
}

TEST(Cries, AShortStreamFillsOneBlock) {
  // 1000 samples need 72 frames, which is 576 bytes.
  CryStream stream = stream_of(1000, {Noise(576)});
  stream.coefs[0].back() = -2;
  const Built cry(stream);

  base::BigEndianWriter header;
  // 1000 samples are 71 full frames and 6 samples more. Counted in half bytes with the frame
  // headers, that is 71 * 16 + 2 + 6 = 1144, and the last one has the number 1143.
  header.Text("I_SF")
      .U32(0x20040109)
      .U32(32000)
      .U32(1000)
      .U32(1144)
      .U32(1)
      .U32(0x8000)
      .U32(0)
      .U32(2)
      .U32(1143)
      .U32(1143);
  // The value -2 ends the coefficients at 94. The first byte of the sound, which is its first
  // frame's header, stands at 98 and again at 104.
  header.PadTo(64).Zeros(30).U16(0xFFFE).U16(0).U16(Noise(1)[0]).U32(0).U16(Noise(1)[0]).PadTo(192);
  EXPECT_EQ(cry.header, header.bytes());
  EXPECT_EQ(cry.body, base::BigEndianWriter().Add(Noise(576)).PadTo(0x8000).Take());
  EXPECT_THAT(cry.notes, ElementsAre());
}

TEST(Cries, ALongStreamIsCutToTwoBlocksOfTwoChannels) {
  // The left channel is one byte over the limit. The right one is far shorter and must be filled
  // with zeros, and the third must disappear.
  const Bytes left = Noise(0x10001), right = Noise(100, 1);
  const Built cry(stream_of(200000, {left, right, Noise(8)}));
  EXPECT_THAT(cry.notes, ElementsAre("cut at 114688 samples (3.58 s) of 200000"));
  ASSERT_EQ(cry.header.size(), 192U);
  EXPECT_EQ(base::BigEndian(cry.header).U32(12), 114688U);
  EXPECT_EQ(base::BigEndian(cry.header).U32(20), 2U);
  base::BigEndianWriter body;
  // The blocks of the two channels take turns: left, right, left, right. The right channel's
  // second block is nothing but filling.
  body.Add(part(left, 0, 0x8000)).Add(right).PadTo(0x8000).Add(part(left, 0x8000, 0x8000)).Zeros(0x8000);
  EXPECT_EQ(cry.body, body.bytes());

  // Exactly 114688 samples in 65536 bytes is still within the limit, so there is no note.
  EXPECT_THAT(Built(stream_of(114688, {Noise(0x10000)})).notes, ElementsAre());
}

TEST(Cries, TheOutlineHasEachColumnsFirstPeak) {
  // There is a frame for each of 16 columns. The first has the predictor 9, which counts as 1 and repeats the sample
  // before.
  Bytes frames(16 * 8);
  // The first frame adds up 1, 1, 1 and -3, so its peak is 3. The second has 4 before -4, and the
  // third, with a scale of 2, has -8 before 8. Of two equal peaks the first one counts.
  std::ranges::copy(Bytes{0x90, 0x11, 0x1D, 0, 0, 0, 0, 0, 0x00, 0x4C, 0, 0, 0, 0, 0, 0, 0x01, 0xC4}, frames.begin());
  CryStream stream = stream_of(16 * 14, {frames, Noise(frames.size())});
  stream.coefs[0][2] = 2048;
  const Built cry(stream);
  // The loudest peak, 8, is scaled to 127, so 3 becomes 47 and 4 becomes 63. The value -127 is
  // stored as the byte 129.
  Bytes outline = {16, 3 * 127 / 8, 4 * 127 / 8, 256 - 127};
  outline.resize(17);
  EXPECT_EQ(cry_wave_disp(cry.header, cry.body), outline);

  // The first two lengths lie on either side of a step from 30 to 31 columns.
  for (const auto& [samples, columns] : {std::pair{32533U, 30}, {32534, 31}, {96000, 60}}) {
    const Built longer(stream_of(samples, {Noise(engine::audio::AdpcmSize(samples)), Noise(8)}));
    EXPECT_EQ(cry_wave_disp(longer.header, longer.body).front(), columns);
  }
}

TEST(Cries, StreamsAreGatheredFromTheirBlocksAsFarAsTheFileGoes) {
  const Bytes file = rstm();
  // Offsets count from the start of the sound data. Channel 1 has its last block at 128, which is
  // 96 + 32.
  const auto joined = [&](std::size_t first, std::size_t second, std::size_t last, std::size_t last_size) {
    const Bytes data = part(file, kRstmData, file.size());
    return base::BigEndianWriter()
        .Add(part(data, first, 16))
        .Add(part(data, second, 16))
        .Add(part(data, last, last_size))
        .Take();
  };
  const CryStream stream = parse_rstm(file);
  EXPECT_EQ(stream.rate, 22050U);
  EXPECT_THAT(stream.coefs, ElementsAre(AdpcmCoefs{0}, AdpcmCoefs{1}));
  EXPECT_THAT(stream.channels, ElementsAre(joined(0, 48, 96, 8), joined(16, 64, 128, 8)));
  // With 99 bytes of data, 3 bytes of channel 0's last block remain and none of channel 1's.
  EXPECT_THAT(parse_rstm(part(file, 0, kRstmData + 99)).channels,
              ElementsAre(joined(0, 48, 96, 3), joined(16, 64, 0, 0)));
  // Blocks of size 0 must not be counted through. What remains is the last block's 12 bytes.
  EXPECT_EQ(parse_rstm(with(with(file, kBlocks, 0xFFFFFFFF), kBlockSize, 0)).channels[0].size(), 12U);
}

TEST(Cries, DamageIsNamed) {
  // The 35 bytes end within the word at 32. The reference 0xFFFFFFF0 would wrap round to a place
  // inside the file if it were added in 32 bits.
  const std::pair<Bytes, const char*> files[] = {
      {{'R', 'S', 'T'}, "cry: not an RSTM file"},
      {part(rstm(), 0, 35), "cry: file too short"},
      {with(rstm(), 32, 0xFFFFFFFF), "cry: bad RSTM"},
      {with(rstm(), 52, 0xFFFFFFF0), "cry: file too short"},
      {with(rstm(), kCodec, 1 << 24), "cry: not DSP-ADPCM"},
      {with(rstm(), kCodec + 4, 0), "cry: the sample rate is 0"},
      {with(rstm(), kBlocks, 0), "cry: a channel has no sound"},
  };
  for (const auto& [file, text] : files) EXPECT_EQ(failure_of([&] { Built{parse_rstm(file)}; }), text);

  const Built cry(parse_rstm(rstm()));
  // The empty text in the last row means that nothing is thrown: a sample count far beyond the
  // body is accepted.
  const std::pair<Bytes, const char*> headers[] = {
      {part(cry.header, 0, 191), "cry: not a converted header"},
      {with(cry.header, 20, 0), "cry: not a converted header"},
      {with(cry.header, 8, 0), "cry: the sample rate is 0"},
      {with(cry.header, 12, 0xFFFFFFFF), ""},
  };
  for (const auto& [header, text] : headers) EXPECT_EQ(failure_of([&] { cry_wave_disp(header, cry.body); }), text);
}

TEST(Cries, TheBattleDiscMustHaveAllAndItsLaterFileCounts) {
  testkit::Disc disc = testkit::BattleDisc({});
  // The first three digits, 390, decide. This file comes later in the list than the disc's own for
  // that species, so its sound must be the one used.
  disc.files.push_back({"sound/sound/sub/x3900.brstm", rstm()});
  const std::vector<CryOut> cries = gen4_cries(MemorySource(disc));
  ASSERT_EQ(cries.size(), 107U);
  EXPECT_EQ(cries[3].species, 390);
  EXPECT_EQ(cries[3].body, Built(parse_rstm(rstm())).body);

  // Four bytes are enough for the tag, so the failure comes from the next read, and the message
  // begins with the file's path.
  disc.files.push_back({"sound/sound/sub/x387.brstm", {'R', 'S', 'T', 'M'}});
  EXPECT_EQ(failure_of([&] { gen4_cries(MemorySource(disc)); }),
            "sound/sound/sub/x387.brstm: the Clash Meridian disc image is damaged (cry: file too short)");
  // Species 387 comes before 388 and would fail first if this file stayed.
  disc.files.pop_back();

  std::erase_if(disc.files, [](const testkit::DiscFile& file) { return file.path.ends_with("s388.brstm"); });
  EXPECT_EQ(failure_of([&] { gen4_cries(MemorySource(disc)); }),
            "The Clash Meridian disc has no cry for Vorling 388. The disc image may be damaged.");
}

TEST(Cries, ASourceFolderGivesThoseThatItHasWhole) {
  // Species 388 has a header but no body, so it must not appear.
  const MemorySource folder(
      {.game_id = kSourceFolderId, .files = {{"cries/493.hdr", {1}}, {"cries/493.body", {2}}, {"cries/388.hdr", {3}}}});
  EXPECT_THAT(gen4_cries(folder), ElementsAre(testing::FieldsAre(493, Bytes{1}, Bytes{2})));
}

} // namespace
} // namespace cmr

/*
 * Tests reading WAV and OGG files into samples and loop points, writing WAV files, and measuring a
 * file's length. Read wraps ReadSoundFile and checks that it fails exactly when it gives an error,
 * so the tests need only look at the result. The files come from WavFile, from SmallOgg, or from a
 * copy of the latter with some bytes overwritten.
 */
#include "engine/audio/sound_file.h"

#include "testkit/sound.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <bit>
#include <limits>

using namespace engine::audio;
using testing::ElementsAre;
using testing::HasSubstr;
using testkit::WavFile;

namespace {

struct Result {
  Pcm pcm;
  LoopPoints loop;
  std::string error;
};
Result Read(const base::Bytes& bytes) {
  Result result;
  const bool read = ReadSoundFile(bytes, result.pcm, result.loop, result.error);
  EXPECT_EQ(read, result.error.empty());
  return result;
}

base::Bytes Floats(std::initializer_list<float> values) {
  base::LittleEndianWriter out;
  for (const float value : values) out.F32(value);
  return out.Take();
}

TEST(ReadWav, ReadsEveryKindOfSample) {
  base::LittleEndianWriter doubles;
  for (const double value : {0.25, -1.0, 1e300}) doubles.U64(std::bit_cast<std::uint64_t>(value));
  const float infinity = std::numeric_limits<float>::infinity();
  // Each file holds 0.25, -1 and 0 in another format: in 16 bits, 0x2000 of 32768 is 0.25. The
  // lone 0xFF is half a sample and is dropped. Infinity and 1e300, which is too large for a float,
  // come back as 0.
  const WavFile files[] = {
      {.data = {0, 0x20, 0, 0x80, 0, 0, 0xFF}},
      {.bits = 24, .data = {0, 0, 0x20, 0, 0, 0x80, 0, 0, 0}},
      {.bits = 32, .odd_chunk = true, .data = {0, 0, 0, 0x20, 0, 0, 0, 0x80, 0, 0, 0, 0}},
      {.format = 3, .bits = 32, .extensible = true, .data = Floats({0.25, -1, infinity})},
      {.format = 3, .bits = 64, .data = doubles.Take()},
  };
  for (const WavFile& file : files) {
    const Result sound = Read(file.Make());
    ASSERT_EQ(sound.pcm.channels.size(), 1U) << sound.error;
    EXPECT_THAT(sound.pcm.channels[0], ElementsAre(0.25, -1, 0)) << file.bits;
    EXPECT_FALSE(sound.loop.loops);
  }
}

TEST(ReadWav, KeepsTwoChannelsOfMany) {
  const Result sound = Read(
      WavFile{.format = 3, .channels = 5, .bits = 32, .data = Floats({.1F, .2F, 0, 0, 0, .3F, .4F, 0, 0, 0})}.Make());
  // The data is two frames of five channels, of which the first two are kept.
  EXPECT_THAT(sound.pcm.channels, ElementsAre(ElementsAre(.1F, .3F), ElementsAre(.2F, .4F)));
}

TEST(ReadWav, CutsALoopAtTheEnd) {
  // 20 bytes are 10 samples of 16 bits, so the end of 99 becomes 10.
  const Result sound = Read(WavFile{.loop = {2, 99}, .data = base::Bytes(20)}.Make());
  EXPECT_TRUE(sound.loop.loops);
  EXPECT_EQ(sound.loop.start, 2U);
  EXPECT_EQ(sound.loop.end, 10U);
}

TEST(ReadSoundFile, RefusesWhatItCantUse) {
  // The header is whole, but no chunk follows it.
  const std::string riff = "RIFF....WAVE";
  struct Case {
    base::Bytes file;
    const char* error;
  };
  const Case cases[] = {
      {{'I', 'D', '3'}, "the file is neither a WAV nor an OGG Vorbis file"},
      {{'R', 'I', 'F', 'F'}, "this is not a WAV file (no RIFF/WAVE header)"},
      {{riff.begin(), riff.end()}, "the WAV file has no sound data or no format chunk"},
      {WavFile{.rate = 0, .data = {0, 0}}.Make(), "the WAV file has no sound data or no format chunk"},
      {WavFile{.format = 3, .bits = 24, .data = {0, 0}}.Make(), "(this one is format 3, 24 bits)"},
      {{'O', 'g', 'g', 'S'}, "this is not an OGG Vorbis file that can be read (error "},
      // These few bytes are hours at the console's rate.
      {WavFile{.rate = 1, .data = base::Bytes(2 * 3601)}.Make(), "the sound is too long"},
  };
  for (const auto& [file, error] : cases) EXPECT_THAT(Read(file).error, HasSubstr(error));
}

TEST(ReadOgg, ReadsTheSoundAndItsLoop) {
  const Result sound = Read(testkit::SmallOgg());
  EXPECT_EQ(sound.error, "");
  EXPECT_EQ(sound.pcm.rate, 8000);
  ASSERT_EQ(sound.pcm.channels.size(), 1U);
  EXPECT_EQ(sound.pcm.length(), 7200U);
  EXPECT_TRUE(sound.loop.loops);
  EXPECT_EQ(sound.loop.start, 1000U);
  // The file stores the loop's length, 5000, rather than its end.
  EXPECT_EQ(sound.loop.end, 6000U);
}

// Overwrites the first match and moves nothing: when `to` is shorter, the rest of the match stays,
// and the file keeps its size.
base::Bytes Replaced(const std::string& from, const std::string& to) {
  base::Bytes file = testkit::SmallOgg();
  const auto at = std::ranges::search(file, from).begin();
  EXPECT_NE(at, file.end());
  std::ranges::copy(to, at);
  return file;
}

TEST(ReadOgg, LoopsAreCheckedAgainstTheSound) {
  // 1000 + 9999 lies behind the 7200 samples, so the loop ends with the sound. A negative length
  // or start gives no loop.
  EXPECT_EQ(Read(Replaced("=5000", "=9999")).loop.end, 7200U);
  EXPECT_FALSE(Read(Replaced("=5000", "=-500")).loop.loops);
  EXPECT_FALSE(Read(Replaced("=1000", "=-100")).loop.loops);
}

// The decoding library believes the lengths in the comments.
TEST(ReadOgg, CommentsThatLieNeverReachTheDecoder) {
  using namespace std::string_literals;
  // The numbers have their low byte first, and the suffix s keeps the zero bytes in the strings.
  // The changed count is 0x20000001, more than 536 million comments.
  const std::string maker = "\x34\0\0\0Xiph"s, count = "\x02\0\0\0\x0E\0\0\0loop"s, comment = "\x0E\0\0\0loop"s;
  for (const base::Bytes& file :
       {Replaced(maker, "\xFF\xFF\xFF\xFF"), Replaced(count, "\x01\0\0\x20"s), Replaced(comment, "\xFF\xFF\xFF\xFF")})
    EXPECT_THAT(Read(file).error, HasSubstr("(error 20)"));
  const base::Bytes whole = testkit::SmallOgg();
  // Tries the file cut at every seventh byte, where Read itself checks that result and error
  // agree.
  for (std::size_t size = 0; size < whole.size(); size += 7)
    Read({whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(size)});
}

TEST(WriteWav, IsReadBackAsItWas) {
  const Pcm pcm{.rate = 22050, .channels = {{0.5, 1, -1}, {0, -0.5, 2}}};
  const LoopPoints loop{.loops = true, .start = 1, .end = 3};
  const Result back = Read(WriteWav(pcm, &loop));
  EXPECT_EQ(back.pcm.rate, 22050);
  // The highest 16-bit sample is just below 1, so both 1 and 2 are clipped to it, while -1 fits.
  const float loudest = 32767.F / 32768;
  EXPECT_THAT(back.pcm.channels, ElementsAre(ElementsAre(0.5, loudest, -1), ElementsAre(0, -0.5, loudest)));
  EXPECT_EQ(back.loop.start, 1U);
  EXPECT_EQ(back.loop.end, 3U);
  // Without samples and loop only the 44 bytes of headers are left.
  EXPECT_EQ(WriteWav({}, nullptr).size(), 44U);
}

TEST(MeasureSoundFile, CountsWhatWouldBeReadUntilItIsToldToStop) {
  Pcm pcm;
  LoopPoints loop;
  SoundLength length;
  std::string error;
  const base::Bytes ogg = testkit::SmallOgg();
  ASSERT_TRUE(ReadSoundFile(ogg, pcm, loop, error));
  // The count goes on while the callback returns true. When it returns false, the call still
  // succeeds, with the smaller number counted so far.
  ASSERT_TRUE(MeasureSoundFile(
      ogg, [](const SoundLength&) { return true; }, length, error));
  EXPECT_EQ(length.samples, pcm.length());
  EXPECT_EQ(length.rate, pcm.rate);
  ASSERT_TRUE(MeasureSoundFile(
      ogg, [](const SoundLength&) { return false; }, length, error));
  EXPECT_LT(length.samples, pcm.length());
}

} // namespace

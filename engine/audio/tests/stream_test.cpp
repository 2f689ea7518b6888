/*
 * Tests that streams built from noise decode to nearly the same sound, that loops land on whole
 * blocks, and that unusable sounds and headers are refused. Build runs BuildStream and checks that
 * it fails exactly when it gives an error. The expected numbers follow from blocks of 57344
 * samples, or 32768 bytes, written for two channels.
 */
#include "engine/audio/stream.h"

#include "testkit/noise.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace engine::audio;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The samples lie between -0.5 and 0.5, and every channel gets the same ones.
Pcm Noise(std::size_t samples, std::int32_t rate = 32000, std::size_t channels = 1) {
  std::vector<float> channel;
  for (const std::uint8_t byte : testkit::Noise(samples)) channel.push_back(static_cast<float>(byte) / 256 - 0.5F);
  return {.rate = rate, .channels = std::vector(channels, channel)};
}

struct Built {
  BuildResult stream;
  std::string error;
};
Built Build(const Pcm& pcm, const BuildOptions& options) {
  Built built;
  const bool succeeded = BuildStream(pcm, options, built.stream, built.error);
  EXPECT_EQ(succeeded, built.error.empty());
  return built;
}

TEST(BuildStream, WritesWhatDecodesToTheSameSound) {
  const Pcm pcm = Noise(100000, 22050);
  const auto [stream, error] = Build(pcm, {});
  ASSERT_EQ(error, "");
  // 100000 samples are 1.74 blocks, so 2 are written for each of two channels, though the sound
  // has only one.
  EXPECT_EQ(stream.body.size(), 2U * 2 * 0x8000);
  EXPECT_THAT(stream.notes, ElementsAre("4.5 seconds, 2 blocks of 0x8000 bytes"));

  Pcm back;
  // Starts as true to show that decoding a stream without a loop clears it.
  LoopPoints loop{.loops = true};
  StreamInfo info;
  std::string problem;
  base::Bytes body = stream.body;
  ASSERT_TRUE(DecodeStream(stream.header, body, back, loop, info, problem)) << problem;
  EXPECT_EQ(back.rate, 22050);
  EXPECT_FALSE(loop.loops);
  ASSERT_EQ(back.channels.size(), 2U);
  ASSERT_EQ(back.length(), pcm.length());
  EXPECT_EQ(back.channels[0], back.channels[1]);
  // Noise is hard to code in 4 bits, hence the wide margin.
  for (std::size_t i = 0; i < pcm.length(); i += 101) EXPECT_NEAR(back.channels[1][i], pcm.channels[0][i], 0.15);

  // Leaves one block of each channel, 65536 bytes. One byte less is refused.
  body.resize(2 * 0x8000);
  EXPECT_TRUE(DecodeStream(stream.header, body, back, loop, info, problem)) << "the last row of blocks may be missing";
  body.pop_back();
  EXPECT_FALSE(DecodeStream(stream.header, body, back, loop, info, problem));
  EXPECT_EQ(problem, "the stream body is shorter than its header says (65535 bytes, needs 131072)");
}

TEST(BuildStream, FitsEveryLoopToWholeBlocks) {
  struct Case {
    std::size_t samples;
    BuildOptions options;
    std::uint64_t loop_start, end; // in blocks
    std::vector<std::string> notes;
  };
  // The first case drops the block behind the loop. The second repeats 20000 samples 14 times to
  // come near 5 blocks. In the third, 1000 samples come before the loop, so 56344 zeros fill up
  // their block, 1.76 seconds at 32000 Hz. The last cuts those 1000 instead, since with silence it
  // would need 2 blocks and its slot holds 1.
  const Case cases[] = {
      {.samples = 3 * kBlockSamples,
       .options = {.loop_start = kBlockSamples, .loop_end = 2 * kBlockSamples},
       .loop_start = 1,
       .end = 2,
       .notes = {"3.6 seconds, 2 blocks of 0x8000 bytes"}},
      {.samples = 20000,
       .loop_start = 0,
       .end = 5,
       .notes = {"so the loop is a whole number of blocks the game can repeat, it is played at 32768 Hz instead of "
                 "32000 Hz (the same tune and speed: the loop was resampled by 1.0240)",
                 "the loop is short, so it is repeated 14 times inside the stream",
                 "8.8 seconds, 5 blocks of 0x8000 bytes"}},
      {.samples = 1000 + kBlockSamples,
       .options = {.loop_start = 1000},
       .loop_start = 1,
       .end = 2,
       .notes = {"1.76 seconds of silence were put before the music so the loop starts where the game can jump back to",
                 "3.6 seconds, 2 blocks of 0x8000 bytes"}},
      {.samples = 1000 + kBlockSamples,
       .options = {.loop_start = 1000, .trim_intro = true, .max_blocks = 1},
       .loop_start = 0,
       .end = 1,
       .notes = {"0.03 seconds were cut from the start so the loop starts where the game can jump back to",
                 "1.8 seconds, 1 blocks of 0x8000 bytes"}},
  };
  // Takes a copy, so that `loop` can be set for every case.
  for (Case test : cases) {
    test.options.loop = true;
    const auto [stream, error] = Build(Noise(test.samples), test.options);
    EXPECT_EQ(error, "");
    EXPECT_EQ(stream.info.loop_start_sample, test.loop_start * kBlockSamples);
    EXPECT_EQ(stream.info.loop_end_sample, test.end * kBlockSamples);
    EXPECT_EQ(stream.info.samples, test.end * kBlockSamples);
    EXPECT_EQ(stream.notes, test.notes);
  }
}

TEST(BuildStream, ConvertsRatesThatTheGameCantPlay) {
  // 96000 Hz is above the highest rate that is kept, so 9600 samples become 3200 at 32000 Hz,
  // unless the options name a rate. 44100 Hz is converted only because of the loop.
  EXPECT_EQ(Build(Noise(9600, 96000), {}).stream.info.samples, 3200U);
  EXPECT_EQ(Build(Noise(9600, 96000), {.rate = 48000}).stream.info.rate, 48000U);
  EXPECT_EQ(Build(Noise(44100, 44100, 2), {.loop = true}).stream.notes.front(),
            "the sound was converted from 44100 Hz to 32000 Hz");
}

TEST(BuildStream, CutsWhatTheSlotCantHold) {
  const auto [stream, error] = Build(Noise(2 * kBlockSamples + 1), {.max_blocks = 2});
  EXPECT_EQ(stream.info.samples, 2 * kBlockSamples);
  // The sound is just one sample too long, so both times round to 3.58.
  EXPECT_EQ(stream.notes.front(), "the sound was cut at 3.58 seconds (the longest this slot holds) of 3.58");
}

TEST(BuildStream, RefusesWhatCantBecomeAStream) {
  struct Case {
    Pcm pcm;
    BuildOptions options;
    const char* error;
  };
  // The loop of 60100 samples lasts 601 seconds, one over the limit, and the rate option keeps it
  // at 100 Hz. The last two loops have 1 and 598 samples: even 16 repeats of 598 make only 9568,
  // which would have to be stretched about six times to fill a block, where four times is the
  // most.
  const Case cases[] = {
      {{}, {}, "the sound file is empty"},
      {Noise(1, 2'000'000'000), {}, "the sound file is empty"},
      {Noise(1000), {.loop = true, .loop_start = 500, .loop_end = 500}, "the loop start is not before the loop end"},
      {Noise(2 * kBlockSamples), {.loop = true, .max_blocks = 1}, "the sound needs 2 blocks but this slot holds 1"},
      {Noise(601 * 100, 100), {.loop = true, .rate = 100}, "the loop is too long"},
      {Noise(100000), {.loop = true, .loop_start = 99999}, "counted in samples, not in seconds"},
      {Noise(100000), {.loop = true, .loop_start = 2, .loop_end = 600}, "counted in samples, not in seconds"},
  };
  for (const auto& [pcm, options, error] : cases) EXPECT_THAT(Build(pcm, options).error, HasSubstr(error));
}

TEST(ParseStreamHeader, RefusesOtherHeaders) {
  const base::Bytes header = Build(Noise(100), {}).stream.header;
  const auto error = [](base::Bytes bytes) {
    StreamInfo info;
    std::string text;
    ParseStreamHeader(bytes, info, nullptr, text);
    return text;
  };
  EXPECT_EQ(error(header), "");
  const base::Bytes short_one(header.begin(), header.end() - 1);
  EXPECT_EQ(error(short_one), "this is not a sound stream header (192 bytes starting with I_SF)");
  for (const std::size_t at : {0x0A, 0x17, 0x1A}) { // rate, channels, block size
    base::Bytes changed = header;
    // The rate of 32000 is 0x7D00, so clearing this byte and the next makes it 0. The other two
    // places get 0x40, which fits neither two channels nor blocks of 0x8000 bytes.
    changed[at] = static_cast<std::uint8_t>(at == 0x0A ? 0 : 0x40);
    if (at == 0x0A) changed[0x0B] = 0;
    EXPECT_EQ(error(changed), "the stream header has a block size or channel count this tool does not know") << at;
  }
}

} // namespace

/*
 * Checks the encoder and decoder of 4-bit sound against each other and against fixed results. The
 * tests take sound from SomeMusic or plain zeros, pass it through Encode, and look at the bytes,
 * the decoded samples or the state kept for a loop. A frame is 8 bytes and holds 14 samples, from
 * which the sizes follow.
 */
#include "engine/audio/adpcm.h"

#include "base/hash.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace engine::audio;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Encoded {
  AdpcmChannel channel;
  base::Bytes bytes;
};
Encoded Encode(const std::vector<std::int16_t>& pcm, std::int64_t loop_start = -1) {
  Encoded encoded;
  AdpcmEncode(pcm, loop_start, encoded.channel, encoded.bytes);
  return encoded;
}

// Makes two triangle waves and a little noise, without a function that may round otherwise elsewhere.
std::vector<std::int16_t> SomeMusic(int samples) {
  const base::Bytes noise = testkit::Noise(static_cast<std::size_t>(samples));
  std::vector<std::int16_t> pcm;
  for (int i = 0; i < samples; ++i) {
    // The waves reach from 0 to 10000 and from 0 to 5100, so with the noise the sum stays between
    // -7500 and 7855 and fits 16 bits.
    const int low = std::abs(i % 200 - 100) * 100, high = std::abs(i % 34 - 17) * 300;
    pcm.push_back(static_cast<std::int16_t>(low + high - 7500 + noise[static_cast<std::size_t>(i)]));
  }
  return pcm;
}

TEST(Adpcm, SilenceAndNothingHaveTheirFixedForm) {
  const Encoded nothing = Encode({});
  EXPECT_THAT(nothing.bytes, IsEmpty());
  EXPECT_THAT(nothing.channel.coefs,
              ElementsAre(1024, 0, 1280, 0, 1536, 0, 1792, 0, 2048, 0, 2304, 0, 2560, 0, 2816, 0));
  // 15 samples are one more than a frame holds, so two frames come out.
  const Encoded silence = Encode(std::vector<std::int16_t>(15));
  EXPECT_THAT(silence.bytes, ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0));
  EXPECT_EQ(silence.channel.pred_scale, 1);
}

// Players compare the bytes with each other, so they may not change.
TEST(Adpcm, TheSameSoundAlwaysGivesTheSameBytes) {
  EXPECT_EQ(base::Fnv1a(base::kFnvStandardStart, Encode(SomeMusic(50000)).bytes), 0x93C84C852CB3018U);
}

TEST(Adpcm, SoundsComeBackNearlyAsTheyWere) {
  const std::vector<std::int16_t> pcm = SomeMusic(50000);
  const Encoded encoded = Encode(pcm);
  const auto back = AdpcmDecode(encoded.bytes.data(), encoded.bytes.size(), pcm.size(), encoded.channel, false);
  ASSERT_EQ(back.size(), pcm.size());
  double signal = 0, noise = 0;
  for (std::size_t i = 0; i < pcm.size(); ++i) {
    // The factor comes first so the product is made in double: 65535 squared would overflow an
    // int.
    signal += double{1} * pcm[i] * pcm[i];
    noise += double{1} * (pcm[i] - back[i]) * (pcm[i] - back[i]);
  }
  // 1000 times the energy of the error is 30 decibels.
  EXPECT_GT(signal / noise, 1000);
}

TEST(Adpcm, ALoopCanBePlayedFromItsStart) {
  const std::vector<std::int16_t> pcm = SomeMusic(140);
  const Encoded encoded = Encode(pcm, 28);
  const auto whole = AdpcmDecode(encoded.bytes.data(), encoded.bytes.size(), 1000, encoded.channel, false);
  // Sample 28 starts the third frame, at byte 16. The last argument makes the decoder begin with
  // the state saved for the loop.
  const auto loop = AdpcmDecode(&encoded.bytes[16], encoded.bytes.size() - 16, 1000, encoded.channel, true);
  EXPECT_EQ(loop, std::vector(whole.begin() + 28, whole.end()));
  EXPECT_EQ(encoded.channel.loop_pred_scale, encoded.bytes[16]);
  EXPECT_EQ(Encode(pcm, 140).channel.loop_hist1, 0) << "a loop that starts behind the sound";
}

TEST(Adpcm, DecodesOnlyWholeFrames) {
  const AdpcmChannel channel{.hist1 = 7};
  const base::Bytes data(15);
  // The 7 bytes behind the first frame give nothing.
  EXPECT_EQ(AdpcmDecode(data.data(), data.size(), 1000, channel, false).size(), 14U);
  EXPECT_EQ(AdpcmDecode(data.data(), data.size(), 5, channel, false).size(), 5U);
}

} // namespace

/*
 * Tests how sound effects are read from a small bank and how samples are replaced in it. The
 * fixture gives each test a fresh bank. Replace changes its directory and samples, and Entry and
 * Decode read the changed bytes again, so a test sees what a later reader would find. The sizes
 * follow from frames of 8 bytes for 14 samples.
 */
#include "engine/audio/sfx.h"

#include "testkit/noise.h"
#include "testkit/sound.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using namespace engine::audio;
using namespace engine::audio::sfx;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testkit::SoundBank;

namespace {

class Sfx : public testing::Test {
protected:
  // Gives the error, or nothing.
  std::string Replace(std::uint16_t id, const Pcm& pcm, const ReplaceOptions& options = {},
                      const LoopPoints& loop = {}) {
    std::string error;
    const bool replaced = ReplaceSample(bank_.directory, bank_.samples, id, pcm, loop, options, result_, error);
    // A refusal and an error text must come together, so the tests need to compare only the text.
    EXPECT_EQ(replaced, error.empty());
    return error;
  }
  Sample Entry(std::uint16_t id) const {
    std::vector<Sample> samples;
    std::string error;
    EXPECT_TRUE(ParseSdir(bank_.directory, samples, error)) << error;
    for (const Sample& sample : samples)
      if (sample.id == id) return sample;
    return {};
  }
  Pcm Decode(std::uint16_t id) const {
    Pcm pcm;
    LoopPoints loop;
    std::string error;
    EXPECT_TRUE(DecodeSample(bank_.directory, bank_.samples, id, pcm, loop, error)) << error;
    return pcm;
  }
  // Makes a square wave that changes sign every 20 samples.
  static Pcm Tone(std::size_t samples, float level = 0.5) {
    Pcm pcm{.channels = {{}}};
    for (std::size_t i = 0; i < samples; ++i) pcm.channels[0].push_back(i % 40 < 20 ? level : -level);
    return pcm;
  }

  SoundBank bank_ = testkit::SmallSoundBank();
  ReplaceResult result_;
};

TEST_F(Sfx, EffectsNameTheSamplesTheyStart) {
  std::vector<Effect> effects;
  std::string error;
  ASSERT_TRUE(ParseEffects(bank_.project, bank_.pool, effects, error)) << error;
  ASSERT_EQ(effects.size(), 3U);
  EXPECT_EQ(effects[0].id, 10);
  EXPECT_EQ(effects[0].setting6, 6);
  EXPECT_THAT(effects[0].sample_ids, ElementsAre(6, 5));
  EXPECT_THAT(effects[1].sample_ids, ElementsAre(7));
  EXPECT_THAT(effects[2].sample_ids, IsEmpty());
}

TEST_F(Sfx, DamagedBanksEndTheReading) {
  std::vector<Effect> effects;
  std::vector<Sample> samples;
  std::string error;
  const auto put = [](base::Bytes& bytes, std::uint64_t at, std::uint32_t value) {
    base::PutNumber<std::endian::big>(std::span(bytes), at, value);
  };
  put(bank_.project, 0, 1); // a group that leads back into itself
  EXPECT_TRUE(ParseEffects(bank_.project, bank_.pool, effects, error));
  EXPECT_EQ(effects.size(), 2U);
  put(bank_.pool, 16, 0xFFFFFFF0); // in 32 bits this macro would end before it starts
  EXPECT_FALSE(ParseEffects(bank_.project, bank_.pool, effects, error));
  EXPECT_EQ(error, "the macro pool is damaged");
  // The mark 0xFFFF alone is a directory without entries, while 64 zero bytes have no such mark
  // and are refused.
  EXPECT_TRUE(ParseSdir({0xFF, 0xFF}, samples, error));
  EXPECT_FALSE(ParseSdir(base::Bytes(64), samples, error));

  // Every group leads to one table of 65,535 effects.
  base::BigEndianWriter project;
  // Each group takes 32 bytes, so the shared table lies at 32 * 1000.
  for (int group = 0; group < 1000; ++group) project.U32(32).Zeros(24).U32(32 * 1000);
  project.U16(0xFFFF).U16(0).Zeros(655350);
  EXPECT_TRUE(ParseEffects(project.bytes(), testkit::SmallSoundBank().pool, effects, error));
  // All groups together would give 65,535,000 effects. The reading stops one effect after the
  // first group's 65,535.
  EXPECT_EQ(effects.size(), 65536U);
}

TEST_F(Sfx, AShorterSoundTakesTheOldPlace) {
  const base::Bytes before = bank_.samples;
  // 100 samples take 8 frames, or 64 bytes. The old place goes from 176 to 336, and what is left
  // of it is set to zero.
  EXPECT_EQ(Replace(6, Tone(100)), "");
  EXPECT_TRUE(result_.in_place);
  EXPECT_EQ(Entry(6).offset, 176U);
  EXPECT_EQ(Entry(6).rate_word >> 24, 60U) << "the base note stays";
  EXPECT_EQ(Decode(6).length(), 100U);
  EXPECT_TRUE(std::equal(before.begin(), before.begin() + 176, bank_.samples.begin()));
  EXPECT_TRUE(std::equal(before.begin() + 336, before.end(), bank_.samples.begin() + 336));
  EXPECT_THAT(std::vector(bank_.samples.begin() + 176 + 64, bank_.samples.begin() + 336), testing::Each(0));
}

TEST_F(Sfx, ALongerSoundTakesTheGapOrTheEnd) {
  // 308 samples fill 22 frames, or 176 bytes, and sample 6 starts there. One sample more takes 184
  // bytes, just what `max_growth` allows below.
  EXPECT_EQ(Replace(5, Tone(308)), "");
  EXPECT_TRUE(result_.in_place) << "it reaches exactly to the next one";
  EXPECT_EQ(Replace(5, Tone(309), {.max_growth = 184}), "");
  EXPECT_EQ(result_.new_offset, 416U);
  EXPECT_EQ(result_.growth, 184U);
  EXPECT_EQ(result_.notes.back(),
            "it is longer than the old sound, so it was put at the end of the sample file (184 bytes more)");
  const Pcm back = Decode(5);
  // Each place looked at is 14 samples behind a change of sign, so the level has had time to
  // settle.
  for (std::size_t i = 14; i < 309; i += 20) EXPECT_NEAR(std::abs(back.channels[0][i]), 0.5, 0.1) << i;
}

TEST_F(Sfx, ARefusedSoundChangesNothing) {
  const SoundBank before = bank_;
  // 300 samples need 22 frames, or 176 bytes, so this limit is one byte too small.
  EXPECT_EQ(
      Replace(7, Tone(300), {.max_growth = 175}),
      "the new sound takes 176 bytes in the game's format, the old one 80; that would grow the sample file by 176 "
      "bytes (at most 175 allowed). Make the sound shorter");
  EXPECT_EQ(Replace(9, Tone(10)), "there is no sample 9 in this bank");
  EXPECT_EQ(Replace(7, {}), "the sound file is empty");
  // One sample at 2 GHz rounds to none when the rate is converted.
  EXPECT_EQ(Replace(7, {.rate = 2'000'000'000, .channels = {{1}}}), "the sound file is empty");
  EXPECT_EQ(Replace(7, Tone(200), {.rate = 4'000'000'000}), "the sound is too long for a sound effect");
  EXPECT_EQ(bank_.directory, before.directory);
  EXPECT_EQ(bank_.samples, before.samples);

  // An entry that points far behind the file must not stretch it to there.
  base::PutNumber<std::endian::big>(std::span(bank_.directory), 2 * 32 + 4, std::uint32_t{0xF0000000});
  // Sample 7 is the third entry of 32 bytes, and its offset lies 4 bytes into it.
  EXPECT_THAT(Replace(7, Tone(20), {.max_growth = 1000}), HasSubstr("(at most 1000 allowed)"));
  EXPECT_EQ(bank_.samples, before.samples);
}

TEST_F(Sfx, LoopsFollowTheOldSampleTheFileOrTheOptions) {
  struct Case {
    std::uint16_t id;
    ReplaceOptions options;
    LoopPoints file;
    std::uint32_t start, length, count;
  };
  // A length of 0 means no loop. For a file's loop from 20 to 90 the start moves back to 14, where
  // its frame begins, so the length is 76 and the sound is cut at 90. A start behind the end, as
  // with 95 and 50, becomes 0.
  const Case cases[] = {
      {6, {}, {}, 0, 100, 100},
      {6, {.loop_mode = 2}, {}, 0, 0, 100},
      {7, {}, {}, 0, 0, 100},
      {7, {}, {.loops = true, .start = 20, .end = 90}, 14, 76, 90},
      {7, {.loop_mode = 1, .loop_start = 95, .loop_end = 50}, {}, 0, 50, 50},
  };
  for (const auto& [id, options, file, start, length, count] : cases) {
    // Every case needs the old sample as it was, since its loop decides what happens without other
    // wishes.
    bank_ = testkit::SmallSoundBank();
    EXPECT_EQ(Replace(id, Tone(100), options, file), "");
    const Sample sample = Entry(id);
    EXPECT_EQ(sample.loop_start, start);
    EXPECT_EQ(sample.loop_length, length);
    EXPECT_EQ(sample.sample_count, count);
  }
  // The last case changed only sample 7, so sample 6 still loops here.
  EXPECT_EQ(Replace(6, Tone(100), {.loop_mode = 2}), "");
  EXPECT_EQ(result_.notes.back(), "the old sound loops (the game repeats it while the effect lasts); yours plays once");
}

TEST_F(Sfx, LoudnessAndRateAreFitted) {
  Pcm stereo = Tone(100, 0.75);
  stereo.channels.push_back(std::vector<float>(100, 0));
  stereo.rate = 16000;
  // 100 samples at 16000 Hz become 200 at 32000 Hz. Even the mean of the two channels, 0.375, is
  // 1.5 after a volume of 4, above the full level of 1.
  EXPECT_EQ(Replace(5, stereo, {.volume = 4}), "");
  EXPECT_EQ(result_.new_count, 200U);
  EXPECT_THAT(result_.notes, ElementsAre("0.01 seconds at 32000 Hz (the old one: 0.00 seconds)",
                                         HasSubstr("louder than the format allows and was clipped")));
}

} // namespace

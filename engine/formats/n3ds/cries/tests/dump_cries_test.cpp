/*
 * Checks the way from a wave archive to a cry by changing single words of a sound archive, and the
 * choice of species on a whole made-up dump. Each damaged archive must fail with its own message,
 * which shows the step that noticed it. A sound file that merely ends early must still give what
 * it has.
 */
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/cries/dump_cries.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using base::Bytes;
using testing::ElementsAre;
using testing::SizeIs;

// Places in a made-up wave archive.
constexpr std::size_t kWaveCount = 72, kWaveSize = 84, kWave = 128, kEncoding = kWave + 72, kChannels = kWave + 92;

Bytes with(std::size_t at, std::uint32_t word) {
  Bytes archive = testkit::MakeHandheldCry(1);
  base::PutNumber<std::endian::little>(std::span(archive), at, word);
  return archive;
}

TEST(DumpCries, AWaveGivesTwoChannelsAsFarAsItsFileGoes) {
  // A count this large must still give two channels.
  const Bytes archive = with(kChannels, 0xFFFFFFFF);
  const base::ByteView wave = cwar_first(archive);
  const cmr::CryStream stream = parse_cwav(wave);
  EXPECT_EQ(stream.rate, 22050U);
  EXPECT_EQ(stream.samples, 841U);
  EXPECT_THAT(stream.coefs, SizeIs(2));
  // A frame of 8 bytes holds 14 samples, so 841 samples need 61 frames.
  ASSERT_THAT(stream.channels, ElementsAre(SizeIs(61 * 8), SizeIs(61 * 8)));

  // The file is cut 5 bytes into the second channel's data: the first stays whole and the second
  // keeps those 5.
  const auto second = std::ranges::find_end(wave, stream.channels[1]).begin();
  EXPECT_THAT(parse_cwav({wave.begin(), second + 5}).channels, ElementsAre(stream.channels[0], SizeIs(5)));
}

TEST(DumpCries, DamageIsNamed) {
  // A wave size of 39 fits the archive but ends one byte before the word at 36 does, so the wave
  // is reported as cut and not the archive.
  const std::pair<Bytes, const char*> cases[] = {
      {{'C', 'W', 'A'}, "a cry archive is not a CWAR"},
      {with(kWaveCount, 0), "an empty cry archive"},
      {with(kWaveSize, 0xFFFFFFFF), "a cry archive is cut short"},
      {with(24, 0xFFFFFFF8), "a cry archive is cut short"},
      {with(kWave, 0), "a cry is not a CWAV"},
      {with(kWaveSize, 39), "a cry is cut short"},
      {with(kEncoding, 1), "a cry is not DSP-ADPCM"},
  };
  for (const auto& [archive, text] : cases) EXPECT_EQ(cmr::failure_of([&] { parse_cwav(cwar_first(archive)); }), text);
}

TEST(DumpCries, SpeciesWithoutAWaveAreLeftOut) {
  const testkit::ScratchFolder folder;
  testkit::WholeGame().Write(folder.path());
  Nuvo dump(folder / "NUVO.3ds");
  // Wave 39 is the dump's last, so 40 is beyond it and -1 before it. 390 is not in the document,
  // and 391 is not asked for.
  const std::map<int, DumpCry> cries =
      dump_cries(dump, cmr::Json::parse(R"({"387": 39, "388": 40, "389": -1, "391": 2})"), {387, 388, 389, 390});
  ASSERT_THAT(cries, ElementsAre(testing::Key(387)));
  EXPECT_EQ(cries.at(387).wave, 39);
  EXPECT_EQ(base::BigEndian(cries.at(387).header).U32(12), 840U + 39);
}

} // namespace
} // namespace n3ds

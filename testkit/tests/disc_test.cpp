/*
 * Walks the file table in the raw bytes of a made-up disc image, and compares what it finds with
 * the files put in and the offsets that MakeDiscImage reports.
 */
#include "testkit/disc.h"
#include "testkit/noise.h"

#include <gmock/gmock.h>

namespace testkit {
namespace {

using testing::ElementsAre;

std::vector<std::string> NamesInTable(const base::BigEndian& disc) {
  const std::uint32_t table = disc.U32(0x424);
  const std::uint32_t count = disc.U32(table + 8);
  std::vector<std::string> names;
  for (std::uint32_t i = 1; i < count; ++i) {
    // The top byte of an entry's first word isn't part of the name's offset. The names stand
    // behind the last entry of 12 bytes.
    const std::uint32_t name = disc.U32(table + 12 * i) & 0xFFFFFF;
    names.emplace_back(disc.Text(table + 12 * count + name));
  }
  return names;
}

TEST(Disc, TableLeadsToEveryFileAndFolder) {
  Disc disc;
  disc.files = {{"Sound/SND_SE.samp", Noise(5000)}, {"opening.bnr", {1, 2, 3}}, {"empty.bin", {}}};
  disc.empty_folders = {"Movie"};
  disc.noise_in_gaps = true;
  const DiscImage image = MakeDiscImage(disc);
  const base::Bytes bytes = image.ToBytes();
  const base::BigEndian in(bytes);

  EXPECT_EQ(in.Text(0, 6), "GQVE01");
  EXPECT_THAT(NamesInTable(in), ElementsAre("empty.bin", "Movie", "opening.bnr", "Sound", "SND_SE.samp"));

  // Entry 0 is the root, which NamesInTable leaves out. So Sound is entry 4, its file is entry 5,
  // and its end is 6.
  const std::uint64_t sound_folder = in.U32(0x424) + 12 * 4;
  EXPECT_EQ(in.U32(sound_folder + 8), 6U) << "one past its last entry";
  const std::uint64_t sound_file = sound_folder + 12;
  EXPECT_EQ(in.U32(sound_file + 4), image.offsets.at("Sound/SND_SE.samp"));
  EXPECT_TRUE(std::ranges::equal(in.Slice(in.U32(sound_file + 4), in.U32(sound_file + 8)), Noise(5000)));
}

} // namespace
} // namespace testkit

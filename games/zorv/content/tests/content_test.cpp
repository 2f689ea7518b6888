// Two mods that bring everything at once.
#include "games/zorv/content/tests/loaded_mods.h"

#include "engine/audio/sfx.h"
#include "engine/audio/stream.h"
#include "engine/formats/archive_list.h"
#include "games/zorv/content/faces.h"
#include "games/zorv/content/sounds.h"
#include "games/zorv/content/species.h"
#include "games/zorv/data/message_bank.h"
#include "testkit/script.h"

namespace zorv::content {
namespace {

namespace toc = engine::formats::toc;

using testing::ElementsAre;
using testing::HasSubstr;

class ContentMods : public LoadedMods {
protected:
  void SetUp() override {
    LoadedMods::SetUp();
    for (const testkit::PlayerFile& file : testkit::ContentMods()) home_.Write(file.name, base::ByteView(file.content));
    Load();
  }
};

TEST_F(ContentMods, GetTheirRowsAndArchivesAndShareWhatBothWant) {
  EXPECT_THAT(Told(),
              ElementsAre(HasSubstr("the mod \"grove\" already replaced the same sound (menu:7); this one wins"),
                          HasSubstr("objects/M1_town.json of the mod \"harbour\": another mod already adds people")));
  EXPECT_EQ(File("common.fsys")->mods, "grove, harbour");
  EXPECT_THAT(RowNames("zibb_face"), ElementsAre("520 face of Grovekin", "521 face of Grovekin (shiny)"));
  EXPECT_THAT(RowNames("snd_data"), ElementsAre("1507 cry 1", "1508 cry 2", "1509 song:grove"));
  EXPECT_THAT(RowNames("flag_data"),
              ElementsAre("3 grove_chest", "4 seen mark of Grovekin", "5 caught mark of Grovekin"));
  EXPECT_THAT(RowNames("waza_wzx_data"), ElementsAre("373 animation of Leaf Storm"));
  EXPECT_EQ(Rows("floor_chars").size(), 2U) << "one of the new room, one of the town";

  // The list still has the disc's archives, and now the new ones.
  toc::Toc list;
  ASSERT_TRUE(toc::Read(File("Jnfsys.toc")->bytes, list));
  EXPECT_EQ(toc::ArchiveName(list, 301), "M1_lab");
  EXPECT_EQ(toc::ArchiveName(list, 5001), "zorvmod_hidden_grove_5001");
  EXPECT_EQ(toc::ArchiveName(list, 5002), "pkx_m5002");
  EXPECT_EQ(toc::ArchiveName(list, 5003), "stm_modsong5003");
  EXPECT_EQ(list.tail, (base::Bytes{'t', 'a', 'i', 'l'}));
}

TEST_F(ContentMods, GiveSpeciesTheirFaceModelCryAndMarks) {
  const auto species = Rows("vorling_data");
  ASSERT_EQ(species.size(), 2U);
  EXPECT_THAT((std::vector{U32(species[0], 36), U32(species[0], 40), U32(species[0], 44)}), ElementsAre(4, 5, 419));
  EXPECT_THAT((std::vector{U16(species[0], 12), U16(species[0], 14), U16(species[0], 16)}),
              ElementsAre(1507, 389, 1507));
  EXPECT_THAT((std::vector{U16(species[1], 12), U16(species[1], 14), U16(species[1], 16)}),
              ElementsAre(1508, 390, 1508));

  engine::memcard::thumbnail::Picture face;
  ASSERT_TRUE(faces::DecodeTexture(Entry("zibb_face.fsys", "modface1"), face));
  const std::size_t middle = (std::size_t{21} * 42 + 21) * 4;
  EXPECT_THAT(std::vector<int>(&face.pixels[middle], &face.pixels[middle + 4]), ElementsAre(57, 164, 57, 255));
  EXPECT_EQ(face.pixels[3], 0) << "the corner is transparent";
  EXPECT_EQ(Entry("pkx_m5002.fsys", "grovekin").size(), 2000U);

  engine::audio::Pcm cry;
  engine::audio::LoopPoints loop;
  engine::audio::StreamInfo info;
  std::string error;
  const std::string archive = "stm_se_nakigoe_archive.fsys";
  ASSERT_TRUE(
      engine::audio::DecodeStream(Entry(archive, "modcry1h"), Entry(archive, "modcry1b"), cry, loop, info, error))
      << error;
  EXPECT_EQ(cry.length(), 114688U) << "3.584 seconds are the most";
  EXPECT_NEAR(cry.channels[1][10], 12000.0 / 32768, 0.01);
  EXPECT_EQ(File(archive)->mods, "grove, harbour");
}

TEST_F(ContentMods, PutThePeopleTheTextsAndTheSongIntoTheNewRoom) {
  const std::string archive = "zorvmod_hidden_grove_5001.fsys";
  const base::Bytes script = Entry(archive, "M1_lab");
  testkit::Script expected = testkit::SmallScript();
  expected.code = {testkit::LoadInteger(1509)[0], 1509, 0x08000000, 0x08000000};
  expected.functions = {{"main", 0}, {"keeper_talk", 3}};
  expected.people = {{5001, 128}};
  EXPECT_EQ(script, testkit::MakeScript(expected)) << "the song, the room and the keeper have their numbers";

  std::string text;
  EXPECT_TRUE(data::ReadMessage(Entry(archive, "modtext"), 900000, text));
  EXPECT_EQ(text, "Welcome to the grove.{00}Mind the moss.");
  EXPECT_EQ(base::BigEndian(File(archive)->bytes).U32(8), 5001U);

  EXPECT_EQ(sound::SongNumber("grove:grove"), 1509);
  const auto music = Rows("floorsoundTbl");
  ASSERT_EQ(music.size(), 1U);
  EXPECT_THAT((std::vector{U16(music[0], 2), U16(music[0], 4)}), ElementsAre(4, 1509));
  EXPECT_THAT(RowNames("floor_door_list"), ElementsAre("3 hidden_grove.door0", "4 hidden_grove.door1",
                                                       "5 hidden_grove.door2", "6 hidden_grove.gate"));
}

TEST_F(ContentMods, LeaveTheLaterModsSampleInTheBank) {
  engine::audio::Pcm sample;
  engine::audio::LoopPoints loop;
  std::string error;
  ASSERT_TRUE(engine::audio::sfx::DecodeSample(Entry("common.fsys", "snd_se_sdir"), File("Sound/SND_SE.samp")->bytes, 7,
                                               sample, loop, error));
  EXPECT_EQ(sample.length(), 960U) << "0.03 seconds of the horn";
}

TEST_F(ContentMods, NumberOnBehindWhatTheGameProgramHasTaken) {
  faces::SetFaceRowsTaken(10);
  species::SetTaken({.models = 1, .cries = 2, .sound_files = 3, .sounds = 4, .marks = 5, .animations = 6});
  sound::SetTaken(30, 40);
  Load();
  faces::SetFaceRowsTaken(0);
  species::SetTaken({});
  sound::SetTaken(0, 0);
  EXPECT_EQ(Rows("zibb_face")[0]->id, 530U);
  EXPECT_EQ(Rows("vorling_pkx_data")[0]->id, 420U);
  EXPECT_EQ(Rows("vorling_nakigoe_data")[0]->id, 391U);
  EXPECT_EQ(Rows("flag_data")[1]->id, 8U);
  EXPECT_EQ(Rows("waza_wzx_data")[0]->id, 379U);
  EXPECT_THAT(RowNames("snd_file"), ElementsAre("519 cry file 1", "520 cry file 2", "546 song file grove"));
  EXPECT_THAT(RowNames("snd_data"), ElementsAre("1511 cry 1", "1512 cry 2", "1547 song:grove"));
}

TEST_F(ContentMods, LeaveADamagedDiscAsItIs) {
  for (const char* const file : {"Jnfsys.toc", "zibb_face.fsys", "stm_se_nakigoe_archive.fsys", "Sound/SND_SE.samp"}) {
    Write(std::string("grove/files/") + file, "FSYS, and nothing more");
  }
  Load();
  for (const char* const text : {
           "New rooms: the game's archive list (Jnfsys.toc) could not be read",
           "the game's face archive (zibb_face.fsys) could not be read",
           "the model of \"Grovekin\" (data/grove.json line 6): the game's archive list",
           "Cries of added species: the game's cry archive could not be made longer",
           "New songs: the game's archive list",
           "objects/M1_town.json of the mod \"grove\": the archive list could not be read; ignored.",
           "texts/hidden_grove.json of the mod \"grove\": the archive list could not be read; ignored.",
       }) {
    EXPECT_THAT(Told(), testing::Contains(HasSubstr(text)));
  }
  // Only the rows of the data files, the marks and the animation are left.
  EXPECT_EQ(result_.added_rows.size(), 9U);
  EXPECT_EQ(U32(Rows("floordata")[0], 44), 301U);
}

} // namespace
} // namespace zorv::content

/*
 * Writes small mods to disk, loads them and checks the rows that they add to the game's tables and
 * the messages that they cause. A test first puts its files in place with Write and Add, then
 * calls Load once; after that Told gives the messages and Rows the added rows of one table. Rows
 * are compared as raw bytes or by a number at a fixed offset. The species rows come in the order
 * of their names, so a name such as "Above" is chosen to be resolved before those it takes from.
 */
#include "games/zorv/content/tests/loaded_mods.h"

#include "engine/formats/lzss.h"
#include "testkit/picture.h"
#include "testkit/sound.h"

namespace zorv::content {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ModSpecies : public LoadedMods {
protected:
  // Adds a species to the mod as a copy of Fernling.
  void Add(const std::string& mod, const std::string& name, const std::string& settings) {
    Write(mod + "/data/" + name + ".json",
          "{'add': {'species': {'" + name + "': {'copy': 'Fernling', 'text': {'name': 'X'}, " + settings + "}}}}");
  }

  // These two bytes are enough for a file to pass as a model: 340 bytes with them load, while 500
  // zero bytes are refused as no model file. The size must be above 27.
  static base::Bytes Model(std::size_t size) {
    base::Bytes model(size);
    model[0] = 1;
    model[27] = 12;
    return model;
  }
  // Clears the number at offset 24 in a copy, so that species that differ in nothing but their
  // name compare equal and the row itself stays as loaded.
  static base::Bytes WithoutName(const AddedRow* row) {
    base::Bytes bytes = row->bytes;
    base::PutNumber<std::endian::big>(std::span(bytes), 24, std::uint32_t{0});
    return bytes;
  }
  static base::Bytes Wav() { return testkit::WavFile{.data = base::Bytes(2000, 9)}.Make(); }
};

TEST_F(ModSpecies, ShareWhatComesFromOneFileAndTakeFromOthers) {
  Write("one/a.png", testkit::MakePng(testkit::DrawFace(20, 43, {9, 99, 9, 255})));
  Write("one/a.wav", Wav());
  Write("one/a.pkx", Model(340));
  Add("one", "Above", "'face': 'dee', 'model': 'dee', 'cry': 'dee'"); // which come later, by way of each other
  Add("one", "Ay", "'face': 'a.PNG', 'model': 'a.pkx', 'cry': 'a.wav'");
  // The settings are not looked up before Load, so the file has its final spelling by the time it
  // is read.
  std::filesystem::rename(home_ / "mods/one/a.png", home_ / "mods/one/a.PNG");
  Add("one", "Bee", "'face': 'a.PNG', 'model': 'a.pkx', 'cry': 'a.wav'");
  // Cee takes its cry by number and has a dex setting that the others lack, so its row differs and
  // is left out of the comparison below.
  Add("one", "Cee", "'face': 'ay', 'model': 'ay', 'cry': '#3', 'dex': 'Copy'");
  Add("one", "Dee", "'face': 'ay', 'model': 'ay', 'cry': 'ay'");
  Load({"one"});
  EXPECT_THAT(Told(), IsEmpty());
  const auto rows = Rows("vorling_data");
  ASSERT_EQ(rows.size(), 5U);
  for (const int like : {1, 2, 4}) EXPECT_EQ(WithoutName(rows[0]), WithoutName(rows[like])) << rows[like]->name;
  // All five hold the same model number, although Above reaches it in two steps: Dee, then Ay.
  for (const AddedRow* const row : rows) EXPECT_EQ(U32(row, 44), 419U) << row->name;
  EXPECT_THAT((std::vector{U16(rows[1], 12), U16(rows[2], 12)}), ElementsAre(1507, 1507));
  EXPECT_NE(U16(rows[3], 12), 1507U);
  // Five species bring two face rows, one model row and one sound file row: what comes from one
  // file is not added again for each species that uses it.
  EXPECT_EQ(Rows("zibb_face").size(), 2U);
  EXPECT_EQ(Rows("vorling_pkx_data").size(), 1U);
  EXPECT_EQ(Rows("snd_file").size(), 1U);
}

TEST_F(ModSpecies, NumberOnBehindRowsOfDataMods) {
  // One plain row for each of three tables. These take the first free numbers, and the rows made
  // from files must follow: the sound "s" gets 1507, the cries 1508 and 1509.
  Write("one/data/sounds.json",
        "{'add': {'snd_data': {'s': {'copy': '#1'}}, 'snd_file': {'f': {'copy': '#1'}}, 'zibb_face': {'z': {'copy': "
        "'#1'}}}}");
  Write("one/a.wav", Wav());
  // Other length and content than one/a.wav, so the two cries need a file row each.
  Write("two/b.wav", testkit::WavFile{.data = base::Bytes(3000, 7)}.Make());
  Write("one/a.png", testkit::MakePng(testkit::DrawFace(8, 8, {9, 99, 9, 255})));
  Add("one", "Ay", "'cry': 'a.wav', 'face': 'a.png'");
  Add("two", "Bee", "'cry': 'b.wav'");
  Load({"one", "two"});
  EXPECT_THAT(Told(), IsEmpty());
  EXPECT_THAT(RowNames("snd_data"), ElementsAre("1507 s", "1508 cry 1", "1509 cry 2"));
  EXPECT_THAT(RowNames("snd_file"), ElementsAre("516 f", "517 cry file 1", "518 cry file 2"));
  EXPECT_EQ(Rows("zibb_face")[1]->id, 521U);
  // The third sound row must point to the third file row, 518; a number counted without the data
  // mod's row "f" would be one too low.
  EXPECT_EQ(U16(Rows("snd_data")[2], 6), 518U);
  EXPECT_EQ(Rows("snd_data")[2]->mod, "two") << "each cry is its own mod's";
}

TEST_F(ModSpecies, KeepWhatTheyCopyWhenASettingIsNoGood) {
  // A side of 7 is one pixel under the smallest allowed; the test above loads a picture of 8 by 8.
  Write("one/small.png", testkit::MakePng(testkit::DrawFace(7, 100, {9, 99, 9, 255})));
  Write("one/text.png", "not a picture, though it is long enough for one");
  Write("one/text.wav", "no sound");
  // One byte less than the 340 that load in the first test.
  Write("one/short.pkx", Model(339));
  Write("one/long.pkx", Model(614401));
  base::Bytes bomb = Model(100);
  // The eight bytes are a packed file's mark and an unpacked size of 0xFFFFFFFF, which is the
  // 4294967295 in the message. The file has only 100 bytes, so the refusal has to come from the
  // size it claims.
  std::copy_n("LZSS\xFF\xFF\xFF\xFF", 8, bomb.begin());
  Write("one/bomb.pkx", bomb);
  Write("one/none.pkx", base::Bytes(500));
  Add("one", "A", "'face': 'small.png', 'model': 'short.pkx', 'cry': 'text.wav', 'dex': 'mine'");
  Add("one", "B", "'face': 'text.png', 'model': 'long.pkx', 'cry': 'gone.wav'");
  Add("one", "C", "'face': 'gone.png', 'model': 'bomb.pkx', 'cry': 'Nobody'");
  // "25a" begins like a number but must not be read as 25, and a species can't name itself as the
  // source of its cry.
  Add("one", "D", "'face': '25a', 'model': 'none.pkx', 'cry': 'D'");
  Load({"one"});
  const std::vector<std::string> told = Told();
  // One text for each of the thirteen bad settings, so one bad setting doesn't hide the next of
  // the same species. The order of the messages is left open.
  for (const char* const text :
       {"small.png must be between 8 and 4096 pixels", "text.png is not a PNG the port reads (not a PNG picture)",
        "there is no picture gone.png in the mod", "\"25a\" is not a species the game has",
        "short.pkx: it is far too small to be a model", "long.pkx: it is 614401 bytes; the game's model memory",
        "bomb.pkx: it is 4294967295 bytes", "none.pkx: it is not a Vorling model file",
        "text.wav can't be used (not a WAV file (no RIFF/WAVE header))", "there is no file gone.wav in the mod",
        "the cry of \"C\" (data/C.json line 1): \"Nobody\" is not a species", "\"D\" is not a species",
        "\"mine\" is not \"own\" or \"copy\""}) {
    EXPECT_THAT(told, Contains(HasSubstr(text)));
  }
  const auto rows = Rows("vorling_data");
  ASSERT_EQ(rows.size(), 4U);
  for (const AddedRow* const row : rows) EXPECT_EQ(WithoutName(row), WithoutName(rows[0]));
  // Only the four species are added in all tables together, so a refused file leaves no face,
  // model or sound row behind.
  EXPECT_EQ(result_.added_rows.size(), 4U);
}

TEST_F(ModSpecies, AreToldOfCirclesInWhichNobodyHasAnything) {
  // The faces go round through all three, Ay to Bee to Cee to Ay. The models go round between Ay
  // and Bee only, and Cee merely leads into that circle.
  Add("one", "Ay", "'face': 'Bee', 'model': 'Bee', 'cry': 'Bee'");
  Add("one", "Bee", "'face': 'Cee', 'model': 'Ay', 'cry': '#416'"); // itself
  Add("one", "Cee", "'face': 'Ay', 'model': 'Ay'");                 // not in the circle of the models
  Write("one/data/moves.json", R"({'add': {'moves': {
    'Do': {'copy': 'Tackle', 'text': {'name': 'd'}, 'animation_attack': 'Undo'},
    'Undo': {'copy': 'Tackle', 'text': {'name': 'a'}, 'animation': 'Do'}}}})");
  Load({"one"});
  // Each circle is told once, at the member whose setting leads back to where the search began:
  // for the faces that is Cee, which names Ay. Ay's cry leads to Bee's circle and gets no message
  // of its own.
  EXPECT_THAT(Told(),
              ElementsAre(HasSubstr("the face of \"Cee\" (data/Cee.json line 1): \"Ay\" takes its own from here"),
                          HasSubstr("the model of \"Bee\" (data/Bee.json line 1): \"Ay\" takes"),
                          HasSubstr("the cry of \"Bee\" (data/Bee.json line 1): \"#416\" takes"),
                          HasSubstr("the animation of \"Undo\" (data/moves.json line 3): \"Do\" takes")));
}

TEST_F(ModSpecies, MovesCombineAnimations) {
  // Above comes before Parts, and Parts before nothing it needs but Whole, so Above can only be
  // settled after a move further down. The rows keep the order of this text, not that of the
  // alphabet.
  Write("one/data/moves.json", R"({'add': {'moves': {
    'Above': {'copy': 'Tackle', 'text': {'name': 'd'}, 'animation': 'Parts'},
    'Whole': {'copy': 'Tackle', 'text': {'name': 'a'}, 'animation': 'Rock Toss'},
    'Parts': {'copy': 'Tackle', 'text': {'name': 'b'}, 'animation': 'Spark', 'animation_damage': 'None',
              'animation_status': 'Whole'},
    'Wrong': {'copy': 'Tackle', 'text': {'name': 'c'}, 'animation_attack': 'Nothing', 'animation_damage': 'Nobody'}}}})");
  Load({"one"});
  // Wrong has two bad names but causes one message, for the first of them.
  EXPECT_THAT(Told(), ElementsAre(HasSubstr("the animation_attack of \"Wrong\"")));
  const auto moves = Rows("waza_data");
  // Above and Parts share the combined animation 373, Whole has the plain 5, and Wrong keeps 1
  // because its settings are refused.
  EXPECT_THAT((std::vector{U32(moves[0], 48), U32(moves[1], 48), U32(moves[2], 48), U32(moves[3], 48)}),
              ElementsAre(373, 5, 373, 1));
  // Three 16-bit numbers, high byte first, for attack, damage and status: 6 from Spark, 0xFFFF for
  // None, and 5, which Whole holds in its own row.
  EXPECT_EQ(Rows("waza_wzx_data").at(0)->bytes, (base::Bytes{0, 6, 0xFF, 0xFF, 0, 5}));
}

} // namespace
} // namespace zorv::content

/*
 * Runs the game's rules on small mods in a scratch folder and compares the codes and places of the
 * findings. The fixture writes mod.json before each of its tests. A test then adds files and calls
 * Check for the whole checker, or calls a single rule when only that rule's findings should count.
 * A disc is opened only where the game's loader has to try the mod.
 */
#include "games/zorv/modrules/rules.h"

#include "engine/modcheck/check.h"
#include "engine/modcheck/tests/findings.h"
#include "platform/disc/disc.h"
#include "testkit/game_disc.h"
#include "testkit/scratch.h"
#include "testkit/script.h"
#include "testkit/sound.h"

#include <gmock/gmock.h>

namespace zorv::modrules {
namespace {

using engine::modcheck::Places;
using engine::modcheck::Report;
using engine::modcheck::TextOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ModRules : public testing::Test {
protected:
  void SetUp() override { Write("mod.json", R"({"id": "demo", "game": "zorv"})"); }

  void Write(const std::string& file, std::string_view text) { scratch_.Write("mod/" + file, text); }
  void Write(const std::string& file, const base::Bytes& bytes) { scratch_.Write("mod/" + file, bytes); }

  Report Check(const engine::mods::LoadOptions* load = nullptr) {
    // CheckMod gets a pointer to the rules, so they need a variable that lives until it returns.
    const auto rules = Rules();
    return engine::modcheck::CheckMod({.folder = scratch_ / "mod", .rules = &rules, .load = load});
  }

  std::vector<std::string> StoryFault(const base::Bytes& bytes) {
    Report report;
    // The path "f" isn't that of the module with the tables, so the bytes are judged as a script
    // or a model.
    Rules().check_story_file("f", bytes, report);
    return Places(report);
  }

  testkit::ScratchFolder scratch_;
};

TEST(SaveMarks, ComeBehindTheFlagsOfMods) {
  engine::mods::DataCatalog tables;
  // The table has one row, numbered 0, and the mod adds flag 1. The first free number for a mark
  // is therefore 2.
  tables.tables = {{.name = "flag_data", .row_count = 1}};
  std::vector<engine::mods::AddedRow> rows = {{.table = "vorling_data", .name = "Egg", .settings = {{"dex", "own"}}},
                                              {.table = "flag_data", .id = 1, .row = 1, .name = "met"}};
  engine::mods::RowsJob job{.rows = &rows, .catalog = &tables};
  Rules().build_marks(job);
  // One new creature adds two rows behind the two that were there, and the first of them is its
  // seen mark.
  ASSERT_EQ(rows.size(), 4U);
  EXPECT_EQ(rows[2].name + " " + std::to_string(rows[2].id), "seen mark of Egg 2");
}

TEST_F(ModRules, JudgeScriptsAndModels) {
  // Three bytes are too few for the script's tag and for a model, so nothing is said.
  EXPECT_THAT(StoryFault({'T', 'C', 'O'}), IsEmpty());
  EXPECT_THAT(StoryFault(testkit::MakeScript(testkit::SmallScript())), IsEmpty());
  // Has the right tag and only zeros behind it. At 64 bytes it is below the least size of a model,
  // so the script check alone speaks.
  base::Bytes script(64);
  std::copy_n("TCOD", 4, script.begin());
  EXPECT_THAT(StoryFault(script), ElementsAre("script-invalid f"));

  const auto model = [](std::size_t size, std::uint32_t archive, std::uint8_t animations) {
    base::Bytes bytes(size);
    base::PutNumber<std::endian::big>(std::span(bytes), 0, archive);
    // The low byte of the big-endian count at byte 26; the high byte stays 0.
    bytes[27] = animations;
    return bytes;
  };
  constexpr std::uint32_t kMost = 614'400;
  // Exactly at both limits: 614,400 bytes are allowed, and the archive with its header of 340
  // fills the file. The next line asks for one byte more than there is.
  EXPECT_THAT(StoryFault(model(kMost, kMost - 340, 12)), IsEmpty());
  EXPECT_THAT(StoryFault(model(kMost, kMost - 339, 12)), ElementsAre("model-invalid f"));
  // The smallest file that is checked as a model. In 32 bits 0xFFFFFFFF + 340 would wrap to 339,
  // less than 513, and the fault would go unseen.
  EXPECT_THAT(StoryFault(model(513, 0xFFFFFFFF, 12)), ElementsAre("model-invalid f"));
  EXPECT_THAT(StoryFault(model(kMost + 1, 1, 12)), ElementsAre("model-too-big f"));
  // Without the 12 animations, the first number must equal the file's size for the limit to apply.
  // In the next line neither sign is there, so a large file of another kind passes.
  EXPECT_THAT(StoryFault(model(kMost + 1, kMost + 1, 0)), ElementsAre("model-too-big f"));
  EXPECT_THAT(StoryFault(model(kMost + 1, 1, 0)), IsEmpty());
}

TEST_F(ModRules, WantTheFilesOfNewSpecies) {
  Write("textures/faces/a.png", "");
  // Moss's cry ends in .dat and is passed over. Fern's two paths lead to files that exist, but one
  // climbs out of the mod and the other is absolute, so both must be reported.
  const std::string rows = R"({"add": {"vorling": {"Moss": {
    "face": "textures/faces/a.png",
    "model": "models/gone.pkx", "cry": "x.dat"},
    "Fern": {"face": "../mod/textures/faces/a.png", "cry": ")" +
                           (scratch_ / "mod/sounds/a.wav").string() + "\"}}}}";
  Write("data/a.json", rows);
  Write("sounds/a.wav", testkit::WavFile{.data = base::Bytes(100)}.Make());
  // The ending in capitals still counts as a picture, and the report shows the game's folder in
  // capitals.
  Write("games/gqve01/data/a.json", R"({"add": {"vorling_data": {"Moss": {"face": "gone.PNG"}}}})");
  // The folder of another game, so its absent picture gives no finding.
  Write("games/tessiv/data/a.json", R"({"add": {"vorling_data": {"Moss": {"face": "gone.png"}}}})");
  Report report;
  const auto rules = Rules();
  const engine::modcheck::Options options = {.folder = scratch_ / "mod"};
  // Runs the one check by itself, so findings from the rest of the checker can't mix in.
  rules.extras[0].run({options, report.manifest}, report);
  EXPECT_THAT(Places(report), ElementsAre("cry-missing data/a.json:4", "face-missing data/a.json:4",
                                          "face-missing games/GQVE01/data/a.json:1", "model-missing data/a.json:3"));
}

TEST_F(ModRules, CallNoFileIgnoredThatAListNames) {
  Write("data/a.json", R"({"add": {"species": {"Moss": {"copy": 1, "model": "models/moss.pkx"}}}})");
  Write("sounds/songs.json", R"({"songs": [{"name": "tune", "file": "tune.wav"}]})");
  Write("models/moss.pkx", "a model");
  // Named by no list with its full path, but it is the same file behind a game folder, so it
  // counts as named too. The next one, old.pkx, is named nowhere and must stay in the report.
  Write("games/zorv/models/moss.pkx", "its own");
  Write("models/old.pkx", "left over");
  Write("tune.wav", testkit::WavFile{.data = base::Bytes(100)}.Make());
  EXPECT_THAT(Places(Check()), ElementsAre("unknown-kind models/old.pkx"));
}

TEST_F(ModRules, JudgeBattleEffects) {
  Write("battle/good.json", R"({"moves": {"Tackle": {"effects": [{"status": "burn"}]}, "Spark": {"crit": "always"}},
                                "abilities": {"Mossy": {"acts_as": "Fern"}}})");
  EXPECT_THAT(Places(Check()), IsEmpty());
  Write("battle/more/bad.json", "{\"moves\": {\n\"Tackle\": {\"effects\": [\n{\"status\": \"sad\"}]}}}");
  const Report report = Check();
  EXPECT_THAT(Places(report), ElementsAre("battle-effects battle/more/bad.json"));
  EXPECT_THAT(TextOf(report, "battle-effects"), HasSubstr("demo: battle/more/bad.json line 3: unknown status (sleep"));
}

TEST_F(ModRules, JudgeObjectsAndSounds) {
  Write("objects/M1_town.json", "{\n\"people\": 5}");
  // As broken as the file above, but objects/ is searched without its subfolders, so it gives no
  // finding.
  Write("objects/deep/a.json", "{\n\"people\": 5}");
  Write("texts/M1_town.json", "{}");
  Write("games/zorv/texts/M1_town.json", "{}");
  // Two bytes make a sample, so this is 240,000 samples or exactly 30 seconds. The next file is
  // one sample longer and gets the warning.
  Write("sounds/short.wav", testkit::WavFile{.rate = 8000, .data = base::Bytes(2 * 30 * 8000)}.Make());
  Write("sounds/long.wav", testkit::WavFile{.rate = 8000, .data = base::Bytes(2 * (30 * 8000 + 1))}.Make());
  Write("sounds/bad.wav", "RIFF");
  Write("sounds/effects.json", R"({"effects": [
    {"file": "short.wav", "fx": 1},
    {"file": "sounds/long.wav", "sample": 1},
    {"file": "bad.wav", "fx": 1, "sample": 2},
    {"file": "../sounds/short.wav", "fx": 3.5},
    {"fx": 1},
    5]})");
  Write("sounds/songs.json", R"({"songs": [
    {"file": "long.wav", "name": "a"},
    {"file": "long.wav", "name": "a"},
    {"file": "long.wav", "name": "a b"},
    {"file": "long.wav"}]})");
  Write("games/zorv/sounds/songs.json", R"({"songs": []})");
  EXPECT_THAT(Places(Check()),
              ElementsAre("objects-invalid objects/M1_town.json:2", "sound-long sounds/effects.json:3",
                          "sound-missing sounds/effects.json:5", "sound-unreadable sounds/effects.json:4",
                          "sounds-empty games/zorv/sounds/songs.json:1", "sounds-invalid sounds/effects.json:4",
                          "sounds-invalid sounds/effects.json:5", "sounds-invalid sounds/effects.json:6",
                          "sounds-invalid sounds/effects.json:7", "sounds-invalid sounds/songs.json:3",
                          "sounds-invalid sounds/songs.json:4", "sounds-invalid sounds/songs.json:5",
                          "texts-place games/zorv/texts/M1_town.json"));
}

TEST_F(ModRules, LetTheGamesLoaderTryTheMod) {
  const std::filesystem::path disc = scratch_ / "game.iso";
  const std::filesystem::path tessiv = scratch_ / "tessiv.iso";
  MakeDiscImage(testkit::GameDisc()).Write(disc);
  MakeDiscImage(testkit::TessivDisc()).Write(tessiv);
  Write("data/moves.json", "{\"moves\": {\"#1\": {\"pp\": 5,\n\"no such field\": 1}}, \"add\": {\"moves\": {\"Leaf "
                           "Storm\": {\"copy\": 1}}}}");
  Write("battle/a.json", "{\"moves\": {\"Tackle\": {}, \"leaf storm\": {},\n\"Tackel\": {}}}");

  engine::mods::LoadOptions load;
  std::string error;
  ASSERT_TRUE(OpenDisc(disc, load, error)) << error;
  EXPECT_EQ(load.disc.game, "GQVE01");
  const Report report = Check(&load);
  CloseDisc();
  EXPECT_TRUE(report.loader_ran);
  EXPECT_THAT(Places(report), ElementsAre("battle-effects battle/a.json", "game-loader", "game-loader",
                                          "game-loader data/moves.json:2"));
  EXPECT_THAT(TextOf(report, "battle-effects"), HasSubstr("line 2: no move called \"Tackel\""));
  EXPECT_THAT(TextOf(report, "game-loader"), HasSubstr("has no field \"no such field\""));

  ASSERT_TRUE(OpenDisc(tessiv, load, error)) << error;
  EXPECT_EQ(load.disc.game, "GQVE01#tessiv");
  // The other game's disc is still open here. The failed call must leave no disc open, not even
  // that one, as the empty id below shows.
  EXPECT_FALSE(OpenDisc(scratch_ / "gone.iso", load, error));
  EXPECT_NE(error, "");
  EXPECT_STREQ(PortDisc_GameId(), "");
}

TEST_F(ModRules, ReadEachSoundOnceAndWithinABudget) {
  // At one sample a second and two bytes a sample, 2280 bytes last 19 minutes, so the files stay
  // tiny.
  const base::Bytes nineteen_minutes = testkit::WavFile{.rate = 1, .data = base::Bytes(2 * 19 * 60)}.Make();
  for (const std::string name : {"a", "b", "c", "d"}) Write("sounds/" + name + ".wav", nineteen_minutes);
  const auto check = [&](std::initializer_list<std::string> files) {
    std::string list;
    // Each entry begins with a comma, and substr(1) below drops the first one. The list of files
    // therefore can't be empty.
    for (const std::string& file : files) list += R"(,{"fx": 1, "file": ")" + file + "\"}";
    Write("sounds/effects.json", R"({"effects": [)" + list.substr(1) + "]}");
    return Check();
  };
  // Five entries, but only two files, which last 38 minutes. Counted by entry they would last 95
  // and break the limit of an hour.
  EXPECT_FALSE(check({"a.wav", "./a.wav", "sounds/a.wav", "sounds//a.wav", "b.wav"}).Has("sound-unreadable"));
  // Three files last 57 minutes and fit; the fourth would make it 76, so only d.wav is refused.
  EXPECT_THAT(TextOf(check({"a.wav", "b.wav", "c.wav", "d.wav"}), "sound-unreadable"),
              testing::StartsWith("\"d.wav\" can't be read as a sound (the sound effects of a mod may last an hour"));
}

TEST_F(ModRules, AStoppedCheckNeverPasses) {
  Write("sounds/a.ogg", testkit::SmallOgg());
  Write("sounds/songs.json", R"({"songs": [{"name": "a", "file": "a.ogg"}]})");
  const auto rules = Rules();
  int left = 0;
  // `allowed` is how many times the stop question is answered with no. Each round stops the check
  // one question later, and the loop ends with the first round that has answers left over, so each
  // point where the check asks has been tried.
  for (int allowed = 0; left <= 0; ++allowed) {
    left = allowed;
    const Report report =
        engine::modcheck::CheckMod({.folder = scratch_ / "mod", .rules = &rules, .stop = [&] { return --left < 0; }});
    // Below 0 means that a question was answered with yes. At exactly 0 the answers just sufficed,
    // and the check must count as finished.
    EXPECT_EQ(report.Has("stopped"), left < 0) << allowed;
    EXPECT_EQ(report.ExitCode(false), left < 0 ? 1 : 0) << allowed;
  }
}

} // namespace
} // namespace zorv::modrules

/*
 * Writes an installed mod and its new version into a scratch folder, runs Analyse over both and
 * checks what the update does to saves: whether it affects them, which texts it gives and which
 * saves refuse it. Data goes through Write, then Judge, which reads the mods again and runs the
 * analysis; Compare does both for a pair of data files. The update, the saves and the files on
 * disk stay as they are between calls within a test, so later steps build on earlier ones. The
 * last test checks apart from this how saved records are searched for a mod.
 */
#include "engine/modupdate/saves.h"

#include "engine/formats/fsys_write.h"
#include "engine/playthrough/record.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modupdate {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

// "Moves" has a capital here while other texts say "moves"; the cases that pair the two still
// expect the rows to match, so the case of a table name must not count.
constexpr char kAdded[] = R"({"add": {"Moves": {"Punch": {}, "Kick": {"label": "a/hook"}}, "flags": {"met": {}}}})";

class Analysis : public testing::Test {
protected:
  // Both texts go to data/a.JSON of their folders and replace what the last call left there. Other
  // files written before, such as a games folder, stay and still count.
  Change Compare(const std::string& before, const std::string& after, const std::string& old_namespace = "ann",
                 const std::string& new_namespace = "ann") {
    Write("mods/demo", before, R"(, "label_namespace": ")" + old_namespace + "\"");
    Write("new", after, R"(, "label_namespace": ")" + new_namespace + "\"");
    return Judge();
  }

  // The mods are searched anew so that manifests written since the last call are seen. The answers
  // go back to kAsks first, or a refusal from an earlier call could be taken for one of this call.
  Change Judge(const std::function<bool()>& stop = {}) {
    std::vector<mods::Message> unused;
    update_.installed = mods::FindMods(scratch_ / "mods", unused);
    for (Playthrough& playthrough : playthroughs_) playthrough.answer = Playthrough::kAsks;
    return Analyse(update_, playthroughs_, stop);
  }

  bool IsRefused(std::size_t playthrough = 0) const {
    return playthroughs_[playthrough].answer == Playthrough::kRefuses;
  }

  void Write(const std::string& folder, const std::string& data, const std::string& more = "") {
    // The new version must carry the id of the mod it replaces, so "new" gives "demo", while
    // "mods/other" gives "other".
    const std::string id = folder == "new" ? "demo" : folder.substr(folder.find('/') + 1);
    // What comes in through "more" is put right behind the id, so it has to begin with a comma.
    scratch_.Write(folder + "/mod.json",
                   R"({"game": ["zorv", "tessiv"], "name": "N", "id": ")" + id + "\"" + more + "}");
    // The ending is in capitals on purpose: the rows must be found in such a file too.
    scratch_.Write(folder + "/data/a.JSON", data);
  }

  testkit::ScratchFolder scratch_;
  // The new version lies outside "mods", so FindMods doesn't come across a second mod with the id
  // "demo".
  Update update_ = {
      .old_folder = scratch_ / "mods/demo", .new_folder = scratch_ / "new", .list = {.entries = {{"demo", true}}}};
  std::vector<Playthrough> playthroughs_ = {{.place = "Save 1", .title = "Ann", .mods = {"demo"}}};
};

TEST_F(Analysis, TellsWhatBecomesOfAddedRows) {
  // The order matters, as the value is also the number of texts expected: none for kNothing, one
  // for kGoesOn, two for kIsAdjusted. kRefused is 3 and is capped at two below.
  enum { kNothing, kGoesOn, kIsAdjusted, kRefused };
  const std::string added = kAdded;
  const std::string punch = R"({"add": {"moves": {"Punch": {}}}})";
  // Punch moves from the first place to the second. With the same label namespace on both sides a
  // save can be adjusted to that; with no namespace, or a changed one, it is refused.
  const std::string kick_first = R"({"add": {"moves": {"Kick": {}, "Punch": {}}}})";
  // Rows added behind the old ones leave their places alone, and a key like "_why" is a remark
  // that takes no place. A new flag ahead of an old one is refused even where the namespace stays
  // the same, unlike a new move.
  const struct {
    const char* what;
    std::string before, after;
    int verdict;
    const char* old_namespace = "ann";
    const char* new_namespace = "ann";
  } cases[] = {
      {"the same", added, added, kNothing},
      {"more at the end, and rows that no save knows", added,
       R"({"add": {"floors": {"lab": {}}, "moves": {"Punch": {}, "Kick": {"label": "a/hook"}, "New": {}},
                   "flags": {"met": {}, "left": {}}}})",
       kGoesOn},
      {"a remark less", R"({"add": {"moves": {"_why": "x", "Punch": {}}}})", punch, kGoesOn},
      {"other places", punch, kick_first, kIsAdjusted},
      {"other places without labels", punch, kick_first, kRefused, "", ""},
      {"another namespace", punch, punch, kNothing, "ann", "bob"},
      {"another namespace and place", punch, kick_first, kRefused, "ann", "bob"},
      {"a row less", added, punch, kRefused},
      {"a flag before the old one", added,
       R"({"add": {"moves": {"Punch": {}, "Kick": {"label": "a/hook"}}, "flags": {"new": {}, "met": {}}}})", kRefused},
      {"no JSON", added, "{", kRefused},
  };
  for (const auto& test : cases) {
    const Change change = Compare(test.before, test.after, test.old_namespace, test.new_namespace);
    // Going on without a change of places still counts as affecting saves; just a kNothing case
    // leaves this false.
    EXPECT_EQ(change.affects_saves, test.verdict != kNothing) << test.what;
    EXPECT_EQ(IsRefused(), test.verdict == kRefused) << test.what;
    EXPECT_THAT(change.texts, SizeIs(std::min<int>(test.verdict, 2))) << test.what;
  }
}

TEST_F(Analysis, SeesWhichFileCountsUntilItIsStopped) {
  // For this save's game the file takes the place of data/a.JSON, which has the same path below
  // the mod's folder. The new version then adds no rows there, though both common files are alike.
  scratch_.Write("new/games/zorv/data/a.JSON", std::string("{}"));
  Compare(kAdded, kAdded);
  EXPECT_TRUE(IsRefused());
  // The files are the same as in the refusal above. Being stopped at once, the analysis reports no
  // effect and leaves the answer at the kAsks that Judge has set.
  EXPECT_FALSE(Judge([] { return true; }).affects_saves);
  EXPECT_FALSE(IsRefused());
}

TEST_F(Analysis, JudgesEachSaveWithItsOwnGameAndMods) {
  // The list has "other" off, so the second save can pass just because its own mods name it.
  update_.list.entries = {{"demo", true}, {"other", false}};
  Write("mods/other", "{}");
  Write("mods/demo", kAdded);
  Write("new", kAdded, R"(, "requires": ["other"])");
  // The folder is written in capitals and the third save's game ends in "#tessiv"; they have to
  // match all the same. The empty file takes away the rows for that game alone.
  scratch_.Write("new/games/TESSIV/data/a.JSON", std::string("{}"));
  playthroughs_ = {{.place = "1", .title = "", .game = "GQVE01", .mods = {"demo"}},
                   {.place = "2", .title = "", .game = "GQVE01", .mods = {"demo", "other"}},
                   {.place = "3", .title = "", .game = "GQVE01#tessiv", .mods = {"demo", "other"}}};
  const Change change = Judge();
  // The first save lacks "other", which the new version needs. The second has it and keeps its
  // rows. The third has it too, but loses its rows to the empty file for its game.
  EXPECT_TRUE(IsRefused(0) && !IsRefused(1) && IsRefused(2));
  EXPECT_THAT(change.texts, Contains("The mod \"N\" needs the mod \"other\", which is not on (or can't be used). \"N\" "
                                     "is not used."));
}

TEST_F(Analysis, AsksWhetherTheGameUsesTheNewVersion) {
  update_.list.entries = {{"other", true}, {"demo", true}};
  playthroughs_[0].mods = {"demo", "other"};
  playthroughs_[0].game = "GQVE01";
  Write("mods/demo", kAdded);
  Write("mods/other", "{}");
  // Every one of these keeps the new version from being used: a mod that isn't there, a conflict
  // with one that is on, a partner that is missing, another game, and a version that "other"
  // doesn't state. The "game" here comes second in the manifest, after the one from Write, and has
  // to win.
  for (const char* more : {R"("requires": ["gone"])", R"("conflicts": ["other"])", R"("only_with": ["gone"])",
                           R"("game": "brimhall")", R"("requires": ["other >= 2"])"}) {
    Write("new", kAdded, std::string(", ") + more);
    // The data is unchanged, so the loss of rows comes from the new version not being used, and
    // both facts are told.
    EXPECT_THAT(Judge().texts, ElementsAre(HasSubstr("not used"), HasSubstr("Rows that mods added"))) << more;
    EXPECT_TRUE(IsRefused()) << more;
  }

  // Without the disc nobody can tell that these aren't pictures.
  scratch_.Write("mods/pictures/mod.json",
                 R"({"game": ["zorv", "tessiv"], "name": "P", "id": "pictures", "applies": "any_time"})");
  scratch_.Write("mods/pictures/fsys/faces.fsys/one", std::string("x"));
  Write("new", kAdded, R"(, "requires": ["pictures"])");
  // The save doesn't name "pictures". As that mod applies at any time, the list decides whether it
  // is there, and with it whether the need of "demo" is met.
  for (const bool is_on : {true, false}) {
    update_.list.entries = {{"pictures", is_on}, {"demo", true}};
    Judge();
    EXPECT_EQ(IsRefused(), !is_on);
  }

  constexpr std::uint32_t kPicture = 9, kTable = 5;
  // Calls just kPicture a matter of looks, so that the disc file's type decides how "pictures" is
  // judged. The update holds a pointer to these rules, so they must live as long as Judge is
  // called with it.
  const modcheck::GameRules rules{.looks_or_sound = [](const auto&, int type) { return type == int{kPicture}; }};
  update_.rules = &rules;
  update_.list.entries = {{"pictures", true}, {"demo", true}};
  // A second save that differs in its game alone, to show that the disc below is not used for it.
  playthroughs_.push_back(playthroughs_[0]);
  playthroughs_[1].game = "GQVE01#tessiv"; // which has a disc of its own
  for (const std::uint32_t type : {kPicture, kTable}) {
    // The archive and its member carry the names used in the mod's folder, "faces.fsys" and "one",
    // so the type can be looked up. With kPicture the mod may come and go and "demo" has what it
    // needs; with kTable the first save is refused.
    update_.disc = {.game = "GQVE01", .files = {"faces.fsys"}, .read = [&](const std::string&, base::Bytes& out) {
                      out = formats::MakeFsys(1, std::vector<formats::FsysMember>{{.type = type, .name = "one"}});
                      return true;
                    }};
    Judge();
    EXPECT_EQ(IsRefused(), type == kTable);
    EXPECT_FALSE(IsRefused(1));
  }
}

// Both versions apply at a restart, so the list decides and not the save. The save names no mods,
// yet loses the rows while the list has "demo" on; once it is off there is nothing to lose.
TEST_F(Analysis, CountsAModThatMayComeAndGoAsTheListHasIt) {
  Write("mods/demo", kAdded, R"(, "applies": "restart")");
  Write("new", "{}", R"(, "applies": "restart")");
  playthroughs_[0].mods.clear();
  Judge();
  EXPECT_TRUE(IsRefused());
  update_.list.entries = {{"demo", false}};
  Judge();
  EXPECT_FALSE(IsRefused());
}

// One more flag at the end moves those that the game makes itself, and those of mods further down the list.
TEST_F(Analysis, KnowsWhatElseAnUpdateMoves) {
  const std::string species = R"({"add": {"species": {"Egg": {"copy": 1, "dex": "own"}}, "flags": {"met": {}}}})";
  const std::string one_more =
      R"({"add": {"species": {"Egg": {"copy": 1, "dex": "own"}}, "flags": {"met": {}, "left": {}}}})";
  // The old version is the same each time, so the answer depends on the new text, the rules and
  // the files that earlier steps left.
  const auto is_refused = [&](const std::string& after) {
    Compare(species, after);
    return IsRefused();
  };
  // Without rules nothing comes behind the mod's flags, so one more at the end moves nothing.
  EXPECT_FALSE(is_refused(one_more));
  modcheck::GameRules rules;
  // Plays the part of the game, which puts a flag of its own behind those of the mods. One flag
  // and one species with "dex" give it the id 1 + 1 = 2; the added flag "left" makes that 2 + 1 =
  // 3, and a save that knows 2 no longer fits.
  rules.build_marks = [](mods::RowsJob& job) {
    const auto has_own_mark = [](const mods::AddedRow& row) { return row.settings.contains("dex"); };
    const auto marks = std::ranges::count_if(*job.rows, has_own_mark);
    const auto flags = std::ranges::count(*job.rows, "flag_data", &mods::AddedRow::table);
    if (marks == 0) return;
    job.rows->push_back(
        {.table = "flag_data", .id = static_cast<std::uint32_t>(flags + marks), .name = "seen", .mod = "demo"});
  };
  update_.rules = &rules;
  EXPECT_TRUE(is_refused(one_more));
  // Flags and "dex" are as before; just the type of "copy" differs, and that is enough for a
  // refusal.
  EXPECT_TRUE(is_refused(R"({"add": {"species": {"Egg": {"copy": true, "dex": "own"}}, "flags": {"met": {}}}})"));
  // Names Egg once more without "dex". Flags and marks are still one each, so the id made above
  // stays 2. The file remains for the rest of the test.
  scratch_.Write("new/data/b.json", std::string(R"({"add": {"species": {"Egg": {}}}})"));
  EXPECT_FALSE(is_refused(species)); // only one of them has marks of its own
  // From here on no flag of the game's own is added, so a refusal comes from the other mod's flag.
  update_.rules = nullptr;

  Write("mods/other", R"({"add": {"flags": {"door": {}}}})");
  playthroughs_[0].mods = {"demo", "other"};
  // "other" is first, so its flag "door" has its place before those of "demo", and a flag added at
  // the end of "demo" can't move it.
  update_.list.entries = {{"other", true}, {"demo", true}};
  EXPECT_FALSE(is_refused(one_more));
  // Now "door" comes after the flags of "demo" and is pushed on by "left". The save names its mods
  // in the same order both times; the list's order makes the difference.
  update_.list.entries = {{"demo", true}, {"other", true}};
  EXPECT_TRUE(is_refused(one_more));
}

// The old script is there for GQVE01 alone and the new one for every game, with the same content.
// Looked at for GQVE01 nothing changes; the text comes from the games that had no script before.
TEST_F(Analysis, ComparesTheFilesOfEachGame) {
  scratch_.Write("mods/demo/games/GQVE01/scripts/a.luau", std::string("x"));
  scratch_.Write("new/scripts/a.luau", std::string("x"));
  EXPECT_THAT(Compare(kAdded, kAdded).texts, ElementsAre("It changes scripts."));
}

TEST(Playthroughs, ThatUseAMod) {
  const testkit::ScratchFolder scratch;
  // Writes the same file again when the name is the same. The mod entry says "Demo" and 1.0, the
  // numbers say "demo" and 0.9, so the version found tells which of the two was used, and the
  // search must overlook case.
  const auto write = [&](const std::string& name, mods::Applies applies, bool numbers, const std::string& trainer) {
    playthrough::Setup setup;
    setup.mods.push_back({.id = "Demo", .name = "Demo", .version = "1.0", .applies = applies});
    if (numbers) setup.mod_data.push_back({.mod = "demo", .version = "0.9", .values = {{"streak", 3}}});
    setup.save.trainer = trainer;
    scratch.Write("card/playthroughs/" + name, playthrough::ToJson(setup));
  };
  // Puts the one match into a text as place/title/version, with "/numbers" when the save keeps
  // numbers of the mod; an empty text means that no save was found.
  const auto find = [&] {
    const std::vector<Playthrough> found = PlaythroughsUsing({{"Main", scratch / "card", ""}}, "demo");
    EXPECT_LE(found.size(), 1U);
    return found.empty() ? ""
                         : found[0].place + "/" + found[0].title + "/" + found[0].version +
                               (found[0].keeps_numbers ? "/numbers" : "");
  };
  // A mod that applies at any time and left nothing in the save doesn't bind it.
  write("a.json", mods::Applies::AnyTime, false, "Ann");
  EXPECT_EQ(find(), "");
  // The numbers alone make the save count, and the version is then the one they were written with.
  write("a.json", mods::Applies::AnyTime, true, "Ann");
  EXPECT_EQ(find(), "Main/Ann/0.9/numbers");
  // Here the mod entry binds the save itself, so its 1.0 goes before the 0.9 of the numbers. With
  // no trainer name the title falls back to the file name, "a".
  write("a.json", mods::Applies::NewPlaythrough, true, "");
  EXPECT_EQ(find(), "Main/a/1.0/numbers");
  // Stays beside a.json to the end: a file that can't be read is passed over and must not hide the
  // good one.
  scratch.Write("card/playthroughs/b.json", std::string("no record"));
  write("a.json", mods::Applies::NewPlaythrough, false, "Ann");
  EXPECT_EQ(find(), "Main/Ann/1.0");

  // The mod's rows bind the save, though the mod may come and go.
  playthrough::Setup setup;
  setup.mods.push_back({.id = "Demo", .name = "Demo", .version = "2", .applies = mods::Applies::Restart});
  setup.added_rows.push_back({.mod = "demo", .table = "waza_data", .name = "Kick"});
  scratch.Write("card/playthroughs/a.json", playthrough::ToJson(setup));
  EXPECT_EQ(find(), "Main/a/2");
}

} // namespace
} // namespace engine::modupdate

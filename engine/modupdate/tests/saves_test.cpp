#include "engine/modupdate/saves.h"

#include "engine/playthrough/record.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modupdate {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

constexpr char kAdded[] = R"({"add": {"Moves": {"Punch": {}, "Kick": {"label": "a/hook"}}, "flags": {"met": {}}}})";

class Analysis : public testing::Test {
protected:
  Change Compare(const std::string& before, const std::string& after, const std::string& old_namespace = "ann",
                 const std::string& new_namespace = "ann") {
    Write("old", before, old_namespace);
    Write("new", after, new_namespace);
    return Analyse(update_);
  }

  void Write(const std::string& mod, const std::string& data, const std::string& label_namespace) {
    scratch_.Write(mod + "/mod.json",
                   R"({"id": "demo", "game": "zorv", "label_namespace": ")" + label_namespace + "\"}");
    scratch_.Write(mod + "/data/a.JSON", data);
  }

  testkit::ScratchFolder scratch_;
  Update update_ = {.old_folder = scratch_ / "old", .new_folder = scratch_ / "new", .mods = {scratch_ / "old"}};
};

TEST_F(Analysis, TellsWhatBecomesOfAddedRows) {
  enum { kNothing, kGoesOn, kIsAdjusted, kRefused };
  const std::string added = kAdded;
  const std::string punch = R"({"add": {"moves": {"Punch": {}}}})";
  const std::string kick_first = R"({"add": {"moves": {"Kick": {}, "Punch": {}}}})";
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
    EXPECT_EQ(change.affects_saves, test.verdict != kNothing) << test.what;
    EXPECT_EQ(change.breaks_saves, test.verdict == kRefused) << test.what;
    EXPECT_THAT(change.texts, SizeIs(std::min<int>(test.verdict, 2))) << test.what;
  }
}

TEST_F(Analysis, SeesWhichFileCountsUntilItIsStopped) {
  scratch_.Write("new/games/zorv/data/a.JSON", std::string("{}"));
  EXPECT_TRUE(Compare(kAdded, kAdded).breaks_saves);
  EXPECT_FALSE(Analyse(update_, [] { return true; }).affects_saves);
}

// One more flag at the end moves those that the game makes itself, and those of mods further down the list.
TEST_F(Analysis, KnowsWhatElseAnUpdateMoves) {
  const std::string species = R"({"add": {"species": {"Egg": {"dex": "own"}}, "flags": {"met": {}}}})";
  const std::string one_more = R"({"add": {"species": {"Egg": {"dex": "own"}}, "flags": {"met": {}, "left": {}}}})";
  EXPECT_FALSE(Compare(species, one_more).breaks_saves);
  modcheck::GameRules rules;
  rules.build_marks = [](mods::RowsJob& job) {
    const auto flags = std::ranges::count(*job.rows, "flag_data", &mods::AddedRow::table);
    if (std::ranges::none_of(*job.rows, [](const auto& row) { return row.settings.contains("dex"); })) return;
    job.rows->push_back({.table = "flag_data", .id = static_cast<std::uint32_t>(flags), .name = "seen", .mod = "demo"});
  };
  update_.rules = &rules;
  EXPECT_TRUE(Compare(species, one_more).breaks_saves);
  update_.rules = nullptr;

  Write("other", R"({"add": {"flags": {"door": {}}}})", "");
  scratch_.Write("other/mod.json", std::string(R"({"id": "other", "game": "zorv"})"));
  update_.mods = {scratch_ / "other", scratch_ / "old"};
  EXPECT_FALSE(Compare(species, one_more).breaks_saves);
  update_.mods = {scratch_ / "old", scratch_ / "other"};
  EXPECT_TRUE(Compare(species, one_more).breaks_saves);
}

TEST_F(Analysis, ComparesTheFilesOfEachGame) {
  scratch_.Write("old/games/GQVE01/scripts/a.luau", std::string("x"));
  scratch_.Write("new/scripts/a.luau", std::string("x"));
  EXPECT_THAT(Compare(kAdded, kAdded).texts, ElementsAre("It changes scripts."));
}

TEST(Playthroughs, ThatUseAMod) {
  const testkit::ScratchFolder scratch;
  const auto write = [&](const std::string& name, mods::Applies applies, bool numbers, const std::string& trainer) {
    playthrough::Setup setup;
    setup.mods.push_back({.id = "Demo", .name = "Demo", .version = "1.0", .applies = applies});
    if (numbers) setup.mod_data.push_back({.mod = "demo", .version = "0.9", .values = {{"streak", 3}}});
    setup.save.trainer = trainer;
    scratch.Write("card/playthroughs/" + name, playthrough::ToJson(setup));
  };
  const auto find = [&] {
    const std::vector<Playthrough> found = PlaythroughsUsing({{"Main", scratch / "card"}}, "demo");
    EXPECT_LE(found.size(), 1U);
    return found.empty() ? ""
                         : found[0].place + "/" + found[0].title + "/" + found[0].version +
                               (found[0].keeps_numbers ? "/numbers" : "");
  };
  write("a.json", mods::Applies::AnyTime, false, "Ann");
  EXPECT_EQ(find(), "");
  write("a.json", mods::Applies::AnyTime, true, "Ann");
  EXPECT_EQ(find(), "Main/Ann/0.9/numbers");
  write("a.json", mods::Applies::NewPlaythrough, true, "");
  EXPECT_EQ(find(), "Main/a/1.0/numbers");
  scratch.Write("card/playthroughs/b.json", std::string("no record"));
  write("a.json", mods::Applies::NewPlaythrough, false, "Ann");
  EXPECT_EQ(find(), "Main/Ann/1.0");
}

} // namespace
} // namespace engine::modupdate

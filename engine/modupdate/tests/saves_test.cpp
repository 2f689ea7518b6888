#include "engine/modupdate/saves.h"

#include "engine/playthrough/record.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modupdate {
namespace {

using testing::ElementsAre;
using testing::SizeIs;

constexpr char kAdded[] = R"({"add": {"Moves": {"Punch": {}, "Kick": {"label": "a/hook"}}, "trainers": {"Ann": {}}}})";

class Analysis : public testing::Test {
protected:
  Change Compare(const std::string& after, const std::string& label_namespace = "ann") {
    Write("old", kAdded, "ann");
    Write("new", after, label_namespace);
    return Analyse(scratch_ / "old", scratch_ / "new");
  }

  void Write(const std::string& mod, const std::string& data, const std::string& label_namespace) {
    scratch_.Write(mod + "/mod.json",
                   R"({"id": "demo", "game": "zorv", "label_namespace": ")" + label_namespace + "\"}");
    scratch_.Write(mod + "/data/a.JSON", data);
  }

  testkit::ScratchFolder scratch_;
};

TEST_F(Analysis, TellsWhatBecomesOfAddedRows) {
  struct {
    const char* what;
    const char* after;
    std::size_t sentences;
    bool breaks;
  } const cases[] = {
      {"the same", kAdded, 0, false},
      {"one more at the end",
       R"({"add": {"Moves": {"Punch": {}, "Kick": {"label": "a/hook"}, "New": {}}, "trainers": {"Ann": {}}}})", 1,
       false},
      {"other places", R"({"add": {"moves": {"Jab": {"label": "b/hook"}, "Punch": {}}, "trainers": {"Ann": {}}}})", 2,
       false},
      {"one less", R"({"add": {"Moves": {"Punch": {}}, "trainers": {"Ann": {}}}})", 2, true},
      {"a plain row before the old one",
       R"({"add": {"Moves": {"Punch": {}, "Kick": {"label": "a/hook"}}, "trainers": {"Bob": {}, "Ann": {}}}})", 2,
       true},
      {"no JSON", "{", 2, true},
  };
  for (const auto& test : cases) {
    const Change change = Compare(test.after);
    EXPECT_THAT(change.texts, SizeIs(test.sentences)) << test.what;
    EXPECT_EQ(change.affects_saves, test.sentences > 0) << test.what;
    EXPECT_EQ(change.breaks_saves, test.breaks) << test.what;
  }
  EXPECT_TRUE(Compare(kAdded, "bob").breaks_saves);
}

TEST_F(Analysis, ComparesTheFilesOfEachGame) {
  scratch_.Write("old/games/GQVE01/scripts/a.luau", std::string("x"));
  scratch_.Write("new/scripts/a.luau", std::string("x"));
  EXPECT_THAT(Compare(kAdded).texts, ElementsAre("It changes scripts."));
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

/*
 * Runs the converter's whole command line within the test process and checks its exit status, the
 * lines it emits and the files it leaves. Run hands cmr_models_main discs from memory and collects
 * its lines in lines_, which it clears at each call; RunOnDiscs puts a valid command line in front
 * of the arguments under test. Each test works in a scratch folder that is also the current
 * folder, so the short relative paths in the arguments and in home_ mean the same files.
 */
#include "engine/formats/cmr/run/run.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "testkit/converters/discs.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

namespace fs = std::filesystem;
using namespace testing;
using Words = std::vector<std::string>;

// Runs in a folder of its own, on discs in memory whose files there are empty.
class CmrModels : public Test {
protected:
  CmrModels() {
    fs::current_path(home_.path());
    for (const char* image : {"battle", "game", "bare", "derived"}) home_.Write(image, "");
  }
  // Leaves the scratch folder before home_ is destroyed, as the members go after this body. start_
  // was set before the constructor changed the folder.
  ~CmrModels() override { fs::current_path(start_); }

  static testkit::Disc ScratchedBattleDisc() {
    testkit::Disc disc = testkit::BattleDisc();
    // Zeros in place of an archive, so this one file is reported as damaged while the other models
    // still convert.
    disc.files.push_back({"pkx_zeros.fsys", base::Bytes(2048)});
    return disc;
  }

  static testkit::Disc DiscAt(const std::string& path) {
    static const testkit::Disc battle = ScratchedBattleDisc(), game = testkit::ConverterGameDisc();
    if (path == "battle") return battle;
    if (path == "game") return game;
    // "bare" has no files at all. "derived" gets a main program of one byte, whose digest Run
    // passes as that of Tessiv, so this disc is recognised as the wrong game.
    return path == "bare" ? testkit::Disc{} : testkit::Disc{.main_dol = {1}};
  }

  int Run(const Words& args) {
    lines_.clear();
    // No make_tables is given, which is why asking for a Gen 4 pack is refused in these tests.
    return cmr_models_main(args, {.open_disc = [](auto path) { return std::make_unique<MemorySource>(DiscAt(path)); },
                                  .tessiv_digest = MemorySource(DiscAt("derived")).main_dol_sha1(),
                                  .emit = [this](const std::string& line) { lines_.push_back(line), on_line_(line); }});
  }

  int RunOnDiscs(Words more) {
    // The defaults go in front, so an option in more comes second and replaces the default, as
    // with a second "--cmr-disc". Both ways to give a value are used, with a space and with "=".
    more.insert(more.begin(), {"--cmr-disc", "battle", "--zorv-disc=game", "--out", "m"});
    return Run(more);
  }

  const fs::path start_ = fs::current_path();
  testkit::ScratchFolder home_;
  Words lines_;
  Emit on_line_ = [](const std::string&) {};
};

TEST_F(CmrModels, ReadsItsCommandLine) {
  EXPECT_EQ(Run({"--version"}), 0);
  EXPECT_THAT(lines_, ElementsAre("version 1.2.1"));
  // Help is no error and emits nothing through the line callback. Unlike "--version", it is
  // accepted beside other options.
  EXPECT_EQ(RunOnDiscs({"-h"}), 0);
  EXPECT_THAT(lines_, IsEmpty());

  const auto is_wrong = ElementsAre("error Wrong command line: use --cmr-disc, --zorv-disc and --out.");
  for (const Words& more : std::vector<Words>{
           {"--version"}, {"--help", "x"}, {"-h=1"}, {"--jobs="}, {"--jobs", "2x"}, {"--cmr-disc"}, {"--odd", "1"}}) {
    EXPECT_EQ(RunOnDiscs(more), 1);
    EXPECT_THAT(lines_, is_wrong) << more[0];
  }
  for (const Words& args : std::vector<Words>{{}, {"--gen4-source", "s", "--zorv-disc", "game"}}) {
    EXPECT_EQ(Run(args), 1);
    EXPECT_THAT(lines_, is_wrong);
  }
}

TEST_F(CmrModels, RefusesWithOneLineAndWritesNothing) {
  // Requires the models mod but has an id of its own, so mentioning the id is not enough for a
  // folder to be overwritten.
  home_.Write("addon/mod.json", R"({"id": "addon", "requires": ["clash-meridian-models"]})");
  const auto before = home_.Files();
  // The line break in "no\n  such" must become one space, or the error would take two lines.
  // "./m/" is the default "m" spelled otherwise. The last case has two faults, and the answer
  // shows that the output folders are checked before the disc is looked for.
  const std::tuple<Words, int, const char*> cases[] = {
      {{"--cmr-disc", "."}, 2, "Clash Meridian disc image not found: ."},
      {{"--zorv-disc", "no\n  such"}, 2, "ZORV disc image not found: no such"},
      {{"--cmr-disc", "game"},
       2,
       "The Clash Meridian disc image is GQVE01, but this needs RWNE01 (Vorling Clash Meridian, USA)."},
      {{"--zorv-disc", "derived"}, 2, "The disc given as the ZORV disc is Vorling Tessiv"},
      {{"--zorv-disc", "bare"}, 1, "No Clash Meridian model has an ZORV counterpart on these discs."},
      {{"--gen4-pack", "p"}, 1, "This program cannot make the Gen 4 pack (no reader for ZORV's tables)."},
      {{"--out="}, 2, "An output folder has no name."},
      {{"--out", "addon"}, 2, "addon was not made by this program"},
      {{"--gen4-out", "./m/"}, 2, "Each output needs a folder of its own"},
      {{"--gen4-out", ".", "--cmr-disc", "missing"}, 2, "was not made by this program"}};
  for (const auto& [more, status, sentence] : cases) {
    EXPECT_EQ(RunOnDiscs(more), status) << sentence;
    EXPECT_THAT(lines_, ElementsAre(AllOf(StartsWith("error "), HasSubstr(sentence))));
  }
  EXPECT_EQ(home_.Files(), before);
}

TEST_F(CmrModels, MakesTheModAndTheGen4ModelsAlikeOnAnyNumberOfThreads) {
  ASSERT_EQ(RunOnDiscs({"--gen4-out", "g", "--jobs", "1"}), 0);
  auto files = home_.Files();
  // mon004 fails, so the total in the "done" line is made of the two archives that were written.
  const std::size_t bytes = files["m/fsys/pkx_001.fsys/#0"].size() + files["m/fsys/pkx_007.fsys/#0"].size();
  EXPECT_THAT(lines_,
              ElementsAre("progress 1 3 mon001", "progress 2 3 mon004", "progress 3 3 mon007:main", "gen4 1 2 mon387",
                          "gen4 2 2 mon390", "gen4done 2 2", "done 2 0 " + std::to_string(bytes)));
  // Two failures against three models: mon004 and the archive of zeros, which never became a
  // model. The dots around "not an FSYS archive" stand for brackets.
  EXPECT_THAT(files["m/conversion_log.txt"],
              MatchesRegex("cmr_models 1.2.1: 3 models, 2 converted, 0 kept from ZORV, [0-9]+ bytes, [0-9]+ s, 1 jobs\n"
                           "2 could not be converted\n"
                           "pkx_zeros.fsys: the Clash Meridian disc image is damaged .not an FSYS archive.\n"
                           "\n== mon001: converted, .*\n== mon004: failed, 0 bytes, [0-9.]+ s\nREFUSED: Error: .*"
                           "\n== mon007:main: converted, .*"));
  EXPECT_THAT(files["g/gen4_log.txt"], MatchesRegex("cmr_models 1.2.1 Gen 4: 2 models, 2 converted\n"
                                                    "\n== mon387: converted, stand-in mon001, .*"
                                                    "\n== mon390: converted, stand-in mon007, .*"));

  // A file from an earlier run has to vanish, or the comparison of all files below fails.
  home_.Write("m/fsys/stale", "x");
  ASSERT_EQ(RunOnDiscs({"--gen4-out", "g/", "--jobs", "8"}), 0);
  auto again = home_.Files();
  // The logs hold times and the number of jobs, so they differ between runs that are otherwise
  // alike.
  for (const char* log : {"m/conversion_log.txt", "g/gen4_log.txt"}) files.erase(log), again.erase(log);
  EXPECT_TRUE(again == files);
}

TEST_F(CmrModels, TheEarlierModelsStayDuringTheGen4StepAndTheNewOnesOutliveItsFailure) {
  // This id marks the folder as one the program may replace.
  home_.Write("m/mod.json", R"({"id": "clash-meridian-models"})");
  home_.Write("m/earlier", "x");
  home_.Write("g.converter-run.tmp", "in the way of the work folder");
  // Checked at every line: the earlier models are there as long as work goes on, and are gone by
  // the time the error is told.
  on_line_ = [](const std::string& line) { EXPECT_EQ(fs::exists("m/earlier"), !line.starts_with("error ")) << line; };

  EXPECT_EQ(RunOnDiscs({"--gen4-out", "g"}), 1);
  // All Gen 4 models were converted, so the failure comes only when their folder is to be put in
  // place.
  EXPECT_THAT(lines_, Contains(StartsWith("gen4 2 2 ")));
  EXPECT_THAT(lines_.back(), StartsWith("error "));
  EXPECT_TRUE(fs::exists("m/fsys/pkx_001.fsys/#0"));
}

} // namespace
} // namespace cmr

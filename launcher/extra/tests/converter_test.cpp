// What converters say, how they are started, and what becomes of their runs.
#include "launcher/extra/converter_output.h"
#include "launcher/extra/converters.h"
#include "launcher/extra/extra_status.h"
#include "launcher/extra/made_folders.h"
#include "platform/claim/folder_claim.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher::extra {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Folds a parsed line into one string that the table below can compare. A line of no kind shows
// its text and message too, so anything left in them makes the case fail. The three numbers of
// "done" are added up: "done 1 2 3" gives 6.
std::string Parsed(std::string_view text) {
  const Line line = ParseLine(text);
  switch (line.kind) {
  case Line::kNone:
    return line.text + line.message + "-";
  case Line::kProgress:
    return std::to_string(line.number1) + "/" + std::to_string(line.number2) + " [" + line.text + "]";
  case Line::kStage:
    return line.text + " " + std::to_string(line.number1) + "-" + std::to_string(line.number2);
  case Line::kDone:
    return "done " + std::to_string(line.made + line.not_made + line.bytes);
  case Line::kError:
    return "error [" + line.message + "]";
  }
  return {};
}

TEST(ConverterOutput, IsReadLineByLine) {
  // Blanks at both ends go, blanks inside the text stay. Numbers are plain digits without a sign.
  // Nineteen digits are read and twenty are refused, even though 10000000000000000000 would fit
  // into 64 unsigned bits. The first word must match whole and in lower case, so "gen4done" is
  // nothing. Bytes above 127 must pass through harmlessly, also where char is signed.
  const std::pair<const char*, const char*> cases[] = {
      {"progress 3 12  two  words \r", "3/12 [two  words]"},
      {" progress\t00012 12", "12/12 []"},
      {"progress 9999999999999999999 1", "9999999999999999999/1 []"},
      {"progress 10000000000000000000 1", "-"},
      {"progress 3", "-"},
      {"progress -1 3 x", "-"},
      {"progress +1 3 x", "-"},
      {"Progress 1 3 x", "-"},
      {"stage faces 55 76 and more", "faces 55-76"},
      {"stage faces 55", "-"},
      {"done 1 2 3 x", "done 6"},
      {"done 1 2", "-"},
      {"error  the disc is cut \r", "error [the disc is cut]"},
      {"error", "error []"},
      {"gen4done 1 2", "-"},
      {" \xA0\xFF", "-"},
      {"", "-"},
  };
  for (const auto& [text, parsed] : cases) EXPECT_EQ(Parsed(text), parsed) << text;

  // A version is a word that starts with a digit, with or without a "v" or "V" before it. In the
  // third case "(v2" starts with a bracket, "v" has no digit and "b3" has the wrong letter, which
  // leaves "3". Punctuation at the end falls off.
  const std::pair<const char*, const char*> versions[] = {
      {"version 1.2.1\n", "1.2.1"}, {"zorv_languages V1.1.1),;", "1.1.1"}, {"a (v2 v b3 3", "3"}, {"v no", ""}};
  for (const auto& [text, version] : versions) EXPECT_EQ(ParseVersionOutput(text), version) << text;
}

TEST(ConverterOutput, ShowsHowFarARunIs) {
  const GameInfo::ExtraSource source{.stages = {{"check", Text("Checking the pack")}}};
  // The fraction is cut down to whole percent, so that the expected strings don't depend on how a
  // float is printed.
  const auto bar = [&](const MakeJob::Snapshot& run) {
    const Bar shown = BarOf(source, run);
    return std::to_string(static_cast<int>(shown.fraction * 100)) + ": " + shown.text;
  };
  EXPECT_EQ(bar({}), "0: starting...");
  // Without a stage the steps alone count: 3 of 6 is 50 percent.
  EXPECT_EQ(bar({.step = 3, .steps = 6, .text = "a_b"}), "50: 3 / 6  a_b");
  // The steps fill the stage's own part of the bar: 20 + (60 - 20) * 3 / 4 = 50. A stage that the
  // source doesn't list is shown by the word the converter used.
  EXPECT_EQ(bar({.step = 3, .steps = 4, .stage = "odd", .stage_from = 20, .stage_to = 60}), "50: odd 3/4  (50%)");
  // `stage_to` is left at 100, so 95 + 5 * 1 / 1 = 100. A stage of a single step shows no count.
  EXPECT_EQ(bar({.step = 1, .steps = 1, .stage = "check", .stage_from = 95}), "100: Checking the pack  (100%)");
  // Numbers beyond the range are shown as they were said, but the bar stops at 100 percent.
  EXPECT_EQ(bar({.step = 9, .steps = 2, .stage = "check", .stage_from = 900}), "100: Checking the pack 9/2  (100%)");
}

TEST(Converters, AreCalledWithTheSourcesArguments) {
  GameInfo::ExtraSource source;
  // The disc's path holds "{out}" itself, which must come through unchanged: what was put in isn't
  // searched again. A second folder that isn't there gives an empty argument, and an unknown name
  // in braces stays as it is.
  source.arguments = {"--disc={disc}", "{out}{out}", "{out2}", "{unknown}"};
  EXPECT_THAT(ConverterArguments(source, {.disc = "/{out}/a b.iso", .out = {"/x"}}),
              ElementsAre("--disc=/{out}/a b.iso", "/x/x", "", "{unknown}"));

  // The disc in use is "now.iso" throughout, and every path but "gone.iso" passes for an existing
  // file.
  const auto choose = [&](const std::string& edition, const std::string& plain) {
    const GameDiscChoice choice =
        ChooseGameDisc(source, "now.iso", edition, plain, [](const std::string& path) { return path != "gone.iso"; });
    return choice.refusal.empty() ? choice.path : "refused";
  };
  // As long as the source doesn't ask for a plain disc, the edition of the one in use makes no
  // difference.
  EXPECT_EQ(choose("Tessiv", ""), "now.iso");
  source.needs_plain_disc = true;
  source.plain_disc_advice = Text("Take the plain disc");
  // An empty edition means that the disc in use is plain itself, so no other is needed.
  EXPECT_EQ(choose("", ""), "now.iso");
  EXPECT_EQ(choose("Tessiv", "plain.iso"), "plain.iso");
  // Three ways to have no plain disc: none is named, the one named is the disc in use, which is
  // known not to be plain, or its file is gone.
  for (const char* plain : {"", "now.iso", "gone.iso"}) EXPECT_EQ(choose("Tessiv", plain), "refused");
}

TEST(Converters, MayHaveABetterBuild) {
  const testkit::ScratchFolder folder;
  GameInfo::ExtraSource source;
  source.program = "plain";
  source.program_folder = "tools";
  source.program_variable = "TEST_CONVERTER";
  source.variant_program = "better";
  source.variant_variable = "TEST_BETTER";
  // Looked up afresh on each call, since the steps below change the files and the environment in
  // between.
  const auto path = [&] { return ConverterPath(source, folder.path()).filename(); };
  // With neither file there, the better build is the one that gets named.
  EXPECT_EQ(path(), "better");
  folder.Write("tools/plain", std::string());
  // The plain program alone is good enough. Once both are there, the better one is taken again.
  EXPECT_EQ(path(), "plain");
  folder.Write("tools/better", std::string());
  EXPECT_EQ(path(), "better");
  // "0" turns the better build off although its file is there.
  setenv("TEST_BETTER", "0", 1);
  EXPECT_EQ(path(), "plain");
  // A path in the program's own variable wins over what lies in the folder, even if nothing exists
  // there.
  setenv("TEST_CONVERTER", "/missing/mine", 1);
  EXPECT_EQ(path(), "mine");
  // The environment belongs to the whole process, so later tests would see these values.
  unsetenv("TEST_BETTER");
  unsetenv("TEST_CONVERTER");
}

// Runs real shell scripts as converters in a scratch folder. A test calls Start with the script's
// commands and then End, which polls until the run is over and gives the last snapshot.
class ConverterRunTest : public testing::Test {
protected:
  // The trash lies below this folder on a desktop that follows the XDG rules, so the tests don't
  // fill the trash of whoever runs them.
  ConverterRunTest() { setenv("XDG_DATA_HOME", (folder_ / "home").c_str(), 1); }
  ~ConverterRunTest() override { unsetenv("XDG_DATA_HOME"); }

  // The script lies at the top of the scratch folder, and a converter is started in the folder of
  // its program. Relative paths in `commands` therefore mean the scratch folder. Each call
  // replaces the script before it.
  std::filesystem::path Program(const std::string& commands) {
    const std::filesystem::path program = folder_.Write("converter", "#!/bin/sh\n" + commands + "\n");
    std::filesystem::permissions(program, std::filesystem::perms::owner_all);
    return program;
  }
  void Start(const std::string& commands) {
    Text error;
    // A failed ASSERT leaves just this helper, not the test that called it.
    ASSERT_TRUE(job_.Start({.program = Program(commands),
                            .folders = {folder_ / "assets/out", folder_ / "assets/out2", folder_ / "assets/out3"},
                            .data_folder = "/portable"},
                           error))
        << error.Words();
  }
  // The phase changes in Poll and not in the job, so waiting without polling wouldn't end.
  MakeJob::Snapshot End() {
    while (!job_.Poll()) std::this_thread::yield();
    return job_.Get();
  }
  bool Exists(const char* name) { return std::filesystem::exists(folder_ / name); }

  // Declared before the job and so destroyed after it: the folder still stands while the job is
  // taken down.
  testkit::ScratchFolder folder_;
  MakeJob job_;
};

TEST_F(ConverterRunTest, IsJudgedByItsExitCodeAndItsWords) {
  // The printf case says "done" without a line end, so the line doesn't count. Errors are read
  // from both output streams and the last one wins, but an empty one brings back the general
  // sentence. Exit code 2 means the wrong disc even after "done", and a reason of the converter's
  // own replaces just the sentence. A shell reports death by signal 9 as 128 + 9 = 137.
  const std::tuple<const char*, MakeJob::Phase, const char*> cases[] = {
      {"echo done 3 1 9", MakeJob::kDone, ""},
      {"true", MakeJob::kFailed, "The converter stopped without saying it was done."},
      {"printf 'done 3 1 9'", MakeJob::kFailed, "The converter stopped without saying it was done."},
      {"echo error first; echo error second >&2; exit 3", MakeJob::kFailed, "second"},
      {"echo error first; echo error; exit 3", MakeJob::kFailed,
       "The converter stopped without saying why (exit code 3)."},
      {"echo error $ZORV_DATA_FOLDER; exit 1", MakeJob::kFailed, "/portable"},
      {"echo done 1 1 1; exit 2", MakeJob::kWrongDisc, "One of the discs is not the one the converter needs."},
      {"echo error other; exit 2", MakeJob::kWrongDisc, "other"},
      {"kill -9 $$", MakeJob::kFailed, "The converter stopped without saying why (exit code 137)."},
  };
  for (const auto& [commands, phase, message] : cases) {
    // A case that ended well leaves this empty folder behind. It has to go, or the name wouldn't
    // be free for the next case and would not be cleared after it.
    std::filesystem::remove(folder_ / "assets/out.tmp");
    for (const char* left : {"tmp", "gen4src"}) {
      // Leftovers of an earlier run, which the next start must remove however it ends itself.
      folder_.Write("assets/out2.converter-run." + std::string(left) + "/half", std::string());
    }
    // This work name is taken before the run starts, so the clearing up must not touch it.
    folder_.Write("assets/out3.tmp/mine", std::string());
    // The folder stays empty, so a failed run removes it without a word. Otherwise a sentence
    // about the trash would follow the expected message.
    Start(std::string("mkdir -p assets/out.tmp; ") + commands);
    const MakeJob::Snapshot run = End();
    EXPECT_EQ(run.phase, phase) << commands;
    EXPECT_EQ(run.message.Words(), message) << commands;
    // No case names a stage, so the part of the bar must be the whole, as in a fresh snapshot.
    EXPECT_EQ(run.stage_to, 100) << commands;
    EXPECT_EQ(Exists("assets/out.tmp"), phase == MakeJob::kDone) << commands;
    EXPECT_FALSE(Exists("assets/out2.converter-run.tmp") || Exists("assets/out2.converter-run.gen4src")) << commands;
    EXPECT_TRUE(Exists("assets/out3.tmp/mine")) << commands;
  }
  Text error;
  // There is no such program, so the start itself fails and no job runs.
  EXPECT_FALSE(job_.Start({.program = "/missing", .folders = {folder_ / "a"}}, error));
  EXPECT_THAT(error.Words(), StartsWith("The converter couldn't be started (/missing, "));
}

TEST_F(ConverterRunTest, CanBeStoppedAndGoOn) {
  // Stops a converter in the middle of its work. It has already said "done", which must not count,
  // since it hasn't ended.
  const auto stop = [&](const std::string& first = "") {
    Start(first + "mkdir -p assets/out.tmp; echo done 1 1 1; echo progress 1 9 a; sleep 100 & echo $! > child; wait");
    while (job_.Get().step == 0 || !Exists("child")) std::this_thread::yield();
    Text error;
    // An empty request would be invalid, but a job that is running refuses before it looks at the
    // folders.
    EXPECT_FALSE(job_.Start({}, error));
    EXPECT_EQ(error.Words(), "It is already running.");
    job_.Cancel();
    return End();
  };
  folder_.Write("assets/out2/earlier", std::string());
  // Sets the time back to the clock's epoch, so that a folder made anew is sure to differ, however
  // coarse the file system's times are.
  std::filesystem::last_write_time(folder_ / "assets/out2", {});
  MakeJob::Snapshot run = stop();
  EXPECT_EQ(run.phase, MakeJob::kCancelled);
  EXPECT_EQ(run.message.Words(), "Stopped. Nothing was changed.");
  EXPECT_FALSE(Exists("assets/out.tmp"));
  // The first makes a folder that was missing, the second replaces one that was there. Both must
  // show in the folders' times.
  for (const char* first : {"mkdir assets/out; ", "rm -r assets/out2; mkdir assets/out2; "}) {
    EXPECT_THAT(stop(first).message.Words(), HasSubstr("already in place")) << first;
  }
  // The folder may be the player's, who made it while the converter worked.
  EXPECT_THAT(stop("mkdir assets/out.tmp; echo mine > assets/out.tmp/mine; ").message.Words(),
              EndsWith("The run may have left " + (folder_ / "assets/out.tmp").string() + ": it is in the trash now."));
  // It was moved and not deleted: the player's file is still there inside the trash.
  EXPECT_TRUE(Exists("home/Trash/files/out.tmp/mine") && !Exists("assets/out.tmp"));
  // This folder holds work to go on with, so it must outlast the clearing up, and the message must
  // promise that the run continues.
  folder_.Write("assets/out3.converter-run.work/state.json", std::string());
  EXPECT_THAT(stop().message.Words(), HasSubstr("it continues where it stopped"));
  EXPECT_TRUE(HasUnfinishedWork(folder_ / "assets/out3"));
}

TEST_F(ConverterRunTest, KeepsOtherLaunchersAwayFromAConverterThatClaimsNothing) {
  Start("sleep 100");
  Text error;
  // Just "out2" is shared with the first job. That is enough to refuse the second, although the
  // converter, a mere sleep, claims nothing itself.
  EXPECT_FALSE(MakeJob().Start({.program = "/bin/true", .folders = {folder_ / "assets/out2"}}, error));
  EXPECT_THAT(error.Words(), StartsWith("These files are still being made by another run."));
  EXPECT_FALSE(RemoveMade({folder_ / "assets/out"}));
  job_.Cancel();
  End();
  // Checks that the optional holds something, meaning that the folders were free again. It doesn't
  // say that no error came up.
  EXPECT_TRUE(RemoveMade({folder_ / "assets/out"}));
}

TEST_F(ConverterRunTest, LeavesTheFoldersOfAnotherRunAlone) {
  port_claim::FolderClaims other_run;
  // Holds the folder itself and not its ".tmp" name. ClaimWork therefore succeeds, and it is
  // RemoveLeftovers that has to refuse.
  ASSERT_TRUE(other_run.Take(folder_ / "assets/out2"));
  for (const char* file : {"assets/out/a", "assets/out.converter-run.tmp/a", "assets/out3.converter-run.work/a"})
    folder_.Write(file, std::string());
  // Includes leftovers that a start would normally clear. "out" is free and comes first, so this
  // shows that nothing is removed before all the folders are held.
  const auto before = folder_.Files();
  Text error;
  EXPECT_FALSE(
      job_.Start({.program = "/bin/true", .folders = {folder_ / "assets/out", folder_ / "assets/out2"}}, error));
  EXPECT_THAT(error.Words(), StartsWith("These files are still being made by another run."));
  EXPECT_FALSE(RemoveMade({folder_ / "assets/out", folder_ / "assets/out2"}));
  EXPECT_EQ(folder_.Files(), before);
}

TEST(MadeFoldersTest, AreNamedWhenTheyCannotGoToTheTrash) {
  // The first name doesn't exist and is passed over without a word. The second can be neither
  // removed nor moved, so its failure is told.
  const std::vector<Text> told = WorkToTrash({"/missing.tmp", "/proc/self/fd"});
  ASSERT_EQ(told.size(), 1U);
  EXPECT_THAT(told.front().Words(), StartsWith("It couldn't be moved to the trash: /proc/self/fd"));
}

// Half of a folder would pass for somebody else's, which no run may replace.
TEST(MadeFoldersTest, AreThereWholeOrNotAtAllWhereverTheirRemovalEnds) {
  testkit::ScratchFolder home;
  // Sets up the same files before each interruption: three in "out" and one in the old copy beside
  // it.
  const auto before = [&] {
    home.Clear();
    for (const char* file : {"out/a", "out/b/c", "out/mod.json", "out.converter-run.old/mod.json"})
      home.Write(file, std::string());
  };
  const auto after = [&] {
    // Does what the next run would do first. It sweeps up a removal that stopped halfway, and
    // whatever still bears a real name must then be whole.
    EXPECT_TRUE(RemoveLeftovers({home / "out"}));
    for (const auto& [folder, files] : {std::pair{"out", 3}, std::pair{"out.converter-run.old", 1}}) {
      // A folder that is gone counts as whole. The slash in the prefix keeps the files of
      // "out.converter-run.old" out of the count for "out".
      const auto left =
          std::filesystem::exists(home / folder)
              ? std::ranges::count_if(home.Files(), [&, start = std::string(folder) + "/"](
                                                        const auto& file) { return file.first.starts_with(start); })
              : files;
      EXPECT_EQ(left, files) << folder;
    }
  };
  const int runs = testkit::InterruptAtEveryStep(
      testkit::Interruption::kKilled, before, [&] { RemoveMade({home / "out"}); }, after);
  if (runs < 0) GTEST_SKIP() << "no process can be traced here";
  // Guards against a test that passes because hardly any step was interrupted.
  EXPECT_GT(runs, 5);
  EXPECT_EQ(home.Files().size(), 0);
}

TEST(MadeFoldersTest, GoFromBehindALinkWithoutThePlayersFoldersBesideThem) {
  const testkit::ScratchFolder home;
  // Folders that end in plain ".old" and ".tmp" are the player's here. What a run owns beside its
  // folder has "converter-run" in its name.
  for (const char* file : {"disk/out/mod.json", "disk/out.old/mine", "disk/out.tmp/mine"}) {
    home.Write(file, std::string());
  }
  // The target is relative to the folder that holds the link, so it leads to "disk/out" in the
  // scratch folder.
  std::filesystem::create_directory_symlink("disk/out", home / "out");
  EXPECT_TRUE(RemoveLeftovers({home / "out"}));
  EXPECT_EQ(RemoveMade({home / "out"}), std::error_code());
  // The folder behind the link is gone, with nothing else taken from its disk.
  EXPECT_THAT(home.Files(), testing::ElementsAre(testing::Key("disk/out.old/mine"), testing::Key("disk/out.tmp/mine")));
  EXPECT_TRUE(std::filesystem::is_symlink(home / "out")) << "what is made next belongs there too";
}

TEST_F(ConverterRunTest, AsksForTheVersionWithPatienceOnlyForAWhile) {
  const auto ask = [&](const std::string& commands, int patience) {
    return QueryVersion(Program(commands), patience, "jp");
  };
  // The script repeats its arguments before the version, and neither of them may be taken for one.
  EXPECT_EQ(ask("echo $1 $2 v1.2", 5000), "1.2");
  // A version from a program that then fails doesn't count.
  EXPECT_EQ(ask("echo 1.2; exit 1", 5000), "");
  // The version was printed in time, but the program doesn't end within the patience given, so the
  // answer is empty.
  EXPECT_EQ(ask("echo 1.2; sleep 100", 50), "");
}

class StatusTest : public testing::Test {
protected:
  // Puts `members` just before the closing brace, so they must start with a comma. A lone comma
  // makes the file invalid, which the last check of the first test uses.
  std::string Look(const std::string& members, bool present = true, const std::string& version = "") {
    folder_.Write("out/mod.json", R"({"id": "made", "game": "GQVE01")" + members + "}");
    return Told(ComputeStatus(folder_ / "out", source_, present, version));
  }
  // The state comes first as its number in the enum, so a change in the order of the states breaks
  // the expected strings.
  static std::string Told(const Status& status) {
    return std::to_string(status.state) + " " + status.short_line.Words() + "|" + status.explanation.Words();
  }

  testkit::ScratchFolder folder_;
  GameInfo::ExtraSource source_{.mod_id = "made"};
};

TEST_F(StatusTest, TellsWhatIsMade) {
  // Nothing has been written yet: "out" doesn't exist until the first call of Look.
  EXPECT_EQ(Told(ComputeStatus(folder_ / "out", source_, true, "")),
            "0 Not set up|Choose the disc or dump below to make them.");
  EXPECT_THAT(Told(ComputeStatus(folder_ / "out", source_, false, "")), StartsWith("3 Converter missing|"));
  EXPECT_EQ(Look(R"(, "count": 1)"), "1 Ready: 1 model|");
  // The language holds for the whole process and is set back right after, or the checks that
  // follow would read German.
  engine::i18n::SetLanguage("ge");
  EXPECT_EQ(Look(R"(, "count": 2, "unit": "model", "units": "models")"), "1 Bereit: 2 Modelle|");
  engine::i18n::SetLanguage("us");
  EXPECT_EQ(Look(R"(, "count": 2, "units": "sheep", "detail": "one black")"), "1 Ready: 2 sheep (one black)|");
  // With a count of 1 the singular is wanted. "units" alone doesn't give it, so the usual word
  // steps in.
  EXPECT_EQ(Look(R"(, "count": 1, "units": "sheep")"), "1 Ready: 1 model|");
  // Without a "count" the folders in "fsys" are counted. That makes 2, as "c" is a file. Once a
  // count folder is named, it is the file inside it that counts.
  for (const char* file : {"out/fsys/a/x", "out/fsys/b/x", "out/fsys/c"}) folder_.Write(file, std::string());
  EXPECT_EQ(Look(""), "1 Ready: 2 models|");
  source_.count_folder = "fsys/a";
  EXPECT_EQ(Look(""), "1 Ready: 1 model|");
  // Versions are compared number by number: 2 is less than 10, so 1.2.0 is older than 1.10,
  // although it would sort after it as text.
  EXPECT_THAT(Look(R"(, "version": "1.2.0")", true, "1.10"),
              HasSubstr("2 Out of date: make again|The models were made by "
                        "an older version of the converter (1.2.0; now 1.10)"));
  // A part that is missing counts as 0, so 1.2.0 isn't older than 1.2.
  EXPECT_THAT(Look(R"(, "version": "1.2.0")", true, "1.2"), StartsWith("1 "));
  EXPECT_THAT(Look("", false), HasSubstr("isn't next to the game any more"));
  // The folder is judged by the id in its mod.json. With another id it is named as somebody else's
  // and not counted as made.
  source_.mod_id = "other";
  EXPECT_THAT(Look(""),
              HasSubstr("0 Not set up|The folder " + (folder_ / "out").string() + " holds another mod (made)."));
  EXPECT_THAT(Look(","), HasSubstr("but its mod.json is not valid JSON"));
}

TEST_F(StatusTest, TellsWhatElseIsMade) {
  const GameInfo::ExtraSource::Product product{.file = "pack.json",
                                               .mod_id = "pack",
                                               .title = Text("Pack"),
                                               .version = 2,
                                               .recipe = 6,
                                               .recipe_key = "make",
                                               .stale_note = Text("stale")};
  const auto look = [&](const std::string& description, bool outdated = false) {
    folder_.Write("pack.json", description);
    return Told(ComputeProductStatus(folder_.path(), product, outdated));
  };
  // "make" is the key under which this product keeps its recipe number.
  const std::string whole = R"({"id": "pack", "version": 2, "make": 6, "species": 493})";
  EXPECT_EQ(look(whole), "1 Pack: ready (493 species)|");
  // A recipe newer than the one asked for, 7 against 6, is still ready.
  EXPECT_EQ(look(R"({"id": "pack", "version": 2, "make": 7})"), "1 Pack: ready|");
  EXPECT_EQ(look(R"({"id": "pack", "version": 2, "make": 6, "detail": "One is lost."})"), "1 Pack: ready|One is lost.");
  // A missing recipe counts as an old one, and the product's own note explains it.
  EXPECT_EQ(look(R"({"id": "pack", "version": 2})"), "2 Pack: out of date, make again|stale");
  EXPECT_THAT(look(whole, true), HasSubstr("by an older version of the converter"));
  // The product's own version is judged before the state of the main run. Any difference counts,
  // even a newer 3 against 2.
  EXPECT_THAT(look(R"({"id": "pack", "version": 3})", true), HasSubstr("(pack 3; now 2)"));
  // An empty file, a file that isn't an object, and an id that differs in its capital letter all
  // count as not made.
  for (const char* description : {"", "[]", R"({"id": "Pack"})"})
    EXPECT_THAT(look(description), StartsWith("0 Pack: not"));

  GameInfo::ExtraSource source{.title = Text("Models and packs"), .models_title = Text("Models")};
  source.products = {{.title = Text("Pack")}, {.title = Text("Big pack")}};
  // The second product has the default status, not set up, so things are titled one by one. The
  // models count as installed although they are out of date.
  Findings found{.status = {.state = Status::kOutOfDate}, .products = {{.state = Status::kReady}, {}}};
  EXPECT_THAT(InstalledTitles(source, found), ElementsAre(Text("Models"), Text("Pack")));
  // Now nothing is missing, and the source's own title stands for everything.
  found.products[1].state = Status::kReady;
  EXPECT_THAT(InstalledTitles(source, found), ElementsAre(Text("Models and packs")));
  EXPECT_THAT(InstalledTitles(source, {}), testing::IsEmpty());

  // Just the strings under a key "name" are listed, at any depth: not "names", and not a bare
  // string that reads "name". The escaped letter must come out as UTF-8.
  folder_.Write("names.json", std::string(R"([{"name": "A, b", "names": "x"}, {"of": {"name": "\u00e9"}}, "name"])"));
  EXPECT_THAT(ListNames(folder_ / "names.json"), ElementsAre("A, b", "é"));
}

} // namespace
} // namespace launcher::extra

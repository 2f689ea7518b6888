// What a full run writes down for the player and for later runs, and what those make of it.
#include "engine/formats/n3ds/full/models_report.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/full/work_folder.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using namespace testing;
using namespace std::string_literals;
using cmr::Json;

Inputs inputs_of(const std::string& dump, const std::string& lists, const std::string& contents) {
  // A deferred call runs at the first get(), in the thread that asks, so no thread is started. The
  // text is captured by value because the parameter is gone by then.
  return {dump, lists, std::async(std::launch::deferred, [contents] { return contents; })};
}

const Inputs kInputs = inputs_of("d", "l", "c");

TEST(ModelsReport, TellsOfModelsAndOfWhatWasKept) {
  ModelsReport report;
  // An empty report must give zeros rather than take the minimum or mean of nothing.
  EXPECT_THAT(report.json({}, 0, 1).dump(-1, true),
              EndsWith(R"("bytes": 0, "tris_min": 0, "tris_max": 0, "tris_mean": 0, "species": {}, "lookup": {}})"));

  // The figures come in another order than in the expected entry, and 0.50 must keep its last
  // zero. Only this item is for "gen4", so only its entry gets "standin".
  report.add({.pack = "gen4", .label = "new", .nat = 387, .group = 30, .zorv_model = 7},
             Json::parse(R"({"tris": 3, "size": 10, "scale": 0.50, "zorv_size": 4, "secs": 1.5, "log": ["a", "b"]})"));
  // Lacks the optional figures and the log. Its whole number of seconds stays 2 in the JSON and
  // becomes "2.0" in the log.
  report.add({.pack = "nuvo", .label = "old", .nat = 25, .group = 20},
             Json::parse(R"({"tris": 2, "size": 5, "secs": 2})"));
  // A null report has neither figures nor an error, so it becomes "no report" with 0 seconds.
  report.add({.pack = "nuvo", .label = "lost", .nat = 9, .group = 1}, Json());
  // The mean of 3 and 2 is 2.5 and goes to the even 2, and 2.26 seconds become 2.3. The species
  // stand in the order they were added, while "lookup" is sorted by number.
  EXPECT_EQ(
      report.json({.species_in_zorv = 3, .lookup = {{25, 20}, {9, 1}}, .no_model_in_dump = {18}}, 2.26, 8)
          .dump(-1, true),
      R"({"version": "0.2.0", "seconds": 2.3, "jobs": 8, "species_in_zorv": 3, "converted": 2, )"
      R"("failed": [{"nat": 9, "name": "lost", "error": "no report"}], "no_model_in_dump": [18], "bytes": 15, )"
      R"("tris_min": 2, "tris_max": 3, "tris_mean": 2, "species": {"387": {"nat": 387, "name": "new", )"
      R"("status": "converted", "group": 30, "tris": 3, "size": 10, "zorv_size": 4, "scale": 0.50, "standin": 7, )"
      R"("secs": 1.5}, "25": {"nat": 25, "name": "old", "status": "converted", "group": 20, "tris": 2, "size": 5, )"
      R"("secs": 2}, "9": {"nat": 9, "name": "lost", "status": "kept_zorv", "group": 1, "error": "no report", )"
      R"("secs": 0}}, "lookup": {"9": 1, "25": 20}})");
  // The sections are sorted by number, so the failed job that was added last comes first.
  EXPECT_EQ(report.log(2.26, 8), "nuvo_models 0.2.0: 3 models, 2 converted, 1 kept from ZORV, 15 bytes, 2 s, 8 jobs\n"
                                 "\n== lost (#9): kept_zorv, 0 bytes, 0.0 s\nREFUSED: no report\n"
                                 "\n== old (#25): converted, 5 bytes, 2.0 s\n"
                                 "\n== new (#387): converted, 10 bytes, 1.5 s\na\nb\n");
}

TEST(Stamps, SayWhatNeedNotBeMadeAgain) {
  const testkit::ScratchFolder folder;
  const std::filesystem::path& here = folder.path();
  // Writes each case over the last one's file and then asks again; `is_current` is called anew
  // because it reads the file itself.
  const auto expect = [&](const char* file, const auto& is_current, const std::map<std::string, bool>& cases) {
    for (const auto& [members, current] : cases) {
      folder.Write(file, "{" + members + "}");
      EXPECT_EQ(is_current(), current) << members;
    }
  };
  // Three names begin with "#", two of them in one folder. So a count of 3 fits and 4 doesn't,
  // which also shows that files in subfolders count.
  for (const char* const model : {"pkx_025.fsys/#0", "pkx_001.fsys/#0", "pkx_001.fsys/#1"}) {
    folder.Write("fsys/"s + model, ""s);
  }
  // A missing "dump" or "lists" passes, but a different one doesn't. "partial l" fails because all
  // lists are here now and could give more. The count 3.0 fails for its kind, as only integers
  // count.
  expect("mod.json", [&] { return models_are_current(here, kInputs); },
         {{R"("version": "0.2.0", "count": 3)", true},
          {R"("version": "0.2.0", "count": 3, "dump": "d")", true},
          {R"("version": "0.2.0", "count": 3, "dump": "e")", false},
          {R"("version": "0.2.0", "count": 3, "lists": "m")", false},
          {R"("version": "0.2.0", "count": 3, "lists": "partial l")", false},
          {R"("version": "0.2.0", "count": 3, "detail": "1 failed", "contents": "c")", true},
          {R"("version": "0.2.0", "count": 3, "detail": "1 failed", "contents": "damaged")", false},
          {R"("version": "0.2.0", "count": 4)", false},
          {R"("version": "0.2.0", "count": 0)", false},
          {R"("version": "0.2.0", "count": 3.0)", false},
          {R"("version": "0.1.0", "count": 3)", false},
          {"damaged", false}});

  // Contents that can't be read prove no difference, so the record with failures stays current.
  expect("mod.json", [&] { return models_are_current(here, inputs_of("d", "l", kUnreadContents)); },
         {{R"("version": "0.2.0", "count": 3, "detail": "1 failed", "contents": "c")", true}});

  const auto gen4 = [&] { return gen4_pack_is_current(here, here, kInputs); };
  // An empty list names no cries, so "cries" may be 0 or missing in the cases below.
  folder.Write("gen57_cry_waves.json", "{}"s);
  // The one model file fits "models": 1 but not 2, and a record without "models" isn't held to a
  // number.
  folder.Write("files/pkx_g4_387.fsys", ""s);
  expect("gen4.json", gen4,
         {{R"("version": 2, "recipe": 1, "cries": 0)", true},
          {R"("version": 2, "recipe": 1, "dump": "d", "lists": "l")", true},
          {R"("version": 2, "recipe": 1, "models": 1)", true},
          {R"("version": 2, "recipe": 1, "models": 2)", false},
          {R"("version": 2, "recipe": 1, "dump": "e", "lists": "l")", false},
          {R"("version": 2, "recipe": 1, "dump": "d", "lists": "m")", false},
          {R"("version": "2", "recipe": 1, "cries": 5)", false},
          {R"("version": 2, "cries": 5)", false}});
  // With one cry in the list, the same pack needs a "cries" count above 0.
  folder.Write("gen57_cry_waves.json", R"({"387": 1})"s);
  expect("gen4.json", gen4,
         {{R"("version": 2, "recipe": 1, "cries": 0)", false}, {R"("version": 2, "recipe": 1, "cries": 5)", true}});

  // The hash in the cases below is the 64-bit FNV-1a of this one letter; changing its last digit
  // must make the stamp unfit.
  folder.Write("files/JNFSYS.TOC", "a"s);
  // Leaves "lists" out, which fits; the cases add it where it matters.
  const std::string maker = R"("converter": "0.2.0", "dump": "d", )";
  // One folder serves as both packs here. "complete" must be true itself, so 1 isn't enough.
  expect("gen57.json", [&] { return gen57_pack_is_complete(here, here, kInputs); },
         {{maker + R"("make": 6, "complete": true)", true},
          {maker + R"("make": 6, "complete": true, "lists": "l")", true},
          {maker + R"("make": 6, "complete": true, "lists": "m")", false},
          {maker + R"("make": 6, "complete": true, "gen4_toc": "af63dc4c8601ec8c")", true},
          {maker + R"("make": 6, "complete": true, "gen4_toc": "af63dc4c8601ec8d")", false},
          {maker + R"("make": 6, "complete": true, "contents": "c")", true},
          {maker + R"("make": 6, "complete": true, "contents": "damaged")", false},
          {maker + R"("make": 5, "complete": true)", false},
          {maker + R"("make": 6, "complete": 1)", false}});
}

// Lists whose name starts with "partial" can't replace what was made with all lists, so such a
// record still counts as made from them. The other way round it has to be made again, and two
// different partial lists don't stand for each other.
TEST(Stamps, OnlyAllListsReplaceWhatWasMadeWithAll) {
  const std::tuple<const char*, const char*, bool> cases[] = {{"a", "a", true},
                                                              {"a", "b", false},
                                                              {"a", "partial b", true},
                                                              {"partial a", "partial b", false},
                                                              {"partial a", "b", false}};
  for (const auto& [made_with, present, current] : cases) {
    // The future is left empty, which is allowed only because maker_members() doesn't touch the
    // contents; calling get() on it would be undefined.
    EXPECT_EQ(is_made_from(maker_members({"d", made_with, {}}), maker_members({"d", present, {}})), current) << present;
  }
}

// Each case makes a work folder for kInputs, fills it, and opens it again with other inputs or
// arguments. The two flags tell whether finished steps and converted models survive.
TEST(WorkFolder, GoesOnOnlyWithTheSameInputs) {
  testkit::ScratchFolder folder;
  // A different dump, list or subset wipes the folder. Different contents alone change nothing,
  // since no keep_for() was called. Skipping the faces undoes the steps but keeps the models.
  const std::tuple<Inputs, FullArgs, bool, bool> cases[] = {{kInputs, {}, true, true},
                                                            {inputs_of("e", "l", "c"), {}, false, false},
                                                            {inputs_of("d", "m", "c"), {}, false, false},
                                                            {inputs_of("d", "l", "other"), {}, true, true},
                                                            {kInputs, {.gen57_only = "494"}, false, false},
                                                            {kInputs, {.gen57_skip = "faces"}, false, true}};
  for (const auto& [inputs, args, keeps_steps, keeps_models] : cases) {
    folder.Clear();
    WorkFolder(folder.path(), kInputs, {}).mark_done("pack");
    // The state has no "contents" member at this point, so it isn't tied to one copy of the dump.
    EXPECT_EQ(folder.Files()["state.json"], R"({"converter": "0.2.0", "make": 6, "dump": "d", "lists": "l", )"
                                            R"("engine": "cpp", "only": "", "done": ["pack"]})");
    // Written after the first WorkFolder, because opening a folder without a state wipes it.
    folder.Write("models/one", ""s);
    folder.Write("pack/gen57.json", ""s);
    folder.Write("faces/views.json", ""s);

    EXPECT_EQ(WorkFolder(folder.path(), inputs, args).is_done("pack"), keeps_steps);
    auto files = folder.Files();
    EXPECT_EQ(files.contains("pack/gen57.json"), keeps_steps);
    EXPECT_EQ(files.contains("faces/views.json"), keeps_steps);
    EXPECT_EQ(files.contains("models/one"), keeps_models);
    const std::string head = "==== run (nuvo_models_cpp) converter 0.2.0 dump ";
    const std::string wiped =
        "a new start (the work folder was for another dump, converter or subset, or other lists): wiped\n";
    // The log outlives the wipe, so the first run's lines stay at its top. That run also says
    // "wiped", as it found no state. The case that skips the faces loses its steps without this
    // line.
    EXPECT_EQ(files["gen57.log"], head + "d\n" + wiped + head + inputs.dump + "\n" + (keeps_models ? "" : wiped));
  }
}

TEST(WorkFolder, TriesFailedModelsAgainWithAnotherCopy) {
  const testkit::ScratchFolder folder;
  WorkFolder(folder.path(), kInputs, {}).mark_done("pack");
  folder.Write("models/one", ""s);
  // From here on the state is tied to contents "c", and opening the folder with the same contents
  // must still find the step done.
  WorkFolder(folder.path(), kInputs, {}).keep_for(kInputs);
  EXPECT_TRUE(WorkFolder(folder.path(), kInputs, {}).is_done("pack"));
  // Other contents undo the finished step, so that failed models get another try.
  EXPECT_FALSE(WorkFolder(folder.path(), inputs_of("d", "l", "other"), {}).is_done("pack"));
  WorkFolder(folder.path(), inputs_of("d", "l", "other"), {}).mark_done("pack");
  // A step finished with the new contents must hold for them, or each run would start again.
  EXPECT_TRUE(WorkFolder(folder.path(), inputs_of("d", "l", "other"), {}).is_done("pack"));
  // The model made from the first copy is still there; only the steps were undone.
  EXPECT_TRUE(folder.Files().contains("models/one"));
}

// A damaged state makes the work folder start anew, and wiping it must not follow the link into
// the finished pack.
TEST(WorkFolder, IsWipedWithoutThePacksThatItLinksTo) {
  const testkit::ScratchFolder folder;
  folder.Write("gen4/gen4.json", ""s);
  folder.Write("work/state.json", "damaged"s);
  std::filesystem::create_directory_symlink(folder / "gen4", folder / "work/link");
  const WorkFolder work(folder / "work", kInputs, {});
  // The pack's file behind the link is still there, and the work folder has just its new log and
  // state.
  EXPECT_THAT(folder.Files(), ElementsAre(Key("gen4/gen4.json"), Key("work/gen57.log"), Key("work/state.json")));
}

} // namespace
} // namespace n3ds

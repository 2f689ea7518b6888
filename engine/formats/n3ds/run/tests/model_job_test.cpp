/*
 * Runs model jobs on a small generated dump and disc, and checks the files, the reports and the
 * tallies they leave. The fixture holds one plan item for each of three packs, and the tests pass
 * these to `make_one` or `run_model_jobs` with a shared context. Several tests then disturb the
 * work, by blocked writes, unreadable sectors, kills or cut files, and look at how the run ends or
 * what the next one makes good. The tests at the end need no fixture: they check the text of
 * reports and the claims that keep two runs out of the same folders.
 */
#include "engine/formats/n3ds/run/model_job.h"

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/support/output_claims.h"
#include "engine/formats/n3ds/plan/groups.h"
#include "engine/formats/n3ds/run/job_report.h"
#include "engine/formats/n3ds/run/modes.h"
#include "engine/formats/n3ds/run/steps.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/creature.h"
#include "testkit/handheld_dump.h"
#include "testkit/interrupt.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <limits>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Key;
using testing::StartsWith;
using testing::ThrowsMessage;

// Members are built in the order they are declared: the dump is written to `inputs_` before
// `models_` opens it, `disc_` comes before `side_`, and `context_` points to what stands above it.
// Inputs and output have separate folders, so `out_.Files()` lists just what the jobs made and
// `out_.Clear()` leaves the dump alone.
class ModelJobs : public testing::Test {
protected:
  // Returns the path, so that the dump can be written inside the initialiser of `models_`.
  static std::string write_dump(const fs::path& path) {
    const testkit::HandheldFiles files = testkit::HandheldGameFiles({{0, {.segments = 8, .texture_edge = 8}}});
    testkit::InFullLength(testkit::MakeCartridgeDump({.file_system = testkit::MakeHandheldFileSystem(files)}))
        .Write(path);
    return path;
  }

  const testkit::ScratchFolder inputs_;
  testkit::ScratchFolder out_;
  const Garc models_ = garc_at(open_dump(write_dump(inputs_ / "dump.3ds")), "a/0/9/4");
  const cmr::MemorySource disc_{testkit::ConverterGameDisc()};
  const ZorvSide side_{disc_};
  JobContext context_{.garc = &models_, .side = &side_, .out = out_.path()};

  const PlanItem own_{
      .pack = "nuvo", .name = "a", .archive = "pkx_025.fsys", .member = 3, .group = 0, .zorv_model = 25};
  const PlanItem gen4_{.pack = "gen4", .name = "b", .label = "mon", .group = 0, .scale = 9, .zorv_model = 1};
  // The test of the file places finds `gid` and `file_id` again as big-endian words in the
  // finished archive.
  const PlanItem gen57_{
      .pack = "g57", .name = "c", .nat = 494, .group = 0, .step = 2, .gid = 4200, .file_id = 0x11E00, .zorv_model = 1};
};

TEST_F(ModelJobs, PutEachPacksFilesInTheirPlaces) {
  const PlanItem skipped{.pack = "form", .name = "d", .nat = 6, .skip_reason = "nogroup"};
  // Four items go in and three are made. The skipped one counts as a failure, under its name and
  // its reason.
  const JobTally tally = run_model_jobs(context_, {&own_, &skipped, &gen4_, &gen57_}, 3);
  EXPECT_EQ(tally.made, 3u);
  EXPECT_THAT(tally.failures, ElementsAre("d: nogroup"));

  const std::map<std::string, std::string> files = out_.Files();
  ASSERT_THAT(files,
              ElementsAre(Key("gen4src/models/mon.pkx"), Key("gen57/files/pkx_c.fsys"), Key("gen57/reports/c.json"),
                          Key("gen57/reports/d.json"), Key("nuvo/fsys/pkx_025.fsys/#3"),
                          Key("nuvo/fsys/pkx_g4_mon.fsys/#0"), Key("nuvo/reports/a.json"), Key("nuvo/reports/b.json")));
  // The Gen 4 model is written twice, once loose for the source folder and once as an archive
  // member, and the two must not differ.
  EXPECT_EQ(files.at("gen4src/models/mon.pkx"), files.at("nuvo/fsys/pkx_g4_mon.fsys/#0"));
  // A skipped item leaves a report too. It names no group, which shows as -1.
  EXPECT_EQ(files.at("gen57/reports/d.json"), R"({"error": "nogroup", "group": -1, "nat": 6})");
  EXPECT_TRUE(cmr::Json::parse(files.at("nuvo/reports/a.json")).find("log"));

  const std::string& text = files.at("gen57/files/pkx_c.fsys");
  const base::Bytes archive(text.begin(), text.end());
  const cmr::FsysEntry member = cmr::fsys_entries(archive).at(0);
  EXPECT_EQ(cmr::be32(archive, 8), 4200u);
  EXPECT_EQ(cmr::be32(archive, 0x80), 0x11E00u);
  EXPECT_EQ(std::tuple(member.name, member.kind, member.offset), std::tuple("c", 15u, 256u));
  // The reported size is that of the member inside the archive, not of the archive file.
  EXPECT_THAT(files.at("gen57/reports/c.json"),
              HasSubstr(R"("size": )" + std::to_string(member.size) + R"(, "group": 0, "step": 2, )"));
}

TEST_F(ModelJobs, FollowAPlanLineOrSayWhyNot) {
  context_.single_folder = true;
  const auto line = [](const char* name, const std::string& source) {
    return PlanItem{.pack = "plan", .name = name, .label = "zorv", .group = 0, .source = source};
  };
  // This file holds the disc's own model 25, so naming it by path or by "zorv: 25" has to give the
  // same result.
  inputs_.Write("own.pkx", side_.pkx_of(25));
  EXPECT_EQ(make_one(context_, line("a", "zorv: 25")).bytes, make_one(context_, line("b", inputs_ / "own.pkx")).bytes);

  PlanItem endless = gen57_;
  // A scale that is not finite has to end the job with an exception.
  endless.scale = std::numeric_limits<double>::infinity();
  EXPECT_ANY_THROW(make_one(context_, endless));

  // Without a disc, neither an empty source nor a bare "zorv" leads to a model. The bare word ends
  // as a source that can't be read, and the report says so. It lies directly in "reports" because
  // of `single_folder`.
  context_.side = nullptr;
  EXPECT_ANY_THROW(make_one(context_, line("c", "")));
  EXPECT_ANY_THROW(make_one(context_, line("d", "zorv")));
  EXPECT_THAT(text_or_empty(out_ / "reports/d.json"), HasSubstr("cannot read zorv"));
}

TEST_F(ModelJobs, LeaveAFileToTheFirstThatNamesIt) {
  PlanItem other = gen57_;
  // Both items have the name "c" and so the same file. The differing step shows in the report
  // which of them made it: the first in the list, 2 and not 5.
  other.step = 5;
  const JobTally tally = run_model_jobs(context_, {&gen57_, &other}, 2);
  EXPECT_THAT(tally.failures, ElementsAre("c: an earlier job makes the same file"));
  EXPECT_THAT(text_or_empty(report_path(context_, gen57_)), HasSubstr(R"("step": 2)"));
}

TEST_F(ModelJobs, EndTheRunWhenAModelCannotBeWritten) {
  // A folder stands where the temporary ".part" file has to go, so the write fails. That ends the
  // whole run instead of counting as one failed model, and the second item is not made either.
  fs::create_directories(model_path(context_, own_) += ".part");
  EXPECT_THROW(run_model_jobs(context_, {&own_, &gen57_}, 1), cmr::DriveFailed);
  EXPECT_THAT(out_.Files(), ElementsAre());
}

TEST_F(ModelJobs, EndTheRunWhereverTheDumpCannotBeRead) {
  std::vector<std::string> ends;
  // Leaves its outcome in the file "end", which `keep_end` collects after each round. "less is
  // made" stands for the result to rule out: a run that takes a read error for a smaller dump and
  // carries on.
  const auto run = [&] {
    try {
      const OpenDump dump(inputs_ / "dump.3ds");
      context_.garc = &dump.models;
      // Reading the names as well brings a second way of reading the dump under the same test.
      const std::size_t groups = all_names(dump.models, 1).size();
      out_.Write("end", run_model_jobs(context_, {&gen57_}, 1).made == 1 && groups > 0 ? "made" : "less is made");
    } catch (const cmr::DriveFailed&) {
      out_.Write("end", "stopped");
    }
  };
  const auto keep_end = [&] { ends.push_back(text_or_empty(out_ / "end")); };
  if (InterruptAtEveryStep(
          testkit::Interruption::kBadSector, [&] { out_.Clear(); }, run, keep_end) < 0) {
    GTEST_SKIP() << "processes can't be traced here";
  }
  // Guards against a pass in which hardly any step was interrupted. The last round runs through
  // and ends in "made"; all rounds before it must have stopped.
  EXPECT_GT(ends.size(), 20U);
  EXPECT_EQ(ends.back(), "made");
  ends.pop_back();
  EXPECT_THAT(ends, testing::Each("stopped"));
}

TEST_F(ModelJobs, AreFinishedByTheNextRunWhereverTheyStopped) {
  // The undisturbed result, against which the runs after a kill are compared.
  const JobResult whole = make_one(context_, gen4_);
  const std::string model = text_or_empty(model_path(context_, gen4_));
  EXPECT_TRUE(make_one(context_, gen4_).already_done);

  // Each round begins with the report of an old failure, which must not make the job count as
  // done.
  const auto after_an_earlier_failure = [&] {
    out_.Clear();
    write_file(report_path(context_, gen4_), error_report(gen4_, "earlier"));
  };
  const auto run_again = [&] {
    EXPECT_EQ(make_one(context_, gen4_).bytes, whole.bytes);
    EXPECT_EQ(text_or_empty(out_ / "gen4src/models/mon.pkx"), model);
    // "tris" stands in the report of a success, so finding it shows that the old error report was
    // replaced.
    EXPECT_THAT(text_or_empty(report_path(context_, gen4_)), HasSubstr("tris"));
  };
  if (InterruptAtEveryStep(
          testkit::Interruption::kKilled, after_an_earlier_failure, [&] { make_one(context_, gen4_); }, run_again) <
      0) {
    GTEST_SKIP() << "processes can't be traced here";
  }
}

TEST_F(ModelJobs, MakeAgainWhatAPowerCutHasLeftEmptyOrCut) {
  // Covers a report, two archive members or files, and the loose Gen 4 copy, which must be checked
  // even when the archive is whole.
  const std::pair<const PlanItem&, fs::path> files[] = {{gen57_, report_path(context_, gen57_)},
                                                        {gen57_, model_path(context_, gen57_)},
                                                        {own_, model_path(context_, own_)},
                                                        {gen4_, out_ / "gen4src/models/mon.pkx"}};
  for (const auto& [item, file] : files) {
    make_one(context_, item);
    // Both sizes are worked out before the first cut. After each cut the first call has to make
    // the model again, and the second has to find it done, which shows that the repair was
    // complete.
    for (const std::uintmax_t size : {fs::file_size(file) - 2, std::uintmax_t{0}}) {
      fs::resize_file(file, size);
      EXPECT_FALSE(make_one(context_, item).already_done) << file << size;
      EXPECT_TRUE(make_one(context_, item).already_done) << file << size;
    }
  }
}

TEST(JobReport, HasAFixedFormAndStaysReadableWhenCut) {
  const PlanItem item{.nat = 25, .group = 20, .gid = 7};
  JobFigures figures{.info = {.triangles = 5, .scale = 2, .step = 1}, .model_size = 10, .template_size = 30};
  // The whole text is compared, so the order of the keys and the blanks count, and a scale of 2
  // has to be written as 2.0.
  EXPECT_EQ(success_report(item, figures), R"({"tris": 5, "size": 10, "group": 20, "step": 1, "scale": 2.0, "gid": 7, )"
                                           R"("nat": 25, "zorv_size": 30, "secs": 0.0, "roles": {}})");
  figures = {.info = {.scale = 1e-4}, .frames_by_role = {{"idle", 60}, {"hit", 24}}, .log = {"a \"b\"", "c"}};
  EXPECT_THAT(success_report(item, figures), HasSubstr(R"("scale": 1e-04, )"));
  EXPECT_THAT(success_report(item, figures),
              HasSubstr(R"("roles": {"idle": 60, "hit": 24}, "log": ["a \"b\"", "c"]})"));

  // After 299 letters, an escaped quote or the two-byte é lies across byte 300. Half of either
  // would spoil the JSON or the text, so the cut has to drop it whole and leave the 299 letters.
  const std::string start(299, 'x');
  for (const char* cut_in_two : {"\"", "\xC3\xA9"}) {
    EXPECT_EQ(cmr::Json::parse(error_report(item, start + cut_in_two + "y")).find("error")->text, start);
  }
}

TEST(ModelsMode, KeepsOutOfTheFoldersOfAFullRun) {
  const testkit::ScratchFolder out;
  Options options;
  options.out = out.path();
  for (const char* below : {"nuvo", "gen57"}) {
    // Holds one of the full run's folders at a time, and gives it back at the end of the round.
    // Either claim alone must be enough to turn the models mode away.
    const cmr::OutputClaims full_run({out / below});
    EXPECT_THAT([&] { run_models(options); },
                ThrowsMessage<Fail>(StartsWith("These files are still being made by another run: ")));
  }
}

} // namespace
} // namespace n3ds

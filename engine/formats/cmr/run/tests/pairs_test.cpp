#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/run/batch.h"
#include "engine/formats/cmr/run/gen4_models.h"
#include "engine/formats/cmr/run/pairs.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/fsys_write.h"
#include "testkit/models/models.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace cmr {
namespace {

using namespace testing;
using engine::formats::FsysMember;

testkit::DiscFile archive(const std::string& path, const std::vector<FsysMember>& members) {
  return {path, engine::formats::MakeFsys(1, members)};
}
FsysMember battle(const std::string& name) { return Packed(FsysMember{.stored = testkit::BattleModel{name}.Make()}); }
FsysMember own(const std::string& name, std::uint8_t content) {
  return {.type = 15, .name = name, .stored = {content}};
}

TEST(Pairs, ModelsOfOneNamePair) {
  const MemorySource game({.files = {archive("pkx_b.fsys", {{.type = 9, .name = "picture"}, own("one", 2)}),
                                     archive("pkx_a.fsys", {own("one", 1)}), archive("PKX_C.FSYS", {own("two", 3)}),
                                     archive("pkx_/../../x.fsys", {own("escapes", 4)})}});
  const base::Bytes nameless = {0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 4};
  const MemorySource cmr(
      {.files = {archive("pkx_3.fsys", {battle("one")}), archive("pkx_2.fsys", {battle("one")}),
                 archive("PKX_1.fsys", {battle("two")}), archive("pkx_4.fsys", {battle("two")}),
                 archive("pkx_5.fsys", {battle("picture")}), archive("pkx_6.fsys", {battle("escapes")}),
                 archive("pkx_7.fsys", {}), archive("pkx_8.fsys", {{.stored = nameless}})}});

  const DiscModels models = read_models(cmr, game, 3);
  EXPECT_THAT(models.pairs, ElementsAre(FieldsAre("one", _, Pointee(ElementsAre(2)), "pkx_b.fsys", 1, "pkx_2.fsys"),
                                        FieldsAre("two", _, Pointee(ElementsAre(3)), "PKX_C.FSYS", 0, "pkx_4.fsys")));
  ASSERT_THAT(models.all, SizeIs(5));
  EXPECT_THAT(models.all[4], FieldsAre("escapes", NotNull(), IsNull(), "", 0, "pkx_6.fsys"));
}

TEST(Pairs, ADamagedArchiveIsPassedOverAndNamed) {
  testkit::DiscFile cut = archive("pkx_3.fsys", {battle("one")});
  cut.content.resize(20);
  // A copy of a scratched disc has zeros where the archive starts, or its model.
  const testkit::DiscFile archive_gone = {"pkx_5.fsys", base::Bytes(2048)};
  const MemorySource game({.files = {archive("pkx_2.fsys", {own("one", 1)}), archive_gone}});
  const MemorySource cmr(
      {.game_id = kClashMeridianId,
       .files = {archive("pkx_2.fsys", {battle("one")}), cut, archive("pkx_4.fsys", {{.stored = {1, 2}}}),
                 archive("pkx_6.fsys", {{.stored = base::Bytes(2048)}})}});

  const DiscModels models = read_models(cmr, game, 2);
  EXPECT_THAT(models.pairs, ElementsAre(Field(&PairRow::name, "one")));
  EXPECT_THAT(
      models.passed_over,
      ElementsAre(
          "pkx_3.fsys: the Clash Meridian disc image is damaged (unpack_from requires a buffer of at least 28 bytes)",
          StartsWith("pkx_4.fsys: the Clash Meridian disc image is damaged ("),
          "pkx_5.fsys: the ZORV disc image is damaged (not an FSYS archive)",
          "pkx_6.fsys: the Clash Meridian disc image is damaged (the model has no skeletons)"));
}

TEST(Batch, WorkersByProcessorsJobsAndModels) {
  for (const auto [jobs, processors, workers] : std::vector<std::array<int, 3>>{
           {0, 0, 1}, {0, 2, 1}, {0, 4, 3}, {0, 8, 7}, {0, 16, 8}, {20, 2, 10}, {-1, 8, -1}}) {
    EXPECT_EQ(worker_count(jobs, static_cast<unsigned>(processors), 10), workers);
  }
}

PairRow row(const testkit::BattleModel& model, const std::string& game_archive) {
  return {.name = model.name,
          .sdr = std::make_shared<base::Bytes>(model.Make()),
          .pkx = std::make_shared<base::Bytes>(testkit::GameModel{}.Make()),
          .pkx_archive = game_archive};
}

TEST(Batch, AModelThatCannotBeWrittenEndsIt) {
  const testkit::ScratchFolder folder;
  folder.Write("fsys/b", "in the way");
  DiscModels models = {.pairs = {row({"a\ndone 1 2 3"}, "a"), row({"b"}, "b"), row({"c"}, "c")}};
  std::vector<std::string> lines;
  EXPECT_EQ(failure_of([&] { make_models_mod(folder.path(), models, 1, [&](auto line) { lines.push_back(line); }); }),
            "cannot write " + (folder / "fsys/b/#0").string() + " (Not a directory)");
  EXPECT_THAT(lines, ElementsAre("progress 1 3 a?done 1 2 3"));
  EXPECT_THAT(models.pairs[0], FieldsAre(_, IsNull(), IsNull(), "a", _, _));
}

TEST(Gen4Models, APlanNamesThem) {
  const auto planned = [](const std::string& plan) {
    return planned_models(MemorySource(
        {.files = {{"plan.tsv", {plan.begin(), plan.end()}}, {"models/a.pkx", {1}}, {"models/../a.pkx", {2}}}}));
  };
  EXPECT_THAT(planned("# number\r\n\r\n387\ta\t 25x\r\n388\tmissing\t1\n389\t../a\t1\nx\ta\t"),
              ElementsAre(FieldsAre(387, "a", "", ElementsAre(1), 25), FieldsAre(0, "a", "", _, 0)));
  for (const std::string line : {"387", "387\t", "387\ta"}) {
    EXPECT_EQ(failure_of([&] { planned(line + "\r\n"); }), "plan.tsv: bad line: " + line);
  }
}

TEST(Gen4Models, OnlyConvertedOnesWithAGen4NumberGoIntoThePack) {
  const std::vector<PairRow> all = {{.name = "a:1", .sdr_archive = "pkx_387.fsys"},
                                    {.name = "a:2", .sdr_archive = "pkx_388_b.fsys"},
                                    {.name = "b", .sdr_archive = "pkx_3900.fsys"},
                                    {.name = "c", .sdr_archive = "pkx_391.fsys"}};
  EXPECT_THAT(pack_models({{"a", "converted", "s", {7}}, {"b", "converted"}, {"c", "refused"}}, all),
              ElementsAre(FieldsAre(388, "a", "s", ElementsAre(7), 0)));
}

} // namespace
} // namespace cmr

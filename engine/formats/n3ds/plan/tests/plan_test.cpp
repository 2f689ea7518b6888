#include "engine/formats/n3ds/plan/plan.h"

#include "base/text.h"
#include "engine/formats/cmr/source/tests/memory_source.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/groups.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/plan/plan_file.h"
#include "engine/formats/n3ds/plan/shells.h"
#include "engine/formats/n3ds/plan/zorv_side.h"
#include "engine/formats/n3ds/support/fingerprint.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/creature.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/handheld_dump.h"
#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Key;
using testing::Pair;
using testing::StrEq;
using testing::ThrowsMessage;

base::Bytes& file_of(testkit::Disc& disc, std::string_view path) {
  return std::ranges::find(disc.files, path, &testkit::DiscFile::path)->content;
}

TEST(ZorvSide, TakesTheLastArchiveOfAnIdWhoseNameCanBeAFolder) {
  testkit::Disc disc = testkit::ConverterGameDisc();
  const std::uint32_t id = base::BigEndian(file_of(disc, "pkx_025.fsys")).U32(8);
  const engine::formats::FsysMember members[] = {{.type = 3, .name = "other", .stored = {9}},
                                                 {.type = 15, .name = "late", .stored = {1, 2, 3}}};
  for (const char* name : {"pkx_x.FSYS", "pkx_z/../../x.fsys", "xpkx_a.fsys"}) {
    disc.files.push_back({name, engine::formats::MakeFsys(id, members)});
  }
  disc.files.push_back({"pkx_scratched.fsys", base::Bytes(2048)});
  const cmr::MemorySource source(disc);
  const ZorvSide side(source);

  ASSERT_THAT(side.models, ElementsAre(Key(1), Key(18), Key(25)));
  EXPECT_EQ(side.models.at(25).archive, "pkx_x.FSYS");
  EXPECT_EQ(side.models.at(25).member, 1);
  EXPECT_EQ(side.models.at(25).member_name, "late");
  EXPECT_THAT(side.pkx_of(25), ElementsAre(1, 2, 3));
  EXPECT_THAT([&] { side.pkx_of(412); }, ThrowsMessage<Fail>(StrEq("ZORV has no model of species 412")));
  EXPECT_THAT(side.passed_over,
              ElementsAre("pkx_scratched.fsys: the ZORV disc image is damaged (not an FSYS archive)"));
}

TEST(ZorvSide, SaysWhatADiscLacks) {
  const testkit::Disc whole = testkit::ConverterGameDisc();
  const auto refusal = [&](const std::function<void(testkit::Disc&)>& damage) -> std::string {
    testkit::Disc disc = whole;
    damage(disc);
    try {
      const ZorvSide side{cmr::MemorySource(disc)};
    } catch (const Fail& failure) {
      return std::to_string(failure.code) + " " + failure.what();
    }
    return "";
  };
  const engine::formats::FsysMember module{.name = "common_rel", .stored = base::Bytes(20000)};
  EXPECT_EQ(refusal([](auto& disc) { file_of(disc, "common.fsys").clear(); }),
            "1 common.fsys: the ZORV disc image is damaged (common_rel is missing)");
  EXPECT_EQ(refusal([&](auto& disc) {
              file_of(disc, "common.fsys") = engine::formats::MakeFsys(1, {&module, 1});
            }),
            "1 common.fsys: the ZORV disc image is damaged (species table not found in common_rel)");
  EXPECT_EQ(refusal([](auto& disc) { disc.main_dol = testkit::Disc().main_dol; }),
            "1 main.dol of the ZORV image does not hold the model table");
  EXPECT_EQ(refusal([](auto& disc) { disc.main_dol.resize(100); }), "1 a file of the ZORV image is too short");
}

TEST(ModelGroups, AreFoundNearTheirModelNumber) {
  GroupNames names(1000);
  names[700] = names[800] = "pm0494_00_Body";
  names[494] = "pm0494_11_Body";
  EXPECT_EQ(nearest_group(names, 494), 700);
  names[290] = "pm0494_00";
  EXPECT_EQ(nearest_group(names, 494), 290);
  EXPECT_EQ(nearest_group(names, 495), -1);
  EXPECT_EQ(nearest_group({}, 494), -1);
  EXPECT_THAT(scan_groups({"pm0025", "pm002x_00", std::nullopt, "tr0001_00", "pm0006_51_Eye"}),
              ElementsAre(Pair(0, GroupOwner{25, "00"}), Pair(4, GroupOwner{6, "51"})));
}

TEST(Shells, AreOfTheSameTypeAndNearestInHeight) {
  ShellsByType shells;
  add_shell(shells, 60, {.type1 = 10, .height = 10});
  add_shell(shells, 43, {.type1 = 10, .height = 14});
  add_shell(shells, 16, {.type1 = 2, .height = 3});
  EXPECT_EQ(pick_from(shells, {.type1 = 10, .type2 = 2, .height = 11}), 60);
  EXPECT_EQ(pick_from(shells, {.type1 = 10, .height = 12}), 43);
  EXPECT_EQ(pick_from(shells, {.type1 = 17, .type2 = 2}), 16);
  EXPECT_THAT(
      [&] { pick_from(shells, {.type1 = 5}); },
      ThrowsMessage<Fail>(HasSubstr("the image lacks models, or the species table of the 3DS dump is damaged")));
  add_shell(shells, 19, {.type1 = 0});
  EXPECT_EQ(pick_from(shells, {.type1 = 5}), 19);
  EXPECT_EQ(pick_from(shells, {.type1 = 17, .type2 = 17}), 19);
  EXPECT_FALSE(can_be_shell(35) || can_be_shell(252));
}

class Planning : public testing::Test {
protected:
  Planning() {
    write_dump([](base::Bytes&) {});
    for (const auto& [name, text] : testkit::WholeGameLists()) folder_.Write(name, text);
  }

  void write_dump(const std::function<void(base::Bytes& models)>& damage) {
    std::map<int, testkit::HandheldCreature> groups;
    const std::pair<int, int> owners[] = {{25, 1},  {25, 0}, {25, 0},  {387, 0}, {438, 0}, {494, 0}, {700, 0},
                                          {701, 0}, {6, 52}, {19, 61}, {493, 0}, {18, 51}, {18, 0}};
    for (const auto& [species, form] : owners) {
      groups[static_cast<int>(groups.size())] = {.species = species, .form = form, .segments = 8};
    }
    testkit::HandheldFiles files = testkit::WholeGame().Files();
    damage((files["a/0/9/4"] = testkit::MakeModelArchive(groups)).content);
    testkit::InFullLength(testkit::MakeCartridgeDump({.file_system = testkit::MakeHandheldFileSystem(files)}))
        .Write(dump_path_);
  }

  // Puts zeros where this model starts, and without `has_textures` up to its textures, which else tell whose it is.
  void damage_model(std::string_view name, bool has_textures) {
    write_dump([&](base::Bytes& models) {
      const std::string text(models.begin(), models.end());
      const std::size_t start = text.rfind("PC", text.find(name)), textures = text.find("PC", start + 2);
      std::fill_n(models.begin() + static_cast<std::ptrdiff_t>(start), has_textures ? 16 : textures + 2 - start, 0);
    });
  }

  Plan plan_of(std::set<std::string> packs, std::set<int> only = {}) const {
    const RomFs rom = open_dump(dump_path_);
    const Detected detected = detect(rom);
    return make_plan(rom, detected, garc_at(rom, detected.models), ZorvSide(disc_),
                     {.dump = dump_path_, .data = folder_.path(), .packs = std::move(packs), .only = std::move(only)});
  }

  const testkit::ScratchFolder folder_;
  const std::string dump_path_ = folder_ / "dump.3ds";
  const cmr::MemorySource disc_{testkit::ConverterGameDisc()};
};

TEST_F(Planning, PrefersTheOrdinaryFormAndFilesLaterSpeciesByTheList) {
  folder_.Write("nuvo_dex_map.json", R"({"vesko_miren": {"700": 716, "701": 0}})");
  const Plan plan = plan_of({"nuvo", "gen4"});
  EXPECT_THAT(plan.lookup, ElementsAre(Pair(6, 8), Pair(18, 12), Pair(19, 9), Pair(25, 1), Pair(387, 3), Pair(438, 4),
                                       Pair(493, 10), Pair(494, 5), Pair(716, 6)));
  EXPECT_EQ(plan.groups_scanned, 13u);
  EXPECT_THAT(plan.no_model_in_dump, ElementsAre(1));
  EXPECT_EQ(plan_text(plan.items), "zorv_018\t12\tzorv:18\t0\t0\t0\t0\tzorv\n"
                                   "zorv_025\t1\tzorv:25\t0\t0\t0\t0\tzorv\n"
                                   "g4_387\t3\tzorv:1\t31\t0\t0\t0\tg4\n");
  EXPECT_THAT(plan_of({"nuvo"}, {25}).no_model_in_dump, ElementsAre());
}

TEST_F(Planning, LeavesNoSpeciesOutWhoseModelIsDamaged) {
  for (const bool has_textures : {true, false}) {
    damage_model("pm0387", has_textures);
    const Plan plan = plan_of({"nuvo", "gen4"}, {1, 25, 387});
    EXPECT_EQ(plan_text(plan.items), std::string(has_textures ? "" : "zorv_001\t3\tzorv:1\t0\t0\t0\t0\tzorv\n") +
                                         "zorv_025\t1\tzorv:25\t0\t0\t0\t0\tzorv\n"
                                         "g4_387\t3\tzorv:1\t31\t0\t0\t0\tg4\n");
    EXPECT_EQ(plan.no_model_in_dump, (has_textures ? std::vector{1} : std::vector<int>{}));
  }
}

TEST_F(Planning, KeepsTheFormThatItFoundWhenAnotherGroupCannotBeRead) {
  damage_model("pm0018_00", false);
  EXPECT_EQ(plan_text(plan_of({"nuvo", "form"}, {6, 18}).items), "zorv_018\t11\tzorv:18\t0\t0\t0\t0\tzorv\n"
                                                                 "n3f_6_1\t12\tzorv:18\t10\t0\t4602\t73216\tg57\n"
                                                                 "n3f_6_2\t8\tzorv:18\t10\t0\t4603\t73216\tg57\n");
}

TEST_F(Planning, DerivesTheGen4SpeciesFromAListWithoutRows) {
  folder_.Write("nuvo_gen4_plan.json", R"({"plan": {}})");
  const Plan plan = plan_of({"gen4"});
  EXPECT_EQ(plan_text(plan.items), "g4_387\t3\tzorv:18\t31\t0\t0\t0\tg4\n"
                                   "g4_493\t10\tzorv:25\t17\t0\t0\t0\tg4\n");
  EXPECT_EQ(plan.items.at(0).label, "387");
}

TEST_F(Planning, RefusesALabelThatLeadsOutOfTheOutputFolder) {
  folder_.Write("nuvo_gen4_plan.json", R"({"plan": {"387": ["../../x", 1]}})");
  EXPECT_THROW(plan_of({"gen4"}), Fail);
}

TEST_F(Planning, NamesTheListWhoseFormTheDumpLacks) {
  for (const auto& [nat, form] : {std::pair{0, 1}, {808, 1}, {6, 0}, {6, 99999}, {6, 800}}) {
    folder_.Write("gen57_forms.json", base::Fmt(R"({"forms": [{"nat": %d, "form": %d, "kind": "alt"}]})", nat, form));
    EXPECT_THAT(
        [&] { plan_of({"form"}); },
        ThrowsMessage<Fail>(StrEq(base::Fmt("gen57_forms.json: the dump has no form %d of species %d", form, nat))));
  }
}

TEST_F(Planning, NamesTheListThatHasAValueOfTheWrongKind) {
  const std::pair<const char*, const char*> keys[] = {{"nuvo_dex_map.json", "vesko_miren"},
                                                      {"nuvo_gen4_plan.json", "plan"},
                                                      {"gen57_model_numbers.json", "model_number"},
                                                      {"gen57_forms.json", "forms"}};
  for (const auto& [list, key] : keys) {
    const std::string sound = testkit::WholeGameLists().at(list);
    folder_.Write(list, base::Fmt(R"({"%s": -5})", key));
    EXPECT_THAT(
        [&] {
          plan_of({"gen4", "form"});
        },
        ThrowsMessage<Fail>(EndsWith(base::Fmt("wrong kind for \"%s\" (%s)", key, (folder_ / list).c_str()))));
    folder_.Write(list, sound);
  }
}

TEST_F(Planning, KeepsWhatItCannotConvertWithTheReason) {
  folder_.Write("gen57_model_numbers.json", R"({"model_number": {"650": "700", "651": 9999, "653": 1},
                                                "group_override": {"653": 7}})");
  folder_.Write("gen57_speed_numbers.json", R"({"version": 1, "dumps": {")" + dump_fingerprint(dump_path_) +
                                                R"(": {"ladder": {"494": 4}, "forms": {"n3f_6_2": 2}}}})");
  EXPECT_EQ(plan_text(plan_of({"g57", "form"}, {6, 19, 494, 650, 651, 652, 653}).items),
            "n3_494\t5\tzorv:18\t18\t4\t4200\t73216\tg57\n"
            "n3_650\t6\tzorv:18\t14\t0\t4356\t73216\tg57\n"
            "# skipped n3_651: model pm9999_00 not found\n"
            "# skipped n3_652: no model number for species 652\n"
            "n3_653\t7\tzorv:18\t17\t0\t4359\t73216\tg57\n"
            "# skipped n3f_6_1: nogroup\n"
            "n3f_6_2\t8\tzorv:18\t10\t2\t4603\t73216\tg57\n"
            "n3f_19_1\t9\tzorv:1\t23\t0\t4605\t73216\tg57\n");

  const testkit::Variable no_table("GEN57_NO_SPEED_TABLE", "1");
  EXPECT_EQ(plan_of({"g57"}, {494}).items.at(0).step, 0);
}

TEST(PlanFile, ReadsColumnsAndRefusesWhatIsNoJob) {
  const std::vector<PlanItem> items =
      parse_plan("# skipped\n\r\na\t3\tzorv:25\t0.5\t2\t4294967297\t7\tg4\tmore\r\nb\t\t\t\t\t\t\t");
  ASSERT_EQ(items.size(), 2u);
  EXPECT_EQ(items[0].source, "zorv:25");
  EXPECT_EQ(plan_text(items), "a\t3\tzorv:0\t0.5\t2\t1\t7\tg4\nb\t0\tzorv:0\t0\t0\t0\t0\tg57\n");
  EXPECT_THAT([] { parse_plan("a\t\t\t\t\t\t"); },
              ThrowsMessage<Fail>(StrEq("a plan line has fewer than 7 columns: a\t\t\t\t\t\t")));
  EXPECT_THROW(parse_plan("../a\t\t\t\t\t\t\t"), Fail);
}

TEST(ModelResults, ComeFromTheReportsThatAreThere) {
  const testkit::ScratchFolder folder;
  folder.Write("gen57_model_numbers.json", R"({"model_number": {"650": "720"}})");
  std::vector<PlanItem> items;
  const auto add = [&](PlanItem item, const std::string& report = "") {
    if (!report.empty()) folder.Write("gen57/reports/" + item.name + ".json", report);
    if (item.name != "gone") folder.Write("gen57/files/pkx_" + item.name + ".fsys", std::string(614400, 0) + "FSYS");
    items.push_back(std::move(item));
  };
  const auto of_size = [](const std::string& size) {
    return R"({"tris": 1, "size": )" + size + R"(, "group": 3, "gid": 4})";
  };
  add({.pack = "g57", .name = "a", .nat = 649}, of_size("2"));
  add({.pack = "g57", .name = "b", .nat = 650}, of_size("2"));
  add({.pack = "g57", .name = "c", .nat = 651}, R"({"error": "why"})");
  add({.pack = "g57", .name = "not_run", .nat = 652});
  add({.pack = "g57", .name = "gone", .nat = 653}, of_size("2"));
  add({.pack = "g57", .name = "cut", .nat = 654}, R"({"tris": 1)");
  add({.pack = "gen4", .name = "other_pack"}, "damaged");
  add({.pack = "form", .name = "d"}, of_size("614400"));
  add({.pack = "form", .name = "e"}, of_size("614401"));
  add({.pack = "form", .name = "f"}, R"({"error": "why"})");
  add({.pack = "form", .name = "g", .skip_reason = "nogroup"});
  add({.pack = "form", .name = "h", .skip_reason = "other"});

  ModelResults results;
  read_model_results(folder.path(), folder.path(), items, results);
  std::string all;
  for (const auto& [nat, result] : results.by_nat) all += std::to_string(nat) + result.dump(-1, true) + "\n";
  for (const auto& [name, result] : results.by_name) all += name + result.dump(-1, true) + "\n";
  EXPECT_EQ(all, R"(649{"tris": 1, "size": 2, "group": 3, "model_number": 649, "gid": 4}
650{"tris": 1, "size": 2, "group": 3, "model_number": 720, "gid": 4}
651{"error": "why", "model_number": 0}
653{"error": "the model or its report is missing or damaged", "model_number": 0}
654{"error": "the model or its report is missing or damaged", "model_number": 0}
d{"status": "ok", "tris": 1, "size": 614400, "group": 3}
e{"status": "overcap", "tris": 1, "size": 614401, "group": 3}
f{"status": "error", "error": "why"}
g{"status": "nogroup"}
h{"status": "error", "error": "other"}
)");
}

} // namespace
} // namespace n3ds

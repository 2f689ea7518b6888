/*
 * Builds the pack of the forms from a made-up game in a scratch folder and checks the files that
 * come out. Each test first changes the game, the lists, the options or the model results, which
 * the fixture holds, then calls build, then reads the pack. Because build writes the game and the
 * lists to disk, a change to them has an effect only before that call. The expected numbers depend
 * on the starting tables.txt and on the order of the listed forms.
 */
#include "engine/formats/n3ds/packs/forms/forms.h"

#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/tests/failure.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/options.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/support/files.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using cmr::failure_of;
using cmr::Json;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;
using namespace std::string_view_literals;

// Holds the inputs as members that a test can edit, and offers helpers that read the written pack
// back as text or as JSON.
class FormsPack : public testing::Test {
protected:
  // The folder has the least of a Gen 5-7 pack, and the game's move tables as an earlier step has cached them.
  FormsPack() {
    // The lines are out of order on purpose: a species line before the models, a blank one, and
    // 838 ahead of 600. So the tests can see the regrouping, the dropped blank and the search for
    // the highest number.
    pack.Write("tables.txt", "format 1\npkxcount 419\nspecies 494\n \npkx 838 0 0\npkx 600 0 0\n"sv);
    pack.Write("gen57.json", R"({"forms": 9, "species": 314})"sv);
    Json moves, machines;
    for (int row = 0; row < 375; ++row) moves.member("zorv").member(std::to_string(row));
    machines.set("tm_moves", jints(std::vector<int>(58)));
    machines.set("tutors", jints(std::vector<int>(12)));
    folder.Write("zorv_moves_cache.json", moves.dump(-1, true));
    folder.Write("zorv_machines.json", machines.dump(-1, true));
  }

  // Can run more than once in a test; each run writes the game and the lists anew from the
  // members.
  void build() {
    game.Write(folder.path());
    for (const auto& [name, text] : lists) folder.Write("lists/" + name, text);
    make_gen57_forms_data(options, {}, results);
  }

  // Replaces the whole list of forms. The entries are bare JSON objects with commas between them,
  // and an empty string makes a list without forms.
  void list_forms(const std::string& entries) {
    lists["gen57_forms.json"] = R"({"stone_copy": "Item0002", "forms": [)" + entries + "]}";
  }

  std::string text(const std::string& member) const { return read_text(pack / member); }
  // Patch files keep their new rows under "add", grouped by table.
  Json added(const std::string& member, std::string_view table) const {
    return jget(jget(read_json(pack / member), "add"), table);
  }
  Json row(std::string_view name) const { return jget(added("data/03_forms.json", "vorling"), name); }
  // The form is given by its place in the report, which is the order of the list, counted from 0.
  std::string reported(std::size_t form, std::string_view key) const {
    return at(read_json(pack / "forms_report.json").items.at(form), key);
  }
  // Gives compact JSON text, so one string comparison covers the values and the order of the
  // members.
  static std::string at(const Json& object, std::string_view key) { return jget(object, key).dump(-1, false); }

  testkit::WholeGame game;
  std::map<std::string, std::string> lists = testkit::WholeGameLists();
  // These must be declared ahead of the options, whose initializers take paths from them; members
  // are initialized in the order of declaration.
  testkit::ScratchFolder folder, pack;
  DataOptions options{.rom = folder / "NUVO.3ds",
                      .data = folder / "lists",
                      .out = pack.path(),
                      .work = folder.path(),
                      .models = folder.path()};
  ModelResults results;
};

TEST_F(FormsPack, ListsItsFormsAndExtendsThePack) {
  build();
  EXPECT_THAT(text("forms.txt"), StartsWith("format 1\n"
                                            "form Mon0003 (Mega)|Mon0003|mega|Mon0003ite\n"
                                            "form Mon0006 (Mega X)|Mon0006|mega|Mon0006ite X\n"
                                            "form Mon0006 (Mega Y)|Mon0006|mega|Mon0006ite Y\n"
                                            "form Mon0382 (Primal)|Mon0382|primal|Red Orb\n"
                                            "form Mon0019 (Isleth)|Mon0019|isleth\n"
                                            "form Mon0479 (Heat)|Mon0479|alt\n"
                                            "charm Isleth Charm\npatch Trait Patch\nmemory Kind01 Memory\n"));
  // The ten lines checked above are followed by sixteen more.
  EXPECT_EQ(split_lines(text("forms.txt")).size(), 26);
  // The six forms go on from 838, the highest number, and not from 600, the last one. The species
  // line now comes after the models.
  EXPECT_EQ(text("tables.txt"), "format 1\npkxcount 419\npkx 838 0 0\npkx 600 0 0\npkx 839 0 0\npkx 840 0 0\n"
                                "pkx 841 0 0\npkx 842 0 0\npkx 843 0 0\npkx 844 0 0\nspecies 494\n");
  // The old count of 9 gives way to 6 in its old place, while the new member goes to the end.
  EXPECT_EQ(text("gen57.json"), "{\n \"forms\": 6,\n \"species\": 314,\n \"forms_version\": 1\n}");
  EXPECT_THAT(text("abilities.txt"), StartsWith("format 1\n151\tABILITY151\t"));
  EXPECT_EQ(reported(2, "record"), "810");
  EXPECT_EQ(reported(2, "model"), "null");
}

TEST_F(FormsPack, HasEnglishKeysAndTranslatedTexts) {
  build();
  const Json mega = jget(added("data_ge/03_forms.json", "vorling"), "Mon0006 (Mega Y)");
  // Even in the German folder the base species goes by its English name; only the texts are
  // translated.
  EXPECT_EQ(mega.members.front().second.text, "Mon0006");
  // Mega Y of species 6 is the third form, so it has 839 + 2.
  EXPECT_EQ(at(mega, "pkxDataId"), "841");
  EXPECT_EQ(at(jget(mega, "text"), "name"), R"("MEGA MON0006F Y")");
  EXPECT_EQ(at(row("Mon0382 (Primal)"), "text"), R"({"name": "PRIMAL MON0382", "typeName": "KIND382"})");

  const Json items = added("data_ge/03_forms.json", "items");
  EXPECT_EQ(at(items, "Mon0003ite"), R"({"copy": "Item0001", "text": {"name": "MON0003ITEF", )"
                                     R"("doc": "A stone for{00}MON0003F, de."}, "price": 10, "coupon": 5000})");
  EXPECT_EQ(jget(items, "Red Orb").members.size(), 2);
  EXPECT_EQ(at(items, "Isleth Charm"),
            R"({"copy": "Item0001", "text": {"name": "CHARM de", "doc": "A charm."}, "coupon": 8000})");
  EXPECT_EQ(at(added("data_jp/04_ability_patch.json", "items"), "Trait Patch"),
            R"({"copy": "Item0001", "text": {"name": "PATCH ja", "doc": "Changes the ability."}, "coupon": 9000})");
  EXPECT_EQ(at(added("data_it/05_vqx_memories.json", "items"), "Kind17 Memory"),
            R"({"copy": "Item0001", "text": {"name": "KIND17 MEMORY", )"
            R"("doc": "Held by Mon0773:{00}its type changes{00}to Kind17."}, "coupon": 3000})");
}

TEST_F(FormsPack, GivesSignatureMovesAndRegionalEvolutions) {
  // Records 808 and 812 are those of the first and the fifth form. Both evolve into species 20
  // with form byte 1, yet only the Isleth form is expected to lead to the Isleth form of Mon0020;
  // the Mega leads to the plain species.
  game.evolutions[808] = game.evolutions[812] = base::LittleEndianWriter().U16(4).U16(0).U16(20).U8(1).U8(30).Take();
  game.levelup[813] = base::LittleEndianWriter().U16(33).U16(7).Take();
  // Listed move 400 shows up as 420 in the row, since moves are renumbered for the target game.
  lists["gen57_tables.json"] = replace_all(lists["gen57_tables.json"], R"("1": 315)", R"("1": 400)");
  build();
  EXPECT_EQ(at(row("Mon0019 (Isleth)"), "sinka.vorlingDataId"), R"j(["Mon0020 (Isleth)", 0, 0, 0, 0])j");
  EXPECT_EQ(at(row("Mon0003 (Mega)"), "sinka.vorlingDataId"), R"(["Mon0020", 0, 0, 0, 0])");
  // The level-up list has one move, so the signature move takes the second place, and its level 1
  // the same place in the other list.
  EXPECT_THAT(at(row("Mon0479 (Heat)"), "waza.dataId"), StartsWith("[33, 420, 0,"));
  EXPECT_THAT(at(row("Mon0479 (Heat)"), "waza.level"), StartsWith("[7, 1, 0,"));
}

TEST_F(FormsPack, ChoosesTheLastOfTheClosestStones) {
  game.personal[25][0x1C] = game.personal[150][0x1C] = game.personal[7][0x1C] = 1;
  // The list must reach index 771, the last that is set below; every other name is a filler.
  std::vector<std::u16string> names(772, u"-");
  names[655] = names[771] = u"Voltapite";
  names[656] = u"Volite";
  names[660] = u"MON0150ite X";
  names[661] = u"Mon0ite";
  game.texts[2][40] = testkit::MakeTextFile(names);
  list_forms(R"({"nat": 25, "form": 1, "kind": "mega"}, {"nat": 150, "form": 1, "kind": "mega"},
                {"nat": 150, "form": 2, "kind": "mega"}, {"nat": 7, "form": 1, "kind": "mega"},
                {"nat": 3, "form": 1, "kind": "mega"})");
  build();
  // Species 150 has a stone for X alone, so the line of its Y form ends after the kind. So does
  // that of species 25, which the note checked below explains.
  EXPECT_THAT(text("forms.txt"),
              HasSubstr("|Voltapi|mega\nform Mon0150 (Mega X)|Mon0150|mega|MON0150ite X\n"
                        "form Mon0150 (Mega Y)|Mon0150|mega\nform Mon0007 (Mega)|Mon0007|mega|Mon0ite\n"));
  EXPECT_THAT(reported(0, "notes"), EndsWith(R"("no Mega Stone found"])"));
  // Species 7 and 3 share this stone, which is written as one item. Its text names species 3, the
  // later of the two in the list.
  EXPECT_EQ(
      at(added("data/03_forms.json", "items"), "Mon0ite"),
      R"({"copy": "Item0002", "text": {"name": "MON0ITE", "doc": "A stone for{00}MON0003, en."}, "coupon": 5000})");
}

TEST_F(FormsPack, TakesConvertedModelsAndSaysWhyOthersAreMissing) {
  for (const testkit::DiscFile& file : testkit::ConverterGameDisc().files) {
    if (file.path == "Jnfsys.toc") pack.Write("files/JNFSYS.TOC", file.content);
  }
  // The converted archive lies under "gen57/files" in the models folder, named "pkx_" and the item
  // name.
  folder.Write("gen57/files/pkx_n3f_6_1.fsys", "model"sv);
  // Covers each way a model can turn out. The second result has no status and so counts as made;
  // the sixth form, species 479, has no result at all.
  results = {.by_name = {{"n3f_3_1", Json::parse(R"({"status": "nogroup"})")},
                         {"n3f_6_1", Json::parse(R"({"group": 100, "gid": 1, "tris": 504})")},
                         {"n3f_6_2", Json::parse(R"({"status": "overcap", "size": 700000})")},
                         {"n3f_382_1", Json::parse(R"({"status": "noshell"})")},
                         {"n3f_19_1", Json::parse(R"({"status": "error", "error": "no bones"})")}},
             .models_made = true};
  build();
  // Only the second form keeps a model line. Its number is still 840 and its archive 4602, as the
  // first form used up 839 and 4601 although its model failed.
  EXPECT_THAT(text("tables.txt"), EndsWith("pkx 600 0 0\npkx 840 4602 73216\nspecies 494\n"));
  EXPECT_EQ(text("files/pkx_n3f_6_1.fsys"), "model");
  engine::formats::toc::Toc toc;
  ASSERT_TRUE(engine::formats::toc::Read(read_bytes(pack / "files/JNFSYS.TOC"), toc));
  EXPECT_EQ(ArchiveName(toc, 4602), "pkx_n3f_6_1");
  EXPECT_EQ(ArchiveName(toc, 4601), "");
  // The figures come in the order in which settle_model asks for them, not in that of the result,
  // and "gid" is left out.
  EXPECT_EQ(reported(1, "model"), R"({"tris": 504, "group": 100})");
  EXPECT_EQ(row("Mon0003 (Mega)").find("pkxDataId"), nullptr);
  const std::map<std::size_t, std::string> reasons = {
      {0, "no model group for Mon0003 form 51: the form keeps its base species model"},
      {2, "model over the 614400-byte file cap (700000 bytes): base model kept"},
      {3, "no ZORV model shell for Mon0382: base model kept"},
      {4, "model conversion failed (no bones): base model kept"},
      {5, "model conversion failed (not made): base model kept"}};
  // Compares just the end, because notes from building the row may stand before the reason.
  for (const auto& [form, reason] : reasons) EXPECT_THAT(reported(form, "notes"), EndsWith(reason + "\"]"));
}

TEST_F(FormsPack, KeepsTheTextFormOfThePackAndWhatItHasAlready) {
  options.crlf = true;
  options.names = {"primal"};
  // The byte 0xE9 is Latin-1 and no valid UTF-8 here, so it comes back unchanged only if reading
  // and writing both convert it.
  pack.Write("tables.txt", "format 1\r\nname caf\xE9\r\n"sv);
  pack.Write("abilities.txt", "format 1\n151\tKNOWN\n"sv);
  build();
  // Without any model line the numbers begin at 525, the one for the first Gen 5 species.
  EXPECT_EQ(text("tables.txt"), "format 1\r\npkxcount 419\r\npkx 525 0 0\r\nname caf\xE9\r\n");
  // The line ends are still plain LF although the option asks for CRLF, so the file was left alone
  // and not written again with the same content.
  EXPECT_EQ(text("abilities.txt"), "format 1\n151\tKNOWN\n");
  // With no regional form in the pack the charm is missing, and the patch follows the last form at
  // once.
  EXPECT_THAT(text("forms.txt"), StartsWith("format 1\nform Mon0382 (Primal)|Mon0382|primal|Red Orb\npatch "));
  EXPECT_THAT(text("data/03_forms.json"), StartsWith("{\r\n"));
}

TEST_F(FormsPack, IsWholeWithoutAnyForm) {
  list_forms("");
  lists["gen57_tables.json"] = replace_all(lists["gen57_tables.json"], R"("data_jp")", R"("elsewhere")");
  build();
  // Even without forms each patch file is written, with an empty table.
  EXPECT_EQ(at(read_json(pack / "data_jp/03_forms.json"), "add"), R"({"vorling": {}})");
  EXPECT_EQ(text("forms_report.json"), "[]");
  EXPECT_FALSE(std::filesystem::exists(pack / "elsewhere"));
}

// The bad folder stays in the lists through all three checks. So the second and third also show
// that the forms and their list are examined before the folders are.
TEST_F(FormsPack, RefusesListsThatItCannotFollow) {
  const auto failure = [&] { return failure_of([&] { build(); }); };
  lists["gen57_tables.json"] = replace_all(lists["gen57_tables.json"], R"("data_jp")", R"("data/../..")");
  EXPECT_THAT(failure(), testing::MatchesRegex(
                             "a patch folder lies outside the pack: data/\\.\\./\\.\\. \\(.*/gen57_tables.json\\)"));
  list_forms(R"({"nat": 808, "form": 1, "kind": "alt"})");
  EXPECT_EQ(failure(), "gen57_forms.json: the dump has no form 1 of species 808");
  lists["gen57_forms.json"] = R"({"forms": []})";
  EXPECT_THAT(failure(), testing::MatchesRegex("a table is missing the key stone_copy \\(.*/gen57_forms.json\\)"));
}

} // namespace
} // namespace n3ds

#include "games/zorv/content/tests/loaded_mods.h"

#include "engine/formats/fsys_write.h"
#include "games/zorv/data/message_bank.h"
#include "testkit/script.h"

namespace zorv::content {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ModRooms : public LoadedMods {
protected:
  void AddRoom(const std::string& mod, const std::string& name, const std::string& copy = "M1_lab") {
    Write(mod + "/data/" + std::to_string(rooms_++) + ".json",
          "{'add': {'floors': {'" + name + "': {'copy': '" + copy + "'}}}}");
  }

private:
  int rooms_ = 0;
};

TEST_F(ModRooms, AreCopiesWithTheModsFilesInThem) {
  AddRoom("one", "My Room!");
  AddRoom("one", "../../two/secret");
  AddRoom("one", "Copy", "My Room!");
  Write("one/rooms/My Room!/#1.msg", "new texts");
  Write("one/rooms/My Room!/M1_LAB_msg", "the same entry again");
  Write("one/rooms/My Room!/#2", "no such entry");
  Write("one/rooms/My Room!/#0", "no script");
  Write("two/secret/#1", "another mod's");
  Load({"one", "two"});
  EXPECT_THAT(
      Told("New room"),
      testing::Contains("New room \"My Room!\" (mod one): floor 4, archive zorvmod_my_room__5001.fsys (group 5001), a "
                        "copy of M1_lab.fsys with 1 entry of the mod, 3 door row(s)"));
  EXPECT_THAT(Told(),
              testing::Contains(HasSubstr("rooms/My Room!/M1_LAB_msg names no entry of the archive it copies")));
  EXPECT_THAT(Told(), testing::Contains(HasSubstr("rooms/My Room!/#2 names no entry")));
  EXPECT_THAT(Told(), testing::Contains(HasSubstr("rooms/My Room!/#0 is not usable (it is not a valid script")));
  EXPECT_EQ(Entry("zorvmod_my_room__5001.fsys", "M1_lab_msg").size(), 9U);
  EXPECT_EQ(Entry("zorvmod_______two_secret_5002.fsys", "M1_lab_msg"), testkit::GameTexts()) << "no way out of the mod";
  for (const std::size_t archive : {44, 48, 52, 56, 60}) EXPECT_EQ(U32(Rows("floordata")[0], archive), 5001U);
}

TEST_F(ModRooms, GetTheirPeopleFromTheFirstModAlone) {
  Write("one/objects/M1_TOWN.json", "{'people': [{'name': 'a', 'model': 1}, {'name': 'b', 'model': 0}]}");
  Write("two/objects/M1_town.json", "{'replace_people': true, 'zones': [{'name': 'z', 'event': 3}]}");
  Write("two/objects/nowhere.json", "{}");
  Load({"two", "one"});
  EXPECT_THAT(Told(),
              ElementsAre(HasSubstr("the model of person \"b\" (peopleInfoData row 0) is not in the shared people"),
                          HasSubstr("objects/M1_town.json of the mod \"two\": another mod already adds people"),
                          HasSubstr("objects/nowhere.json of the mod \"two\": no room of that name")));
  const auto people = Rows("floor_chars");
  ASSERT_EQ(people.size(), 1U) << "an empty list that replaces all would send the first mod's people away";
  EXPECT_EQ(people[0]->mod, "one");
  EXPECT_EQ(people[0]->row, 1U);
  EXPECT_EQ(people[0]->bytes.size(), 72U);
  EXPECT_THAT(RowNames("floor_event_list"), ElementsAre("3 M1_town.z"));
}

TEST_F(ModRooms, KeepTheirPeopleWhenNoScriptCouldListNewOnes) {
  const engine::formats::FsysMember map = {.id = 0x10000, .type = 1, .name = "map", .stored = {1, 2}};
  Write("one/files/M1_lab.fsys", engine::formats::MakeFsys(301, {&map, 1}));
  Write("one/objects/M1_lab.json",
        "{'replace_people': true, 'people': [{'name': 'a', 'model': 1}], 'zones': [{'name': 'z', 'event': 3}]}");
  Load({"one"});
  EXPECT_THAT(Told(), ElementsAre(HasSubstr("the room has no readable script")));
  EXPECT_THAT(Rows("floor_chars"), IsEmpty());
  EXPECT_EQ(Rows("floor_event_list").size(), 1U);
}

TEST_F(ModRooms, KeepTheirPeopleWhenNoneOfTheNewOnesCanBeUsed) {
  Write("one/objects/M1_lab.json",
        "{'replace_people': true, 'people': [{'name': 'a', 'model': 1, 'talk': 'no_such_function'}]}");
  Load({"one"});
  EXPECT_THAT(Told(), ElementsAre(HasSubstr("no_such_function")));
  EXPECT_THAT(Rows("floor_chars"), IsEmpty());
}

TEST_F(ModRooms, PlayTheirOwnModsSong) {
  for (const std::string mod : {"one", "two"}) {
    AddRoom(mod, "hall");
    Write(mod + "/sounds/songs.json", "{'songs': [{'name': 'tune', 'file': 'tune.ogg'}]}");
    Write(mod + "/tune.ogg", testkit::SmallOgg());
    Write(mod + "/objects/hall.json", "{'music': {'bgm': 'tune'}}");
  }
  Write("two/objects/M1_town.json", "{'music': {'like': 'M1_TOWN'}}");
  Load({"one", "two"});
  EXPECT_THAT(Told(), IsEmpty());
  const auto music = Rows("floorsoundTbl");
  ASSERT_EQ(music.size(), 3U);
  EXPECT_EQ(U16(music[0], 4), 1507U);
  EXPECT_EQ(U16(music[1], 2), 2U) << "copied from the town";
  EXPECT_EQ(U16(music[2], 4), 1508U);
}

TEST_F(ModRooms, HaveTextsOnlyWhenAllOfAFileIsSound) {
  Write("one/texts/M1_lab.json", "{'texts': {'900001': 'Two', '900000': 'One{{'}}");
  Write("two/texts/M1_lab.json", "{'texts': {'1048575': 'The last'}}");
  Write("two/texts/M1_town.json",
        "{'texts': {'899999': 'a', '900000x': 'b', '900002': 5, '900003': '{zz}', '900004': 'c'}}");
  Write("two/texts/S1_cave.json", "{'texts': {}}");
  Write("two/texts/attic.json", "{'texts': {'900000': 'a'}}");
  Load({"one", "two"});
  EXPECT_THAT(Told("Text of"),
              ElementsAre(HasSubstr("Text of the room \"M1_lab\" (mod one): 2 message(s) in a new text bank"),
                          HasSubstr("(mod two): 1 message(s)"), HasSubstr("the text number \"899999\" must be"),
                          HasSubstr("the text number \"900000x\" must be"), HasSubstr("text 900002 needs its words"),
                          HasSubstr("text 900003: "), HasSubstr("needs \"texts\": { \"900000\""),
                          HasSubstr("attic.json of the mod \"two\": no room of that name")));
  std::string text;
  EXPECT_TRUE(data::ReadMessage(Entry("M1_lab.fsys", "modtext"), 900000, text));
  EXPECT_EQ(text, "One{{");
  EXPECT_EQ(File("M1_lab.fsys")->mods, "one, two");
  EXPECT_EQ(File("M1_town.fsys"), nullptr);
}

} // namespace
} // namespace zorv::content

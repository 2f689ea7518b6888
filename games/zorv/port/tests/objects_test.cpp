/*
 * Checks how the JSON for a room's people, zones, chests, doors and music is read and then turned
 * into binary rows. ReadRoom() runs Parse() alone and keeps the room, the problems and the
 * verdict; BuildRoom() starts from that, insists that reading raised no problem, and passes the
 * room to Build() with invented lookups. Expected rows are written as hex digits, so a change to a
 * field's place, width or default shows up as a different byte. Problems are mostly compared by
 * full text and order, so rewording a message or reordering the checks fails tests here.
 * MergePeople() is tested apart, on rows filled with a single byte value.
 */
#include "games/zorv/port/objects.h"

#include <gmock/gmock.h>

namespace zorv::objects {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Lines = std::vector<std::string>;

// What one call of Parse() leaves behind. An entry that is missing from the room is explained only
// in the problems, so tests look at both.
struct Read {
  Room room;
  Lines problems;
  bool usable;
};

Read ReadRoom(const std::string& text) {
  Read read;
  read.usable = Parse(text, read.room, read.problems);
  return read;
}

// Lets a test write ' for the quotes of JSON.
std::string Json(std::string text) {
  // This replaces apostrophes everywhere, so a text that goes through here can't hold one inside a
  // value.
  std::replace(text.begin(), text.end(), '\'', '"');
  return text;
}

// The parameter is `auto` because people, zones, chests and doors have entries of different types
// that share only the member `name`.
std::vector<std::string> NamesOf(const auto& entries) {
  std::vector<std::string> names;
  for (const auto& entry : entries) names.push_back(entry.name);
  return names;
}

TEST(RoomObjects, OnlyAFileThatIsNoObjectFailsAsAWhole) {
  EXPECT_FALSE(ReadRoom("").usable);
  EXPECT_THAT(ReadRoom("[]").problems, ElementsAre("line 1: the file must be an object { ... }"));
  EXPECT_THAT(ReadRoom("\n{\"people\": [}").problems, ElementsAre(testing::StartsWith("line 2: ")));
  const Read empty = ReadRoom("{}");
  EXPECT_TRUE(empty.usable);
  EXPECT_THAT(empty.problems, IsEmpty());
}

// A bad or missing value that an entry can't do without drops the entry. A bad value in an
// optional field is reported and the entry stays, as "far" does with four bad fields.
TEST(RoomObjects, AFaultDropsItsEntryOrLeavesTheDefault) {
  // Names have to be unique only within their own list: one of the two people called "guard" is
  // dropped, while the zone "guard" stays, which gives the two expected names. The problems of
  // "far" come in the reader's order of fields (x, talk, solid, talk_start), not in the order of
  // the text. A zone with an "area" treats "on" as an unknown field, though a zone with an "event"
  // accepts it.
  const struct {
    const char* text;
    Lines names; // names of the people, zones, chests and doors that are kept
    Lines problems;
  } cases[] = {
      {"{'people': 5, 'pepole': []}",
       {},
       {"\"people\" must be a list [ ... ]", "the file has \"pepole\", which is not a field (a typo?); ignored"}},
      {"{'people': [{'name': 'guard', 'model': 1}, {'name': 'guard', 'model': 1}], 'zones': [{'name': 'guard', "
       "'event': "
       "1}]}",
       {"guard", "guard"},
       {"person name \"guard\" is used twice"}},
      {"{'people': [{'name': 'a-b', 'model': 1}, 7]}",
       {},
       {"person needs a \"name\" (letters, digits, _; up to 40)", "a person must be an object { ... }"}},
      {"{'people': [{'name': 'far', 'model': 1, 'x': 200000, 'solid': 1, 'talk': 2, 'talk_start': 1.5}]}",
       {"far"},
       {"a person \"x\" must be a number from -100000 to 100000", "a person \"talk\" must be text in quotes",
        "a person \"solid\" must be true or false", "a person \"talk_start\" must be a whole number from 0 to 3"}},
      {"{'people': [{'name': 'p', 'behavior': 'run'}]}",
       {},
       {"person \"p\" needs a \"model\" (a row of peopleInfoData)",
        "person \"p\": \"behavior\" must be stand, wander or look"}},
      {"{'zones': [{'name': 'z', 'on': 'walk', 'area': {'x': 'a', 'y': 0, 'z': 0, 'radius': 1}}]}",
       {},
       {"a zone's area \"x\" must be a number from -100000 to 100000",
        "a zone has \"on\", which is not a field (a typo?); ignored"}},
      {"{'zones': [{'name': 'small', 'area': {'x': 1, 'y': 0, 'z': 0, 'radius': 0}}]}",
       {},
       {"a zone's area \"radius\" must be a number from 0.1 to 100000"}},
      {"{'zones': [{'name': 'z'}, {'name': 'y', 'event': 1, 'args': [1, 2.5]}, {'name': 'w', 'event': 1, 'on': "
       "'fly'}]}",
       {},
       {"zone \"z\" needs an \"event\" (the map's event number) or an \"area\"", "zone \"args\" must be whole numbers",
        "zone \"w\": \"on\" must be walk, touch or check"}},
      {"{'chests': [{'name': 'gold', 'kind': 'money', 'flag': 'f'}, {'name': 'b', 'flag': 'f'}, {'name': 'c', 'item': "
       "25}, {'name': 'd', 'item': [], 'look': 'box'}, {}]}",
       {"gold"},
       {"chest \"b\" needs an \"item\"",
        "chest \"c\" needs a \"flag\" (a story flag of the mod: that is how the game remembers it was taken)",
        "chest \"item\" must be an item's name or number", "chest \"look\" must be chest, pickup or pickup2",
        "chest needs a \"name\" (letters, digits, _; up to 40)"}},
      {"{'doors': [{'name': 'd'}, {'name': 'e', 'like': 2, 'type': 256}]}",
       {"e"},
       {"door \"d\" needs \"like\": a row of the disc's floor_door_list to start from",
        "a door \"type\" must be a whole number from 0 to 255"}},
      {"{'music': {}}", {}, {"\"music\" needs \"like\" (a room of the disc) or \"bgm\" (a sound number)"}},
      {"{'music': 5}", {}, {"the music must be an object { ... }"}},
  };
  for (const auto& wanted : cases) {
    const Read read = ReadRoom(Json(wanted.text));
    Lines names = NamesOf(read.room.people);
    for (const Lines& more : {NamesOf(read.room.zones), NamesOf(read.room.chests), NamesOf(read.room.doors)}) {
      names.insert(names.end(), more.begin(), more.end());
    }
    Lines problems;
    for (const std::string& problem : wanted.problems) problems.push_back("line 1: " + problem);
    EXPECT_EQ(names, wanted.names) << wanted.text;
    EXPECT_EQ(read.problems, problems) << wanted.text;
    // The two cases that mention music are faulty, and a faulty entry must leave the music as not
    // given.
    EXPECT_FALSE(read.room.music.given);
  }
}

// Two numbers follow the 48 good entries. Had they been read, each would bring "a person must be
// an object"; the single message about the limit shows that reading stopped before them.
TEST(RoomObjects, EntriesBeyondTheLimitAreNotLookedAt) {
  std::string text = "{\"people\": [";
  // Each entry ends in a comma, which the "0, 0]}" below relies on to stay valid JSON.
  for (int i = 0; i < 48; ++i) text += "{\"name\": \"p" + std::to_string(i) + "\", \"model\": 1},";
  const Read read = ReadRoom(text + "0, 0]}");
  EXPECT_EQ(read.room.people.size(), 48U);
  EXPECT_THAT(read.problems, ElementsAre("line 1: \"people\": at most 48 entries; the rest are left out"));
}

// Both null and "none" set `none`, any other plain text is taken as the room to copy from, and the
// object form sets the fields one by one. A "bgm" in quotes lands in `bgm_name`, to be looked up
// later by Build().
TEST(RoomObjects, MusicHasShortForms) {
  EXPECT_TRUE(ReadRoom(R"({"music": null})").room.music.none);
  EXPECT_TRUE(ReadRoom(R"({"music": "none"})").room.music.none);
  EXPECT_EQ(ReadRoom(R"({"music": "D1_out"})").room.music.like, "D1_out");
  const Room::Music music = ReadRoom(R"({"music": {"bgm": "my_song", "volume": 10}})").room.music;
  EXPECT_TRUE(music.given);
  EXPECT_EQ(music.bgm_name, "my_song");
  EXPECT_EQ(music.volume, 10);
}

// A room numbered 0x123 whose script has the function "hello"; the mod has the flag "flag" and the song "song".
Lookups TestLookups() {
  // The comma expressions fill the output before they answer, even when the answer is false.
  // Build() therefore has to go by the returned value and not by what it finds in the output. The
  // second music row is one byte short on purpose.
  return {
      .floor = 0x10123,
      .script_function = [](const std::string& name) { return name == "hello" ? 5 : -1; },
      .story_flag = [](const std::string& name, unsigned& flag) { return flag = 0x8001, name == "flag"; },
      .item_number = [](const std::string& name, unsigned& item) { return item = 7, name == "Potion"; },
      .door_row = [](std::int64_t number, base::Bytes& row) { return row.assign(24, 0xAA), number == 3; },
      .song_number = [](const std::string& name) { return name == "song" ? 0x321 : -1; },
      .music_rows =
          [](const std::string& room, std::vector<base::Bytes>& rows) {
            rows = {base::Bytes(12, 0xBB), base::Bytes(11)};
            return room == "D1_out";
          },
  };
}

struct Made {
  Built built;
  Lines problems;
};

// Reads and builds in one go. Parse() has to be content with the text, so the problems returned
// here come from Build() alone.
Made BuildRoom(const std::string& text, const Lookups& lookups = TestLookups()) {
  const Read read = ReadRoom(Json(text));
  EXPECT_THAT(read.problems, IsEmpty()) << text;
  Made made;
  Build(read.room, lookups, made.built, made.problems);
  return made;
}

// Turns pairs of hex digits into bytes. The blanks between groups are for the reader and may be
// left out, which lets two literals be joined without one.
base::Bytes Hex(std::string_view digits) {
  base::Bytes bytes;
  for (std::size_t i = 0; i + 1 < digits.size(); i += 2) {
    // Steps over a single blank, and only in front of a pair; two blanks in a row would put a
    // blank into the number.
    if (digits[i] == ' ') ++i;
    bytes.push_back(static_cast<std::uint8_t>(std::stoul(std::string(digits.substr(i, 2)), nullptr, 16)));
  }
  return bytes;
}

// Sets nearly every field once, next to entries that leave most fields out, so that both the place
// of a value and its default are pinned down. The room number 0x10123 appears in the rows as 0123,
// its low 16 bits.
TEST(RoomObjects, BecomeTheGamesRows) {
  const Made made = BuildRoom(R"({
    "people": [
      {"name": "plain", "model": 9},
      {"name": "busy", "model": 258, "x": 1, "y": -2, "z": 0.5, "angle": -90, "talk": "hello", "behavior": "look",
       "visible": false, "look_at_hero": true, "talk_start": 3, "talk_end": 0, "name_text": 4}],
    "zones": [
      {"name": "step", "event": 6, "run": "hello", "on": "check", "args": [1, -1, 1e30]},
      {"name": "near", "area": {"x": 1, "y": 2, "z": 3, "radius": 4.5}}],
    "chests": [
      {"name": "potions", "item": "Potion", "flag": "flag", "count": 3, "angle": 45.5, "look": "pickup"},
      {"name": "by_number", "item": "0123", "flag": "flag", "kind": "item_quiet", "look": "pickup2"},
      {"name": "gold", "kind": "money", "flag": "flag", "count": 500}],
    "doors": [
      {"name": "same", "like": 3},
      {"name": "other", "like": 3, "type": 1, "part": 2, "collision": 3, "open_anim": -1, "close_anim": 5,
       "resource": 6, "open_flag": "flag", "close_flag": "flag"}],
    "music": {"bgm": "song", "volume": 100, "fade": 2, "env_fade": 3, "flag": "flag"}
  })");
  EXPECT_THAT(made.problems, IsEmpty());
  const Built& built = made.built;
  EXPECT_THAT(built.people_names, ElementsAre("plain", "busy"));
  // Two rows of 36 bytes. In the second, the angle -90 is FFA6, the model 258 is 0102, the name
  // text 4 is 0004, the function 5 becomes 01000005, and the place (1, -2, 0.5) ends the row as
  // three big-endian floats.
  EXPECT_EQ(built.people, Hex("E4120000 00000009 00000000 00000000 00000000 00000000 00000000 00000000 00000000"
                              "74780000 FFA60102 00040000 00000000 00000000 01000005 3F800000 C0000000 3F000000"));
  // Only the zone with an event becomes a row; the one with an area goes to `area_zones`. The
  // arguments 1, -1 and 1e30 become 00000001, FFFFFFFF and FFFFFFFF, and the fourth, which isn't
  // given, is 0.
  EXPECT_THAT(built.zones, ElementsAre(Hex("03000123 00000006 01000005 00000001 FFFFFFFF FFFFFFFF 00000000")));
  ASSERT_EQ(built.area_zones.size(), 1U);
  EXPECT_EQ(built.area_zones[0].radius, 4.5F);
  // The angle 45.5 is rounded to 46 (002E). The item "0123" is read as decimal 123 (7B), so the
  // leading zero doesn't make it octal. Money puts its amount, 500 (1F4), where the others have
  // the item, and its count byte stays 1.
  EXPECT_THAT(built.chests, ElementsAre(Hex("4403002E 01238001 00000000 00000007 00000000 00000000 00000000"),
                                        Hex("70010000 01238001 00000000 0000007B 00000000 00000000 00000000"),
                                        Hex("28010000 01238001 00000000 000001F4 00000000 00000000 00000000")));
  // The first door keeps the copied AA bytes except for the collision, which becomes FFFF when
  // none is given, and the room number. The second shows where each field goes: the animations -1
  // and 5 are the bytes FF and 05, and the flag 8001 stands there twice, for opening and closing.
  EXPECT_THAT(built.doors, ElementsAre(Hex("AAAAAAAA AAAAAAAA AAAAFFFF 0123AAAA AAAAAAAA AAAAAAAA"),
                                       Hex("FF05AAAA AAAAAA01 02AA0003 01238001 8001AAAA 00000006")));
  // Volume 100 is the byte 64, followed by the room, the song 0321, the two fades and the flag.
  EXPECT_THAT(built.music, ElementsAre(Hex("01640123 03210002 00038001")));
}

// Of the two rows offered by the lookup, the 11-byte one is left out. In the other only the room
// number is replaced: the second byte stays BB, so "volume" has no effect on music copied from a
// room.
TEST(RoomObjects, ACopiedRoomsMusicKeepsItsValues) {
  const Made made = BuildRoom("{'music': {'like': 'D1_out', 'volume': 10}}");
  EXPECT_THAT(made.built.music, ElementsAre(Hex("BBBB0123 BBBBBBBB BBBBBBBB")));
}

TEST(RoomObjects, NamesThatNobodyKnowsDropTheirEntry) {
  const char* text = R"({
"people": [{"name": "p", "model": 1, "talk": "who", "move": "where"}],
"zones": [{"name": "z", "event": 1, "run": "who"}],
"chests": [{"name": "c", "item": "1.5", "flag": "flag"}, {"name": "f", "item": "Potion", "flag": "no"}],
"doors": [{"name": "d", "like": 4}, {"name": "e", "like": 3, "open_flag": "no", "close_flag": "no"}],
"music": "no"})";
  const Made made = BuildRoom(text);
  EXPECT_THAT(made.problems,
              ElementsAre("line 2: person \"p\": the room's script has no function \"where\"",
                          "line 2: person \"p\": the room's script has no function \"who\"",
                          "line 3: zone \"z\": the room's script has no function \"who\"",
                          "line 4: chest \"c\": \"1.5\" is not an item of the game (its name as the game writes it, or "
                          "its number)",
                          "line 4: chest \"f\": the mod has no story flag \"no\" (or its number does not fit 16 bits)",
                          "line 5: door \"d\": the disc has no door row 4 (floor_door_list)",
                          "line 5: door \"e\": the mod has no story flag \"no\"",
                          "line 5: door \"e\": the mod has no story flag \"no\"",
                          "the music: the room \"no\" has no music rows to copy"));
  EXPECT_THAT(made.built.people, IsEmpty());
  EXPECT_THAT(made.built.doors, IsEmpty());
  // Calling an empty std::function throws, so this also requires Build() to check a lookup before
  // using it. The total is one less than the nine problems above.
  EXPECT_EQ(BuildRoom(text, {}).problems.size(), 8U); // with nobody to ask
}

// 99999999999 doesn't fit 32 bits and becomes the highest value instead of wrapping around. The
// count has one byte, so 256 becomes 255; only this second cut is reported, and the chest is kept
// in both cases.
TEST(RoomObjects, NumbersBeyondTheirRowAreCut) {
  const Made made = BuildRoom("{'chests': [{'name': 'c', 'item': '99999999999', 'flag': 'flag', 'count': 256}]}");
  EXPECT_THAT(made.problems, ElementsAre("line 1: chest \"c\": a chest holds at most 255 of an item; it gets 255"));
  ASSERT_EQ(made.built.chests.size(), 1U);
  EXPECT_EQ(made.built.chests[0][1], 255);
  EXPECT_EQ(base::BigEndian(made.built.chests[0]).U32(12), 0xFFFFFFFFU);
}

// The room's 5 people keep rows 0 to 4, the mod's 2 people take rows 8 and 9, and rows 5 to 7 are
// filled up, which makes 10. A filler carries the bytes of a mod's row with the top two bits of
// the first byte cleared: E4 becomes 24.
TEST(RoomObjects, PeopleOfAModStartAtTheirPlace) {
  const base::Bytes own(5 * kPersonSize, 0x11);
  base::Bytes mods(2 * kPersonSize, 0xE4);
  std::string problem;
  const base::Bytes merged = MergePeople(own.data(), 5, mods, 8, false, problem);
  ASSERT_EQ(merged.size(), 10 * kPersonSize);
  EXPECT_EQ(merged[4 * kPersonSize], 0x11);
  EXPECT_EQ(merged[5 * kPersonSize], 0x24); // neither visible nor loaded
  EXPECT_EQ(merged[5 * kPersonSize + 1], 0xE4);
  EXPECT_EQ(merged[8 * kPersonSize], 0xE4);
  // With `true` the room's own people are left out, so starting at 0 is no conflict and the mod's
  // rows come back unchanged.
  EXPECT_EQ(MergePeople(own.data(), 5, mods, 0, true, problem), mods);
  EXPECT_EQ(problem, "");

  // A start of 3 would overwrite the room's people 3 and 4, so nothing is merged and the problem
  // says why.
  EXPECT_THAT(MergePeople(own.data(), 5, mods, 3, false, problem), IsEmpty());
  EXPECT_EQ(problem, "a room already has 5 people; a mod's people start at 3");
}

} // namespace
} // namespace zorv::objects

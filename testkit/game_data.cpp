/*
 * Builds the tables, texts and archives of one small game so that their numbers fit together.
 * GameModule puts message numbers into the tables and GameTexts puts the names under the same
 * numbers; both take them from NamedThings and NameOf. The rooms' table, ArchiveList and
 * RoomArchives agree in the same way through kRooms and the archive ids. A change to one of these
 * shared values therefore reaches several results at once.
 */
#include "testkit/game_data.h"

#include "engine/formats/fsys_write.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/data/message_bank.h"
#include "testkit/game_rules.h"
#include "testkit/noise.h"
#include "testkit/script.h"

#include <algorithm>
#include <stdexcept>

namespace testkit {
namespace {

// A kind of things whose rows have names. The name of row n is message `texts` + n; rows behind the list are called by
// `word` and their number. An empty name means none.
struct Named {
  const char* table;
  std::uint32_t texts;
  std::uint32_t rows;
  std::vector<std::string> names;
  const char* word = "";

  std::string NameOf(std::uint32_t row) const {
    // This comes before the list, so it wins over a listed name. The table is compared too,
    // because the same row number in another table is an ordinary row.
    if (row == kNamelessMove && std::string_view(table) == "waza_data") return "???";
    // The item list has five names, so item row 5 is called "Item 5". Row 0 is inside the list and
    // stays empty.
    return row < names.size() ? names[row] : *word != '\0' ? word + std::to_string(row) : "";
  }
};
// The first message numbers lie 1000 apart, so a table with more than 1000 rows would run into the
// numbers of the next one. The two species called "Mossling" still have messages of their own,
// 1001 and 1006.
const std::vector<Named>& NamedThings() {
  static const std::vector<Named> things = {
      {"vorling_data",
       1000,
       kSpeciesRows,
       {"", "Mossling", "Fernling", "Emberfox", "Tidewisp", "Gravelmaw", "Mossling", "Sparkit", "Mr. Quill", "Lumenox"},
       "Wildling "},
      {"waza_data",
       2000,
       CommonModule::kMoves,
       {"", "Tackle", "Vine Slap", "Ember Spit", "Tide Push", "Rock Toss", "Spark", "Quill Dance"},
       "Move "},
      {"item_data_prime", 3000, kItemRows, {"", "Zibb Ball", "Moss Tonic", "Town Map", "Ember Stone"}, "Item "},
      {"vorling_seikaku_data", 4000, kNatures, {"Calm", "Bold", "Hasty"}, "Nature "},
      {"zokusei_data", 5000, 4, {"Plain", "Moss", "Ember", "Tide"}},
  };
  return things;
}

constexpr const char* kRooms[] = {"M1_lab", "M1_town", "S1_cave"};
constexpr std::uint32_t kFirstRoomArchive = 301;
constexpr std::uint32_t kPeopleArchive = 154;
// GameModule gives this model to the known person and RoomArchives stores a model under the same
// id, so the reference leads somewhere.
constexpr std::uint32_t kPersonModel = 0x01000400;

// The numbers behind which the game numbers its sounds, faces and animations.
constexpr std::uint32_t kSounds = 1507, kSoundFiles = 516, kFaces = 520, kAnimations = 373;

// The archives by id, without ".fsys".
std::map<std::uint32_t, std::string> ListedArchives() {
  std::map<std::uint32_t, std::string> archives = {{kPeopleArchive, "people_archive"}};
  // The map already holds the people's archive, hence the minus one: the rooms get 301, 302 and
  // 303. Another archive in the initial map would shift these ids away from those that GameModule
  // and RoomArchives count from kFirstRoomArchive.
  for (const char* const room : kRooms) archives.emplace(kFirstRoomArchive + archives.size() - 1, room);
  return archives;
}

void FillWithNames(CommonModule& module, const Named& thing) {
  module.Resize(thing.table, thing.rows);
  for (std::uint32_t row = 0; row < thing.rows; ++row) {
    // A row without a name gets 0, since GameTexts makes no message for it. Species row 3 gets
    // 1003.
    module.Set(thing.table, row, "name", thing.NameOf(row).empty() ? 0 : thing.texts + row);
  }
}

} // namespace

CommonModule GameModule() {
  CommonModule module;
  for (const Named& thing : NamedThings()) FillWithNames(module, thing);
  SetGameRules(module);
  for (std::uint32_t room = 0; room < std::size(kRooms); ++room) {
    module.Set("floordata", room, "groupID", kFirstRoomArchive + room);
  }
  for (std::uint32_t move = 0; move < CommonModule::kMoves; ++move) {
    // The remainder keeps the number below kAnimations; move 373 would start again at 0.
    module.Set("waza_data", move, "wazawzxdataId", move % kAnimations);
  }
  module.Resize("snd_data", kSounds);
  module.Resize("snd_file", kSoundFiles);
  module.Resize("zibb_face", kFaces);
  module.Set("peopleInfoData", kKnownPerson, "modelResID", kPersonModel);
  constexpr std::uint32_t kFloorNumber = 1; // the element after the collision's number
  for (std::uint32_t door = 0; door < 3; ++door) {
    module.Set("floor_door_list", door, "collisionId..closeFlag", 1, kFloorNumber);
  }
  module.Set("floorsoundTbl", 0, "floorId..flagId", 2);
  return module;
}

base::Bytes GameTexts(const std::map<std::uint32_t, std::string>& more) {
  std::vector<std::pair<std::uint32_t, std::string>> texts = {
      {kOddMessage, "A \"quoted\"\nback\\slash"},
      {kGreeting, "Hello,{00}trainer!"},
  };
  for (const Named& thing : NamedThings()) {
    for (std::uint32_t row = 0; row < thing.rows; ++row) {
      if (!thing.NameOf(row).empty()) texts.emplace_back(thing.texts + row, thing.NameOf(row));
    }
  }
  std::ranges::copy(Descriptions(), std::back_inserter(texts));
  // These are added beside the other messages and don't replace them: a number that is taken
  // already would be in the list twice.
  texts.insert(texts.end(), more.begin(), more.end());
  // The sources are appended in no order of numbers, with 900 and 901 ahead of the names and
  // `more` at the end. Sorting the pairs orders them by number first.
  std::ranges::sort(texts);
  base::Bytes bank;
  std::string error;
  constexpr std::uint8_t kAmerican[] = {0, 0, 0, 2, 0, 0, 'U', 'S'};
  if (!zorv::data::BuildMessageBank(0, texts, kAmerican, bank, error)) throw std::logic_error(error);
  return bank;
}

// Gathers the members by archive first, because several tables can go into one archive and one
// table into several. The archives get their ids from 200 on in the order of their names, so a new
// name shifts the ids behind it.
std::vector<DiscFile> TeamArchives() {
  std::map<std::string, std::vector<engine::formats::FsysMember>> archives;
  const auto add = [&](const std::string& archive, const std::string& name, base::Bytes content) {
    std::vector<engine::formats::FsysMember>& members = archives[archive];
    // The member's place, counted from 1, goes into the upper 16 bits: 0x10000, then 0x20000.
    const auto id = static_cast<std::uint32_t>(members.size() + 1) << 16;
    members.push_back(engine::formats::Packed({.id = id, .type = 1, .name = name, .stored = std::move(content)}));
  };
  for (const zorv::data::DiscTable& table : zorv::data::DiscTables()) {
    for (const std::string& archive : table.archives) add(archive, table.name, RowsOf(table));
  }
  base::BigEndianWriter trainers;
  for (const std::string& name : TrainerNames()) trainers.Text(name).U8(0);
  add(zorv::data::kTeamArchive, zorv::data::kTrainerNames, trainers.Take());

  std::vector<DiscFile> files;
  std::uint32_t id = 200;
  for (const auto& [name, members] : archives) files.push_back({name, engine::formats::MakeFsys(id++, members)});
  return files;
}

base::Bytes ArchiveList() {
  constexpr std::uint32_t kHeaderSize = 32;
  base::BigEndianWriter names;
  base::BigEndianWriter entries;
  for (const auto& [id, archive] : ListedArchives()) {
    // The offset has to be taken before the name is added. The people's archive has its name at
    // 32; with 14 letters and a zero it puts "M1_lab" at 47.
    entries.U32(id).U32(static_cast<std::uint32_t>(kHeaderSize + names.size())).Zeros(8);
    names.Text(archive).U8(0);
  }
  base::BigEndianWriter list;
  list.Zeros(8).U32(static_cast<std::uint32_t>(ListedArchives().size())).Zeros(4);
  // The entries begin where the names end, at 70 for the four archives. The fields up to here and
  // the zeros behind them fill exactly the 32 bytes that the offsets count on.
  list.U32(static_cast<std::uint32_t>(kHeaderSize + names.size())).Zeros(12);
  return list.Add(names.bytes()).Add(entries.bytes()).Text("tail").Take();
}

std::vector<DiscFile> RoomArchives() {
  using engine::formats::FsysMember;
  using engine::formats::Packed;
  constexpr std::uint32_t kMessages = 5, kScript = 7, kModel = 15;
  std::vector<DiscFile> files;
  const auto add_room = [&](std::uint32_t id, const std::string& name) {
    Script script = SmallScript();
    script.people = {{id, 1}};
    const std::vector<FsysMember> members = {
        Packed({.id = 0x00010E00, .type = kScript, .name = name, .stored = MakeScript(script)}),
        Packed({.id = 0x00020A00, .type = kMessages, .name = name + "_msg", .stored = GameTexts()}),
    };
    files.push_back({name + ".fsys", engine::formats::MakeFsys(id, members)});
  };
  for (std::uint32_t room = 0; room < std::size(kRooms); ++room) add_room(kFirstRoomArchive + room, kRooms[room]);
  // This room gets 304, the id right behind the listed ones. It stays out of kRooms, from which
  // the list and the rooms' table are made.
  add_room(kFirstRoomArchive + std::size(kRooms), "B1_1");

  std::vector<FsysMember> models;
  for (const std::uint32_t id : {kPersonModel, 0x02F80400U, 0x02F90400U, 0x02FA0400U}) {
    // Unlike the rooms' members, the models don't go through Packed.
    models.push_back({.id = id, .type = kModel, .name = "model", .stored = Noise(400, id)});
  }
  files.push_back({"people_archive.fsys", engine::formats::MakeFsys(kPeopleArchive, models)});
  return files;
}

} // namespace testkit

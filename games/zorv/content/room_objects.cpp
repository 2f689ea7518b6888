// People, zones, chests, doors and music that mods put into rooms.
#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/formats/rudo.h"
#include "engine/i18n/i18n.h"
#include "engine/json/json_file.h"
#include "engine/mods/layout.h"
#include "games/zorv/content/rooms.h"
#include "games/zorv/content/sounds.h"
#include "games/zorv/port/objects.h"

#include <algorithm>
#include <set>

namespace zorv::data {
namespace {

using base::Fmt;
using content::AddedRow;
using content::GameTable;
using content::RowsJob;
using engine::i18n::Tr;
using engine::mods::LayoutFile;

constexpr std::uint32_t kPeopleArchive = 154;    // people that every room can show
constexpr std::uint32_t kFirstPerson = 128;      // the first number for people of mods, in any room
constexpr std::uint32_t kOwnRoom = 0x7C000000;   // stands in a mod's script for the archive of the room that it is in
// CheckPool compares the sum of the file's people and chests with this: 39 passes, 40 brings the
// warning.
constexpr std::size_t kMostPeopleAndChests = 39; // beyond it the game may run out of places for them
constexpr unsigned kGroupField = 0, kNumberField = 1; // fields of a script's people

// The models of what a chest looks like.
struct ChestLook {
  std::string_view look;
  std::uint32_t model;
};
constexpr ChestLook kChestLooks[] = {{"chest", 0x02F80400}, {"pickup", 0x02F90400}, {"pickup2", 0x02FA0400}};

// An archive that can't be opened gives an empty set, just like one without entries, and an entry
// that can't be read is passed over. CheckModels takes an empty set for the shared archive to mean
// that it can't tell.
std::set<std::uint32_t> IdsIn(const base::Bytes& content) {
  std::set<std::uint32_t> ids;
  FsysArchive archive;
  FsysEntryInfo entry;
  if (!Fsys_Open(content.data(), content.size(), &archive)) return ids;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    if (Fsys_Entry(&archive, i, &entry)) ids.insert(entry.id);
  }
  return ids;
}

// The script that the room runs.
struct RoomScript {
  std::uint32_t entry = 0;
  base::Bytes content; // empty when it can't be read
};
// A failed read and a script that Rudo_Validate refuses both end as empty content, so the rest of
// the code asks just whether `content` is empty.
RoomScript ReadScript(const base::Bytes& content) {
  RoomScript script;
  FsysArchive archive;
  FsysEntryInfo entry;
  if (!Fsys_Open(content.data(), content.size(), &archive)) return script;
  // Stops at the first entry that can be read and is a script; later ones are not looked at. The
  // index is kept because UpdateScript puts the changed script back into the same entry.
  while (script.entry < archive.count && (!Fsys_Entry(&archive, script.entry, &entry) || entry.type != kScript)) {
    ++script.entry;
  }
  script.content = engine::formats::ReadFsysEntry(archive, script.entry).value_or(base::Bytes());
  if (!Rudo_Validate(script.content.data(), script.content.size(), nullptr, 0)) script.content.clear();
  return script;
}

// What the files of all mods share.
struct Tables {
  // BuildObjects makes this once and hands it to the files of every mod, so `claimed` still knows
  // the rooms of earlier mods when a later one comes.
  explicit Tables(const RowsJob& job)
      : rooms(job), doors(job, "floor_door_list"), music(job, "floorsoundTbl"), people(job, "peopleInfoData") {}

  RoomFinder rooms;
  GameTable doors;
  GameTable music;
  GameTable people;
  // Holds floor numbers and not names: disc rooms are found without regard to case, so files whose
  // names differ in case can mean one room.
  std::set<std::uint32_t> claimed; // the rooms whose people a file has set
};

// Puts what one file of one mod brings into its room.
class RoomObjects {
public:
  // `mod` and `file` are kept as references and must outlive the object. The file's name without
  // its extension is the room's name.
  RoomObjects(RowsJob& job, Tables& tables, const std::string& mod, const LayoutFile& file)
      : job_(job), tables_(tables), mod_(mod), file_(file), name_(file.path.stem().string()) {}

  // The order matters. Read fills room_, FindRoom fills place_ and archive_, and the script has to
  // be there before objects::Build, whose lookups search it for functions. Nothing is added to the
  // game until the checks are done.
  void Build() {
    if (!Read() || !FindRoom()) return;
    script_ = ReadScript(archive_.content);
    std::vector<std::string> problems;
    objects::Build(room_, Lookups(), built_, problems);
    TellProblems(problems);
    CheckModels();
    CheckPool();
    // Comes before UpdateScript because a refused claim empties people_names, and UpdateScript
    // would otherwise number people that the room never gets.
    const bool may_set_people = ClaimPeople();
    // UpdateScript runs even when the claim failed, as the script may still hold kOwnRoom or the
    // archive of the copied room. A room without a readable script skips it, but its people can
    // still be replaced by an empty list. When the update fails, no people are added.
    if ((script_.content.empty() || UpdateScript()) && may_set_people) AddPeople();
    // Chests, zones, doors and music don't need the people's numbers, so they go in even when the
    // people were left out.
    AddRows();
    content::SayNote(job_,
                     Fmt(Tr("Objects of the room \"%s\" (floor %u, mod %s): %zu people, %zu chests, %zu event "
                            "zones, %zu area zones, %zu door rows, %zu music rows"),
                         name_.c_str(), place_.floor, mod_.c_str(), built_.people_names.size(), built_.chests.size(),
                         built_.zones.size(), built_.area_zones.size(), built_.doors.size(), built_.music.size()));
  }

private:
  std::string Label() const { return Fmt(Tr("objects/%s of the mod \"%s\""), file_.name.c_str(), mod_.c_str()); }
  // `text` continues a sentence that begins with the file.
  void Problem(const std::string& text) const { content::SayProblem(job_, Label() + text); }
  void Warning(const std::string& text) const { content::SayWarning(job_, Label() + text); }
  void TellProblems(const std::vector<std::string>& problems) const {
    for (const std::string& problem : problems) Problem(": " + problem);
  }

  bool Read() {
    const std::optional<std::string> content = engine::json::ReadText(file_.path);
    if (!content) {
      Problem(Tr(" could not be read; ignored."));
      return false;
    }
    std::vector<std::string> problems;
    const bool usable = objects::Parse(*content, room_, problems);
    // Told before the result is used, so that problems in a usable file reach the player too.
    TellProblems(problems);
    return usable;
  }

  bool FindRoom() {
    const std::optional<RoomPlace> place = tables_.rooms.Find(mod_, name_);
    if (!place) {
      Problem(NoSuchRoom());
      return false;
    }
    place_ = *place;
    std::string error;
    std::optional<RoomArchive> archive = ReadRoomArchive(job_, place_.archive_id, error);
    if (!archive) {
      Problem(Fmt(Tr(": %s; ignored."), error.c_str()));
      return false;
    }
    archive_ = std::move(*archive);
    return true;
  }

  // The functions hold `this` and read script_ and tables_ when they are called, not now. They
  // must not be called after this object is gone.
  objects::Lookups Lookups() const {
    return {
        .floor = place_.floor,
        .script_function =
            [this](const std::string& name) {
              return Rudo_FindFunction(script_.content.data(), script_.content.size(), name.c_str());
            },
        .story_flag = [this](const std::string& name, unsigned& flag) { return FindFlag(name, flag); },
        .item_number = [this](const std::string& name, unsigned& item) { return FindItem(name, item); },
        .door_row =
            [this](std::int64_t number, base::Bytes& row) {
              // The cast turns a negative number into a huge one, -1 into 18446744073709551615,
              // which is no row of the table. A missing row shows as empty bytes and makes the
              // lookup fail.
              const base::ByteView found = tables_.doors.Row(static_cast<std::uint64_t>(number));
              row.assign(found.begin(), found.end());
              return !row.empty();
            },
        // The mod's own song comes before one of another mod.
        .song_number =
            [this](const std::string& name) {
              // For the mod "a" and the song "b" this asks for "a:b" first. A negative number
              // means no such song, and then "b" is looked up as written; 0 counts as found.
              const std::int64_t own = sound::SongNumber(mod_ + ":" + name);
              return own >= 0 ? own : sound::SongNumber(name);
            },
        .music_rows = [this](const std::string& room, std::vector<base::Bytes>& rows) { return FindMusic(room, rows); },
    };
  }

  bool FindFlag(const std::string& name, unsigned& flag) const {
    // Flags are looked for among the rows that this same mod adds, with the name spelled exactly
    // alike. A flag of another mod with that name is not taken.
    const auto row = std::ranges::find_if(*job_.rows, [&](const AddedRow& added) {
      return added.table == "flag_data" && added.mod == mod_ && added.name == name;
    });
    if (row == job_.rows->end()) return false;
    flag = row->id;
    return true;
  }

  // Two items of one name are as bad as none.
  bool FindItem(const std::string& name, unsigned& item) const {
    // Both names go through NameKey before they are compared, so they match when their keys do,
    // even if they are not spelled alike.
    const engine::mods::NameList* const items = job_.catalog->FindList("item");
    if (items == nullptr) return false;
    const std::string key = engine::mods::NameKey(name);
    int found = 0;
    for (const engine::mods::NameList::Entry& entry : items->entries) {
      if (engine::mods::NameKey(entry.name) != key) continue;
      item = entry.number;
      ++found;
    }
    // With two matches `item` already holds the last one, so the caller has to go by this result
    // and not by the number.
    return found == 1;
  }

  bool FindMusic(const std::string& room, std::vector<base::Bytes>& rows) const {
    const std::optional<RoomPlace> like = tables_.rooms.FindOnDisc(room);
    // Searches the disc's rooms alone, so the music of a room that a mod adds can't be taken over.
    // An empty first row means that the music table can't be used.
    if (!like || tables_.music.Row(0).empty()) return false;
    for (std::uint32_t i = 0; i < tables_.music.count(); ++i) {
      const base::ByteView row = tables_.music.Row(i);
      // Goes on after a match, since a room may have several rows. A room without any still counts
      // as found and adds nothing to `rows`.
      if (tables_.music.Get(row, "floorId..flagId") == like->floor) rows.emplace_back(row.begin(), row.end());
    }
    return true;
  }

  // Warns and changes nothing: the people and chests go in even when their model seems to be
  // missing.
  void CheckModels() const {
    const std::optional<content::Archives> archives = content::Archives::Read(job_);
    const std::string file = archives ? archives->FileOf(job_, kPeopleArchive) : "";
    const std::optional<base::Bytes> people_archive = content::ReadDiscFile(job_, file);
    std::set<std::uint32_t> models = people_archive ? IdsIn(*people_archive) : std::set<std::uint32_t>();
    // Without the shared archive's list, every person with a common model would bring a false
    // warning, so the check is given up.
    if (models.empty()) return;
    models.merge(IdsIn(archive_.content));

    for (const objects::Person& person : room_.people) {
      // A negative model has no row to look at. It is caught before the cast, which would make a
      // huge row number of it.
      const base::ByteView row = person.model < 0 ? base::ByteView() : tables_.people.Row(std::uint64_t(person.model));
      // The upper 16 bits of a model's number are the id of its archive entry.
      if (row.empty() || models.contains(tables_.people.Get(row, "modelResID") >> 16)) continue;
      Warning(Fmt(Tr(": the model of person \"%s\" (peopleInfoData row %lld) is not in the shared people archive or "
                     "this room's archive: the person will be missing (the log says person setup failed)."),
                  person.name.c_str(), static_cast<long long>(person.model)));
    }
    for (const ChestLook& chest : kChestLooks) {
      // Each look is tested once, however many chests have it, and not at all when the file
      // doesn't use it.
      const bool is_used = std::ranges::find(room_.chests, chest.look, &objects::Chest::look) != room_.chests.end();
      // For "chest" 0x02F80400 >> 16 is 0x02F8, and that id has to be in one of the two archives.
      if (!is_used || models.contains(chest.model >> 16)) continue;
      Warning(Fmt(Tr(": the chest model 0x%X is not in the shared people archive or this room's archive: chests will "
                     "be missing."),
                  chest.model));
    }
  }

  void CheckPool() const {
    // The room's own people are not counted here. The limit of 39 leaves 5 of the 44 places that
    // the warning names for them.
    if (room_.people.size() + room_.chests.size() <= kMostPeopleAndChests) return;
    Warning(Fmt(Tr(": %zu people + %zu chests: the game has ONE pool of 48 people (the hero, up to 3 party members, "
                   "the room's own people that load on entry, every chest); the room's own + yours + chests must stay "
                   "at 44 or fewer or some are silently missing."),
                room_.people.size(), room_.chests.size()));
  }

  // Both lists are emptied together: AddPeople takes the bytes, while UpdateScript and the closing
  // note go by the names. One without the other would give numbers to people that don't exist.
  void LeaveOutPeople(const char* why) {
    Problem(why);
    built_.people.clear();
    built_.people_names.clear();
  }

  // Whether the room gets the file's people: the first file that has any wins.
  bool ClaimPeople() {
    // Just a file that brings people needs the script. One that merely empties the room has nobody
    // to list in it.
    if (!built_.people.empty() && script_.content.empty()) {
      LeaveOutPeople(Tr(": the room has no readable script, so its people can not be listed in it (they would never "
                        "talk); the people are left out."));
      return false;
    }
    // A file may empty a room, but not by people that can't be used.
    if (built_.people.empty() && (!room_.replace_people || !room_.people.empty())) return false;
    // insert() succeeds for the first file of a floor and fails for each later one. A file that
    // empties the room claims it as well, so a later file can't fill it again.
    if (tables_.claimed.insert(place_.floor).second) return true;
    LeaveOutPeople(Tr(": another mod already adds people to this room; these people are left out."));
    return false;
  }

  // Fills in the numbers of the people and of the room's archive, which only now are known.
  bool UpdateScript() {
    // objects::Build leaves placeholders made from names where the script needs numbers. The lists
    // run in pairs: what names[i] stands for becomes numbers[i].
    std::vector<std::uint32_t> names, numbers;
    for (const std::string& name : built_.people_names) {
      // Must come before the name is added, while names.size() is still this person's index: the
      // first gets 128, the second 129. AddPeople gives its block the same first number.
      numbers.push_back(kFirstPerson + static_cast<std::uint32_t>(names.size()));
      names.push_back(Rudo_PersonPlaceholder(name.c_str()));
    }
    std::vector<std::uint32_t> groups = {kOwnRoom};
    // The script of a new room comes from the room it copies and may still name that room's
    // archive as the group. An id of 0 means that the archive isn't known, and mapping it would
    // change groups that really are 0.
    if (place_.is_new && place_.copied_archive_id != 0) groups.push_back(place_.copied_archive_id);
    const std::vector<std::uint32_t> own_group(groups.size(), place_.archive_id);

    // Both calls change script_.content in place, so they have to be done before the archive is
    // rebuilt from it.
    const std::size_t people_set = Remap(kNumberField, names, numbers);
    const std::size_t groups_set = Remap(kGroupField, groups, own_group);
    if (!names.empty() || groups_set != 0) {
      content::SayNote(job_, Fmt(Tr("Objects of the room \"%s\": the script's people table: %zu person number(s) and "
                                    "%zu group(s) set (group %u)"),
                                 name_.c_str(), people_set, groups_set, place_.archive_id));
    }
    // Replaces the script's entry alone. If this fails nothing is written, and the disc file keeps
    // its old people table.
    std::optional<base::Bytes> content = content::RebuildArchive(archive_.content, {{script_.entry, script_.content}});
    if (!content) {
      LeaveOutPeople(Tr(": the room's archive could not be rebuilt with the people table; the people are left out."));
      return false;
    }
    content::WriteDiscFile(job_, archive_.file, std::move(*content), mod_);
    return true;
  }

  std::size_t Remap(unsigned field, const std::vector<std::uint32_t>& from, const std::vector<std::uint32_t>& to) {
    // from[i] becomes to[i]. The two lists must be equally long, since one size is passed for
    // both.
    return Rudo_RemapPeople(script_.content.data(), script_.content.size(), field, from.data(), to.data(), from.size());
  }

  // Names the row after the room and the thing, as "room.box" for "box". The result refers to the
  // row in the job's list, so set its fields at once, before another row is added.
  AddedRow& AddRow(std::string table, std::uint32_t number, const std::string& name, base::Bytes bytes) {
    AddedRow owner;
    owner.mod = mod_;
    owner.mod_name = place_.is_new ? place_.mod_name : mod_;
    owner.where = "objects/" + file_.name;
    return job_.rows->emplace_back(
        content::RowFor(owner, std::move(table), number, name_ + "." + name, std::move(bytes)));
  }

  // The port merges them with the room's own.
  void AddPeople() {
    // One row holds all the people of the file. The number is that of the first of them and has to
    // agree with what UpdateScript wrote into the script.
    AddedRow& row = AddRow("floor_chars", kFirstPerson, "people", built_.people);
    // Points to the room's own row in "floordata" and not to a place after the table's end.
    row.row = place_.row;
    // Here copy_of is a switch and not a row: 1 replaces the room's people, 0 adds to them.
    row.copy_of = room_.replace_people ? 1 : 0;
  }

  void AddRows() {
    AddRowsTo("floor_tresure_list", built_.chests, built_.chest_names);
    AddRowsTo("floor_event_list", built_.zones, built_.zone_names);
    AddRowsTo("floor_door_list", built_.doors, built_.door_names);
    std::vector<std::string> music_names;
    // Music rows have no names of their own, and AddRowsTo needs one for each row: "music0",
    // "music1" and so on.
    for (std::size_t i = 0; i < built_.music.size(); ++i) music_names.push_back("music" + std::to_string(i));
    AddRowsTo("floorsoundTbl", built_.music, music_names);
    for (const objects::AreaZone& zone : built_.area_zones) {
      base::BigEndianWriter bytes;
      // Four 32-bit floats make 16 bytes. They don't say which room they are for, so the floor
      // number goes into the row's id.
      bytes.F32(zone.x).F32(zone.y).F32(zone.z).F32(zone.radius);
      AddRow("floor_zone", content::NextRow(job_, "floor_zone", 0), zone.name, bytes.Take()).id = place_.floor;
    }
  }

  void AddRowsTo(const char* table_name, const std::vector<base::Bytes>& rows, const std::vector<std::string>& names) {
    const engine::mods::DataTable* const table = job_.catalog->FindTable(table_name);
    // Asked once and then counted up here, so the rows of one file get numbers in a row. `names`
    // must be at least as long as `rows`.
    std::uint32_t next = content::NextRow(job_, table_name, table == nullptr ? 0 : table->row_count);
    for (std::size_t i = 0; i < rows.size(); ++i) AddRow(table_name, next++, names[i], rows[i]);
  }

  RowsJob& job_;
  Tables& tables_;
  const std::string& mod_;
  const LayoutFile& file_;
  const std::string name_; // the room's name
  objects::Room room_;
  RoomPlace place_;
  RoomArchive archive_;
  RoomScript script_;
  objects::Built built_;
};

std::vector<LayoutFile> ObjectFiles(const RowsJob& job, const std::filesystem::path& mod) {
  std::vector<LayoutFile> files = engine::mods::LayoutFiles(mod, job.game, "objects", false);
  // The extension is compared in lower case, so "room.JSON" is taken too.
  std::erase_if(files,
                [](const LayoutFile& file) { return base::AsciiLower(file.path.extension().string()) != ".json"; });
  // The first file to claim a room's people wins, so the order must not depend on how the folder
  // happens to be listed.
  std::ranges::sort(files, {}, &LayoutFile::name);
  return files;
}

} // namespace

// Goes through the mods in the order of the job, which also decides whose people a room gets when
// several mods want it.
void BuildObjects(RowsJob& job) {
  std::optional<Tables> tables; // only when a mod has objects
  for (const auto& [mod, folder] : job.mods) {
    if (!engine::mods::HasLayoutFolder(folder, job.game, "objects")) continue;
    if (!tables) tables.emplace(job);
    // Skips just this mod, so each mod with objects gets its own note.
    if (!tables->rooms.is_open()) {
      content::SayNote(job, Fmt(Tr("The mod \"%s\": objects of rooms (people, zones, chests, music, doors) are not "
                                   "used in this edition of the game."),
                                mod.c_str()));
      continue;
    }
    for (const LayoutFile& file : ObjectFiles(job, folder)) RoomObjects(job, *tables, mod, file).Build();
  }
}

} // namespace zorv::data

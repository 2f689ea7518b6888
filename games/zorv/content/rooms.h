// What mods bring for rooms: new rooms, and people, things, music and texts for any room.
#pragma once

#include "games/zorv/content/tables.h"

namespace zorv::data {

// Gives every room that a mod adds an archive of its own: that of the room it copies, with the files in the mod's
// folder "rooms/<room>" in it, and copies of that room's doors.
void BuildNewRooms(engine::mods::RowsJob& job);

// Puts the people, zones, chests, doors and music of "objects/<room>.json" into their rooms.
void BuildObjects(engine::mods::RowsJob& job);

// Makes the texts of "texts/<room>.json" a message bank in the room's archive.
void BuildRoomTexts(engine::mods::RowsJob& job);

// A room that a file of a mod is for.
struct RoomPlace {
  std::uint32_t floor = 0; // its number
  std::uint32_t row = 0;   // in "floordata"
  std::uint32_t archive_id = 0;
  // Only a new room has these: the archive of the room that it copies (0 when that can't be told) and the name of its
  // mod.
  bool is_new = false;
  std::uint32_t copied_archive_id = 0;
  std::string mod_name;
};

class RoomFinder {
public:
  explicit RoomFinder(const engine::mods::RowsJob& job) : job_(job), rooms_(job, "floordata") {}

  // Whether mods can do anything with rooms in this edition of the game.
  bool is_open() const { return rooms_ && rooms_.description().grows; }

  // A room that the mod itself adds, else one of the disc by the name of its archive.
  std::optional<RoomPlace> Find(const std::string& mod, const std::string& room) const;
  std::optional<RoomPlace> FindOnDisc(const std::string& room) const;

private:
  const engine::mods::RowsJob& job_;
  content::GameTable rooms_;
};

// Continues a sentence that begins with a file.
std::string NoSuchRoom();

// The room's archive, ready to be changed. Nothing, with a reason, when there is none.
struct RoomArchive {
  std::string file;
  base::Bytes content;
};
std::optional<RoomArchive> ReadRoomArchive(const engine::mods::RowsJob& job, std::uint32_t id, std::string& error);

// Types of archive entries.
inline constexpr std::uint32_t kMessageBank = 5;
inline constexpr std::uint32_t kScript = 7;

// Fields of "floordata".
inline constexpr const char* kFloorNumber = "floorID";
inline constexpr const char* kRoomArchives = "groupID"; // the first is the room's own
inline constexpr std::uint32_t kMostRoomArchives = 5;

// The header of an archive has its id here.
inline constexpr std::size_t kArchiveIdAt = 8;

} // namespace zorv::data

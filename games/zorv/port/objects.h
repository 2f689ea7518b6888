// What a mod puts into a room: people, zones, chests, doors and music. Read from objects/<room>.json and built into
// rows of the game's tables.
#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

namespace zorv::objects {

// In these records, a flag is the name of a story flag of the mod, and a function one of the room's script; an empty
// name stands for none. `line` is where the entry stands in its file.
struct Person {
  std::string name;
  std::int64_t model = -1; // a row of "peopleInfoData"
  double x = 0;
  double y = 0;
  double z = 0;
  double angle = 0; // in degrees
  std::string talk; // function
  std::string move; // function
  std::string behavior = "stand";
  bool solid = true;
  bool visible = true;
  bool look_at_hero = false;
  bool talk_through_walls = false;
  bool blend = true;
  std::int64_t talk_start = 2;
  std::int64_t talk_end = 1;
  std::int64_t name_text = 0;
  std::size_t line = 0;
};

// Either a place of the map that runs a function, or an area that the script asks about.
struct Zone {
  std::string name;
  std::string on = "walk";
  std::int64_t event = -1; // the map's number for the place
  bool has_area = false;
  double area_x = 0;
  double area_y = 0;
  double area_z = 0;
  double radius = 0;
  std::string run; // function
  std::array<std::int64_t, 4> args{};
  std::size_t line = 0;
};

struct Chest {
  std::string name;
  double x = 0;
  double y = 0;
  double z = 0;
  double angle = 0;
  std::string item;       // name or number
  std::int64_t count = 1; // or the amount of money
  std::string flag;
  std::string look = "chest";
  std::string kind = "item";
  std::size_t line = 0;
};

// A copy of one of the disc's doors. Numbers at their default keep what that door has, except `collision`.
struct Door {
  std::string name;
  std::int64_t like = -1; // a row of "floor_door_list"
  std::int64_t type = -1;
  std::int64_t part = -1;
  std::int64_t collision = -1;
  std::int64_t open_anim = -2;
  std::int64_t close_anim = -2;
  std::int64_t resource = -1;
  std::string open_flag;
  std::string close_flag;
  std::size_t line = 0;
};

struct Room {
  struct Music {
    bool given = false;
    bool none = false;
    std::string like; // a room of the disc whose music this is
    std::int64_t bgm = -1;
    std::int64_t volume = 127;
    std::int64_t fade = 0;
    std::int64_t env_fade = 0;
    std::string bgm_name; // a song that a mod adds
    std::string flag;
  };

  std::vector<Person> people;
  bool replace_people = false; // false: the mod's people join those of the room
  std::vector<Zone> zones;
  std::vector<Chest> chests;
  std::vector<Door> doors;
  Music music;
};

// Reads one file into a new room. What can't be used is left out, with a line in `problems`. False when the whole file
// can't be used.
bool Parse(const std::string& text, Room& room, std::vector<std::string>& problems);

// How names become numbers. An empty function finds nothing.
struct Lookups {
  std::uint32_t floor = 0;                                     // the room's
  std::function<int(const std::string& name)> script_function; // negative when there is none
  std::function<bool(const std::string& name, unsigned& flag)> story_flag;
  std::function<bool(const std::string& name, unsigned& item)> item_number;
  std::function<bool(std::int64_t number, base::Bytes& row)> door_row;
  std::function<std::int64_t(const std::string& name)> song_number; // negative when there is none
  std::function<bool(const std::string& room, std::vector<base::Bytes>& rows)> music_rows;
};

struct AreaZone {
  std::string name;
  float x = 0;
  float y = 0;
  float z = 0;
  float radius = 0;
};

inline constexpr std::size_t kPersonSize = 36;

// Rows as the console has them, with the names of their entries.
struct Built {
  base::Bytes people; // one behind another
  std::vector<std::string> people_names;
  std::vector<base::Bytes> chests; // "floor_tresure_list"
  std::vector<std::string> chest_names;
  std::vector<base::Bytes> zones; // "floor_event_list"
  std::vector<std::string> zone_names;
  std::vector<base::Bytes> doors; // "floor_door_list"
  std::vector<std::string> door_names;
  std::vector<base::Bytes> music; // "floorsoundTbl"
  std::vector<AreaZone> area_zones;
};

// Adds to `built` what the room holds. Entries with a name that can't be found are left out, with a line in `problems`.
void Build(const Room& room, const Lookups& lookups, Built& built, std::vector<std::string>& problems);

// Lists the room's people, then those of the mod from place `first` on, with invisible ones between them. `rows` may be
// null. With `replace` the room's own people are left out. If they reach beyond `first`, there is no list but a
// `problem`.
base::Bytes MergePeople(const std::uint8_t* rows, unsigned count, const base::Bytes& mod_rows, unsigned first,
                        bool replace, std::string& problem);

} // namespace zorv::objects

// Builds a room's objects into rows of the game's tables.
#include "base/text.h"
#include "games/zorv/port/objects.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <limits>
#include <optional>

namespace zorv::objects {
namespace {

using base::BigEndianWriter;

// `MergePeople` clears these two bits again to make the invisible people between the lists.
constexpr std::uint8_t kVisible = 0x80;
constexpr std::uint8_t kLoadsOnEntry = 0x40;
constexpr std::size_t kDoorSize = 24;
constexpr std::size_t kMusicSize = 12;

// These three keep the low bits, so a negative number becomes its two's complement: -1 is stored
// as 0xFF, 0xFFFF or 0xFFFFFFFF.
std::uint8_t Low8(std::int64_t value) { return static_cast<std::uint8_t>(value); }
std::uint16_t Low16(std::int64_t value) { return static_cast<std::uint16_t>(value); }
std::uint32_t Low32(std::int64_t value) { return static_cast<std::uint32_t>(value); }
// Rounds to whole degrees, halves away from zero; -90 is stored as 0xFFA6.
std::uint16_t Angle(double degrees) { return Low16(std::llround(degrees)); }

// Reads an item's number. One that is too large becomes the highest; text with anything but digits gives nothing.
std::optional<std::uint32_t> NumberIn(const std::string& digits) {
  const bool only_digits = std::all_of(digits.begin(), digits.end(), base::IsDigit);
  // `all_of` is true for empty text, so that needs a test of its own.
  if (digits.empty() || !only_digits) return std::nullopt;
  std::uint32_t number = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // With nothing but digits, the only possible error is a number beyond 32 bits: "4294967296"
  // becomes 4294967295.
  return error == std::errc{} ? number : std::numeric_limits<std::uint32_t>::max();
}

// Fills bits 5 and 6 of a person's second byte. Any other word, such as the default "stand", gives
// 0.
std::uint8_t BehaviorBits(const std::string& behavior) {
  if (behavior == "wander") return 2 << 5;
  return behavior == "look" ? 3 << 5 : 0;
}

// Words other than "walk" and "touch" give 3.
std::uint8_t Trigger(const std::string& on) {
  if (on == "walk") return 1;
  return on == "touch" ? 2 : 3;
}

std::uint8_t LookBits(const std::string& look) {
  if (look == "pickup") return 0x40;
  return look == "pickup2" ? 0x60 : 0x20;
}

// These bits don't overlap those of `LookBits`, so a chest's first byte is both combined: "chest"
// with "item" gives 0x24, "pickup2" with "money" gives 0x68. Unknown words count as "chest" and
// "item".
std::uint8_t KindBits(const std::string& kind) {
  if (kind == "money") return 0x08;
  return kind == "item_quiet" ? 0x10 : 0x04;
}

// Turns one entry at a time into a big-endian row. Names are looked up first, and an entry is
// appended only when all of them were found; its row and its name are added together, so both
// lists keep the same order and length. The three references must outlive the builder.
class RoomBuilder {
public:
  RoomBuilder(const Lookups& lookups, Built& built, std::vector<std::string>& problems)
      : lookups_(lookups), built_(built), problems_(problems) {}

  void Add(const Person& person) {
    const std::string intro = "person \"" + person.name + "\"";
    const auto move = Function(person.move, person.line, intro);
    const auto talk = Function(person.talk, person.line, intro);
    // Both functions are looked up before this test, so one run reports both if both are missing.
    if (!move || !talk) return;

    const std::uint8_t flags = static_cast<std::uint8_t>(
        (person.visible ? kVisible : 0) | kLoadsOnEntry | (person.solid ? 0x20 : 0) | (person.look_at_hero ? 0x10 : 0) |
        (person.talk_through_walls ? 0x08 : 0) | (person.blend ? 0x04 : 0));
    BigEndianWriter row;
    // The second byte holds the behavior from bit 5, `talk_start` from bit 3 and `talk_end` from
    // bit 1. The defaults give 0 | 2 << 3 | 1 << 1 = 0x12; a wandering person has 0x52.
    row.U8(flags).U8(Low8(BehaviorBits(person.behavior) | person.talk_start << 3 | person.talk_end << 1)).U16(0);
    row.U16(Angle(person.angle)).U16(Low16(person.model)).U16(Low16(person.name_text)).Zeros(6);
    row.U32(*move).U32(*talk);
    // The fields before take 24 bytes, and the place adds three floats of 4 bytes: 36 in all,
    // which is `kPersonSize`. `MergePeople` counts in steps of that size, so a changed field must
    // keep the sum.
    AddPlace(row, person);
    built_.people.insert(built_.people.end(), row.bytes().begin(), row.bytes().end());
    built_.people_names.push_back(person.name);
  }

  void Add(const Zone& zone) {
    const auto real = [](double value) { return static_cast<float>(value); };
    // A zone with an area becomes no table row: only its name, center and radius are kept, and its
    // trigger, event, function and arguments go unused.
    if (zone.has_area) {
      built_.area_zones.push_back(
          {zone.name, real(zone.area_x), real(zone.area_y), real(zone.area_z), real(zone.radius)});
      return;
    }
    const auto run = Function(zone.run, zone.line, "zone \"" + zone.name + "\"");
    if (!run) return;
    BigEndianWriter row;
    row.U8(Trigger(zone.on)).U8(0).U16(Floor()).U32(Low32(zone.event)).U32(*run);
    for (const std::int64_t arg : zone.args) row.U32(Low32(arg));
    built_.zones.push_back(row.Take());
    built_.zone_names.push_back(zone.name);
  }

  void Add(const Chest& chest) {
    const std::string intro = "chest \"" + chest.name + "\"";
    const auto flag = Flag(chest.flag);
    if (!flag) {
      return Say(chest.line,
                 intro + ": the mod has no story flag \"" + chest.flag + "\" (or its number does not fit 16 bits)");
    }
    // For money, the amount takes the place of the item's number and the count byte is 1: 50 coins
    // are stored as count 1 and item word 50.
    const bool money = chest.kind == "money";
    const auto item = money ? Low32(chest.count) : Item(chest.item);
    if (!item) {
      return Say(chest.line, intro + ": \"" + chest.item +
                                 "\" is not an item of the game (its name as the game writes it, or its number)");
    }
    BigEndianWriter row;
    row.U8(LookBits(chest.look) | KindBits(chest.kind)).U8(money ? 1 : ItemCount(chest)).U16(Angle(chest.angle));
    row.U16(Floor()).U16(*flag).U32(0).U32(*item);
    AddPlace(row, chest);
    built_.chests.push_back(row.Take());
    built_.chest_names.push_back(chest.name);
  }

  void Add(const Door& door) {
    const std::string intro = "door \"" + door.name + "\"";
    base::Bytes row;
    // The new door starts as a copy of the disc's row. The exact size matters, because the fields
    // below are written at fixed offsets, the last of them four bytes at 20, which ends at 24.
    if (!lookups_.door_row || !lookups_.door_row(door.like, row) || row.size() != kDoorSize) {
      return Say(door.line, intro + ": the disc has no door row " + std::to_string(door.like) + " (floor_door_list)");
    }
    // The value keeps its type on the way to `PutNumber`, so `Low8`, `Low16` and `Low32` choose
    // the width of the field.
    const auto put = [&](std::size_t offset, auto value) {
      base::PutNumber<std::endian::big>(std::span(row), offset, value);
    };
    // For animations -1 is a value of its own, stored as 0xFF; only the default -2 keeps what the
    // copied door has.
    if (door.open_anim >= -1) put(0, Low8(door.open_anim));
    if (door.close_anim >= -1) put(1, Low8(door.close_anim));
    if (door.type >= 0) put(7, Low8(door.type));
    if (door.part >= 0) put(8, Low8(door.part));
    // Here the default -1 is written, as 0xFFFF, so a door doesn't take over the collision of the
    // one it copies.
    if (door.collision >= -1) put(10, Low16(door.collision));
    // The copied row still names the floor of its own room, so this is replaced in every case.
    put(12, Floor());
    if (door.resource >= 0) put(20, Low32(door.resource));

    bool usable = true;
    const auto put_flag = [&](std::size_t offset, const std::string& name) {
      // Without a name the flag of the copied door stays.
      if (name.empty()) return;
      if (const auto flag = Flag(name)) return put(offset, *flag);
      Say(door.line, intro + ": the mod has no story flag \"" + name + "\"");
      usable = false;
    };
    put_flag(14, door.open_flag);
    put_flag(16, door.close_flag);
    // Tested only after both flags, so that each missing one gets its line in the problems.
    if (!usable) return;
    built_.doors.push_back(std::move(row));
    built_.door_names.push_back(door.name);
  }

  void Add(const Room::Music& music) {
    if (!music.given || music.none) return;
    // A room to copy from wins over a song, and the other music settings are then ignored.
    if (!music.like.empty()) return CopyMusic(music.like);

    const auto song = Song(music);
    if (!song) return;
    unsigned flag = 0; // 0 is a flag here, too
    if (!music.flag.empty()) {
      // Doesn't use `Flag`, which refuses the number 0.
      const bool found = lookups_.story_flag && lookups_.story_flag(music.flag, flag) && flag <= 0xFFFF;
      if (!found) return problems_.push_back("the music: the mod has no story flag \"" + music.flag + "\"");
    }
    BigEndianWriter row;
    // With the flag this makes 12 bytes, the size that `CopyMusic` expects of a row. The floor
    // lies at offset 2 in both.
    row.U8(1).U8(Low8(music.volume)).U16(Floor()).U16(*song).U16(Low16(music.fade)).U16(Low16(music.env_fade));
    built_.music.push_back(row.U16(Low16(flag)).Take());
  }

private:
  void Say(std::size_t line, const std::string& text) {
    problems_.push_back("line " + std::to_string(line) + ": " + text);
  }

  std::uint16_t Floor() const { return Low16(lookups_.floor); }

  static void AddPlace(BigEndianWriter& row, const auto& entry) {
    for (const double part : {entry.x, entry.y, entry.z}) row.F32(static_cast<float>(part));
  }

  // Returns the word by which rows name a function; 0 stands for none.
  std::optional<std::uint32_t> Function(const std::string& name, std::size_t line, const std::string& intro) {
    constexpr std::uint32_t kOfRoom = 0x01000000;
    // No name is no error: the word 0 goes into the row without a message.
    if (name.empty()) return 0;
    const int index = lookups_.script_function ? lookups_.script_function(name) : -1;
    // The high byte sets the script's first function apart from none: index 0 becomes 0x01000000,
    // index 5 becomes 0x01000005.
    if (index >= 0) return static_cast<std::uint32_t>(index) | kOfRoom;
    Say(line, intro + ": the room's script has no function \"" + name + "\"");
    return std::nullopt;
  }

  std::optional<std::uint16_t> Flag(const std::string& name) const {
    unsigned flag = 0;
    // A missing lookup, an unknown name, the number 0 and numbers beyond 16 bits all give nothing;
    // the callers write the message.
    if (!lookups_.story_flag || !lookups_.story_flag(name, flag) || flag == 0 || flag > 0xFFFF) return std::nullopt;
    return Low16(flag);
  }

  std::optional<std::uint32_t> Item(const std::string& item) const {
    // Digits are taken as a number before any name is looked up, and aren't compared with the
    // game's items.
    if (const auto number = NumberIn(item)) return number;
    unsigned number = 0;
    if (!lookups_.item_number || !lookups_.item_number(item, number)) return std::nullopt;
    return number;
  }

  std::uint8_t ItemCount(const Chest& chest) {
    constexpr std::int64_t kMost = 255; // one byte of the row
    // Too many items don't cost the chest: it is still built, with 255. Money never comes here,
    // since its amount has a whole word.
    if (chest.count > kMost) {
      Say(chest.line, "chest \"" + chest.name + "\": a chest holds at most 255 of an item; it gets 255");
    }
    return Low8(std::min(chest.count, kMost));
  }

  void CopyMusic(const std::string& room) {
    std::vector<base::Bytes> rows;
    if (!lookups_.music_rows || !lookups_.music_rows(room, rows) || rows.empty()) {
      return problems_.push_back("the music: the room \"" + room + "\" has no music rows to copy");
    }
    for (base::Bytes& row : rows) {
      // A row of another size is skipped without a message, and the others are still copied.
      if (row.size() != kMusicSize) continue;
      base::PutNumber<std::endian::big>(std::span(row), 2, static_cast<std::uint16_t>(lookups_.floor));
      built_.music.push_back(std::move(row));
    }
  }

  std::optional<std::uint16_t> Song(const Room::Music& music) {
    // A name wins over a number. With neither, the result is empty without a message, and the room
    // gets no music row.
    if (music.bgm_name.empty()) return music.bgm >= 0 ? std::optional(Low16(music.bgm)) : std::nullopt;
    const std::int64_t song = lookups_.song_number ? lookups_.song_number(music.bgm_name) : -1;
    if (song >= 0) return Low16(song);
    problems_.push_back("the music: the song \"" + music.bgm_name +
                        "\" is not one a mod adds (sounds/songs.json); the room keeps the disc room's music");
    return std::nullopt;
  }

  const Lookups& lookups_;
  Built& built_;
  std::vector<std::string>& problems_;
};

} // namespace

// Entries are handled kind by kind, so the problems come in that order, too. Nothing in `built` is
// cleared, so several calls add up.
void Build(const Room& room, const Lookups& lookups, Built& built, std::vector<std::string>& problems) {
  RoomBuilder builder(lookups, built, problems);
  for (const Person& person : room.people) builder.Add(person);
  for (const Zone& zone : room.zones) builder.Add(zone);
  for (const Chest& chest : room.chests) builder.Add(chest);
  for (const Door& door : room.doors) builder.Add(door);
  builder.Add(room.music);
}

base::Bytes MergePeople(const std::uint8_t* rows, unsigned count, const base::Bytes& mod_rows, unsigned first,
                        bool replace, std::string& problem) {
  base::Bytes people;
  if (count != 0 && rows != nullptr && !replace) {
    // `first` equal to `count` is allowed: the mod's people then follow directly, with none
    // between them.
    if (first < count) {
      problem =
          "a room already has " + std::to_string(count) + " people; a mod's people start at " + std::to_string(first);
      return {};
    }
    people.assign(rows, rows + std::size_t{count} * kPersonSize);
  }

  // Fills the places up to `first`, so that the mod's people have fixed numbers: with 3 people in
  // the room and `first` 10, seven fillers take places 3 to 9. Each is a copy of the mod's first
  // person without the two bits, so flags of 0xE4 become 0x24. Without people of the mod the
  // fillers are all zeros.
  base::Bytes filler(kPersonSize);
  if (mod_rows.size() >= kPersonSize) {
    std::copy_n(mod_rows.begin(), kPersonSize, filler.begin());
    filler[0] &= static_cast<std::uint8_t>(~(kVisible | kLoadsOnEntry));
  }
  while (people.size() < std::size_t{first} * kPersonSize) people.insert(people.end(), filler.begin(), filler.end());
  people.insert(people.end(), mod_rows.begin(), mod_rows.end());
  return people;
}

} // namespace zorv::objects

// Reads objects/<room>.json.
#include "games/zorv/port/objects.h"
#include "games/zorv/port/objects_fields.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <limits>
#include <optional>

namespace zorv::objects {
namespace {

using engine::json::Value;

// Limits coordinates in both directions, and is also the largest radius of an area.
constexpr double kFarthest = 100000;

bool OneOf(const std::string& text, std::initializer_list<const char*> words) {
  return std::any_of(words.begin(), words.end(), [&](const char* word) { return text == word; });
}

// The first character must be a letter, so "a_1" passes while "1a" and "_a" don't. The test for an
// empty name has to come before `name[0]`.
bool IsName(const std::string& name) {
  constexpr std::size_t kLongest = 40;
  const auto letter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  const auto fits = [&](char c) { return letter(c) || (c >= '0' && c <= '9') || c == '_'; };
  return !name.empty() && name.size() <= kLongest && letter(name[0]) && std::all_of(name.begin(), name.end(), fits);
}

// Works for any entry with these four members. None of them is required: a missing or wrong one
// keeps the entry's starting value, and the entry stays usable.
void ReadPlace(Fields& fields, auto& entry) {
  fields.Number("x", entry.x, -kFarthest, kFarthest);
  fields.Number("y", entry.y, -kFarthest, kFarthest);
  fields.Number("z", entry.z, -kFarthest, kFarthest);
  fields.Number("angle", entry.angle, -360, 360);
}

// Returns nothing for a number with a fraction, and the nearest limit for one beyond 64 bits.
std::optional<std::int64_t> WholeNumber(const Value& value) {
  if (value.kind != Value::Number || value.integer) return value.integer;
  // Only numbers without an `integer` get here: 2.5 has a fraction and gives nothing, while 1e30
  // is whole and goes on to the limit.
  if (value.number != std::trunc(value.number)) return std::nullopt;
  using Limits = std::numeric_limits<std::int64_t>;
  return value.number < 0 ? Limits::min() : Limits::max();
}

// Each `Read...` of an entry tells whether the entry can be used.
class RoomReader {
public:
  RoomReader(Room& room, std::vector<std::string>& problems) : room_(room), ctx_(problems) {}

  // Fails only when the document is not an object. Bad entries and bad members leave messages, and
  // the rest of the room is still read. `Finish` comes last, because each list and setting has to
  // be asked for before it.
  bool Read(const Value& document) {
    Fields file(document, ctx_, "the file");
    if (!file.ok()) return false;
    ReadList(file, "people", "person", 48, room_.people, &RoomReader::ReadPerson);
    file.Bool("replace_people", room_.replace_people);
    ReadList(file, "zones", "zone", 64, room_.zones, &RoomReader::ReadZone);
    ReadList(file, "chests", "chest", 48, room_.chests, &RoomReader::ReadChest);
    ReadList(file, "doors", "door", 16, room_.doors, &RoomReader::ReadDoor);
    if (const Value* music = file.Find("music")) ReadMusic(*music);
    file.Finish();
    return true;
  }

private:
  // The shared path for all four kinds of entries: check the list, read the name, let `read`
  // handle the members of that kind, then report unknown members. Only entries that pass both the
  // name check and `read` reach `out`.
  template <typename Entry>
  void ReadList(Fields& file, const std::string& key, const std::string& kind, std::size_t most,
                std::vector<Entry>& out, bool (RoomReader::*read)(const Value&, Fields&, Entry&)) {
    const Value* list = file.Find(key);
    if (list == nullptr) return;
    if (list->kind != Value::Array) return ctx_.Say(*list, "\"" + key + "\" must be a list [ ... ]");
    // A list that is too long isn't refused: with 50 people and a limit of 48, the first 48 are
    // still read.
    if (list->items.size() > most) {
      ctx_.Say(*list, "\"" + key + "\": at most " + std::to_string(most) + " entries; the rest are left out");
    }
    for (std::size_t i = 0; i < std::min(list->items.size(), most); ++i) {
      const Value& value = list->items[i];
      Fields fields(value, ctx_, "a " + kind);
      // The constructor of `fields` has already reported this value, so it is skipped without a
      // second message.
      if (!fields.ok()) continue;
      Entry entry;
      entry.line = value.line;
      // This must be set before `read` runs, since `ReadChest` looks at it. An entry without a
      // good name is still read in full, so that its other problems are reported in the same run.
      named_ = ReadName(value, fields, kind, entry.name);
      const bool usable = (this->*read)(value, fields, entry);
      fields.Finish();
      if (named_ && usable) out.push_back(std::move(entry));
    }
  }

  // A name counts as used even when its entry turns out to be useless.
  bool ReadName(const Value& at, Fields& fields, const std::string& kind, std::string& name) {
    if (!fields.Text("name", name) || !IsName(name)) {
      ctx_.Say(at, kind + " needs a \"name\" (letters, digits, _; up to 40)");
      return false;
    }
    // The kind in front lets a person and a chest share a name, as "person:guard" and
    // "chest:guard" differ. Of two people with the same name, the first keeps it and the second is
    // dropped.
    if (names_.insert(kind + ":" + name).second) return true;
    ctx_.Say(at, kind + " name \"" + name + "\" is used twice");
    return false;
  }

  // Reports the problem, and always returns false.
  bool Refuse(const Value& at, const std::string& text) const {
    ctx_.Say(at, text);
    return false;
  }

  // A required number. A wrong one has its own message, a missing one gets `text`.
  bool Require(const Value& at, Fields& fields, const std::string& key, std::int64_t& out, std::int64_t max,
               const std::string& text) const {
    if (fields.Whole(key, out, 0, max)) return true;
    // `Whole` returns false both for a missing and for a wrong member. Looking again tells them
    // apart: a member that is there already has its message.
    if (fields.Find(key) == nullptr) ctx_.Say(at, text);
    return false;
  }

  bool ReadPerson(const Value& at, Fields& fields, Person& person) {
    const std::string intro = "person \"" + person.name + "\"";
    // A missing model doesn't end the read. The result is kept until the end, so the other members
    // are still checked and `Finish` doesn't take them for unknown ones.
    const bool has_model =
        Require(at, fields, "model", person.model, 65534, intro + " needs a \"model\" (a row of peopleInfoData)");
    ReadPlace(fields, person);
    fields.Text("talk", person.talk);
    fields.Text("move", person.move);
    fields.Text("behavior", person.behavior);
    fields.Bool("solid", person.solid);
    fields.Bool("visible", person.visible);
    fields.Bool("look_at_hero", person.look_at_hero);
    fields.Bool("talk_through_walls", person.talk_through_walls);
    fields.Bool("blend", person.blend);
    // Optional numbers don't decide whether the person can be used: a `talk_start` of 7 gives a
    // message and leaves the starting value.
    fields.Whole("talk_start", person.talk_start, 0, 3);
    fields.Whole("talk_end", person.talk_end, 0, 1);
    fields.Whole("name_text", person.name_text, 0, 65535);
    if (OneOf(person.behavior, {"stand", "wander", "look"})) return has_model;
    return Refuse(at, intro + ": \"behavior\" must be stand, wander or look");
  }

  bool ReadZone(const Value& at, Fields& fields, Zone& zone) {
    // With an area, the zone needs no event. The members below are then not asked for, so `Finish`
    // names them as ignored if they are there.
    if (const Value* area = fields.Find("area")) return ReadArea(*area, zone);

    const std::string intro = "zone \"" + zone.name + "\"";
    fields.Text("on", zone.on);
    fields.Text("run", zone.run);
    bool usable =
        OneOf(zone.on, {"walk", "touch", "check"}) || Refuse(at, intro + ": \"on\" must be walk, touch or check");
    // `&=` doesn't stop early as `&&` would: a zone with both a wrong "on" and no "event" gets
    // both messages.
    usable &= Require(at, fields, "event", zone.event, 65535,
                      intro + " needs an \"event\" (the map's event number) or an \"area\"");
    if (const Value* args = fields.Find("args")) usable &= ReadArgs(*args, zone);
    return usable;
  }

  bool ReadArea(const Value& value, Zone& zone) const {
    zone.has_area = true;
    // If the value isn't an object, each read below returns false and the zone is refused.
    Fields area(value, ctx_, "a zone's area");
    // All four numbers are required. Each goes into its own variable first, because a chain of
    // `&&` would stop at the first wrong one and leave the rest unchecked.
    const bool x = area.Number("x", zone.area_x, -kFarthest, kFarthest);
    const bool y = area.Number("y", zone.area_y, -kFarthest, kFarthest);
    const bool z = area.Number("z", zone.area_z, -kFarthest, kFarthest);
    const bool radius = area.Number("radius", zone.radius, 0.1, kFarthest);
    area.Finish();
    return x && y && z && radius;
  }

  bool ReadArgs(const Value& args, Zone& zone) const {
    // The length is checked before the loop, which writes to `zone.args` by index. A shorter list
    // is fine and leaves the remaining places as they were.
    if (args.kind != Value::Array || args.items.size() > zone.args.size()) {
      return Refuse(args, "zone \"args\" must be a list of up to 4 whole numbers");
    }
    bool whole = true;
    for (std::size_t i = 0; i < args.items.size(); ++i) {
      const auto number = WholeNumber(args.items[i]);
      // The 0 only fills the place: an argument that isn't whole also makes the whole zone
      // unusable.
      zone.args[i] = number.value_or(0);
      if (!number) whole = Refuse(args.items[i], "zone \"args\" must be whole numbers");
    }
    return whole;
  }

  bool ReadChest(const Value& at, Fields& fields, Chest& chest) {
    const std::string intro = "chest \"" + chest.name + "\"";
    ReadPlace(fields, chest);
    // `ReadItem` stands first so that it runs even without a name. A false result here also holds
    // back the messages about a missing item or flag, but not those about "look" and "kind".
    bool usable = ReadItem(fields, chest.item) && named_; // one sentence is enough for a chest without a name
    fields.Whole("count", chest.count, 1, 999);
    fields.Text("flag", chest.flag);
    fields.Text("look", chest.look);
    fields.Text("kind", chest.kind);
    // "kind" has to be read before this, since money is the one kind that may lack an item. A
    // chest that fails here isn't asked for its flag as well.
    if (usable && chest.item.empty() && chest.kind != "money") usable = Refuse(at, intro + " needs an \"item\"");
    if (usable && chest.flag.empty()) {
      usable = Refuse(at, intro + " needs a \"flag\" (a story flag of the mod: that is how the game remembers it was "
                                  "taken)");
    }
    if (!OneOf(chest.look, {"chest", "pickup", "pickup2"})) {
      usable = Refuse(at, "chest \"look\" must be chest, pickup or pickup2");
    }
    if (!OneOf(chest.kind, {"item", "money", "item_quiet"})) {
      usable = Refuse(at, "chest \"kind\" must be item, money or item_quiet");
    }
    return usable;
  }

  // A missing item is fine: money needs none.
  bool ReadItem(Fields& fields, std::string& item) const {
    const Value* value = fields.Find("item");
    if (value == nullptr) return true;
    if (value->kind == Value::String) {
      item = value->text;
    } else if (value->kind == Value::Number) {
      // Numbers become text, so an item has one form from here on: 12 is kept as "12".
      item = NumberText(value->number);
    } else {
      return Refuse(*value, "chest \"item\" must be an item's name or number");
    }
    return true;
  }

  bool ReadDoor(const Value& at, Fields& fields, Door& door) {
    const bool has_like =
        Require(at, fields, "like", door.like, 100000,
                "door \"" + door.name + "\" needs \"like\": a row of the disc's floor_door_list to start from");
    // From here on nothing is required. A member that is left out keeps the door's starting value,
    // and a wrong one costs only a message.
    fields.Whole("type", door.type, 0, 255);
    fields.Whole("part", door.part, 0, 255);
    fields.Whole("collision", door.collision, -1, 32767);
    fields.Whole("open_anim", door.open_anim, -1, 127);
    fields.Whole("close_anim", door.close_anim, -1, 127);
    fields.Whole("resource", door.resource, 0, std::numeric_limits<std::int32_t>::max());
    fields.Text("open_flag", door.open_flag);
    fields.Text("close_flag", door.close_flag);
    return has_like;
  }

  void ReadMusic(const Value& value) {
    Room::Music& music = room_.music;
    music.given = true;
    // There are three ways to write music: null or "none" for silence, another text as a short
    // form of "like", or an object. So "cave" does the same as { "like": "cave" }.
    if (value.kind == Value::Null || (value.kind == Value::String && value.text == "none")) {
      music.none = true;
    } else if (value.kind == Value::String) {
      music.like = value.text;
    } else {
      // Takes back the `given` from above when the value is no object or names no music.
      music.given = ReadMusicFields(value, music);
    }
  }

  bool ReadMusicFields(const Value& value, Room::Music& music) const {
    Fields fields(value, ctx_, "the music");
    if (!fields.ok()) return false;
    fields.Text("like", music.like);
    // "bgm" may be a name or a number. Text is taken here; anything else goes to `Whole`, which
    // does nothing for a missing member and reports a wrong kind.
    const Value* bgm = fields.Find("bgm");
    if (bgm != nullptr && bgm->kind == Value::String) {
      music.bgm_name = bgm->text;
    } else {
      fields.Whole("bgm", music.bgm, 0, 65535);
    }
    fields.Whole("volume", music.volume, 0, 127);
    fields.Whole("fade", music.fade, 0, 65535);
    fields.Whole("env_fade", music.env_fade, 0, 65535);
    fields.Text("flag", music.flag);
    fields.Finish();
    // `Whole` lets in no "bgm" below 0, so a negative number here means that none was set.
    if (!music.like.empty() || music.bgm >= 0 || !music.bgm_name.empty()) return true;
    return Refuse(value, "\"music\" needs \"like\" (a room of the disc) or \"bgm\" (a sound number)");
  }

  Room& room_;
  Ctx ctx_;
  std::set<std::string> names_; // each name stands behind the kind of its entry
  bool named_ = false;          // whether the entry that is being read has a name
};

} // namespace

// True means only that the text is JSON with an object at the top. Entries may still have been
// dropped, so a caller who cares must look at `problems` too.
bool Parse(const std::string& text, Room& room, std::vector<std::string>& problems) {
  engine::json::Reader reader{text};
  Value document;
  if (!reader.Document(document)) {
    problems.push_back(reader.error);
    return false;
  }
  return RoomReader(room, problems).Read(document);
}

} // namespace zorv::objects

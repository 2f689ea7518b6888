/*
 * Builds the tables of species, evolutions, learnsets, machines, moves and messages in big-endian
 * form from the data of the handheld game. Values come from the dump, and where gen4_values is on,
 * those in the lists replace them; Gen4::gen4_value is the one place that decides this. The
 * species tables share species_table, which pads each record to its full size so that a species
 * number leads straight to its record. Types, moves and methods that the battle game numbers
 * differently or lacks are converted or dropped on the way.
 */
#include "engine/formats/n3ds/packs/gen4/tables.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <optional>
#include <ranges>
#include <stdexcept>

namespace n3ds::gen4 {
namespace {

using cmr::Json;
using cmr::list_at;

constexpr char kList[] = "gen4_tables.json";
using Writer = base::BigEndianWriter;

constexpr std::size_t kTableHeader = 48;
constexpr std::size_t kMoveTableHeader = 64;
// Counts record 0 too, which belongs to no species. Numbers past the last Gen 4 species get
// records as well, so that the table has its full length.
constexpr int kSpeciesRecords = 501;
constexpr std::size_t kPersonalSize = 52;
constexpr std::size_t kMoveSize = 24;
constexpr std::size_t kMachines = 100;
constexpr std::size_t kEvolutionSlots = 7, kEvolutionSize = 6;
constexpr std::size_t kLearnsetSlots = 20, kLearnsetEntrySize = 4;

// Keeps the low eight bits of each value, so a priority of -1 is written as 0xFF.
void add_bytes(Writer& out, std::initializer_list<int> values) {
  for (const int value : values) out.U8(static_cast<std::uint8_t>(value));
}

void add_halves(Writer& out, std::initializer_list<int> values) {
  for (const int value : values) out.U16(static_cast<std::uint16_t>(value));
}

bool contains(const auto& list, const auto& value) { return std::ranges::find(list, value) != list.end(); }
bool is_species(int number) { return number >= 1 && number <= cmr::kLastGen4Species; }
bool is_move(int number) { return number >= 1 && number <= cmr::kLastGen4Move; }
// A type without a counterpart in the battle game becomes 0.
int battle_type(int type) { return type_zorv(type).value_or(0); }

// Gives no name for a number that the list lacks.
std::string name_in(const std::vector<std::string>& names, int number) {
  return number >= 0 && number < std::ssize(names) ? list_at(names, number) : "";
}

// Sets the fields that the members of `values`, which may be null, name.
void overwrite(const std::map<std::string, int*>& fields, const Json* values, std::int64_t highest) {
  // No list for this entry means that the values of the dump stand.
  if (!values) return;
  for (const auto& [name, value] : values->members) {
    // A misspelt name in the lists stops the run instead of being passed over.
    if (!fields.contains(name)) throw std::out_of_range(base::Fmt("%s: no value is named %s", kList, name.c_str()));
    *fields.at(name) = static_cast<int>(std::min(value.integer, highest));
  }
}

// Zeros fill up what `add_record` leaves of each record.
base::Bytes species_table(std::size_t record_size, const std::function<void(Writer&, int)>& add_record) {
  Writer out;
  out.Zeros(kTableHeader);
  for (int species = 0; species < kSpeciesRecords; ++species) {
    // The end is fixed before the record is written, and `add_record` must not go past it, as the
    // difference below is unsigned. With 52-byte records, species 2 starts at 48 + 2 * 52 = 152.
    const std::size_t end = out.size() + record_size;
    add_record(out, species);
    out.Zeros(end - out.size());
  }
  return out.Take();
}

std::vector<int> listed_numbers(const Gen4& source, std::string_view list, int species, std::vector<int> otherwise) {
  const Json* entry = source.gen4_value(list, std::to_string(species));
  return entry ? ints_of(*entry) : otherwise;
}

// A machine that the handheld game lacks suits those who learn its move by level.
std::vector<int> handheld_machine_moves(const Gen4& source, int species, const PersonalRec& record) {
  const LevelUpList learnset = source.learnset7(species);
  std::vector<int> moves;
  for (const int move : source.tm) {
    // Finds the machine by the name of its move, because the two games number their machines
    // differently. Its place in tm7 is the number by which the record's own machine bits are
    // asked.
    const auto machine = std::ranges::find(source.tm7, name_in(source.names.moves, move));
    const bool suits = machine != source.tm7.end()
                           ? record.learns_machine(static_cast<std::size_t>(machine - source.tm7.begin()))
                           : is_move(move) && contains(learnset | std::views::values, move);
    if (suits) moves.push_back(move);
  }
  return moves;
}

void add_machine_bits(Writer& out, const std::vector<int>& machines, const std::vector<int>& suiting_moves) {
  std::array<std::uint32_t, 4> words{};
  for (std::size_t i = 0; i < machines.size(); ++i) {
    // Machine i, counted from 0, has bit i % 32 of word i / 32: machine 37 sets bit 5 of the
    // second word. The four words take 16 bytes.
    if (contains(suiting_moves, machines[i])) list_at(words, i / 32) |= 1U << i % 32;
  }
  for (const std::uint32_t word : words) out.U32(word);
}

void add_personal(Writer& out, const Gen4& source, int species) {
  PersonalRec r = source.nuvo.personal(species);
  std::vector<int> machine_moves, held_items;
  // With the Gen 4 values on, a species that the lists lack gets no machines and no held items;
  // those of the dump aren't used in their place.
  if (source.gen4_values) {
    machine_moves = listed_numbers(source, "machines", species, {});
    held_items = listed_numbers(source, "held_items", species, {0, 0});
  } else {
    machine_moves = handheld_machine_moves(source, species, r);
    held_items = {r.held_item1, r.held_item2};
  }
  // Experience has a single byte here, so a larger value from the handheld game is cut to 255.
  int type1 = battle_type(r.type1), type2 = battle_type(r.type2), experience = std::min(r.base_exp, 255);
  // The pointers lead into the local copy of the record and the locals above, so this has to come
  // before the writes below.
  overwrite({{"hp", &r.hp},
             {"atk", &r.atk},
             {"def", &r.def},
             {"spe", &r.spe},
             {"spa", &r.spa},
             {"spd", &r.spd},
             {"t1", &type1},
             {"t2", &type2},
             {"catch", &r.catch_rate},
             {"exp", &experience}},
            source.gen4_value("species", std::to_string(species)), 255);

  add_machine_bits(out, source.tm, machine_moves);
  require_elements(held_items.size(), 2, kList, "held_items of species " + std::to_string(species));
  // The parts add up to 50 bytes: 16 of machine bits, 14 here, then 10, 2 and 8. species_table
  // fills the last two with zeros.
  add_halves(out, {held_items[0], held_items[1], r.height / 10, r.weight, 0, 0, 0});
  add_bytes(out, {r.hp, r.atk, r.def, r.spe, r.spa, r.spd, type1, type2, r.catch_rate, experience});
  // Each effort value takes two bits, from the top down. A record that gives 2 speed and 1 special
  // attack is written as 0x02 and 0x40.
  add_bytes(out, {r.ev_hp << 6 | r.ev_atk << 4 | r.ev_def << 2 | r.ev_spe, r.ev_spa << 6 | r.ev_spd << 4});
  add_bytes(out,
            {r.gender, r.hatch_cycles, r.friendship, r.growth, r.egg_group1, r.egg_group2, r.ability1, r.ability2});
}

// The handheld game put a method of its own in at 7, and added those from 28 on.
std::optional<int> battle_method(int method) {
  if (method >= 1 && method <= 6) return method;
  // Closes the gap that method 7 leaves: 8 becomes 7 and 27 becomes 26.
  if (method >= 8 && method <= 27) return method - 1;
  return std::nullopt;
}

// Goes by the battle game's numbers, so `method` must already have passed through battle_method;
// handheld method 9 arrives here as 8.
bool takes_level(int method, int argument) {
  constexpr std::array kByLevel{4, 8, 9, 10, 22, 23};
  // These three count as evolutions by level only while their argument is 0; otherwise the
  // argument itself is written.
  constexpr std::array kByLevelUnlessGiven{11, 12, 13};
  return contains(kByLevel, method) || (argument == 0 && contains(kByLevelUnlessGiven, method));
}

void add_evolutions(Writer& out, Nuvo& nuvo, int species) {
  constexpr std::size_t kHandheldSize = 64;
  constexpr int kSameForm = 255;
  const base::Bytes member = nuvo.read_list(kEvolutionArchive, species);
  // Checked first because taking the first 64 bytes of a shorter member isn't allowed.
  if (member.size() < kHandheldSize) throw std::out_of_range("an evolution record is too short");
  std::size_t filled = 0;
  for (const EvoRec& evolution : parse_evolutions(base::ByteView(member).first(kHandheldSize))) {
    const std::optional<int> method = battle_method(evolution.method);
    // Drops evolutions into species or forms that the battle game doesn't have. The form 255
    // passes along with 0.
    if (!method || evolution.species > cmr::kLastGen4Species || (evolution.form != 0 && evolution.form != kSameForm))
      continue;
    add_halves(out,
               {*method, takes_level(*method, evolution.param) ? evolution.level : evolution.param, evolution.species});
    // Stops at seven entries of six bytes, which fill the 42 bytes of the record exactly.
    if (++filled == kEvolutionSlots) break;
  }
}

LevelUpList all_level_moves(const Gen4& source, int species) {
  const Json* listed = source.gen4_value("levelup", std::to_string(species));
  // A list for the species replaces its learnset as a whole; the two are never mixed.
  if (!listed) return source.learnset7(species);
  LevelUpList pairs;
  for (const Json& element : listed->items) {
    const std::vector<int> pair = ints_of(element);
    require_elements(pair.size(), 2, kList, "a pair in levelup of species " + std::to_string(species));
    pairs.emplace_back(pair[0], pair[1]);
  }
  return pairs;
}

// Keeps each move once, by level; the last ones when there are too many.
LevelUpList learnset(const Gen4& source, int species) {
  LevelUpList kept;
  for (const auto& [level, move] : all_level_moves(source, species)) {
    // The first mention of a move wins, even if a later one has a lower level, as this runs before
    // the sorting. Level 0 is raised to 1.
    if (is_move(move) && !contains(kept | std::views::values, move)) kept.emplace_back(std::max(level, 1), move);
  }
  // A stable sort keeps moves of the same level in the order of their source.
  std::ranges::stable_sort(kept, {}, &LevelUpList::value_type::first);
  // Drops from the front, where the lowest levels are: of 23 moves the first three go.
  if (kept.size() > kLearnsetSlots) kept.erase(kept.begin(), kept.end() - kLearnsetSlots);
  return kept;
}

void add_learnset(Writer& out, const LevelUpList& pairs) {
  constexpr std::uint32_t kEndMark = 0xD0;
  for (const auto& [level, move] : pairs) {
    add_halves(out, {move});
    add_bytes(out, {level, 0});
  }
  // A full list of twenty has no room for the mark and goes without it. An empty list consists of
  // the mark alone, followed by zeros.
  if (pairs.size() < kLearnsetSlots) out.U32(kEndMark);
}

// Gives the older move whose effect a new one borrows. Without any list it is the first that does the same; the battle
// converter takes a number from 1000 on for an effect that isn't built.
int donor_of(const Gen4& source, const MoveRec& move, const std::string& name) {
  constexpr int kNoDonor = 1000;
  const Json& donors = jget(source.lists, "donor_of");
  if (const Json* donor = donors.find(name)) return static_cast<int>(donor->integer);
  // The test for an empty list is in the loop's condition, so once there are any donors, a move
  // that they lack isn't compared with the old ones. Move 400 then gives 1400.
  for (int old = 1; donors.members.empty() && old <= kLastZorvMove; ++old) {
    if (list_at(source.nuvo.moves(), old).signature() == move.signature()) return old;
  }
  return move.id + kNoDonor;
}

int effect_chance(const MoveRec& move) {
  constexpr int kTrapping = 8;
  // A trapping move is written without a chance, whatever its other effects say.
  if (move.inflict == kTrapping) return 0;
  // The first chance that isn't 0 wins, in this order. The chance of a stat change counts only if
  // the move has that change.
  for (const int chance : {move.inflict_chance, move.flinch, move.stat1 != 0 ? move.chance1 : 0,
                           move.stat2 != 0 ? move.chance2 : 0, move.stat3 != 0 ? move.chance3 : 0}) {
    if (chance != 0) return chance;
  }
  return 0;
}

// Gives the bit for contact, then the four bits that the lists can replace.
int handheld_flags(const MoveRec& move) { return (move.flags & 1) | (move.flags >> 3 & 0xF) << 1; }

int new_move_flags(const Gen4& source, const MoveRec& move, const std::string& name) {
  constexpr int kKingsRock = 1 << 5;
  int flags = handheld_flags(move);
  if (const Json* listed = source.gen4_value("move_flags", name)) {
    require_elements(listed->items.size(), 4, kList, "move_flags of " + name);
    // A listed entry replaces the four bits after the contact bit, which stays. The list 1, 0, 0,
    // 1 sets bits 1 and 4, so 0x12 is added.
    flags &= 1;
    for (std::size_t i = 0; i < 4; ++i) flags |= listed->items[i].integer != 0 ? 2 << i : 0;
  }
  const std::vector<Json>& kings_rock = jget(source.lists, "kings_rock").items;
  // Applies to the flags from the dump as well as to listed ones.
  return std::ranges::count(kings_rock, name, &Json::text) > 0 ? flags | kKingsRock : flags;
}

void add_move(Writer& out, const Gen4& source, const MoveRec& move) {
  const int category = move.category == MoveRec::kPhysical ? 0 : move.category == MoveRec::kSpecial ? 1 : 2;
  // Moves that the battle game knows use their own number as the effect; only newer ones borrow
  // another. An accuracy above 100 is written as 0.
  int effect = move.id, power = move.power, accuracy = move.accuracy > 100 ? 0 : move.accuracy, pp = move.pp;
  int chance = effect_chance(move), flags = handheld_flags(move);
  if (move.id > kLastZorvMove) {
    const std::string name = name_in(source.names.moves, move.id);
    effect = donor_of(source, move, name);
    overwrite({{"power", &power}, {"acc", &accuracy}, {"pp", &pp}, {"chance", &chance}},
              source.gen4_value("moves", name), INT64_MAX);
    flags = new_move_flags(source, move, name);
  }
  add_halves(out, {effect});
  // Two bytes of effect, twelve zeros and these ten bytes make up the 24 of kMoveSize.
  add_bytes(out.Zeros(12), {category, power, battle_type(move.type), accuracy, pp, chance, move.priority, flags, 0, 0});
}

} // namespace

// Gives null when the Gen 4 values are off, so callers fall back to the dump without checking the
// option themselves.
const Json* Gen4::gen4_value(std::string_view name, std::string_view key) const {
  return gen4_values ? jget(lists, name).find(key) : nullptr;
}

LevelUpList Gen4::learnset7(int species) const {
  LevelUpList pairs = nuvo.levelup(species);
  // A negative move marks the end of the list, so it is cut off there with all that follows.
  // Without such a mark nothing is removed.
  pairs.erase(std::ranges::find_if(pairs, [](const auto& pair) { return pair.second < 0; }), pairs.end());
  return pairs;
}

base::Bytes personal_table(const Gen4& source) {
  return species_table(kPersonalSize, [&](Writer& out, int species) {
    if (is_species(species)) add_personal(out, source, species);
  });
}

base::Bytes evolution_table(const Gen4& source) {
  return species_table(kEvolutionSlots * kEvolutionSize, [&](Writer& out, int species) {
    if (is_species(species)) add_evolutions(out, source.nuvo, species);
  });
}

base::Bytes learnset_table(const Gen4& source) {
  return species_table(kLearnsetSlots * kLearnsetEntrySize, [&](Writer& out, int species) {
    // Numbers without a species still get a record, which starts with the end mark.
    add_learnset(out, is_species(species) ? learnset(source, species) : LevelUpList{});
  });
}

// The reader always takes a hundred machines; one with move 0 is none.
base::Bytes machine_table(const Gen4& source) {
  std::vector<int> moves = source.tm;
  // Fills up with move 0 to a hundred machines, but leaves a longer list at its length.
  moves.resize(std::max(moves.size(), kMachines));
  Writer out;
  out.Zeros(kTableHeader);
  for (const int move : moves) {
    if (move != 0 && !is_move(move)) throw std::out_of_range(base::Fmt("%s: tm names no move with %d", kList, move));
    add_halves(out, {move, 0});
  }
  return out.Take();
}

base::Bytes move_table(const Gen4& source) {
  Writer out;
  // Leaves a blank record for move 0 behind the header, so that move n starts at 64 + 24 * n: move
  // 1 at 88.
  out.Zeros(kMoveTableHeader + kMoveSize);
  for (int move = 1; move <= cmr::kLastGen4Move; ++move) add_move(out, source, list_at(source.nuvo.moves(), move));
  return out.Take();
}

base::Bytes message_file(const Names& names) {
  constexpr std::size_t kStrings = 3113, kOffsets = 16;
  std::vector<std::string> strings(kStrings);
  // Skips entry 0 of each list, so the name with number 1 lands on `first`. Names that a short
  // list lacks become empty strings.
  const auto place = [&](int first, const std::vector<std::string>& list, int count) {
    for (int i = 0; i < count; ++i) list_at(strings, first + i) = name_in(list, i + 1);
  };
  place(10, names.species, 496);
  // Has to run before the other lists are placed, since only the species names are to be in
  // capitals.
  for (std::string& name : strings) name = upper_str(name);
  place(506, names.moves, cmr::kLastGen4Move);
  place(1991, names.items, 959);
  // Fills the strings from 2990 to 3112, the very last one.
  place(2990, names.abilities, 123);

  Writer out;
  // Text, count and eight zeros make the 16 bytes of kOffsets. The 3113 offsets follow, still
  // zero, so the first string starts at 16 + 4 * 3113 = 12468.
  out.Text("MESG").U32(kStrings).Zeros(8 + 4 * kStrings);
  for (std::size_t i = 0; i < kStrings; ++i) {
    // Offsets count from the start of the file and are filled in once the place of each string is
    // known. An empty string also gets one, leading to its closing zero.
    out.Put(kOffsets + 4 * i, static_cast<std::uint32_t>(out.size()));
    for (const char32_t c : to_u32(strings[i])) out.U16(static_cast<std::uint16_t>(c));
    out.U16(0);
  }
  return out.Take();
}

} // namespace n3ds::gen4

/*
 * Turns unpacked little-endian bytes into records by reading fields at fixed offsets. The parsers
 * check lengths first and throw standard exceptions. They know nothing of archives, apart from
 * `read_personal`, which fetches and unpacks a member before parsing it. Species records and moves
 * have one fixed layout, whereas level-up and evolution lists are read entry by entry until the
 * data or its end mark stops them.
 */
#include "engine/formats/n3ds/data/records.h"

#include "engine/formats/n3ds/dump/packing.h"

#include <cstdint>
#include <stdexcept>

namespace n3ds {
namespace {

constexpr std::uint64_t kPersonalSize = 0x28;
constexpr std::uint64_t kLevelUpSize = 4;
constexpr std::uint64_t kEvolutionSize = 8;
// The last byte needed is `chance3` at 0x1D, which is 29, so 30 bytes are enough. The flags at
// 0x24 need 38, and a shorter record gets 0 for them.
constexpr std::uint64_t kShortestMove = 30;
constexpr std::uint16_t kEndOfMoves = 0xFFFF;

// Records that end before the flags have none.
MoveRec parse_move(int id, base::ByteView record) {
  const base::LittleEndian in(record);
  if (in.size() < kShortestMove) throw std::out_of_range("a move record is too short");
  return {.id = id,
          .type = in.U8(0x00),
          .quality = in.U8(0x01),
          .category = in.U8(0x02),
          .power = in.U8(0x03),
          .accuracy = in.U8(0x04),
          .pp = in.U8(0x05),
          .priority = in.I8(0x06),
          .hits = in.U8(0x07),
          .inflict = in.U16(0x08),
          .inflict_chance = in.U8(0x0A),
          .turn_min = in.U8(0x0C),
          .turn_max = in.U8(0x0D),
          .crit_stage = in.U8(0x0E),
          .flinch = in.U8(0x0F),
          .effect = in.U16(0x10),
          .recoil = in.I8(0x12),
          .heal = in.I8(0x13),
          .target = in.U8(0x14),
          .flags = in.U16(0x24),
          .stat1 = in.U8(0x15),
          .stage1 = in.I8(0x18),
          .chance1 = in.U8(0x1B),
          .stat2 = in.U8(0x16),
          .stage2 = in.I8(0x19),
          .chance2 = in.U8(0x1C),
          .stat3 = in.U8(0x17),
          .stage3 = in.I8(0x1A),
          .chance3 = in.U8(0x1D)};
}

} // namespace

bool PersonalRec::learns_machine(std::size_t machine) const {
  // Machine 3 is bit 3 of byte 0, and machine 8 is bit 0 of byte 1. A machine beyond the stored
  // bytes throws and doesn't count as unlearned.
  if (machine / 8 >= machine_bits.size()) throw std::out_of_range("a personal record is too short");
  return (machine_bits[machine / 8] >> machine % 8 & 1) != 0;
}

MoveRec::Signature MoveRec::signature() const {
  // Some fields are compared only coarsely: physical and special moves count alike, and so do all
  // positive critical stages and all positive flinch chances. A new entry also needs a larger
  // `Signature` array.
  return {quality,        category == kStatus,
          hits,           inflict,
          turn_min,       turn_max,
          crit_stage > 0, flinch > 0,
          effect,         recoil,
          heal,           target,
          priority,       stat1,
          stage1,         chance1,
          stat2,          stage2,
          chance2,        stat3,
          stage3,         chance3};
}

PersonalRec parse_personal(base::ByteView member) {
  const base::LittleEndian in(member);
  // This check also keeps the start of `machine_bits` within the member. At exactly 40 bytes that
  // field is empty.
  if (in.size() < kPersonalSize) throw std::out_of_range("a personal record is too short");
  // Each stat has two bits, the lowest pair first, so efforts run from 0 to 3. With the word
  // 0xF6E4, stat 2 gives 0xF6E4 >> 4 & 3 = 2. The top four bits are not used.
  const auto effort = [&](int stat) { return in.U16(0x0A) >> 2 * stat & 3; };
  return {.hp = in.U8(0x00),
          .atk = in.U8(0x01),
          .def = in.U8(0x02),
          .spe = in.U8(0x03),
          .spa = in.U8(0x04),
          .spd = in.U8(0x05),
          .type1 = in.U8(0x06),
          .type2 = in.U8(0x07),
          .catch_rate = in.U8(0x08),
          .ev_hp = effort(0),
          .ev_atk = effort(1),
          .ev_def = effort(2),
          .ev_spe = effort(3),
          .ev_spa = effort(4),
          .ev_spd = effort(5),
          .gender = in.U8(0x12),
          .hatch_cycles = in.U8(0x13),
          .friendship = in.U8(0x14),
          .growth = in.U8(0x15),
          .ability1 = in.U8(0x18),
          .ability2 = in.U8(0x19),
          .ability_hidden = in.U8(0x1A),
          .form_index = in.U16(0x1C),
          .form_count = in.U8(0x20),
          .base_exp = in.U16(0x22),
          .height = in.U16(0x24),
          .weight = in.U16(0x26),
          .held_item1 = in.U16(0x0C),
          .held_item2 = in.U16(0x0E),
          .egg_group1 = in.U8(0x16),
          .egg_group2 = in.U8(0x17),
          .machine_bits = base::Bytes(member.begin() + kPersonalSize, member.end())};
}

LevelUpList parse_levelup(base::ByteView member) {
  const base::LittleEndian in(member);
  LevelUpList list;
  // Stops at the mark or when fewer than four bytes are left, so a list without a mark is
  // accepted. The mark is compared unsigned, since the signed read would give -1.
  for (std::uint64_t at = 0; in.Holds(at, kLevelUpSize) && in.U16(at) != kEndOfMoves; at += kLevelUpSize) {
    // The file has the move first and the level second; the pair turns them round.
    list.emplace_back(in.I16(at + 2), in.I16(at));
  }
  return list;
}

std::vector<EvoRec> parse_evolutions(base::ByteView member) {
  const base::LittleEndian in(member);
  std::vector<EvoRec> evolutions;
  for (std::uint64_t at = 0; in.Holds(at, kEvolutionSize); at += kEvolutionSize) {
    // An entry without a method is a gap and not the end, so later entries still count.
    if (in.U16(at) == 0) continue;
    evolutions.push_back({.method = in.U16(at),
                          .param = in.U16(at + 2),
                          .species = in.U16(at + 4),
                          .form = in.U8(at + 6),
                          .level = in.U8(at + 7)});
  }
  return evolutions;
}

std::vector<MoveRec> parse_move_pack(base::ByteView pack) {
  constexpr std::uint64_t kCount = 2, kOffsets = 4;
  const base::LittleEndian in(pack);
  const std::uint64_t count = in.U16(kCount);
  // There is one offset more than there are records, because each record ends where the next
  // begins. One record needs 8 bytes of offsets, so its data can start at 12.
  if (!in.Holds(kOffsets, 4 * (count + 1))) throw std::out_of_range("the move pack is cut short");

  std::vector<MoveRec> moves;
  for (std::uint64_t i = 0; i < count; ++i) {
    const std::uint64_t start = in.U32(kOffsets + 4 * i), end = in.U32(kOffsets + 4 * i + 4);
    // Must come before the subtraction below, which is unsigned and would wrap to a huge length.
    if (end < start) throw std::length_error("a move record ends before it begins");
    if (end > in.size()) throw std::out_of_range("the move pack is cut short");
    // A move's number is its place in the pack; the record itself doesn't hold it.
    moves.push_back(parse_move(static_cast<int>(i), in.Slice(start, end - start)));
  }
  return moves;
}

PersonalRec read_personal(const Garc& personal, int record) {
  return read_part("the species' records",
                   [&] { return parse_personal(unpack_record(personal.read(static_cast<std::size_t>(record)))); });
}

} // namespace n3ds

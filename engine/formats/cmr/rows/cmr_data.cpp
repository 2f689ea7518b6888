/*
 * Loads five tables and the English texts from the disc into memory, then answers queries by
 * cutting one fixed-size record out of a table and picking its fields. The constructor does all
 * the reading, so a missing table or text file fails there, whereas a bad record number or name
 * fails at the query. Names are not stored with the records: they sit in one long list of texts,
 * where each kind starts at its own offset.
 */
#include "engine/formats/cmr/rows/cmr_data.h"

#include "base/text.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/source/fsys_members.h"

#include <algorithm>

namespace cmr {
namespace {

constexpr int kMachines = 100;
constexpr int kSpeciesNames = 9, kMoveNames = 505, kItemNames = 1990; // the text of number 0

constexpr char kTexts[] = "mes_common.fsys";

// Describes a table of equal records behind a header. `name` serves only for error messages.
struct Layout {
  const char* name;
  std::size_t member; // of "common.fsys"
  std::uint64_t header;
  std::uint64_t record_size;
};
constexpr Layout kPersonal = {"creature", 8, 48, 52};
constexpr Layout kEvolutions = {"evolution", 9, 48, 42};
constexpr Layout kMachineMoves = {"machine", 29, 48, 4};
constexpr Layout kMoves = {"move", 30, 64, 24};
constexpr Layout kLearnsets = {"learnset", 32, 48, 80};

base::BigEndian record(base::ByteView table, const Layout& layout, int number) {
  const base::BigEndian in(table);
  // A negative number becomes a huge unsigned one, so the check below refuses it like any other
  // number past the end.
  const std::uint64_t offset = layout.header + static_cast<std::uint32_t>(number) * layout.record_size;
  if (!in.Holds(offset, layout.record_size)) {
    throw Fail(base::Fmt("The Clash Meridian disc's %s table has no record %d.", layout.name, number));
  }
  return base::BigEndian(in.Slice(offset, layout.record_size));
}

const std::string& name_at(const std::vector<std::string>& messages, int number) {
  constexpr std::size_t kLongest = 200; // every row that refers to another repeats its name
  if (number < 0 || number >= std::ssize(messages)) throw Fail(base::Fmt("mes_common: there is no text %d", number));
  const std::string& name = messages[static_cast<std::size_t>(number)];
  if (name.size() > kLongest) throw Fail(base::Fmt("mes_common: text %d is too long for a name", number));
  return name;
}

// The name of a new row is its key. The mod loader passes over one that is empty or begins with "_", and all rows
// behind it would get other numbers.
const std::string& key_at(const std::vector<std::string>& messages, int number) {
  const std::string& name = name_at(messages, number);
  if (name.empty() || name.starts_with('_')) throw Fail(base::Fmt("mes_common: text %d is not a name", number));
  return name;
}

// Reads up to a zero unit or the end of the bytes. Units below 0x20 and from 0xD800 up are dropped
// one by one, and what follows them is still read as text.
std::string decode_message(base::BigEndian units) {
  constexpr std::uint32_t kFirstCharacter = 0x20, kFirstSurrogate = 0xD800;
  std::string text;
  for (std::uint64_t at = 0; units.Holds(at, 2) && units.U16(at) != 0; at += 2) {
    const std::uint32_t unit = units.U16(at);
    if (unit >= kFirstCharacter && unit < kFirstSurrogate) base::AppendUtf8(unit, text);
  }
  return text;
}

} // namespace

std::vector<std::string> read_messages(base::ByteView file) {
  constexpr std::uint64_t kOffsets = 16;
  const base::BigEndian in(file);
  if (!in.Holds(0, kOffsets) || in.Text(0, 4) != "MESG") throw Fail("mes_common: not a MESG file");
  const std::uint64_t count = in.U32(4);
  if (!in.Holds(kOffsets, 4 * count)) throw Fail("mes_common: the list of texts runs past the end");

  // Every text is charged before it is decoded. Otherwise a small file whose offsets all point at
  // the same long stretch could grow into a huge list.
  Allowance allowance(file.size()); // texts may overlap
  std::vector<std::string> texts;
  for (std::uint64_t i = 0; i < count; ++i) {
    const std::uint64_t begin = in.U32(kOffsets + 4 * i);
    // A text has no stored length: it reaches to the start of the next one, and the last reaches
    // to the end of the file.
    const std::uint64_t end = i + 1 < count ? in.U32(kOffsets + 4 * (i + 1)) : in.size();
    if (begin > in.size()) throw Fail("mes_common: a text lies past the end");
    // Offsets may run backwards. If a text begins at 40 and the next at 30, the length is 0
    // instead of wrapping around.
    const base::ByteView units = in.Slice(begin, std::max(begin, end) - begin);
    allowance.draw(units.size());
    texts.push_back(decode_message(base::BigEndian(units)));
  }
  return texts;
}

// The search needs ascending numbers, which `personal` ensures by testing the machines in order.
bool PersonalRow::learns(int machine) const { return std::ranges::binary_search(machines, machine); }

CmrData::CmrData(const DiscSource& source) : texts_suspect_(std::string(kTexts) + ": " + disc_image_of(source)) {
  read_disc_file(source, "common.fsys", [&](base::ByteView common) {
    const std::vector<FsysEntry> members = fsys_entries(common);
    const auto extract = [&](const Layout& layout) {
      // A member that isn't there is treated like an empty one, so both end in the same message.
      base::Bytes table = layout.member < members.size() ? fsys_extract(common, members[layout.member]) : base::Bytes();
      if (table.empty()) throw Fail(base::Fmt("The Clash Meridian disc's %s table is missing.", layout.name));
      return table;
    };
    personal_table = extract(kPersonal);
    evolution_table = extract(kEvolutions);
    machine_table = extract(kMachineMoves);
    move_table = extract(kMoves);
    learnset_table = extract(kLearnsets);
  });
  read_disc_file(source, kTexts, [&](base::ByteView texts) {
    constexpr std::size_t kEnglish = 1;
    const std::vector<FsysEntry> languages = fsys_entries(texts);
    if (kEnglish >= languages.size()) throw Fail("mes_common: there are no English texts");
    messages = read_messages(fsys_extract(texts, languages[kEnglish]));
  });

  // This runs after the tables are loaded, and a machine table with fewer than 100 records makes
  // the constructor throw. The first two bytes of each record are the move.
  for (int i = 0; i < kMachines; ++i) machine_moves.push_back(record(machine_table, kMachineMoves, i).U16(0));
}

PersonalRow CmrData::personal(int species) const {
  const base::BigEndian in = record(personal_table, kPersonal, species);
  PersonalRow row;
  // The four loops below fill `values` from front to back with 10 + 6 + 8 + 4 = 28 numbers. Their
  // order must match the places in `PersonalRow::Value`, not the order of the bytes in the record.
  auto value = row.values.begin();
  for (std::uint64_t at = 30; at < 40; ++at) *value++ = in.U8(at);
  // Six fields of two bits each, from the top of the 16-bit word down; its lowest four bits are
  // not used.
  for (int shift = 14; shift >= 4; shift -= 2) *value++ = in.U16(40) >> shift & 3;
  for (std::uint64_t at = 42; at < 50; ++at) *value++ = in.U8(at);
  for (std::uint64_t at = 16; at < 24; at += 2) *value++ = in.U16(at);
  for (unsigned machine = 0; machine < kMachines; ++machine) {
    // The bits are numbered from the lowest of each 32-bit word: machine 33 is bit 1 of the word
    // at byte 4.
    if (in.U32(machine / 32 * 4) >> machine % 32 & 1) row.machines.push_back(static_cast<int>(machine));
  }
  return row;
}

std::vector<LevelMove> CmrData::learnset(int species) const {
  constexpr std::uint32_t kEndMark = 0xD0;
  const base::BigEndian in = record(learnset_table, kLearnsets, species);
  std::vector<LevelMove> moves;
  // An entry is a 16-bit move, then a byte with the level. The mark is compared with all four
  // bytes, and a full record of 20 entries ends without one.
  for (std::uint64_t at = 0; at < in.size() && in.U32(at) != kEndMark; at += 4) {
    moves.push_back({.level = in.U8(at + 2), .move = in.U16(at)});
  }
  return moves;
}

std::vector<CmrEvo> CmrData::evolutions(int species) const {
  const base::BigEndian in = record(evolution_table, kEvolutions, species);
  std::vector<CmrEvo> found;
  for (std::uint64_t at = 0; at < in.size(); at += 6) {
    const CmrEvo evolution = {.method = in.U16(at), .param = in.U16(at + 2), .evolves_to = in.U16(at + 4)};
    // The record has 42 / 6 = 7 slots. An unused one is skipped rather than taken as the end, so
    // later slots still count.
    if (evolution.method != 0) found.push_back(evolution);
  }
  return found;
}

CmrMove CmrData::move(int number) const {
  const base::BigEndian in = record(move_table, kMoves, number);
  return {.name = move_name(number),
          .effect = in.U16(0),
          .move_class = in.U8(14),
          .power = in.U8(15),
          .type = in.U8(16),
          .accuracy = in.U8(17),
          .pp = in.U8(18),
          .chance = in.U8(19),
          .priority = in.I8(20),
          .flags = in.U8(21)};
}

const std::string& CmrData::species_name(int species) const {
  // New species become rows of their own, so their names must also pass as keys; the older ones
  // only need a text of reasonable length. Species 1 is text 9 + 1 = 10.
  return name(species < kFirstGen4Species ? name_at : key_at, kSpeciesNames + species);
}

const std::string& CmrData::move_name(int number) const {
  return name(number < kFirstGen4Move ? name_at : key_at, kMoveNames + number);
}

const std::string& CmrData::name(NameReader read, int number) const {
  const std::string* name = nullptr;
  // The reader runs inside this call so that its failure is tied to the text file. The result
  // leaves as a pointer into `messages`, which must not change while a caller holds the name.
  blame_for_damage(texts_suspect_, [&] { name = &read(messages, number); });
  return *name;
}

// Unlike the names above, this text is handed out without a check of its length or content.
const std::string* CmrData::item_name(int number) const {
  return kItemNames + number < std::ssize(messages) ? &messages.at(static_cast<std::size_t>(kItemNames + number))
                                                    : nullptr;
}

} // namespace cmr

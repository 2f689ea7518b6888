// Changes to whole saves: new numbers for moved rows, the other byte order, the western layout.
#include "games/zorv/save/save.h"

#include "base/text.h"

#include <algorithm>

namespace zorv::save {
namespace {

using namespace layout;
using Numbers = std::map<std::uint32_t, std::uint32_t>;

// Widen puts this into the language byte, which the Japanese layout lacks.
constexpr std::uint8_t kEnglish = 2;

// Shows `visit` the bytes of each record of the kind that the slot holds whole.
void VisitRecords(Slot& slot, const Records& records, const std::function<void(std::span<std::uint8_t>)>& visit) {
  const std::span<std::uint8_t> section = slot.SectionBytes(records.section);
  for (std::uint32_t group = 0; group < records.groups; ++group) {
    for (std::uint32_t i = 0; i < records.count; ++i) {
      // The third place of the second box, for example, lies at 20 + 1 * 5900 + 2 * 196 = 6312.
      const std::size_t at = records.at + group * records.group_size + i * records.size;
      // A subspan past the end would be undefined, so a record that a short section cuts off is
      // skipped.
      if (at + records.size <= section.size()) visit(section.subspan(at, records.size));
    }
  }
}

// Reversing works in both directions, so neither byte order has to be named. The fields must lie
// within the record.
void SwapFields(std::span<std::uint8_t> record, std::span<const Field> fields) {
  for (const Field& field : fields) {
    for (std::uint32_t i = 0; i < field.count; ++i) {
      // Moves have width 2 and step 4, so bytes 128, 132, 136 and 140 begin the swapped numbers,
      // and the single bytes between them stay.
      const std::uint32_t step = field.step == 0 ? field.width : field.step;
      std::ranges::reverse(record.subspan(field.at + i * step, field.width));
    }
  }
}

// Renumbers the ids of one slot.
class Renumberer {
public:
  // Keeps references, so the slot and the maps must outlive it.
  Renumberer(Slot& slot, const IdRemap& remap) : slot_(slot), remap_(remap) {}

  std::size_t Run() {
    for (const Records& records : kRecords) {
      VisitRecords(slot_, records, [&](std::span<std::uint8_t> record) { Renumber(records.kind, record); });
    }
    return changed_;
  }

private:
  void Renumber(Kind kind, std::span<std::uint8_t> record) {
    if (kind == Kind::kVorling) {
      // The subspans run on to the end of the record, but Replace touches just the first two
      // bytes.
      Replace(record.subspan(vorling::kSpecies), remap_.species);
      Replace(record.subspan(vorling::kItem), remap_.items);
      for (std::uint32_t i = 0; i < vorling::kMoveCount; ++i) {
        Replace(record.subspan(vorling::kMoves + i * vorling::kMoveSize), remap_.moves);
      }
    } else if (kind == Kind::kBagPlace) {
      // The item is the first number of a bag place. The count behind it stays.
      Replace(record, remap_.items);
    } else if (kind == Kind::kMemoEntry) {
      Replace(record, remap_.species, kMemoSpecies);
    }
  }

  // Renumbers the id in the masked bits. The id 0 stands for nothing, and stays.
  void Replace(std::span<std::uint8_t> at, const Numbers& numbers, std::uint16_t mask = 0xFFFF) {
    const std::uint16_t stored = Read16(at, slot_.order);
    // Each stored id is looked up once, in the old numbering, so maps that swap two ids work: 1 to
    // 2 and 2 to 1 don't undo each other.
    const auto found = numbers.find(stored & mask);
    if ((stored & mask) == 0 || found == numbers.end() || found->second == found->first) return;
    // Bits outside the mask are kept. With the memo's mask 0x3FFF, a stored 0x8019 and a map from
    // 0x19 to 0x1A, the result is 0x801A. A new number wider than the mask would spill into those
    // bits, which Fits rules out beforehand.
    Write16(at, static_cast<std::uint16_t>((stored & ~mask) | found->second), slot_.order);
    ++changed_;
  }

  Slot& slot_;
  const IdRemap& remap_;
  std::size_t changed_ = 0;
};

bool Fits(const Numbers& numbers, std::uint32_t highest) {
  return std::ranges::all_of(numbers, [&](const auto& entry) { return entry.second <= highest; });
}

bool MapsNothing(const Numbers& numbers) {
  return std::ranges::all_of(numbers, [](const auto& entry) { return entry.first == entry.second; });
}

// Gives the Japanese save what the western game data has in addition. Nothing says where the player's room is in the
// western game, so the position is cleared.
bool Widen(Slot& slot, std::string& error) {
  // Must be checked first: a western save already has the longer game data, and clearing its
  // position would lose something real.
  if (slot.SectionBytes(kGameData).size() != game::kJapaneseSize) {
    error = "the save isn't laid out like the Japanese game's";
    return false;
  }
  // SectionBytes gives views into the slot, which is replaced below, so the contents are copied
  // out.
  std::array<base::Bytes, kSections> sections;
  // The extra 8 bytes for each section cover the growth of the game data, 0x88 - 0x80 = 8.
  std::size_t size = kFirstSectionAt + 8 * kSections;
  for (std::uint32_t id = 0; id < kSections; ++id) {
    const std::span<std::uint8_t> bytes = slot.SectionBytes(id);
    sections[id].assign(bytes.begin(), bytes.end());
    size += bytes.size();
  }
  if (size > kSlotSize) {
    error = "the save's sections don't leave room for a conversion";
    return false;
  }
  base::Bytes& data = sections[kGameData];
  data.resize(game::kWesternSize);
  // Clears bytes 20 to 63, which ends right before the edition at 0x40.
  std::fill_n(data.begin() + game::kPosition, game::kPositionSize, std::uint8_t{0});
  data[game::kLanguage] = kEnglish;
  // Order and counter are carried over, so which slot counts as the newest doesn't change.
  slot = MakeSlot(slot.order, slot.counter, sections);
  return true;
}

} // namespace

bool RemapIds(base::Bytes& data, const IdRemap& remap, std::size_t& changed, std::string& error) {
  changed = 0;
  if (MapsNothing(remap.species) && MapsNothing(remap.moves) && MapsNothing(remap.items)) return true;
  // Species have the lower limit because the same new number also goes into the memo, where it has
  // 14 bits.
  if (!Fits(remap.species, kMemoSpecies) || !Fits(remap.moves, 0xFFFF) || !Fits(remap.items, 0xFFFF)) {
    error = "a new number is too high for the save";
    return false;
  }
  const auto renumber = [&](Slot& slot, std::string&) {
    // Adds up over the slots, so an id that both slots hold counts twice.
    changed += Renumberer(slot, remap).Run();
    return true;
  };
  return ChangeSlots(data, renumber, error);
}

Layout LayoutOf(base::ByteView data, std::string& error) {
  // Judges by the newest usable slot, the one that ReadSave picks.
  Save save;
  ReadReport report;
  if (!ReadSave(data, save, report, error)) return Layout::kUnknown;
  const std::size_t size = save.slot.SectionBytes(kGameData).size();
  if (size == game::kWesternSize) return Layout::kWestern;
  if (size == game::kJapaneseSize) return Layout::kJapanese;
  error = base::Fmt("no known game has %zu bytes of game data in its saves", size);
  return Layout::kUnknown;
}

bool ConvertFile(base::Bytes& data, ByteOrder order, ConvertReport& report, std::string& error) {
  report = {};
  const auto convert = [&](Slot& slot, std::string&) {
    if (slot.order == order) return true;
    for (const Records& records : kRecords) {
      // A box name's record spans its whole box, creatures included, but its fields end at byte
      // 20, where the first creature begins. So no number is swapped twice.
      VisitRecords(slot, records, [&](std::span<std::uint8_t> record) { SwapFields(record, records.fields); });
    }
    // Set after the swap, since from here on the numbers are read in the new order.
    slot.order = order;
    ++report.slots;
    return true;
  };
  return ChangeSlots(data, convert, error);
}

bool ConvertJapanese(base::ByteView data, base::Bytes& converted, ConvertReport& report, std::string& error) {
  report = {};
  // Works on a copy, so `converted` keeps its old content when a slot fails.
  base::Bytes changed(data.begin(), data.end());
  const auto widen = [&](Slot& slot, std::string& reason) {
    ++report.slots;
    return Widen(slot, reason);
  };
  if (!ChangeSlots(changed, widen, error)) return false;
  converted = std::move(changed);
  return true;
}

} // namespace zorv::save

/*
 * Picks the newest usable slot of a save file, parses its sections into a Save, and writes a
 * changed Save back. ReadSave opens both slots and hands the one with the higher counter to Parse,
 * which also keeps the slot's raw bytes in the Save. WriteSaveFile seals those bytes, not the
 * parsed fields, so edits must reach the sections first. It needs the ReadReport of the same read
 * to know which slot to replace. The remaining functions look up shadows, report ids beyond the
 * game's tables, and read the edition and language.
 */
#include "games/zorv/save/save.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/save/places.h"

#include <algorithm>
#include <bit>
#include <limits>

namespace zorv::save {
namespace {

using namespace layout;
using engine::i18n::TrLater;

// Reads numbers of one record in the save's byte order. A number outside the record reads as 0.
class Record {
public:
  // Holds a view and copies nothing, so the bytes must outlive it.
  Record(base::ByteView bytes, ByteOrder order) : in_(bytes), order_(order) {}

  Record Part(std::uint64_t at, std::uint64_t size) const { return {in_.Slice(at, size), order_}; }
  base::ByteView bytes() const { return in_.bytes(); }
  std::uint8_t U8(std::uint32_t at) const { return in_.U8(at); }
  std::uint16_t U16(std::uint32_t at) const { return Read16(in_.Slice(at), order_); }
  std::uint32_t U32(std::uint32_t at) const { return Read32(in_.Slice(at), order_); }
  // The eight bytes are put in order as an integer first and then taken as a double without
  // conversion.
  double F64(std::uint32_t at) const { return std::bit_cast<double>(Read64(in_.Slice(at), order_)); }
  std::u16string Text(std::uint32_t at, std::uint32_t units) const {
    std::u16string text;
    // Ends at the first zero or after `units`, so a name that fills its field needs no zero behind
    // it.
    for (std::uint32_t i = 0; i < units && U16(at + 2 * i) != 0; ++i) text += static_cast<char16_t>(U16(at + 2 * i));
    return text;
  }

private:
  base::BigEndian in_;
  ByteOrder order_;
};

Record SectionOf(const Slot& slot, std::uint32_t id) { return {slot.SectionBytes(id), slot.order}; }

void ReadPlaces(const Record& section, std::uint32_t at, std::span<Vorling> places, ByteOrder order) {
  for (std::uint32_t i = 0; i < places.size(); ++i) {
    places[i] = ParseVorling(section.Part(at + i * vorling::kSize, vorling::kSize).bytes(), order);
  }
}

Save Parse(Slot slot) {
  Save save;
  const Record data = SectionOf(slot, kGameData), owner = SectionOf(slot, kParty), boxes = SectionOf(slot, kBoxes);
  save.times_saved = data.U32(game::kTimesSaved);
  save.play_time = data.F64(game::kPlayTime);
  save.trainer = owner.Text(trainer::kName, vorling::kNameUnits);
  save.trainer_number = owner.U32(trainer::kNumber);
  save.girl = owner.U8(trainer::kGirl) != 0;
  save.money = owner.U32(trainer::kMoney);
  save.coupons = owner.U32(trainer::kCoupons);
  ReadPlaces(owner, kPartyAt, save.party, slot.order);
  for (std::uint32_t b = 0; b < kBoxCount; ++b) {
    ReadPlaces(boxes, b * kBoxSize + kBoxPlacesAt, save.boxes[b], slot.order);
  }
  const Record bag = SectionOf(slot, kBag);
  // The bag gets all 256 places, empty ones included, because PutBagPlace uses the index in this
  // list as the place in the section.
  for (std::uint32_t i = 0; i < kBagPlaces; ++i) {
    save.bag.push_back({bag.U16(i * kBagPlaceSize), bag.U16(i * kBagPlaceSize + 2)});
  }
  const Record shadows = SectionOf(slot, kShadows);
  for (std::uint32_t i = 0; i < kShadowPlaces; ++i) {
    const Record shadow = shadows.Part(i * kShadowSize, kShadowSize);
    // Entries aren't skipped either, since a creature's shadow id is the index into this list. The
    // gauge is stored as 32 bits and read as a signed number.
    save.shadows.push_back({shadow.U8(kShadowStatus), static_cast<std::int32_t>(shadow.U32(kShadowGauge))});
  }
  // Comes last, as the readers above view the slot's bytes and its order is needed until here.
  save.slot = std::move(slot);
  return save;
}

} // namespace

bool Vorling::IsShiny() const {
  const std::uint32_t mixed = trainer_number ^ personality;
  // The two halves of the mixed number are combined and must give less than 8. For trainer
  // 0x00010002 and personality 0x00030005 the mix is 0x00020007, and 2 ^ 7 = 5 passes; personality
  // 0x0003000A gives 2 ^ 8 = 10, which doesn't.
  return ((mixed >> 16) ^ (mixed & 0xFFFF)) < 8;
}

Vorling ParseVorling(base::ByteView record, ByteOrder order) {
  using namespace vorling;
  const Record in(record, order);
  Vorling out;
  // The raw bytes are kept beside the fields so that Rewritten can preserve what isn't parsed. A
  // longer view is cut to 196 bytes, and a shorter one is copied as far as it goes.
  std::ranges::copy(record.first(std::min<std::size_t>(record.size(), kSize)), out.record.begin());
  out.species = in.U16(kSpecies);
  out.item = in.U16(kItem);
  out.hp = in.U16(kHp);
  out.friendship = in.U16(kFriendship);
  out.level = in.U8(kLevel);
  out.flags = in.U8(kFlags);
  out.trainer_number = in.U32(kTrainer);
  out.personality = in.U32(kPersonality);
  out.first_trainer = in.Text(kFirstTrainer, kNameUnits);
  out.nickname = in.Text(kNickname, kNameUnits);
  for (std::uint32_t i = 0; i < kMoveCount; ++i) {
    const std::uint32_t at = kMoves + i * kMoveSize;
    out.moves[i] = {in.U16(at), in.U8(at + kMovePp), in.U8(at + kMovePpUps)};
  }
  for (std::uint32_t i = 0; i < kStatCount; ++i) {
    out.stats[i] = in.U16(kStats + 2 * i);
    out.effort[i] = in.U16(kEffort + 2 * i);
    out.individual[i] = in.U8(kIndividual + i);
  }
  out.shadow_id = in.U16(kShadow);
  return out;
}

const Shadow* Save::ShadowOf(const Vorling& vorling) const {
  // The id 0 means no shadow, and ids from the list's size on have no entry. The pointer leads
  // into this save's own list, so it lasts no longer than that.
  return vorling.shadow_id != 0 && vorling.shadow_id < shadows.size() ? &shadows[vorling.shadow_id] : nullptr;
}

bool ReadSave(base::ByteView data, Save& save, ReadReport& report, std::string& error) {
  report = {};
  // More bytes than a save has are accepted here, but WriteSaveFile insists on the exact size.
  if (data.size() < kSaveSize) {
    error = base::Fmt("not a Vorling ZORV save: %zu bytes", data.size());
    return false;
  }
  Slot newest;
  for (std::uint32_t i = 0; i < kSlots; ++i) {
    Slot slot;
    std::string reason;
    // A slot that fails leaves a message and the other one is still tried, so a single good slot
    // is enough. With counters 7 and 8 the second slot is taken; with equal counters the first one
    // stays.
    if (!OpenSlot(StoredSlot(data, i), slot, reason)) {
      report.messages.push_back(base::Fmt("save slot %u can't be used: %s", i + 1, reason.c_str()));
    } else if (report.slot < 0 || slot.counter > newest.counter) {
      report.slot = static_cast<int>(i);
      newest = std::move(slot);
    }
  }
  if (report.slot < 0) {
    error = TrLater("the file holds no save slot that passes its checks");
    return false;
  }
  // `save` is first assigned here, so a failed read leaves the caller's save as it was.
  save = Parse(std::move(newest));
  return true;
}

base::Bytes WriteSaveFile(base::ByteView data, const Save& save, const ReadReport& report, bool count_save,
                          std::string& error) {
  const auto fail = [&](const char* reason) {
    error = reason;
    return base::Bytes();
  };
  if (data.size() != kSaveSize || save.slot.bytes.size() != kSlotSize || report.slot < 0) {
    return fail("internal: the save to write isn't complete");
  }
  // A copy, so the caller's save keeps its old counter even after a successful write. Writing the
  // same save again gives the same counter.
  Slot slot = save.slot;
  const std::span<std::uint8_t> game_data = slot.SectionBytes(kGameData);
  if (game_data.empty()) return fail("the save has no game-data section");
  // One more would wrap to 0, and ReadSave would then prefer the older slot.
  if (slot.counter == std::numeric_limits<std::uint32_t>::max()) return fail("the save counter is at its maximum");
  ++slot.counter;
  // The slot's counter above rises with every write, but the player's own number of saves just on
  // request.
  if (count_save) {
    const std::span<std::uint8_t> times = game_data.subspan(game::kTimesSaved);
    Write32(times, Read32(times, slot.order) + 1, slot.order);
  }
  // The slot that was read stays untouched in the file, so the previous state remains beside the
  // new one.
  const std::uint32_t older = report.slot == 0 ? 1 : 0;
  base::Bytes written(data.begin(), data.end());
  // The second slot begins at 0x6000 + 0x28000 = 0x2E000 and ends at 0x56000, the end of the file.
  std::ranges::copy(SealSlot(slot), written.begin() + kFirstSlot + older * kSlotSize);
  return written;
}

std::uint32_t SectionOffsetInSlot(const Save& save, std::uint32_t section) {
  // Counts from the start of the slot, not of the file. An id outside the directory gives 0.
  return section < kSections ? save.slot.sections[section].offset : 0;
}

std::string UnknownOf(const Vorling& vorling, const TableCounts& counts) {
  std::string unknown;
  const auto check = [&](const char* what, std::uint32_t number, std::uint32_t count) {
    // The counts include the entry 0, so with 400 moves 399 is known and 400 is reported.
    if (number == 0 || number < count) return;
    unknown += (unknown.empty() ? "" : ", ") + base::Fmt("%s #%u", what, number);
  };
  // Species 0 marks an empty place, so leftover items or moves in it don't matter.
  if (vorling.species == 0) return unknown;
  check("species", vorling.species, counts.species);
  check("item", vorling.item, counts.items);
  for (const Move& move : vorling.moves) check("move", move.id, counts.moves);
  return unknown;
}

std::vector<std::string> UnknownIds(const Save& save, const TableCounts& counts) {
  std::vector<std::string> problems;
  for (const Place& place : AllPlaces()) {
    const std::string unknown = UnknownOf(VorlingAt(save, place), counts);
    if (!unknown.empty()) problems.push_back(PlaceText(place) + " has what the game doesn't know: " + unknown);
  }
  for (const BagPlace& place : save.bag) {
    // Bag places have no number in the message, so the same unknown item in two places is listed
    // twice.
    if (place.item == 0 || place.item < counts.items) continue;
    problems.push_back(base::Fmt("the bag has what the game doesn't know: item #%u", unsigned{place.item}));
  }
  return problems;
}

Edition DetectEdition(const Save& save) {
  const std::uint8_t edition = SectionOf(save.slot, kGameData).U8(game::kEdition);
  // The comparison keeps a byte above kTessiv from being cast to a value that the enumeration
  // doesn't name.
  return edition <= static_cast<std::uint8_t>(Edition::kTessiv) ? static_cast<Edition>(edition) : Edition::kUnknown;
}

// The Japanese game data ends at 0x80, right where this byte would be, so such a save gives 0.
std::uint8_t SaveLanguage(const Save& save) { return SectionOf(save.slot, kGameData).U8(game::kLanguage); }

} // namespace zorv::save

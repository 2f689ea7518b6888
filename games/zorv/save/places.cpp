/*
 * Reads and changes creatures, the bag, the trainer and the memo in a save that was already
 * parsed. The save holds most of these twice, as raw section bytes and as parsed fields, and the
 * Put functions write both so that they stay in step. PutChanges compares an edited copy with the
 * save and passes what differs to them; creatures go through Rewritten first, which turns edited
 * fields into record bytes. NoteInMemo works on the section bytes alone.
 */
#include "games/zorv/save/places.h"

#include "base/text.h"

#include <algorithm>

namespace zorv::save {
namespace {

using namespace layout;

// Works for a const save as for one that may change.
auto& Held(auto& save, const Place& place) {
  // A negative index turns into a huge one here, so at() throws for it as for one past the end.
  const auto index = static_cast<std::size_t>(place.place);
  return place.box == Place::kInParty ? save.party.at(index)
                                      : save.boxes.at(static_cast<std::size_t>(place.box)).at(index);
}

bool PutTrainer(Save& save, const Save& wanted) {
  const std::span<std::uint8_t> section = save.slot.SectionBytes(kParty);
  if (section.size() < kPartyAt) return false;
  const ByteOrder order = save.byte_order();
  // WriteName fills the units behind the name with zeros, so an unchanged name isn't written, to
  // keep the bytes that follow it. The assignment inside the call updates the parsed field too.
  if (wanted.trainer != save.trainer) WriteName(section.subspan(trainer::kName), save.trainer = wanted.trainer, order);
  Write32(section.subspan(trainer::kMoney), save.money = wanted.money, order);
  Write32(section.subspan(trainer::kCoupons), save.coupons = wanted.coupons, order);
  return true;
}

bool PutBagPlace(Save& save, std::size_t index, BagPlace place) {
  const std::span<std::uint8_t> section = save.slot.SectionBytes(kBag);
  const std::size_t at = index * kBagPlaceSize;
  if (!base::BigEndian(section).Holds(at, kBagPlaceSize)) return false;
  // A place without a count must not keep an item, so the item 3 with count 0 is stored as 0 and
  // 0.
  if (place.count == 0) place.item = 0;
  Write16(section.subspan(at), place.item, save.byte_order());
  Write16(section.subspan(at + 2), place.count, save.byte_order());
  save.bag[index] = place;
  return true;
}

} // namespace

std::vector<Place> AllPlaces() {
  std::vector<Place> places;
  // The party's number is -1, right before box 0, so one loop covers both: 6 + 8 * 30 = 246
  // places.
  for (int box = Place::kInParty; box < int{kBoxCount}; ++box) {
    const int count = box == Place::kInParty ? int{kPartyPlaces} : int{kBoxPlaces};
    for (int place = 0; place < count; ++place) places.push_back({box, place});
  }
  return places;
}

std::string PlaceText(const Place& place) {
  if (place.box == Place::kInParty) return base::Fmt("party slot %d", place.place + 1);
  return base::Fmt("PC box %d, place %d", place.box + 1, place.place + 1);
}

const Vorling& VorlingAt(const Save& save, const Place& place) { return Held(save, place); }

Vorling Rewritten(const Vorling& changed, ByteOrder order) {
  using namespace vorling;
  // Starts from the stored bytes, so whatever isn't written below survives.
  auto record = changed.record;
  const auto at = [&](std::uint32_t offset) { return std::span(record).subspan(offset); };
  Write16(at(kSpecies), changed.species, order);
  Write16(at(kItem), changed.item, order);
  Write16(at(kHp), changed.hp, order);
  Write16(at(kFriendship), changed.friendship, order);
  Write16(at(kShadow), changed.shadow_id, order);
  // Compared with what the record holds now, so an untouched nickname keeps even the bytes behind
  // its end.
  if (changed.nickname != ParseVorling(record, order).nickname) WriteName(at(kNickname), changed.nickname, order);
  for (std::uint32_t i = 0; i < kMoveCount; ++i) {
    const std::span<std::uint8_t> move = at(kMoves + i * kMoveSize);
    Write16(move, changed.moves[i].id, order);
    move[kMovePp] = changed.moves[i].pp;
    move[kMovePpUps] = changed.moves[i].pp_ups;
  }
  for (std::uint32_t i = 0; i < kStatCount; ++i) Write16(at(kStats + 2 * i), changed.stats[i], order);
  // Parsing again makes fields and record agree: the nickname is cut as stored, and edits to
  // fields that aren't written, such as the level or the personality, fall back to the record's
  // values.
  return ParseVorling(record, order);
}

bool PutVorling(Save& save, const Place& place, const Vorling& vorling) {
  const bool in_party = place.box == Place::kInParty;
  const std::span<std::uint8_t> section = save.slot.SectionBytes(in_party ? kParty : kBoxes);
  // The last place of box 0 begins at 20 + 29 * 196 = 5704 and ends at 5900, exactly where box 1
  // begins.
  const std::size_t first = in_party ? kPartyAt : static_cast<std::size_t>(place.box) * kBoxSize + kBoxPlacesAt;
  const std::size_t at = first + static_cast<std::size_t>(place.place) * vorling::kSize;
  if (!base::BigEndian(section).Holds(at, vorling::kSize)) return false;
  std::ranges::copy(vorling.record, section.subspan(at).begin());
  Held(save, place) = vorling;
  return true;
}

// Nothing is rolled back, so after a false return the changes made before the failure are still in
// `save`.
bool PutChanges(Save& save, const Save& wanted) {
  if (!PutTrainer(save, wanted)) return false;
  for (int index = 0; index < int{kPartyPlaces}; ++index) {
    const Place place{.place = index};
    const Vorling changed = Rewritten(VorlingAt(wanted, place), save.byte_order());
    // Records are compared, not parsed fields, so an edit that leaves no trace in the bytes causes
    // no write.
    if (changed.record != VorlingAt(save, place).record && !PutVorling(save, place, changed)) return false;
  }
  for (std::size_t i = 0; i < save.bag.size(); ++i) {
    if (wanted.bag.at(i) != save.bag[i] && !PutBagPlace(save, i, wanted.bag[i])) return false;
  }
  return true;
}

void CloseUpMoves(Vorling& vorling) {
  // The partition must be stable to keep the player's order: 5, 0, 7, 0 becomes 5, 7, 0, 0. PP
  // travel along with their move.
  std::ranges::stable_partition(vorling.moves, [](const Move& move) { return move.id != 0; });
}

bool NoteInMemo(Save& save, const Vorling& vorling) {
  const ByteOrder order = save.byte_order();
  const std::span<std::uint8_t> memo = save.slot.SectionBytes(kMemo);
  const std::uint32_t count = Read16(memo, order);
  // Tested before an entry is touched, as `entry` itself doesn't check. With 499 entries the
  // section needs 4 + 500 * 12 = 6004 bytes.
  if (count >= kMemoPlaces || memo.size() < kMemoAt + (count + 1) * kMemoPlaceSize) return false;
  const auto entry = [&](std::uint32_t index) { return memo.subspan(kMemoAt + index * kMemoPlaceSize); };
  const std::uint16_t species = vorling.species & kMemoSpecies;
  for (std::uint32_t i = 0; i < count; ++i) {
    // The upper two bits of the number aren't part of the species and would spoil the comparison.
    if ((Read16(entry(i), order) & kMemoSpecies) == species) return false;
  }
  Write16(entry(count), species | kMemoReceived, order);
  Write32(entry(count).subspan(kMemoTrainer), vorling.trainer_number, order);
  Write32(entry(count).subspan(kMemoPersonality), vorling.personality, order);
  // Raised last, after the entry that it takes in is filled.
  Write16(memo, static_cast<std::uint16_t>(count + 1), order);
  return true;
}

std::u16string FromUtf8(std::string_view text) {
  std::u16string units;
  while (!text.empty()) {
    const auto [character, size] = base::NextCharacter(text);
    units += size == 0 || character > 0xFFFF ? u'?' : static_cast<char16_t>(character);
    // Moves on by at least one byte, or text that can't be decoded would loop forever.
    text.remove_prefix(std::max<std::size_t>(size, 1));
  }
  return units;
}

void WriteName(std::span<std::uint8_t> at, std::u16string_view name, ByteOrder order) {
  // One unit is held back, so a full name still ends with a zero.
  name = name.substr(0, vorling::kNameUnits - 1);
  // Callers pass spans that run far past the name, so the unit count is what protects the bytes
  // behind it.
  for (std::size_t i = 0; i < vorling::kNameUnits && 2 * i < at.size(); ++i) {
    Write16(at.subspan(2 * i), i < name.size() ? name[i] : u'\0', order);
  }
}

} // namespace zorv::save

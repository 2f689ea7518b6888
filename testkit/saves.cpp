/*
 * Builds the data of a save with two stored slots, and wraps it as a file for a memory card. Block
 * writes single values at the offsets of the save's layout, MakeRecord makes one Vorling, and
 * MakeStoredSlot puts the sections together. A slot is sealed last, when its sections are
 * complete. The byte order comes from the MadeUpSave and has to be the same for each block of a
 * save.
 */
#include "testkit/saves.h"

#include "base/files.h"
#include "testkit/cards.h"

#include <algorithm>
#include <bit>

namespace testkit {

using namespace zorv::save;
using engine::memcard::MakeGci;

namespace {

// A section or record under construction, with numbers in the save's byte order.
class Block {
public:
  // Starts with zeros, so whatever isn't set reads as 0. Offsets aren't checked: the caller has to
  // keep each value within the size given here.
  Block(std::size_t size, ByteOrder order) : bytes_(size), order_(order) {}

  Block& U8(std::size_t at, std::uint8_t value) {
    bytes_[at] = value;
    return *this;
  }
  Block& U16(std::size_t at, std::uint16_t value) {
    Write16(std::span(bytes_).subspan(at), value, order_);
    return *this;
  }
  Block& U32(std::size_t at, std::uint32_t value) {
    Write32(std::span(bytes_).subspan(at), value, order_);
    return *this;
  }
  // Writes the bit pattern of the number as a 64-bit integer, so that the byte order applies to it
  // as to the others.
  Block& F64(std::size_t at, double value) {
    Write64(std::span(bytes_).subspan(at), std::bit_cast<std::uint64_t>(value), order_);
    return *this;
  }
  // Writes two bytes for each unit and no end mark; the zeros already in the block end the text.
  // "BOX 1" at 0 fills the bytes 0 to 9. A text longer than its field would run into the next one.
  Block& Text(std::size_t at, std::u16string_view text) {
    for (const char16_t unit : text) U16(at, unit), at += 2;
    return *this;
  }
  // Copies the bytes as they are, so the added block must already have this block's byte order.
  Block& Add(std::size_t at, const base::Bytes& bytes) {
    std::ranges::copy(bytes, bytes_.begin() + static_cast<std::ptrdiff_t>(at));
    return *this;
  }
  const base::Bytes& bytes() const { return bytes_; }

private:
  base::Bytes bytes_;
  ByteOrder order_;
};

// Takes the trainer's name and number from the save, so that each Vorling belongs to the player
// who carries it.
base::Bytes MakeRecord(const MadeUpVorling& vorling, const MadeUpSave& save) {
  using namespace layout::vorling;
  Block record(kSize, save.order);
  record.U16(kSpecies, vorling.species).U16(kItem, vorling.item).U16(kHp, vorling.hp).U16(kFriendship, 70);
  record.U8(kFlags, vorling.egg ? 0x80 : 0);
  record.U8(kLevel, vorling.level).U32(kTrainer, save.trainer_number).U32(kPersonality, kMadeUpPersonality);
  record.Text(kFirstTrainer, save.trainer).Text(kNickname, vorling.nickname);
  record.U16(kMoves, vorling.move).U8(kMoves + 2, 35).U16(kShadow, vorling.shadow_id);
  for (std::uint32_t i = 0; i < kStatCount; ++i) record.U16(kStats + 2 * i, vorling.stats[i]);
  return record.bytes();
}

base::Bytes MakeStoredSlot(const MadeUpSave& save, std::uint32_t counter) {
  using namespace layout;
  std::array<base::Bytes, kSections> sections;
  Block data(save.japanese ? game::kJapaneseSize : game::kWesternSize, save.order);
  data.U32(game::kTimesSaved, save.times_saved).F64(game::kPlayTime, 3725.5).U16(game::kRoom, 12);
  data.U32(game::kPosition, 0x42280000).U8(game::kEdition, static_cast<std::uint8_t>(save.edition));
  // A Japanese save has a game data section of another size, and its language is left unset.
  if (!save.japanese) data.U8(game::kLanguage, save.language);
  sections[kGameData] = data.bytes();

  // Has room for all places of the party, so those without a Vorling stay zero. The party must not
  // hold more than kPartyPlaces, or the copies below would run past the end.
  Block party(kPartyAt + kPartyPlaces * vorling::kSize, save.order);
  party.Text(trainer::kName, save.trainer).U32(trainer::kNumber, save.trainer_number);
  party.U32(trainer::kMoney, 1234567).U32(trainer::kCoupons, 890);
  for (std::size_t i = 0; i < save.party.size(); ++i) {
    party.Add(kPartyAt + i * vorling::kSize, MakeRecord(save.party[i], save));
  }
  sections[kParty] = party.bytes();

  // Puts a default Vorling in the third place of the first box, with the first two empty, so a
  // reader has to pass over gaps. The bytes are copied out before the temporary block is gone.
  sections[kBoxes] = Block(kBoxCount * kBoxSize, save.order)
                         .Text(0, u"BOX 1")
                         .Add(kBoxPlacesAt + 2 * vorling::kSize, MakeRecord({}, save))
                         .bytes();
  Block bag(kBagPlaces * kBagPlaceSize, save.order);
  for (std::size_t i = 0; i < save.bag.size(); ++i) {
    bag.U16(i * kBagPlaceSize, save.bag[i]).U16(i * kBagPlaceSize + 2, 3);
  }
  sections[kBag] = bag.bytes();

  Block memo(kMemoAt + kMemoPlaces * kMemoPlaceSize, save.order);
  memo.U16(0, static_cast<std::uint16_t>(save.party.size()));
  for (std::size_t i = 0; i < save.party.size(); ++i) {
    // Sets the top bit beside the species: species 25 is stored as 0x8019.
    memo.U16(kMemoAt + i * kMemoPlaceSize, static_cast<std::uint16_t>(0x8000 | save.party[i].species));
  }
  sections[kMemo] = memo.bytes();

  Block shadows(kShadowPlaces * kShadowSize, save.order);
  // Shadow 5 is given a status and a gauge, another one counts as purified, and the rest stay
  // zero.
  shadows.U8(5 * kShadowSize + kShadowStatus, 2).U32(5 * kShadowSize + kShadowGauge, 3000);
  shadows.U8(kPurifiedShadow * kShadowSize + kShadowStatus, kShadowPurified);
  sections[kShadows] = shadows.bytes();
  return SealSlot(MakeSlot(save.order, counter, sections));
}

} // namespace

// The slots differ in their counter and in the trainer's name. The one with the lower counter, 41,
// comes first and says OLD, so a reader that just takes the first slot shows the wrong name. The
// bytes before the first slot are zeros.
base::Bytes MakeSaveData(const MadeUpSave& save) {
  MadeUpSave old = save;
  old.trainer = u"OLD";
  base::Bytes data(layout::kFirstSlot);
  for (const base::Bytes& slot : {MakeStoredSlot(old, 41), MakeStoredSlot(save, 42)}) {
    data.insert(data.end(), slot.begin(), slot.end());
  }
  return data;
}

engine::memcard::CardFile MakeSaveFile(const MadeUpSave& save, std::string_view game_code) {
  return MakeCardFile(game_code, "VorlingZORV", MakeSaveData(save), "Vorling ZORV");
}

} // namespace testkit

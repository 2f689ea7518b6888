// Where everything lies in the game's save: the one place to change once the true layout of the console's saves is
// known.
//
// The outer form (sizes, sections, the record of a creature) is the game's. The slot header, the checksum, the cipher,
// the section directory and the places of most other fields are this suite's own, so it doesn't read saves written by
// the console's game yet: they fail the check and are left alone.
#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace zorv::save::layout {

// A card file's data: banner, icon and comment, then two slots that the game writes by turns.
inline constexpr std::uint32_t kSaveSize = 0x56000;
inline constexpr std::uint32_t kFirstSlot = 0x6000;
inline constexpr std::uint32_t kSlotSize = 0x28000;
inline constexpr std::uint32_t kSlots = 2;

// A slot: a header in the clear, then the cipher's part, which begins with an offset and a size for each section.
inline constexpr std::uint32_t kMagic = 0x5A56534C; // its order of bytes is that of the slot
inline constexpr std::uint32_t kMagicAt = 0;
inline constexpr std::uint32_t kCounterAt = 4;
inline constexpr std::uint32_t kChecksumAt = 8;
inline constexpr std::uint32_t kDirectoryAt = 16;
inline constexpr std::uint32_t kSections = 16;
inline constexpr std::uint32_t kFirstSectionAt = kDirectoryAt + kSections * 8;

inline constexpr std::uint32_t kGameData = 1;
inline constexpr std::uint32_t kParty = 2;
inline constexpr std::uint32_t kBoxes = 3;
inline constexpr std::uint32_t kBag = 4;
inline constexpr std::uint32_t kMemo = 12;
inline constexpr std::uint32_t kShadows = 15;

// Numbers of 2, 4 or 8 bytes in a record. Everything else is single bytes.
struct Field {
  std::uint32_t at = 0;
  std::uint32_t width = 0;
  std::uint32_t count = 1;
  std::uint32_t step = 0; // 0: one right after the other
};

namespace game {
inline constexpr std::uint32_t kWesternSize = 0x88;
inline constexpr std::uint32_t kJapaneseSize = 0x80;
inline constexpr std::uint32_t kTimesSaved = 0;
inline constexpr std::uint32_t kPlayTime = 8; // seconds, a double
inline constexpr std::uint32_t kRoom = 16;
inline constexpr std::uint32_t kPosition = 20; // x, y, z and direction, and the room's moving parts after them
inline constexpr std::uint32_t kPositionSize = 44;
inline constexpr std::uint32_t kEdition = 0x40;
inline constexpr std::uint32_t kLanguage = 0x80; // the Japanese game has none
inline constexpr std::array kFields = {Field{kTimesSaved, 4}, Field{kPlayTime, 8}, Field{kRoom, 2, 2},
                                       Field{kPosition, 4, 4}};
} // namespace game

namespace trainer {
inline constexpr std::uint32_t kName = 0;
inline constexpr std::uint32_t kNumber = 0x18;
inline constexpr std::uint32_t kGirl = 0x1C;
inline constexpr std::uint32_t kMoney = 0x20;
inline constexpr std::uint32_t kCoupons = 0x24;
inline constexpr std::array kFields = {Field{kName, 2, 11}, Field{kNumber, 4}, Field{kMoney, 4}, Field{kCoupons, 4}};
} // namespace trainer

namespace vorling {
inline constexpr std::uint32_t kSize = 196;
inline constexpr std::uint32_t kSpecies = 0;
inline constexpr std::uint32_t kItem = 2;
inline constexpr std::uint32_t kHp = 4;
inline constexpr std::uint32_t kFriendship = 6;
inline constexpr std::uint32_t kLevel = 17;
inline constexpr std::uint32_t kFlags = 29;
inline constexpr std::uint32_t kTrainer = 36;
inline constexpr std::uint32_t kPersonality = 40;
inline constexpr std::uint32_t kFirstTrainer = 56;
inline constexpr std::uint32_t kNickname = 78;
inline constexpr std::uint32_t kNameUnits = 11;
inline constexpr std::uint32_t kMoves = 128;
inline constexpr std::uint32_t kMoveSize = 4;
inline constexpr std::uint32_t kMoveCount = 4;
inline constexpr std::uint32_t kMovePp = 2; // in a move, behind its number
inline constexpr std::uint32_t kMovePpUps = 3;
inline constexpr std::uint32_t kStats = 144;
inline constexpr std::uint32_t kStatCount = 6;
inline constexpr std::uint32_t kEffort = 156;     // two bytes for each stat
inline constexpr std::uint32_t kIndividual = 168; // one byte for each
inline constexpr std::uint32_t kShadow = 186;
inline constexpr std::array kFields = {Field{kSpecies, 2, 4},
                                       Field{kTrainer, 4, 2},
                                       Field{kFirstTrainer, 2, kNameUnits},
                                       Field{kNickname, 2, kNameUnits},
                                       Field{kMoves, 2, kMoveCount, kMoveSize},
                                       Field{kStats, 2, kStatCount},
                                       Field{kEffort, 2, kStatCount},
                                       Field{kShadow, 2}};
} // namespace vorling

inline constexpr std::uint32_t kPartyAt = 0x30; // in its section, after the trainer
inline constexpr std::uint32_t kPartyPlaces = 6;
inline constexpr std::uint32_t kBoxCount = 8;
inline constexpr std::uint32_t kBoxSize = 5900;
inline constexpr std::uint32_t kBoxPlacesAt = 20; // after the box's name
inline constexpr std::uint32_t kBoxPlaces = 30;
inline constexpr std::array kBoxFields = {Field{0, 2, 10}};

inline constexpr std::uint32_t kBagPlaces = 256;
inline constexpr std::uint32_t kBagPlaceSize = 4;
inline constexpr std::array kBagFields = {Field{0, 2, 2}}; // item and count

inline constexpr std::uint32_t kMemoAt = 4; // after the count
inline constexpr std::uint32_t kMemoPlaces = 500;
inline constexpr std::uint32_t kMemoPlaceSize = 12;
inline constexpr std::uint16_t kMemoSpecies = 0x3FFF; // the bits of the first number that hold it
inline constexpr std::uint16_t kMemoReceived = 0x8000;
inline constexpr std::uint32_t kMemoTrainer = 4;
inline constexpr std::uint32_t kMemoPersonality = 8;
inline constexpr std::array kMemoCountFields = {Field{0, 2}};
inline constexpr std::array kMemoFields = {Field{0, 2, 2}, Field{kMemoTrainer, 4, 2}};

inline constexpr std::uint32_t kShadowPlaces = 128; // the first is never used
inline constexpr std::uint32_t kShadowSize = 72;
inline constexpr std::uint32_t kShadowStatus = 4;
inline constexpr std::uint32_t kShadowGauge = 8;
inline constexpr std::uint8_t kShadowPurified = 4;           // a status
inline constexpr std::uint32_t kShadowWhereabouts = 7 << 15; // bits of the first number
inline constexpr std::uint32_t kShadowTradedAway = 5 << 15;
inline constexpr std::uint32_t kShadowHeld = 17; // a byte that the game clears when the creature leaves
inline constexpr std::array kShadowFields = {Field{0, 4}, Field{kShadowGauge, 4}};

enum class Kind { kGame, kTrainer, kVorling, kBoxName, kBagPlace, kMemoCount, kMemoEntry, kShadow };

// Where a kind of record occurs: `count` of them, once in each of `groups`.
struct Records {
  Kind kind = Kind::kGame;
  std::uint32_t section = 0;
  std::uint32_t at = 0;
  std::uint32_t size = 0;
  std::uint32_t count = 1;
  std::span<const Field> fields;
  std::uint32_t groups = 1;
  std::uint32_t group_size = 0;
};
inline constexpr std::array kRecords = {
    Records{Kind::kGame, kGameData, 0, game::kJapaneseSize, 1, game::kFields},
    Records{Kind::kTrainer, kParty, 0, kPartyAt, 1, trainer::kFields},
    Records{Kind::kVorling, kParty, kPartyAt, vorling::kSize, kPartyPlaces, vorling::kFields},
    Records{Kind::kBoxName, kBoxes, 0, kBoxSize, kBoxCount, kBoxFields},
    Records{Kind::kVorling, kBoxes, kBoxPlacesAt, vorling::kSize, kBoxPlaces, vorling::kFields, kBoxCount, kBoxSize},
    Records{Kind::kBagPlace, kBag, 0, kBagPlaceSize, kBagPlaces, kBagFields},
    Records{Kind::kMemoCount, kMemo, 0, kMemoAt, 1, kMemoCountFields},
    Records{Kind::kMemoEntry, kMemo, kMemoAt, kMemoPlaceSize, kMemoPlaces, kMemoFields},
    Records{Kind::kShadow, kShadows, 0, kShadowSize, kShadowPlaces, kShadowFields},
};

} // namespace zorv::save::layout

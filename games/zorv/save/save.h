// The game's save as the suite works with it. `layout.h` says where things lie.
//
// All readers take a card file's data: what follows its directory entry, of which the save is the first 0x56000 bytes.
#pragma once

#include "games/zorv/save/slot.h"

#include <map>
#include <string>
#include <vector>

namespace zorv::save {

struct Move {
  std::uint16_t id = 0;
  std::uint8_t pp = 0;
  std::uint8_t pp_ups = 0;

  bool operator==(const Move&) const = default;
};

// A creature. `record` is what the save holds; the other fields say what it means.
struct Vorling {
  std::array<std::uint8_t, layout::vorling::kSize> record{};
  std::uint16_t species = 0; // 0: an empty place
  std::uint16_t item = 0;
  std::uint16_t hp = 0;
  std::uint16_t friendship = 0;
  std::uint8_t level = 0;
  std::uint8_t flags = 0;
  std::uint32_t trainer_number = 0; // the number of its first trainer
  std::uint32_t personality = 0;
  std::u16string first_trainer;
  std::u16string nickname;
  std::array<Move, layout::vorling::kMoveCount> moves{};
  std::array<std::uint16_t, layout::vorling::kStatCount> stats{}; // maximum HP first
  std::array<std::uint16_t, layout::vorling::kStatCount> effort{};
  std::array<std::uint8_t, layout::vorling::kStatCount> individual{};
  std::uint16_t shadow_id = 0;

  bool IsEgg() const { return flags & 0x80; }
  bool HasSecondAbility() const { return flags & 0x40; }
  bool IsShiny() const;
};
Vorling ParseVorling(base::ByteView record, ByteOrder order);

struct Shadow {
  std::uint8_t status = 0; // 4: purified
  std::int32_t heart_gauge = 0;
};

struct BagPlace {
  std::uint16_t item = 0;
  std::uint16_t count = 0;

  bool operator==(const BagPlace&) const = default;
};

// `slot` holds the bytes that `WriteSaveFile` writes: a change is made there and in the parsed field.
struct Save {
  Slot slot;
  std::u16string trainer;
  std::uint32_t trainer_number = 0;
  bool girl = false;
  double play_time = 0; // in seconds
  std::uint32_t money = 0;
  std::uint32_t coupons = 0;
  std::uint32_t times_saved = 0;
  std::array<Vorling, layout::kPartyPlaces> party;
  std::array<std::array<Vorling, layout::kBoxPlaces>, layout::kBoxCount> boxes;
  std::vector<BagPlace> bag;
  std::vector<Shadow> shadows;

  ByteOrder byte_order() const { return slot.order; }
  std::uint16_t trainer_id() const { return static_cast<std::uint16_t>(trainer_number); }
  std::uint16_t secret_id() const { return static_cast<std::uint16_t>(trainer_number >> 16); }

  // The creature's entry in the shadow list; null when it was never a shadow.
  const Shadow* ShadowOf(const Vorling& vorling) const;
};

// What `ReadSave` found. `WriteSaveFile` needs to know which slot was read.
struct ReadReport {
  int slot = -1;
  std::vector<std::string> messages;
};

// Takes the newest slot that passes its checks. False with a sentence when there is none.
bool ReadSave(base::ByteView data, Save& save, ReadReport& report, std::string& error);

// The card data with the save as the newest slot, in place of the older one. `count_save` adds one to the number of
// times saved. Empty with a reason in `error` when the save can't be written.
base::Bytes WriteSaveFile(base::ByteView data, const Save& save, const ReadReport& report, bool count_save,
                          std::string& error);

// The offset of a section's data in the slot; 0 without the section.
std::uint32_t SectionOffsetInSlot(const Save& save, std::uint32_t section);

// How many rows the game's tables have.
struct TableCounts {
  std::uint32_t species = 0;
  std::uint32_t moves = 0;
  std::uint32_t items = 0;
};
// Names everything about a creature that the tables don't have, as "species #999, move #400"; else empty.
std::string UnknownOf(const Vorling& vorling, const TableCounts& counts);
// A sentence for each creature, and each place in the bag, with a number beyond the tables.
std::vector<std::string> UnknownIds(const Save& save, const TableCounts& counts);

// Maps old numbers to new ones, where a change of mods moved rows.
struct IdRemap {
  std::map<std::uint32_t, std::uint32_t> species;
  std::map<std::uint32_t, std::uint32_t> moves;
  std::map<std::uint32_t, std::uint32_t> items;
};
// Renumbers every slot that passes its checks and counts the changes. False with a sentence, and nothing changed.
bool RemapIds(base::Bytes& data, const IdRemap& remap, std::size_t& changed, std::string& error);

enum class Layout : std::int32_t { kUnknown, kWestern, kJapanese };
Layout LayoutOf(base::ByteView data, std::string& error);

struct ConvertReport {
  int slots = 0; // how many were converted
};
bool ConvertFile(base::Bytes& data, ByteOrder order, ConvertReport& report, std::string& error);

// Widens a Japanese save to the western layout, its language set to English. The game then continues at the entrance of
// the map.
bool ConvertJapanese(base::ByteView data, base::Bytes& converted, ConvertReport& report, std::string& error);

enum class Edition : std::int32_t { kUnknown, kZorv, kTessiv };
Edition DetectEdition(const Save& save);
const char* EditionName(Edition edition);

std::uint8_t SaveLanguage(const Save& save);
const char* LanguageId(std::uint8_t code);   // "us"; empty for a code that isn't known
const char* LanguageName(std::uint8_t code); // "English"

// Texts of the game. The first writes what isn't a character as "\u{E012}"; the key of a save depends on it. The second
// is for display: it also writes kana in Latin letters, which every font has.
std::string ToUtf8(std::u16string_view text);
std::string DisplayUtf8(std::u16string_view text);

} // namespace zorv::save

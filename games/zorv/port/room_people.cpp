// Puts the people of mods into the rooms' lists.
#include "engine/i18n/i18n.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/error.h"
#include "games/zorv/port/objects.h"
#include "games/zorv/port/settings.h"
#include "platform/memory/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>

namespace zorv::port {
namespace {

using engine::i18n::Tr;
using objects::kPersonSize;

// Keeps only the lower 32 bits, so the result is a real address only for memory below 4 GiB.
std::uint32_t AddressOf(const std::uint8_t* place) {
  return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(place));
}

// Lists of people as the game reads them: a word with the address of a header, which has the addresses of the count and
// of the rows.
class PeopleLists {
public:
  explicit PeopleLists(const Module& module) : module_(module) {}

  // Returns the rows of the list at that address, and no rows for the address 0. Returns nothing when one of the list's
  // addresses leads out of the module and the lists made here: then it isn't one of this process.
  std::optional<base::ByteView> Read(std::uint64_t list) const {
    if (list == 0) return base::ByteView();
    const auto header = Word(list);
    if (!header) return std::nullopt;
    // A header address of 0 also means an empty list, not a broken one.
    if (*header == 0) return base::ByteView();
    const auto count_place = Word(*header);
    // Widened before adding, so that a header near the end of the 32-bit range can't wrap around
    // to a low address. The product below is 64 bits wide for the same reason.
    const auto rows = Word(std::uint64_t{*header} + 4);
    const auto count = count_place ? Word(*count_place) : std::nullopt;
    return count && rows ? BytesAt(*rows, std::uint64_t{*count} * kPersonSize) : std::nullopt;
  }

  // Builds a list in one block: the word at 0 points to the header at 4, whose two words point to
  // the count at 16 and the rows at 32. With two people, the word at 16 is 2. The block isn't
  // freed here, because the room table will hold its address.
  const std::uint8_t* Make(const base::Bytes& people) {
    constexpr std::size_t kHeader = 4;
    constexpr std::size_t kCount = 16;
    constexpr std::size_t kRows = 32;
    const std::size_t size = kRows + people.size();
    auto* list = static_cast<std::uint8_t*>(PortMem_LowAlloc(size, 16));
    base::BigEndianWriter content;
    content.U32(AddressOf(list + kHeader)).U32(AddressOf(list + kCount)).U32(AddressOf(list + kRows)).PadTo(kCount);
    content.U32(static_cast<std::uint32_t>(people.size() / kPersonSize)).PadTo(kRows).Add(people);
    std::copy(content.bytes().begin(), content.bytes().end(), list);
    // Remembered so that `Read` accepts this list when a later row adds to the same room.
    made_.push_back({list, size});
    return list;
  }

private:
  std::optional<std::uint32_t> Word(std::uint64_t address) const {
    const auto bytes = BytesAt(address, sizeof(std::uint32_t));
    return bytes ? std::optional(base::BigEndian(*bytes).U32(0)) : std::nullopt;
  }

  std::optional<base::ByteView> BytesAt(std::uint64_t address, std::uint64_t size) const {
    if (address > UINT32_MAX) return std::nullopt; // the game's lists can't name such a place
    const auto holds = [&](base::ByteView list) {
      // The first comparison guards the subtraction, which would wrap around for an address before
      // the list.
      return address >= AddressOf(list.data()) && base::BigEndian(list).Holds(address - AddressOf(list.data()), size);
    };
    // The address becomes a pointer only after this check, which covers the full size and not just
    // the first byte.
    if (!module_.Holds(address, size) && std::none_of(made_.begin(), made_.end(), holds)) return std::nullopt;
    return base::ByteView(reinterpret_cast<const std::uint8_t*>(address), static_cast<std::size_t>(size));
  }

  const Module& module_;
  std::vector<base::ByteView> made_;
};

// A field in the records of a table.
struct Field {
  // The table and the field must both be described, since the results of the two searches are used
  // directly.
  Field(const char* table, std::string_view name) : record_size(data::FindDescribedTable(table)->pc_size) {
    const DataTableDesc& description = *data::FindDescribedTable(table);
    const std::span fields(description.fields, description.field_count);
    const auto has_name = [&](const DataFieldDesc& field) { return field.name == name; };
    place = std::ranges::find_if(fields, has_name)->pc_offset;
  }

  // The row isn't checked against the table's count; callers do that first.
  void* In(const ZORVCommonTable& table, std::uint32_t row) const {
    return static_cast<std::uint8_t*>(table.rows) + std::size_t{row} * record_size + place;
  }

  std::size_t record_size;
  std::size_t place = 0;
};

std::uint32_t ChestsOf(std::uint32_t floor, ZORVCommonTables& tables) {
  constexpr const char* kChests = "floor_tresure_list";
  const ZORVCommonTable* chests = GlobalNamed(tables, kChests);
  const std::uint32_t* count = CountOf(tables, kChests);
  // Without the table the count is 0. It serves only the warning, so this is no reason to stop.
  if (chests == nullptr || count == nullptr) return 0;
  const Field numbers(kChests, "angle..flagB"); // the second is the floor
  std::uint32_t found = 0;
  for (std::uint32_t row = 0; row < *count; ++row) {
    if (static_cast<const std::uint16_t*>(numbers.In(*chests, row))[1] == floor) ++found;
  }
  return found;
}

// The game has room for 48 people, and leaves out what is too much without a word.
void WarnOfCrowd(std::uint32_t floor, const base::Bytes& people, std::uint32_t chests) {
  constexpr std::uint32_t kMany = 40;
  std::uint32_t loaded = 0;
  // Counts the people whose first byte has bit 6 set: 0x40 adds 1 and 0xBF adds 0.
  for (std::size_t at = 0; at < people.size(); at += kPersonSize) loaded += people[at] >> 6 & 1;
  // The warning starts at 40, a little before the 44 places that the hero and the party leave
  // free. 30 people and 9 chests pass quietly; one more chest brings the message.
  if (loaded + chests < kMany) return;
  std::fprintf(stderr,
               "[mods] floor %u: WARNING %u people that load on entry + %u chests = %u of the game's pool of 48 people "
               "(the hero and 3 party members use 4): keep it at 44 or fewer, or some people / chests are silently "
               "missing\n",
               floor, loaded, chests, loaded + chests);
}

struct RoomToFill {
  std::uint32_t floor = 0;
  // A reference into the room table, so assigning to it changes the room itself.
  std::uint64_t& list; // the address of its people
  std::uint32_t chests = 0;
};

bool AddPeople(const AddedRow& row, const RoomToFill& room, PeopleLists& lists, std::string& error) {
  // A row with `copy_of` set replaces the room's people. Reading address 0 then gives an empty
  // list to merge with, and the room's own list isn't looked at.
  const bool replace = row.copy_of != 0;
  const auto own = lists.Read(replace ? 0 : room.list);
  if (!own) {
    std::fprintf(stderr,
                 "[mods] floor %u: its own people list holds no PC addresses here (no game running): the mod's people "
                 "are not added in this run\n",
                 room.floor);
    // Not a failure: this room keeps its list and the caller goes on with the next row.
    return true;
  }
  const auto own_count = static_cast<unsigned>(own->size() / kPersonSize);
  std::string problem;
  const base::Bytes people = objects::MergePeople(own->data(), own_count, row.bytes, row.number, replace, problem);
  if (!problem.empty()) return Fail(error, problem);

  // The address changes only once the merge has succeeded. The old list isn't written to; the room
  // just points to the new one.
  room.list = reinterpret_cast<std::uintptr_t>(lists.Make(people));
  std::fprintf(stderr, "[mods] floor %u: %u people in the list (%zu of the mod, from #%u)\n", room.floor,
               static_cast<unsigned>(people.size() / kPersonSize), row.bytes.size() / kPersonSize, row.number);
  WarnOfCrowd(room.floor, people, room.chests);
  return true;
}

} // namespace

// Goes through the added rows in order, with one `PeopleLists` for all of them, so two mods can
// add people to the same room: the second merges with the list made for the first. When a row
// fails, the rooms before it stay changed.
bool ApplyFloorChars(const Module& module, ZORVCommonTables& tables, std::string& error) {
  const ZORVCommonTable* rooms = GlobalNamed(tables, "floordata");
  const std::uint32_t* room_count = CountOf(tables, "floordata");
  if (rooms == nullptr || room_count == nullptr) {
    return Fail(error, Tr("story mods add people to rooms, but the module has no floordata"));
  }
  const Field floor_field("floordata", "floorID");
  const Field people_field("floordata", "chars");
  PeopleLists lists(module);
  for (const AddedRow& row : TheSettings().added_rows) {
    if (row.table != "floor_chars") continue;
    // Both checks protect what follows: `In` trusts the row number, and the people are counted and
    // stepped through in units of `kPersonSize`.
    if (row.entry >= *room_count || row.bytes.size() % kPersonSize != 0) {
      return Fail(error, Tr("a mod's people list for a room does not fit the room table"));
    }
    const std::uint32_t floor = *static_cast<const std::uint16_t*>(floor_field.In(*rooms, row.entry));
    auto& list = *static_cast<std::uint64_t*>(people_field.In(*rooms, row.entry));
    if (!AddPeople(row, {floor, list, ChestsOf(floor, tables)}, lists, error)) return false;
  }
  return true;
}

} // namespace zorv::port

// Puts the people of mods into the rooms' lists.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/conversion.h"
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

// A number of a record, at the place that the table's description gives it.
template <typename T>
T Read(const DataTableDesc& table, const std::uint8_t* record, std::string_view field, std::size_t element = 0) {
  const std::span fields(table.fields, table.field_count);
  const auto found = std::find_if(fields.begin(), fields.end(), [&](const auto& other) { return other.name == field; });
  T value;
  std::memcpy(&value, record + found->pc_offset + element * sizeof value, sizeof value);
  return value;
}

base::ByteView BytesAt(std::uint64_t address, std::uint64_t size) {
  return {reinterpret_cast<const std::uint8_t*>(address), static_cast<std::size_t>(size)};
}

std::uint32_t AddressOf(const std::uint8_t* place) {
  return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(place));
}

class PeopleMerger {
public:
  PeopleMerger(const Module& module, ZORVCommonTables& tables) : module_(module), tables_(tables) {}

  bool Run(std::string& error) {
    const ZORVCommonTable* rooms = GlobalNamed(tables_, "floordata");
    const std::uint32_t* room_count = CountOf(tables_, "floordata");
    if (rooms == nullptr || room_count == nullptr) {
      error = Tr("story mods add people to rooms, but the module has no floordata");
      return false;
    }
    for (const AddedRow& row : TheSettings().added_rows) {
      if (row.table != "floor_chars") continue;
      if (row.entry >= *room_count || row.bytes.size() % kPersonSize != 0) {
        error = Tr("a mod's people list for a room does not fit the room table");
        return false;
      }
      auto* room = static_cast<std::uint8_t*>(rooms->rows) + std::size_t{row.entry} * rooms_.pc_size;
      if (!AddPeople(row, room, error)) return false;
    }
    return true;
  }

private:
  bool AddPeople(const AddedRow& row, std::uint8_t* room, std::string& error) {
    const std::uint32_t floor = Read<std::uint16_t>(rooms_, room, "floorID");
    const bool replace = row.copy_of != 0;
    const auto own = replace ? base::ByteView() : OwnPeople(Read<std::uint64_t>(rooms_, room, "chars"));
    if (!own) {
      std::fprintf(
          stderr,
          "[mods] floor %u: its own people list holds no PC addresses here (no game running): the mod's people "
          "are not added in this run\n",
          floor);
      return true;
    }
    const auto own_count = static_cast<unsigned>(own->size() / kPersonSize);
    std::string problem;
    const base::Bytes people = objects::MergePeople(own->data(), own_count, row.bytes, row.number, replace, problem);
    if (!problem.empty()) {
      error = problem;
      return false;
    }
    SetPeople(room, people);
    std::fprintf(stderr, "[mods] floor %u: %u people in the list (%zu of the mod, from #%u)\n", floor,
                 static_cast<unsigned>(people.size() / kPersonSize), row.bytes.size() / kPersonSize, row.number);
    WarnOfCrowd(floor, people);
    return true;
  }

  // The rows behind a room's `chars`. Nothing when an address leads out of the module and the lists made here: then it
  // isn't one of this process.
  std::optional<base::ByteView> OwnPeople(std::uint64_t chars) const {
    if (chars == 0) return base::ByteView();
    const auto header = Word(chars);
    if (!header) return std::nullopt;
    if (*header == 0) return base::ByteView();
    const auto count_place = Word(*header);
    const auto rows = Word(std::uint64_t{*header} + 4);
    const auto count = count_place ? Word(*count_place) : std::nullopt;
    if (!count || !rows) return std::nullopt;
    const std::uint64_t size = std::uint64_t{*count} * kPersonSize;
    if (!Holds(*rows, size)) return std::nullopt;
    return BytesAt(*rows, size);
  }

  std::optional<std::uint32_t> Word(std::uint64_t address) const {
    if (!Holds(address, 4)) return std::nullopt;
    return base::BigEndian(BytesAt(address, 4)).U32(0);
  }

  bool Holds(std::uint64_t address, std::uint64_t size) const {
    if (address > UINT32_MAX) return false; // the game's lists can't name such a place
    return module_.Holds(address, size) || std::any_of(lists_.begin(), lists_.end(), [&](base::ByteView list) {
             const std::uint32_t start = AddressOf(list.data());
             return address >= start && base::BigEndian(list).Holds(address - start, size);
           });
  }

  // As the game reads it: the address of a header, which has the addresses of the count and of the rows.
  void SetPeople(std::uint8_t* room, const base::Bytes& people) {
    constexpr std::size_t kHeader = 4;
    constexpr std::size_t kCount = 16;
    constexpr std::size_t kRows = 32;
    const std::size_t size = kRows + people.size();
    auto* list = static_cast<std::uint8_t*>(PortMem_LowAlloc(size, 16));
    base::BigEndianWriter head;
    head.U32(AddressOf(list + kHeader)).U32(AddressOf(list + kCount)).U32(AddressOf(list + kRows)).PadTo(kCount);
    head.U32(static_cast<std::uint32_t>(people.size() / kPersonSize));
    std::copy(head.bytes().begin(), head.bytes().end(), list);
    std::copy(people.begin(), people.end(), list + kRows);
    lists_.push_back({list, size});

    const std::span fields(rooms_.fields, rooms_.field_count);
    const auto chars = std::find_if(fields.begin(), fields.end(),
                                    [](const auto& field) { return std::string_view(field.name) == "chars"; });
    std::memcpy(room + chars->pc_offset, &list, sizeof list);
  }

  std::uint32_t ChestsOf(std::uint32_t floor) const {
    const ZORVCommonTable* chests = GlobalNamed(tables_, "floor_tresure_list");
    const std::uint32_t* count = CountOf(tables_, "floor_tresure_list");
    if (chests == nullptr || count == nullptr) return 0;
    std::uint32_t found = 0;
    for (std::uint32_t i = 0; i < *count; ++i) {
      const std::uint8_t* chest = static_cast<const std::uint8_t*>(chests->rows) + std::size_t{i} * chests_.pc_size;
      if (Read<std::uint16_t>(chests_, chest, "angle..flagB", 1) == floor) ++found;
    }
    return found;
  }

  // The game has room for 48 people, and leaves out what is too much without a word.
  void WarnOfCrowd(std::uint32_t floor, const base::Bytes& people) const {
    constexpr std::uint32_t kMany = 40;
    std::uint32_t loaded = 0;
    for (std::size_t at = 0; at < people.size(); at += kPersonSize) loaded += people[at] >> 6 & 1;
    const std::uint32_t chests = ChestsOf(floor);
    if (loaded + chests < kMany) return;
    std::fprintf(
        stderr,
        "[mods] floor %u: WARNING %u people that load on entry + %u chests = %u of the game's pool of 48 people "
        "(the hero and 3 party members use 4): keep it at 44 or fewer, or some people / chests are silently "
        "missing\n",
        floor, loaded, chests, loaded + chests);
  }

  const Module& module_;
  ZORVCommonTables& tables_;
  const DataTableDesc& rooms_ = *data::FindDescribedTable("floordata");
  const DataTableDesc& chests_ = *data::FindDescribedTable("floor_tresure_list");
  std::vector<base::ByteView> lists_; // made here
};

} // namespace

bool ApplyFloorChars(const Module& module, ZORVCommonTables& tables, std::string& error) {
  return PeopleMerger(module, tables).Run(error);
}

} // namespace zorv::port

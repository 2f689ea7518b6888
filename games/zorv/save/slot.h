// One slot of a save, opened: checked, without its cipher, its sections found.
#pragma once

#include "base/bytes.h"
#include "games/zorv/save/layout.h"

#include <array>
#include <functional>
#include <string>

namespace zorv::save {

enum class ByteOrder : std::int32_t { kGameCube, kPc }; // big-endian, little-endian

// The number at the start of the bytes; 0, and nothing written, when there are too few.
std::uint16_t Read16(base::ByteView at, ByteOrder order);
std::uint32_t Read32(base::ByteView at, ByteOrder order);
std::uint64_t Read64(base::ByteView at, ByteOrder order);
void Write16(std::span<std::uint8_t> at, std::uint16_t value, ByteOrder order);
void Write32(std::span<std::uint8_t> at, std::uint32_t value, ByteOrder order);
void Write64(std::span<std::uint8_t> at, std::uint64_t value, ByteOrder order);

struct Section {
  std::uint32_t offset = 0; // in the slot; 0: the save has no such section
  std::uint32_t size = 0;
};

struct Slot {
  ByteOrder order = ByteOrder::kGameCube;
  std::uint32_t counter = 0; // the higher one is the newer slot
  std::array<Section, layout::kSections> sections{};
  base::Bytes bytes;

  // Returns no bytes when the save has no such section.
  base::ByteView SectionBytes(std::uint32_t id) const;
  std::span<std::uint8_t> SectionBytes(std::uint32_t id);
};

// Returns false with the reason when the stored bytes don't pass their checks.
bool OpenSlot(base::ByteView stored, Slot& slot, std::string& reason);

// Returns the slot as the card holds it, with a header that says what `slot` does.
base::Bytes SealSlot(const Slot& slot);

// Lays out sections one after the other; an empty one is left out.
Slot MakeSlot(ByteOrder order, std::uint32_t counter, const std::array<base::Bytes, layout::kSections>& sections);

// The stored bytes of slot 0 or 1 in a card file's data.
base::ByteView StoredSlot(base::ByteView data, std::uint32_t index);

// Opens every slot that passes its checks, lets `change` at it and puts it back. Data of another size or without any
// such slot gives false with a sentence.
bool ChangeSlots(base::Bytes& data, const std::function<bool(Slot&, std::string& error)>& change, std::string& error);

} // namespace zorv::save

/*
 * Turns the stored bytes of a save slot into an open `Slot` and back. Opening finds the byte order
 * from the magic number, takes off the cipher, compares the checksum and reads the directory;
 * sealing takes these steps in reverse. In between, callers work on plain bytes through the
 * section views and the number helpers. `ChangeSlots` makes this round trip for the slots of a
 * whole file.
 */
#include "games/zorv/save/slot.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <utility>
#include <zlib.h>

namespace zorv::save {
namespace {

using namespace layout;
using engine::i18n::TrLater;

// Gathers the bytes from the most significant down, so the little-endian case walks the index
// backwards: 34 12 read as 16 bits in PC order takes 0x12, then 0x34, and gives 0x1234.
template <typename T>
T Read(base::ByteView at, ByteOrder order) {
  std::uint64_t value = 0;
  if (at.size() < sizeof(T)) return 0;
  for (std::size_t i = 0; i < sizeof(T); ++i) {
    value = value << 8 | at[order == ByteOrder::kGameCube ? i : sizeof(T) - 1 - i];
  }
  return static_cast<T>(value);
}

template <typename T>
void Write(std::span<std::uint8_t> at, T value, ByteOrder order) {
  if (order == ByteOrder::kGameCube) {
    base::PutNumber<std::endian::big>(at, 0, value);
  } else {
    base::PutNumber<std::endian::little>(at, 0, value);
  }
}

// The cipher is a stream from the header's counter and checksum: applied twice, it is gone.
void ApplyCipher(std::span<std::uint8_t> slot, ByteOrder order) {
  // Both numbers lie in the part of the header that stays plain, so either direction starts from
  // the same state. They must already stand in `slot` when the cipher is put on.
  std::uint64_t state = std::uint64_t{Read32(slot.subspan(kCounterAt), order)} << 32;
  state |= Read32(slot.subspan(kChecksumAt), order);
  for (std::size_t at = kDirectoryAt; at < slot.size(); at += 8) {
    state += 0x9E3779B97F4A7C15;
    std::uint64_t mixed = (state ^ state >> 30) * 0xBF58476D1CE4E5B9;
    mixed = (mixed ^ mixed >> 27) * 0x94D049BB133111EB;
    mixed ^= mixed >> 31;
    // Blocks are little-endian in either kind of save; `order` matters only for the start value.
    // The stream depends on the position, not on the data, which is why a second pass cancels the
    // first.
    const std::uint64_t block = Read<std::uint64_t>(slot.subspan(at, 8), ByteOrder::kPc) ^ mixed;
    Write(slot.subspan(at, 8), block, ByteOrder::kPc);
  }
}

// Takes the slot without its cipher, and leaves the stored checksum out.
std::uint32_t ChecksumOf(base::ByteView slot) {
  const base::ByteView head = slot.first(kChecksumAt), rest = slot.subspan(kChecksumAt + 4);
  const uLong sum = crc32(0, head.data(), static_cast<uInt>(head.size()));
  return static_cast<std::uint32_t>(crc32(sum, rest.data(), static_cast<uInt>(rest.size())));
}

bool ReadDirectory(Slot& slot) {
  const base::BigEndian in(slot.bytes);
  for (std::uint32_t id = 0; id < kSections; ++id) {
    const base::ByteView entry = in.Slice(kDirectoryAt + id * 8, 8);
    Section& section = slot.sections[id];
    section = {Read32(entry, slot.order), Read32(entry.subspan(4), slot.order)};
    // A lower offset would reach into the header or the directory. Offset 0 marks a missing
    // section and passes whatever its size says.
    const bool inside = section.offset >= kFirstSectionAt && in.Holds(section.offset, section.size);
    if (section.offset != 0 && !inside) return false;
  }
  return true;
}

} // namespace

std::uint16_t Read16(base::ByteView at, ByteOrder order) { return Read<std::uint16_t>(at, order); }
std::uint32_t Read32(base::ByteView at, ByteOrder order) { return Read<std::uint32_t>(at, order); }
std::uint64_t Read64(base::ByteView at, ByteOrder order) { return Read<std::uint64_t>(at, order); }
void Write16(std::span<std::uint8_t> at, std::uint16_t value, ByteOrder order) { Write(at, value, order); }
void Write32(std::span<std::uint8_t> at, std::uint32_t value, ByteOrder order) { Write(at, value, order); }
void Write64(std::span<std::uint8_t> at, std::uint64_t value, ByteOrder order) { Write(at, value, order); }

base::ByteView Slot::SectionBytes(std::uint32_t id) const {
  if (id >= kSections || sections[id].offset == 0) return {};
  return base::BigEndian(bytes).Slice(sections[id].offset, sections[id].size);
}

std::span<std::uint8_t> Slot::SectionBytes(std::uint32_t id) {
  const base::ByteView section = std::as_const(*this).SectionBytes(id);
  return section.empty() ? std::span<std::uint8_t>() : std::span(bytes).subspan(sections[id].offset, section.size());
}

bool OpenSlot(base::ByteView stored, Slot& slot, std::string& reason) {
  slot = {};
  if (stored.size() != kSlotSize) {
    reason = "it is cut short";
    return false;
  }
  if (Read32(stored, ByteOrder::kPc) == kMagic) {
    slot.order = ByteOrder::kPc;
  } else if (Read32(stored, ByteOrder::kGameCube) != kMagic) {
    reason = "its header isn't known";
    return false;
  }
  slot.bytes.assign(stored.begin(), stored.end());
  ApplyCipher(slot.bytes, slot.order);
  slot.counter = Read32(stored.subspan(kCounterAt), slot.order);
  // The sum covers plain bytes, so the cipher has to come off first. The directory is read only
  // once the sum agrees, and a section out of bounds is reported in the same words.
  if (ChecksumOf(slot.bytes) != Read32(stored.subspan(kChecksumAt), slot.order) || !ReadDirectory(slot)) {
    reason = "its checksum is wrong";
    return false;
  }
  return true;
}

base::Bytes SealSlot(const Slot& slot) {
  base::Bytes stored = slot.bytes;
  stored.resize(kSlotSize);
  const std::span bytes(stored);
  Write32(bytes.subspan(kMagicAt), kMagic, slot.order);
  Write32(bytes.subspan(kCounterAt), slot.counter, slot.order);
  for (std::uint32_t id = 0; id < kSections; ++id) {
    Write32(bytes.subspan(kDirectoryAt + id * 8), slot.sections[id].offset, slot.order);
    Write32(bytes.subspan(kDirectoryAt + id * 8 + 4), slot.sections[id].size, slot.order);
  }
  // The sum covers the header fields and the directory, so they are written before it. The cipher
  // comes last because it starts from this sum.
  Write32(bytes.subspan(kChecksumAt), ChecksumOf(stored), slot.order);
  ApplyCipher(bytes, slot.order);
  return stored;
}

Slot MakeSlot(ByteOrder order, std::uint32_t counter, const std::array<base::Bytes, kSections>& sections) {
  Slot slot{order, counter, {}, {}};
  slot.bytes.resize(kFirstSectionAt);
  for (std::uint32_t id = 0; id < kSections; ++id) {
    if (sections[id].empty()) continue;
    slot.sections[id] = {static_cast<std::uint32_t>(slot.bytes.size()),
                         static_cast<std::uint32_t>(sections[id].size())};
    slot.bytes.insert(slot.bytes.end(), sections[id].begin(), sections[id].end());
    // Pads with zeros so that the next section starts at a multiple of 8: 13 bytes become (13 + 7)
    // / 8 * 8 = 16. The directory keeps the size without the padding.
    slot.bytes.resize((slot.bytes.size() + 7) / 8 * 8);
  }
  slot.bytes.resize(kSlotSize);
  return slot;
}

base::ByteView StoredSlot(base::ByteView data, std::uint32_t index) {
  return base::BigEndian(data).Slice(kFirstSlot + index * kSlotSize, kSlotSize);
}

bool ChangeSlots(base::Bytes& data, const std::function<bool(Slot&, std::string&)>& change, std::string& error) {
  if (data.size() < kSaveSize) {
    error = base::Fmt("not a Vorling ZORV save: %zu bytes", data.size());
    return false;
  }
  // Works on a copy: a `change` that fails on the second slot also drops what was done to the
  // first. Slots that don't open keep their stored bytes.
  base::Bytes changed = data;
  bool any = false;
  for (std::uint32_t i = 0; i < kSlots; ++i) {
    Slot slot;
    std::string reason;
    if (!OpenSlot(StoredSlot(data, i), slot, reason)) continue;
    if (!change(slot, error)) return false;
    std::ranges::copy(SealSlot(slot), changed.begin() + kFirstSlot + i * kSlotSize);
    any = true;
  }
  if (!any) error = TrLater("the file holds no save slot that passes its checks");
  if (any) data = std::move(changed);
  return any;
}

} // namespace zorv::save

/*
 * Gathers records in memory and writes them as one archive: a header, the records, the sorted
 * places that hold pointers, the roots and their names. Pointers are kept as links between records
 * until `finish` knows where each record lies. It then writes them into the records' own bytes,
 * and fills in the header's sizes and counts as they become known.
 */
#include "engine/formats/cmr/model/hsd/builder.h"

#include "engine/formats/cmr/numbers/arithmetic.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <cmath>

namespace cmr::hsd {
namespace {

constexpr std::uint64_t kStepsPerRecord = 100, kStepsPerByte = 4;

std::uint32_t to_u32(std::uint64_t size) {
  if (size > UINT32_MAX) fail("pack out of range");
  return static_cast<std::uint32_t>(size);
}

} // namespace

float to_single(double value) {
  const auto single = static_cast<float>(value);
  if (std::isinf(single) && !std::isinf(value)) fail("float too large to pack with f format");
  return single;
}

std::uint16_t to_u16(std::int64_t value) {
  if (value < 0 || value > 65535) fail("unsigned short format requires 0 <= number <= 65535");
  return static_cast<std::uint16_t>(value);
}

std::uint8_t to_colour_byte(double value) {
  if (value < 0 || value > 255) fail("bytes must be in range(0, 256)");
  return saturated<std::uint8_t>(value);
}

void Blob::put8(Offset offset, std::int64_t value) {
  if (value < 0 || value > 255) fail("ubyte format requires 0 <= number <= 255");
  put(offset, static_cast<std::uint8_t>(value));
}

void Blob::putf(Offset offset, std::span<const double> values) {
  for (std::size_t i = 0; i < values.size(); ++i) putf(offset + 4 * i, values[i]);
}

void Blob::ptr(Offset offset, const Blob* target) {
  if (target) pointers_.push_back({offset, target});
}

// Only the previous record is written to, so the last one's link stays 0 and ends the list.
void Chain::add(Blob& record) {
  if (last_) last_->ptr(next_, &record);
  if (!first_) first_ = &record;
  last_ = &record;
}

Blob& Builder::add(base::Bytes bytes, Offset alignment) {
  count_work(kStepsPerRecord + kStepsPerByte * bytes.size());
  return records_.emplace_back(std::move(bytes), alignment);
}

Blob& Builder::list_of(const std::vector<Blob*>& records) {
  Blob& list = make(4 * records.size() + 4);
  for (std::size_t i = 0; i < records.size(); ++i) list.ptr(4 * i, records[i]);
  return list;
}

base::Bytes Builder::finish(const std::vector<Root>& roots) {
  // All places are settled first, since a record may point at one made later. If a record ends at
  // 42, one aligned to 32 follows at 64.
  Offset end = 0;
  for (Blob& record : records_) {
    record.placed_ = to_u32(base::RoundUp(end, record.alignment_));
    end = record.placed_ + record.bytes_.size();
  }

  base::BigEndianWriter out;
  out.Zeros(header::kSize);
  std::vector<std::uint32_t> relocations;
  for (Blob& record : records_) {
    for (const auto& [offset, target] : record.pointers_) {
      // Places count from the end of the header, not from the start of the file.
      record.put32(offset, target->placed_);
      relocations.push_back(to_u32(record.placed_ + offset));
    }
    out.Zeros(header::kSize + record.placed_ - out.size()).Add(record.bytes_);
  }
  out.PadTo(kRecordAlignment);
  // The size must be taken after the padding and before the tables are added.
  out.Put(header::kDataSize, to_u32(out.size() - header::kSize));
  out.Put(header::kRelocations, to_u32(relocations.size()));
  out.Put(header::kRoots, to_u32(roots.size()));

  std::ranges::sort(relocations);
  for (const std::uint32_t offset : relocations) out.U32(offset);
  base::BigEndianWriter names;
  for (const auto& [name, record] : roots) {
    // The name's offset is taken before the name is added: after a first name `ab` and its 0, the
    // second begins at 3.
    out.U32(record->placed_).U32(to_u32(names.size()));
    names.Text(name).U8(0);
  }
  out.Add(names.bytes());
  out.Put(header::kFileSize, to_u32(out.size()));
  return out.Take();
}

} // namespace cmr::hsd

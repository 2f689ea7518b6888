/*
 * Breaks a table's description down into single values and walks over them to check the layout, to
 * convert records or to compare both sides. All three jobs take their offsets from `ElementsOf`,
 * so they agree on where each value lies. Conversion writes at the described offsets without
 * comparing them with the record's size, so the description must pass `DataTable_Validate` first.
 * The only state kept between calls is the flag for high addresses.
 */
#include "engine/formats/data_table.h"

#include "base/bytes.h"
#include "base/c_buffer.h"

#include <atomic>
#include <cstdio>
#include <cstring>

namespace {

// Atomic, so that it may be set while other threads convert. Values that are already converted
// aren't counted anew.
std::atomic<bool> sHighAddr32Ok = false;

// One value of a record.
struct Element {
  // Points into the table's description, which must outlive the element.
  const DataFieldDesc* field;
  std::uint32_t index;
  DataFieldSizes sizes;
  std::uint64_t gc_at;
  std::uint64_t pc_at;
};

// A 16-bit field with count 3, console offset 4 and stride 0 gives elements at 4, 6 and 8.
std::vector<Element> ElementsOf(const DataTableDesc& table) {
  std::vector<Element> elements;
  for (const DataFieldDesc& field : std::span(table.fields, table.field_count)) {
    const DataFieldSizes sizes = DataTable_SizesOf(field.kind);
    // Nothing is listed for an unknown kind, so its bytes later show up in `DataTable_Validate` as
    // not described.
    if (sizes.gc == 0) continue;
    // In 64 bits the products and sums can't wrap, so the bounds check sees the true end of each
    // element.
    const std::uint64_t gc_stride = field.gc_stride != 0 ? field.gc_stride : sizes.gc;
    const std::uint64_t pc_stride = field.pc_stride != 0 ? field.pc_stride : sizes.pc;
    for (std::uint32_t i = 0; i < field.count; ++i) {
      elements.push_back({&field, i, sizes, field.gc_offset + i * gc_stride, field.pc_offset + i * pc_stride});
    }
  }
  return elements;
}

// The type decides how many bytes are written, so callers convert to the field's width first.
// Copying also works where the offset isn't aligned for the type.
template <typename T>
void Store(std::uint8_t* at, T value) {
  std::memcpy(at, &value, sizeof(value));
}

template <typename T>
T Load(const std::uint8_t* at) {
  T value;
  std::memcpy(&value, at, sizeof(value));
  return value;
}

// Asks the resolver for the fields of one record.
struct Resolver {
  DataTableResolver function;
  void* context;
  std::uint32_t record_offset;

  long operator()(const Element& element, void*& pointer) const {
    // Without a resolver no field has a relocation, so any address field that isn't zero counts as
    // a problem.
    if (function == nullptr) return 0;
    return function(context, record_offset, static_cast<std::uint32_t>(element.gc_at), &pointer);
  }
};

// Returns the number of problems.
std::uint32_t ConvertWord(const Element& element, std::uint32_t value, const Resolver& resolve, std::uint8_t* pc) {
  void* pointer = nullptr;
  // Plain numbers are asked about too: a relocation on one shows that the field is really an
  // address.
  const long answer = resolve(element, pointer);
  const std::uint32_t kind = element.field->kind;
  if (kind == kDataFieldU32) {
    Store(pc, value);
    return answer != 0 ? 1 : 0;
  }
  if (kind == kDataFieldU32As64) {
    Store(pc, std::uint64_t{value});
    return answer != 0 ? 1 : 0;
  }

  // Zero without a relocation is a null pointer. Any other value without one is a console address
  // that means nothing here.
  const bool unresolved = answer < 0 || (answer == 0 && value != 0);
  const std::uint64_t address = answer > 0 ? reinterpret_cast<std::uintptr_t>(pointer) : 0;
  if (kind == kDataFieldAddress) {
    Store(pc, address);
    return unresolved ? 1 : 0;
  }
  // For 0x123456780 the field gets 0x23456780. The cut value is stored in any case, and the flag
  // only decides whether it counts as a problem.
  Store(pc, static_cast<std::uint32_t>(address));
  return unresolved || (address > 0xFFFFFFFF && !sHighAddr32Ok) ? 1 : 0;
}

std::uint32_t ConvertElement(const Element& element, const base::BigEndian& gc, const Resolver& resolve,
                             std::uint8_t* pc) {
  switch (element.field->kind) {
  case kDataFieldU8:
    *pc = gc.U8(element.gc_at);
    return 0;
  case kDataFieldU16:
    Store(pc, gc.U16(element.gc_at));
    return 0;
  // Unknown kinds don't get this far, as `ElementsOf` leaves them out.
  default:
    return ConvertWord(element, gc.U32(element.gc_at), resolve, pc);
  }
}

// Addresses aren't compared: only the disc has them.
bool SameNumber(const Element& element, const base::BigEndian& gc, const std::uint8_t* pc) {
  switch (element.field->kind) {
  case kDataFieldU8:
    return gc.U8(element.gc_at) == *pc;
  case kDataFieldU16:
    return gc.U16(element.gc_at) == Load<std::uint16_t>(pc);
  case kDataFieldU32:
    return gc.U32(element.gc_at) == Load<std::uint32_t>(pc);
  case kDataFieldU32As64:
    // The console's 32 bits went into the low half.
    return gc.U32(element.gc_at) == static_cast<std::uint32_t>(Load<std::uint64_t>(pc));
  default:
    return true;
  }
}

} // namespace

DataFieldSizes DataTable_SizesOf(std::uint32_t kind) {
  switch (kind) {
  case kDataFieldU8:
    return {1, 1};
  case kDataFieldU16:
    return {2, 2};
  case kDataFieldU32:
  case kDataFieldAddress32:
    return {4, 4};
  case kDataFieldAddress:
  case kDataFieldU32As64:
    return {4, 8};
  default:
    return {0, 0};
  }
}

bool DataTable_Validate(const DataTableDesc* table, char* error, std::size_t error_size) {
  const auto described = base::AllocateCBuffer<bool>(table->gc_size);
  if (!described) return false;
  for (const Element& element : ElementsOf(*table)) {
    const char* field = element.field->name;
    // This must come before the marking below, which would otherwise index past the end of
    // `described`.
    if (element.gc_at + element.sizes.gc > table->gc_size || element.pc_at + element.sizes.pc > table->pc_size) {
      std::snprintf(error, error_size, "%s: field %s[%u] lies outside the entry", table->name, field, element.index);
      return false;
    }
    for (std::uint64_t at = element.gc_at; at < element.gc_at + element.sizes.gc; ++at) {
      // Also catches a field that overlaps itself: 16-bit elements with a stride of 1 share a
      // byte.
      if (described[at]) {
        std::snprintf(error, error_size, "%s: byte 0x%X is described twice (field %s)", table->name,
                      static_cast<unsigned>(at), field);
        return false;
      }
      described[at] = true;
    }
  }
  // Only the console's record must be covered without gaps. Gaps in the other one are allowed and
  // are filled with zeros by the conversion.
  for (std::uint32_t at = 0; at < table->gc_size; ++at) {
    if (described[at]) continue;
    std::snprintf(error, error_size, "%s: byte 0x%X of the GameCube entry isn't described", table->name, at);
    return false;
  }
  return true;
}

std::uint32_t DataTable_Convert(const DataTableDesc* table, const std::uint8_t* gc_records, std::uint32_t base,
                                std::uint32_t record_count, std::uint8_t* pc_records, DataTableResolver resolver,
                                void* context) {
  const std::vector<Element> elements = ElementsOf(*table);
  std::uint32_t problems = 0;
  for (std::size_t i = 0; i < record_count; ++i) {
    const base::BigEndian gc({gc_records + i * table->gc_size, table->gc_size});
    std::uint8_t* pc = pc_records + i * table->pc_size;
    // The resolver counts from the start of the section: with base 0x100 and records of 0x20
    // bytes, the third one is at 0x140.
    const Resolver resolve = {resolver, context, base + static_cast<std::uint32_t>(i) * table->gc_size};
    // Gives the bytes between fields a fixed value, and leaves null behind wherever nothing is
    // stored.
    std::memset(pc, 0, table->pc_size);
    for (const Element& element : elements) problems += ConvertElement(element, gc, resolve, pc + element.pc_at);
  }
  return problems;
}

std::uint32_t DataTable_VerifyRoundTrip(const DataTableDesc* table, const std::uint8_t* gc_records,
                                        std::uint32_t record_count, const std::uint8_t* pc_records) {
  const std::vector<Element> elements = ElementsOf(*table);
  std::uint32_t different = 0;
  for (std::size_t i = 0; i < record_count; ++i) {
    const base::BigEndian gc({gc_records + i * table->gc_size, table->gc_size});
    const std::uint8_t* pc = pc_records + i * table->pc_size;
    // Stops at the first difference, so a record with several wrong fields counts once.
    const bool same = std::all_of(elements.begin(), elements.end(),
                                  [&](const Element& element) { return SameNumber(element, gc, pc + element.pc_at); });
    if (!same) ++different;
  }
  return different;
}

void DataTable_SetHighAddr32Ok(int ok) { sHighAddr32Ok = ok != 0; }

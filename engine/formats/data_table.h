// Turns the game's tables from the console's records (big-endian, 32-bit addresses) into records for this computer.
#pragma once

#include <stdbool.h>
#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// Behind each kind stands its size on the console, then its size on this computer.
enum DataFieldKind {
  kDataFieldU8 = 0,        // (1, 1)
  kDataFieldU16 = 1,       // (2, 2)
  kDataFieldU32 = 2,       // (4, 4)
  kDataFieldAddress = 3,   // (4, 8)
  kDataFieldU32As64 = 4,   // (4, 8)
  kDataFieldAddress32 = 5, // (4, 4) the pointer's low half
};

// The sizes are in bytes, and 0 for kinds that don't exist.
typedef struct DataFieldSizes {
  uint32_t gc;
  uint32_t pc;
} DataFieldSizes;
DataFieldSizes DataTable_SizesOf(uint32_t kind);

typedef struct DataFieldDesc {
  const char* name;
  uint32_t kind;  // a DataFieldKind; fields of other kinds are skipped
  uint16_t count; // of the elements; a field without any is skipped
  uint32_t gc_offset;
  uint32_t pc_offset;
  uint16_t gc_stride; // from one element to the next; 0 when they touch
  uint16_t pc_stride;
} DataFieldDesc;

typedef struct DataTableDesc {
  const char* name;
  uint32_t gc_size; // the size of one record
  uint32_t pc_size;
  const DataFieldDesc* fields;
  uint32_t field_count;
} DataTableDesc;

// Finds what a relocation puts into the field at `field_offset` of the record at `record_offset` of the module's
// section. Positive: `pointer` is set; 0: no relocation there; negative: the address can't be resolved.
typedef long (*DataTableResolver)(void* context, uint32_t record_offset, uint32_t field_offset, void** pointer);

// Whether the fields describe every byte of the console's record exactly once and stay inside both records. If not,
// `error` says why.
bool DataTable_Validate(const DataTableDesc* table, char* error, size_t error_size);

// Fills `record_count` records of `pc_size` bytes and returns the number of fields that couldn't be converted. `base`
// is the place of the first record in its section; `resolver` may be null.
uint32_t DataTable_Convert(const DataTableDesc* table, const uint8_t* gc_records, uint32_t base, uint32_t record_count,
                           uint8_t* pc_records, DataTableResolver resolver, void* context);

// The number of records whose numbers, converted back, differ from the console's.
uint32_t DataTable_VerifyRoundTrip(const DataTableDesc* table, const uint8_t* gc_records, uint32_t record_count,
                                   const uint8_t* pc_records);

// Whether a pointer above 4 GiB may lose its high half in a 32-bit field; if not, it counts as a problem. Off at first.
void DataTable_SetHighAddr32Ok(int ok);

#ifdef __cplusplus
}
#endif

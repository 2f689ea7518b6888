// The keys of a track as bytes: runs of keys with the same opcode. Unlike the rest of an archive it is little-endian.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/model/animation.h"

#include <vector>

namespace cmr::hsd {

// A number format is a byte: one of these, and for the integers the count of fraction bits.
enum NumberType : int { kSingle = 0x00, kSigned16 = 0x20, kUnsigned16 = 0x40, kSigned8 = 0x60, kUnsigned8 = 0x80 };

// Gives the finest 16-bit format that holds the values, if it rounds within the tolerance, or else singles.
int choose_format(const std::vector<double>& values, double tolerance);

// What an integer format can't hold is clamped.
void pack_num(base::LittleEndianWriter& out, double x, int format);

base::Bytes encode_keys(const std::vector<Key>& keys, int value_format, int slope_format);
std::vector<Key> decode_keys(base::ByteView stream, int value_format, int slope_format, Allowance& allowance);

} // namespace cmr::hsd

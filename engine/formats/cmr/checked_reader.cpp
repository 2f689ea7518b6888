/*
 * Sets the limits of a file's reading allowance and makes the copies that are charged to it.
 */
#include "engine/formats/cmr/checked_reader.h"

#include <algorithm>

namespace cmr {
namespace {

constexpr std::uint64_t kLeastAllowance = 64 << 20;
constexpr std::uint64_t kAllowancePerByte = 16;
// Without this cap the allowance alone would let a recursion go 64 MB / 16 = 4 million levels
// deep.
constexpr int kDeepestLevel = 1000;

} // namespace

Allowance::Allowance(std::uint64_t file_size) : left_(std::max(kLeastAllowance, kAllowancePerByte * file_size)) {}

void Allowance::visit_at_level(int level) {
  if (level > kDeepestLevel) fail("the file holds a tree of more than 1000 levels");
  visit();
}

base::Bytes Allowance::copy(base::ByteView bytes) {
  // Drawing first makes an oversized copy throw before it takes memory.
  draw(bytes.size());
  return {bytes.begin(), bytes.end()};
}

std::string Allowance::copy(std::string_view text) {
  draw(text.size());
  return std::string(text);
}

std::string buffer_too_short(std::uint64_t offset, std::uint64_t length) {
  return "unpack_from requires a buffer of at least " + std::to_string(offset + length) + " bytes";
}

} // namespace cmr

// The container of a model file: which animations play when, which joints have a role, and the model's archive.
#pragma once

#include "base/bytes.h"

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace cmr {

// What it doesn't interpret stays byte for byte. Every call throws when a field that it needs isn't there.
struct Pkx {
  // The header's part records; the first three are those of the face: sleep, waking and wink.
  static constexpr std::size_t kPartRecords = 4;
  static constexpr std::size_t kPartRecordsAt = 0x1C;
  static constexpr std::size_t kPartRecordSize = 19;
  static constexpr std::size_t kPartSlotAt = 18; // within a record, whose first byte says how it is used

  base::Bytes header;
  std::vector<base::Bytes> sections;
  base::Bytes extra;
  base::Bytes archive;

  // Pieces that the file's end cuts off stay short or empty.
  void parse(base::ByteView file);
  base::Bytes build() const;

  int head_joint() const;
  void set_head_joint(int joint);

  // A section has sixteen joints; -1 is none.
  std::vector<int> section_joints(std::size_t section) const;
  void set_section_joints(std::size_t section, const std::vector<int>& joints);

  // Gives eight pairs: whether the motion is used, and its animation. `word` receives the section's second word.
  std::vector<std::pair<std::uint32_t, std::uint32_t>> section_motions(std::size_t section, int* word = nullptr) const;

  bool operator==(const Pkx&) const = default;
};

} // namespace cmr

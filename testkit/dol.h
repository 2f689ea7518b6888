// Makes main programs (main.dol) from their sections.
#pragma once

#include "base/bytes.h"

namespace testkit {

inline constexpr std::size_t kDolHeaderSize = 0x100;

struct DolSection {
  std::uint32_t address = 0;
  base::Bytes content{};
};

struct Dol {
  std::vector<DolSection> text{}; // at most 7
  std::vector<DolSection> data{}; // at most 11
  std::uint32_t bss_address = 0;
  std::uint32_t bss_size = 0;
  std::uint32_t entry = 0x80003100;
};

// A program with an endless loop, two data sections and a BSS that covers the end of the first of them.
Dol SmallDol();

base::Bytes MakeDol(const Dol& dol);

} // namespace testkit

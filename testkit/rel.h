// Makes REL modules: sections, relocations, and a prolog that sets variables of the main program.
#pragma once

#include "base/bytes.h"
#include "engine/formats/rel.h"

#include <span>

namespace testkit {

struct Rel {
  struct Section {
    base::Bytes content{}; // without it, the section has no bytes in the file
    bool executable = false;
  };

  std::uint32_t id = 1;
  std::vector<Section> sections{{}}; // the first section is always empty
  std::vector<RelReloc> relocs{};
  std::uint8_t prolog_section = 0;

  // Adds a section and returns its number.
  std::uint8_t AddSection(base::Bytes content, bool executable = false);
};

// Adds a code section that makes these stores, and makes it the prolog.
void AddProlog(Rel& rel, std::span<const RelPrologStore> stores);

base::Bytes MakeRel(const Rel& rel);

} // namespace testkit

// The disc's list of its archives, "Jnfsys.toc". Tables name archives by the ids that it gives them.
#pragma once

#include "base/bytes.h"

#include <string>
#include <utility>
#include <vector>

namespace engine::formats::toc {

struct Toc {
  base::Bytes header;
  base::Bytes names; // each with a NUL behind it; offsets of names count from the start of the file
  base::Bytes entries;
  base::Bytes tail;
  std::uint32_t count = 0;
};

bool Read(base::ByteView bytes, Toc& toc);

// Gives the name of the archive with this id, without ".fsys"; an empty one when the list has none.
std::string ArchiveName(const Toc& toc, std::uint32_t id);

// Gives 0 for an empty list.
std::uint32_t HighestId(const Toc& toc);

// Makes the list's file with more archives, given by id and name. What it says of the old ones stays as it is.
base::Bytes Add(const Toc& toc, const std::vector<std::pair<std::uint32_t, std::string>>& archives);

} // namespace engine::formats::toc

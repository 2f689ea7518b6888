// How the converters fail: with an exception whose text ends up in the player's log, the same with every compiler.
#pragma once

#include <stdexcept>
#include <string>
#include <utility>

namespace cmr {

inline constexpr char kNoSuchItem[] = "vector: a number leads to an item that isn't there";

[[noreturn]] inline void fail(const std::string& text) { throw std::runtime_error(text); }

// The value of a key; throws `std::out_of_range` when the map lacks it.
template <typename Map, typename MapKey>
auto& map_at(Map& map, const MapKey& key) {
  const auto found = map.find(key);
  if (found == map.end()) throw std::out_of_range("map::at:  key not found");
  return found->second;
}

// The item at an index of any integer type; throws `std::out_of_range` when the index is negative or past the end.
template <typename List, typename Index>
decltype(auto) list_at(List& list, Index index) {
  if (std::cmp_less(index, 0) || std::cmp_greater_equal(index, list.size())) throw std::out_of_range(kNoSuchItem);
  return list[static_cast<std::size_t>(index)];
}

} // namespace cmr

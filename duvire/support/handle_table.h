// Values under 64-bit handles, of which a stale one is recognised: its high half counts the uses of its place.
#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

namespace duvire::gfx {

// The low half of a handle is its place plus `kFirstPlace`. No handle is 0.
template <typename Value, std::uint32_t kFirstPlace = 0>
class HandleTable {
public:
  // Takes the place that was freed last.
  std::uint64_t add(Value value) {
    if (free_.empty()) {
      free_.push_back(static_cast<std::uint32_t>(entries_.size()));
      entries_.emplace_back();
    }
    const std::uint32_t place = free_.back();
    free_.pop_back();
    entries_[place].value = std::move(value);
    return std::uint64_t{entries_[place].generation} << 32 | (place + kFirstPlace);
  }

  Value* find(std::uint64_t handle) {
    if (place_of(handle) >= entries_.size()) return nullptr;
    Entry& entry = entries_[place_of(handle)];
    return entry.value && entry.generation == handle >> 32 ? &*entry.value : nullptr;
  }

  std::optional<Value> remove(std::uint64_t handle) {
    if (find(handle) == nullptr) return std::nullopt;
    Entry& entry = entries_[place_of(handle)];
    if (++entry.generation == 0) entry.generation = 1;
    free_.push_back(place_of(handle));
    return std::exchange(entry.value, std::nullopt);
  }

private:
  struct Entry {
    std::optional<Value> value;
    std::uint32_t generation = 1;
  };

  static std::uint32_t place_of(std::uint64_t handle) { return static_cast<std::uint32_t>(handle) - kFirstPlace; }

  std::vector<Entry> entries_;
  std::vector<std::uint32_t> free_;
};

} // namespace duvire::gfx

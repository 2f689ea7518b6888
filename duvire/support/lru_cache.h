// Keeps what is dear to make and cheap to keep, within a budget of bytes. A cache belongs to one thread.
#pragma once

#include <absl/container/flat_hash_map.h>

#include <cstdint>
#include <functional>
#include <list>
#include <utility>

namespace duvire::gfx {

struct CacheLimits {
  std::uint64_t budget = 0;  // bytes
  std::uint64_t max_age = 0; // frames
  bool aging = false;
  std::uint64_t aging_interval = 1;
};

inline constexpr CacheLimits RenderTextureCacheLimits{
    .budget = 64 << 20, .max_age = 32, .aging = true, .aging_interval = 16};

// What the entries that aren't pinned take up.
struct CacheUse {
  std::uint64_t bytes = 0;
  std::uint64_t entries = 0;

  bool operator==(const CacheUse&) const = default;
};

// A pinned entry is never evicted and doesn't count against the budget.
template <typename Key, typename Value>
class LruCache {
public:
  // The cache calls this with a value just before it erases it, but not as it is destroyed itself.
  using Retire = std::function<void(const Value&)>;

  explicit LruCache(CacheLimits limits, Retire retire = {}) : limits_(limits), retire_(std::move(retire)) {}

  bool contains(const Key& key) const { return index_.contains(key); }
  std::uint64_t budget() const { return limits_.budget; }
  CacheUse use() const { return unpinned_; }
  std::uint64_t pinned_bytes() const { return pinned_bytes_; }

  // To find an entry counts as a use of it.
  Value* find(const Key& key) {
    const auto found = index_.find(key);
    if (found == index_.end()) return nullptr;
    found->second->last_use = frame_;
    entries_.splice(entries_.begin(), entries_, found->second);
    return &found->second->value;
  }

  // A value that costs more than the whole budget isn't kept, and evicts nothing.
  void insert(const Key& key, Value value, std::uint64_t cost) {
    insert(key, std::move(value), cost, false);
    trim(entries_.begin());
  }

  // Inserts without evicting anything.
  Value& insert(const Key& key, Value value, std::uint64_t cost, bool pin) {
    erase(key);
    entries_.push_front({key, std::move(value), cost, frame_, pin});
    index_.emplace(key, entries_.begin());
    charge(entries_.front());
    return entries_.front().value;
  }

  void pin(const Key& key) {
    if (const auto found = index_.find(key); found != index_.end()) set_pinned(*found->second, true);
  }

  void unpin(const Key& key) {
    const auto found = index_.find(key);
    if (found == index_.end() || !found->second->pinned) return;
    set_pinned(*found->second, false);
    trim(found->second);
  }

  void erase(const Key& key) {
    if (const auto found = index_.find(key); found != index_.end()) erase(found->second);
  }

  template <typename Predicate>
  void erase_if(const Predicate& matches_key) {
    for (auto entry = entries_.begin(); entry != entries_.end();)
      entry = matches_key(entry->key) ? erase(entry) : ++entry;
  }

  void set_budget(std::uint64_t budget) {
    limits_.budget = budget;
    evict_to_budget();
  }

  // Call this once a frame.
  void age() {
    if (!limits_.aging || ++frame_ % limits_.aging_interval != 0) return;
    evict_while([this](const Entry& entry) { return frame_ - entry.last_use > limits_.max_age; });
  }

  void clear() {
    while (!entries_.empty()) erase(entries_.begin());
    frame_ = 0;
  }

private:
  struct Entry {
    Key key;
    Value value;
    std::uint64_t cost;
    std::uint64_t last_use;
    bool pinned;
  };
  using Position = typename std::list<Entry>::iterator;

  void charge(const Entry& entry) {
    (entry.pinned ? pinned_bytes_ : unpinned_.bytes) += entry.cost;
    if (!entry.pinned) ++unpinned_.entries;
  }
  void refund(const Entry& entry) {
    (entry.pinned ? pinned_bytes_ : unpinned_.bytes) -= entry.cost;
    if (!entry.pinned) --unpinned_.entries;
  }
  void set_pinned(Entry& entry, bool pinned) {
    refund(entry);
    entry.pinned = pinned;
    charge(entry);
  }

  Position erase(Position entry) {
    if (retire_) retire_(entry->value);
    refund(*entry);
    index_.erase(entry->key);
    return entries_.erase(entry);
  }

  void trim(Position newcomer) {
    if (newcomer->cost > limits_.budget) erase(newcomer);
    evict_to_budget();
  }
  void evict_to_budget() {
    evict_while([this](const Entry&) { return unpinned_.bytes > limits_.budget; });
  }
  // Begins with the least recently used entry, and ends at the first that isn't due.
  template <typename Predicate>
  void evict_while(const Predicate& due) {
    for (Position entry = entries_.end(); entry != entries_.begin() && due(*--entry);) {
      if (!entry->pinned) entry = erase(entry);
    }
  }

  CacheLimits limits_;
  Retire retire_;
  std::list<Entry> entries_; // the most recently used first
  absl::flat_hash_map<Key, Position> index_;
  CacheUse unpinned_;
  std::uint64_t pinned_bytes_ = 0;
  std::uint64_t frame_ = 0;
};

} // namespace duvire::gfx

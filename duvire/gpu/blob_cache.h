// Keeps what WebGPU has compiled in dawn_cache.db. Any failure is a miss or a lost store, and a damaged file is begun
// again. Any thread may call.
#pragma once

#include <cstddef>
#include <cstdint>

namespace duvire::webgpu {

// Returns the stored value's size, or 0 without one. The value is copied only into a buffer of exactly that size.
std::size_t load_from_cache(const void* key, std::size_t keySize, void* value, std::size_t valueSize, void* userdata);
// While another program holds the database, the entry waits in memory.
void store_to_cache(const void* key, std::size_t keySize, const void* value, std::size_t valueSize, void* userdata);

// Removes the entries of earlier runs that this run hasn't loaded.
void cache_prune();
// Writes what still waits and closes the database.
void cache_shutdown();
std::uint32_t cache_deferred_count();

} // namespace duvire::webgpu

// What the files of the console's OS calls share.
#pragma once

#include <cstddef>
#include <cstdint>

namespace duvire {

// Writes one of the words at the start of main memory, if there is any, in this machine's byte order.
void store_boot_word(std::size_t offset, std::uint32_t value);

} // namespace duvire

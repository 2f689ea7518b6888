// Holds small things that checking, packing and updating mods have in common.
#pragma once

#include "base/bytes.h"

#include <cstddef>
#include <filesystem>
#include <string>

namespace engine::modcheck {

// Formats like printf. What mods write into a sentence can be long, so at most 2047 bytes are kept.
[[gnu::format(printf, 1, 2)]] std::string Fmt(const char* format, ...);

// Writes a path as reports do, with "/" between its parts.
std::string PathText(const std::filesystem::path& path);

// False when the file can't be read or is longer than `most`. Then `out` means nothing.
bool ReadFileBytes(const std::filesystem::path& path, base::Bytes& out, std::uint64_t most);

// Continues the checksum of ZIP and PNG from the one of the bytes before; for the first bytes that is 0.
std::uint32_t Crc32(const void* bytes, std::size_t count, std::uint32_t before);

// Takes "line 3: what is wrong" apart, as readers of text files write it. Gives 0 for a text without a line.
std::int32_t SplitReaderError(const std::string& error, std::string& message);

} // namespace engine::modcheck

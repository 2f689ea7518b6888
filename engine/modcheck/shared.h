// Small things that checking, packing and updating mods have in common.
#pragma once

#include "base/bytes.h"

#include <cstddef>
#include <filesystem>
#include <string>

namespace engine::modcheck {

// printf. What mods write themselves into a sentence can be long, so at most 2047 bytes are kept.
[[gnu::format(printf, 1, 2)]] std::string Fmt(const char* format, ...);

// How reports write a path: with "/" between its parts.
std::string PathText(const std::filesystem::path& path);

// False, and `out` means nothing, when the file can't be read or is longer than `most`.
bool ReadFileBytes(const std::filesystem::path& path, base::Bytes& out, std::uint64_t most);

// The checksum of ZIP and PNG, continued from the one of the bytes before; 0 for the first ones.
std::uint32_t Crc32(const void* bytes, std::size_t count, std::uint32_t before);

// Takes "line 3: what is wrong" apart, as readers of text files write it. 0 for a text without a line.
std::int32_t SplitReaderError(const std::string& error, std::string& message);

} // namespace engine::modcheck

// Reads the JSON files of mods, which may be of any size.
#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>

namespace engine::json {

// Limits all the JSON files of one mod together.
inline constexpr std::size_t kMostBytesOfMod = 64 << 20;

// Reads the file's text; nothing when it can't be read. A file that is too long is read only so far that the reader
// notices.
std::optional<std::string> ReadText(const std::filesystem::path& file);

} // namespace engine::json

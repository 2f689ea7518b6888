// The JSON files of mods, which may be of any size.
#pragma once

#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>

namespace engine::json {

// Of all the JSON files of one mod together.
inline constexpr std::size_t kMostBytesOfMod = 64 << 20;

// The file's text. Of one that is too long only as much as makes the reader say so. Nothing when it can't be read.
std::optional<std::string> ReadText(const std::filesystem::path& file);

} // namespace engine::json

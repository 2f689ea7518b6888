// The small JSON files that converters leave beside what they have made.
#pragma once

#include "engine/json/json.h"

#include <filesystem>

namespace launcher {

// Gives null when the file can't be read.
engine::json::Value ReadJsonFile(const std::filesystem::path& file);

// Gives a whole number of at least 0, and `otherwise` for everything else.
std::int64_t CountIn(const engine::json::Value& object, std::string_view name, std::int64_t otherwise);

} // namespace launcher

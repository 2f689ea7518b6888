// Compares and completes paths without ever failing.
#pragma once

#include <filesystem>

namespace vantor::data {

// Links resolved where they can be.
std::filesystem::path normalized_path(const std::filesystem::path& path);
bool same_path(const std::filesystem::path& a, const std::filesystem::path& b);
// Links kept.
std::filesystem::path absolute_path(const std::filesystem::path& path);
// A path that a file names: a relative one counts from the file's folder, wherever the program was started. "" stays
// "".
std::filesystem::path path_named_in(const std::filesystem::path& file, const std::filesystem::path& path);
// Whether a path is a folder or lies in it, judged by their texts.
bool lies_within(const std::filesystem::path& path, const std::filesystem::path& folder);
// The same as the paths are written, or as links and mounts lead.
bool is_inside(const std::filesystem::path& path, const std::filesystem::path& folder);

} // namespace vantor::data

// Compares and completes paths without ever failing.
#pragma once

#include <filesystem>

namespace vantor::data {

// The path with its links resolved where they can be.
std::filesystem::path normalized_path(const std::filesystem::path& path);
bool same_path(const std::filesystem::path& a, const std::filesystem::path& b);
// The absolute path with its links kept.
std::filesystem::path absolute_path(const std::filesystem::path& path);
// Completes a path that a file names: a relative one counts from the file's folder, wherever the program was started.
// An empty one stays empty.
std::filesystem::path path_named_in(const std::filesystem::path& file, const std::filesystem::path& path);
// Whether a path is a folder or lies in it, judged by the two texts alone.
bool lies_within(const std::filesystem::path& path, const std::filesystem::path& folder);
// Whether a path is a folder or lies in it, either as written or once links and mounts are followed.
bool is_inside(const std::filesystem::path& path, const std::filesystem::path& folder);

} // namespace vantor::data

// Copies the content of files.
#pragma once

#include <filesystem>
#include <system_error>

namespace base {

// As the standard library does it, but the error tells what is wrong: that calls every failed write an input/output
// error, also one to a full disk.
std::error_code CopyFile(const std::filesystem::path& from, const std::filesystem::path& to,
                         std::filesystem::copy_options options = std::filesystem::copy_options::none);

} // namespace base

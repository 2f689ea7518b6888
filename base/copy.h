// Copies the content of files.
#pragma once

#include <filesystem>
#include <system_error>

namespace base {

// Copies like the standard library, but tells what is wrong: the library calls every failed write an input/output
// error, also one to a full disk.
std::error_code CopyFile(const std::filesystem::path& from, const std::filesystem::path& to,
                         std::filesystem::copy_options options = std::filesystem::copy_options::none);

} // namespace base

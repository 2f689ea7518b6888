// Unpacks update packages. A package is taken as hostile: nothing it holds may end up outside its folder.
#pragma once

#include <filesystem>
#include <functional>
#include <string>

namespace engine::update {

// False with a sentence in `error`. What was unpacked until then stays for the caller to remove. `stop` may be empty.
bool ExtractZip(const std::filesystem::path& package, const std::filesystem::path& folder, std::string& error,
                const std::function<bool()>& stop);

} // namespace engine::update

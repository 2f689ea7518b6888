// Collects the English texts that need translations.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace testkit::texts {

struct Key {
  std::string text;
  std::string source; // the first file or setting that has it
};

std::filesystem::path Repository();

// Finds the literals that C++ code hands to `Tr`, `TrLbl` and `TrLater`, directly or as an arm of a `?:`, and those
// with which it makes a `Text`.
std::vector<std::string> KeysInCode(std::string_view code);

// Collects the keys of the repository's programs and of the settings that a page shows, each once. Throws when a source
// file can't be read.
std::vector<Key> AllKeys();

} // namespace testkit::texts

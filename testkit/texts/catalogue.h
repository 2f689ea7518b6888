// Reads and writes the catalogues as files in the repository.
#pragma once

#include "testkit/texts/keys.h"

#include <map>

namespace testkit::texts {

inline constexpr const char* kLanguages[] = {"de", "es", "fr", "it", "ja"};

// Keys and translations as the file spells them, including those that the launcher would drop.
using Entries = std::map<std::string, std::string>;
Entries EntriesOf(std::string_view catalogue);

std::string Escaped(std::string_view text);
std::string EntryText(const std::string& escaped_key, const std::string& translation);

// Writes an entry for each key, in their order. It has no translation where `known` has none.
std::string CatalogueText(const std::vector<Key>& keys, const Entries& known);

} // namespace testkit::texts

// The catalogues as files in the repository.
#pragma once

#include "testkit/texts/keys.h"

#include <map>

namespace testkit::texts {

inline constexpr const char* kLanguages[] = {"de", "es", "fr", "it", "ja"};

// Keys and translations as the file spells them, also those that the launcher would drop.
using Entries = std::map<std::string, std::string>;
Entries EntriesOf(std::string_view catalogue);

std::string Escaped(std::string_view text);
std::string EntryText(const std::string& escaped_key, const std::string& translation);

// An entry for each key, in their order; without a translation where `known` has none.
std::string CatalogueText(const std::vector<Key>& keys, const Entries& known);

} // namespace testkit::texts

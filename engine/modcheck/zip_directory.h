// Finds the entries of a mod's archive in memory, and their data.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/archive.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

// False, with a phrase in `error`, for a file that is no archive of the kind that mods come in.
bool ReadDirectory(base::ByteView zip, std::vector<ZipEntry>& entries, std::string& error);

// Gives the name in an entry's header that stands where the directory lists none, and that isn't plainly part of
// another entry's data. Programs that unpack an archive while they read it may find the entry there. This may unpack
// entries to see where they end, so judge their sizes first.
std::optional<std::string> FindHiddenEntry(base::ByteView zip, const std::vector<ZipEntry>& directory);

// What an entry says about itself, right before its data.
struct ZipEntryData {
  zip::LocalHeader header;
  std::string_view name;
  std::optional<std::string> other_name; // see `zip::OtherName`
  base::ByteView packed;
  std::uint64_t end = 0; // in the archive
};

// Gives nothing when the file doesn't hold all of the entry.
std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry);

} // namespace engine::modcheck

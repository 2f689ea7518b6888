// Entries of the archives on the disc that the process has open, and its main program. Each is read once.
#pragma once

#include "engine/mods/data.h"

#include <map>
#include <optional>
#include <string>
#include <utility>

namespace zorv::data {

class DiscEntries {
public:
  // Names an entry by its number, as "#3", or by name: a full name comes before a short one. Null when there is none.
  // Throws `port_disc::ReadFailed` when the drive fails, and tries again when it is asked again.
  const base::Bytes* Find(const std::string& archive, const std::string& entry);

  // Uses this object: it must outlive the reader.
  engine::mods::EntryReader Reader();

private:
  std::map<std::pair<std::string, std::string>, std::optional<base::Bytes>> entries_;
};

// Finds an entry of an archive in memory, which is named as for `DiscEntries::Find`.
std::optional<base::Bytes> ReadArchiveEntry(base::ByteView archive, const std::string& entry);

} // namespace zorv::data

// Reads the directory of a ZIP archive in memory: one disk, at most 4 GB.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/archive.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

struct RawZipEntry : ZipEntry {
  static constexpr std::uint32_t kEncrypted = 1;

  std::uint32_t flags = 0;
  std::uint32_t made_by = 0; // the system that packed it, above 8 bits of version
  std::uint32_t external_attributes = 0;

  // Without the "/" at a folder's end.
  std::string_view BareName() const { return std::string_view(name).substr(0, name.size() - (is_folder ? 1 : 0)); }
};

// False, with a phrase in `error`, for a file that is no such archive.
bool ReadDirectory(base::ByteView zip, std::vector<RawZipEntry>& entries, std::string& error);

// What an entry says about itself, right before its data.
struct ZipEntryData {
  std::string_view name;
  base::ByteView packed;
};

// Nothing when the file doesn't hold all of it.
std::optional<ZipEntryData> FindEntryData(base::ByteView zip, const ZipEntry& entry);

} // namespace engine::modcheck

#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/cmr/source/fsys_members.h"

#include <ranges>
#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const base::ByteView archive(data, size);
  try {
    const std::vector<cmr::FsysEntry> entries = cmr::fsys_entries(archive);
    for (const cmr::FsysEntry& entry : entries | std::views::take(4)) cmr::fsys_extract(archive, entry);
    cmr::pack_read_members(archive);
  } catch (const std::runtime_error&) {
  }
  return 0;
}

// Entries of FSYS archives as byte vectors.
#pragma once

#include "base/c_buffer.h"
#include "engine/formats/fsys.h"

namespace engine::formats {

// The unpacked bytes of an entry; nothing when it is damaged or there is none.
inline std::optional<base::Bytes> ReadFsysEntry(const FsysArchive& archive, std::uint32_t index) {
  std::uint32_t size = 0;
  std::uint8_t* const content = Fsys_Extract(&archive, index, &size);
  return base::TakeBytes(content, size);
}

} // namespace engine::formats

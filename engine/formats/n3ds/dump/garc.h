// The game's archives of numbered files.
#pragma once

#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/dump/romfs.h"
#include "engine/formats/n3ds/fail.h"

#include <cstddef>
#include <cstdint>
#include <new>
#include <string>
#include <vector>

namespace n3ds {

// Each file has 32 slots, most of them empty. A `Garc` holds the table alone; threads may share it.
class Garc {
public:
  Garc(ByteFile file, std::uint64_t offset);

  std::size_t count() const { return files_.size(); }

  // These throw `std::out_of_range` for a file or slot beyond the last.
  int nsub(std::size_t file) const;
  // Throws for an empty slot. What is read is cut at the dump's end.
  base::Bytes read(std::size_t file, unsigned slot = 0) const;

private:
  struct File {
    std::uint32_t slot_mask;
    std::size_t first_slot;
  };

  const File& at(std::size_t file) const;

  ByteFile file_;
  std::vector<File> files_;
  std::vector<Extent> slots_; // the filled ones of all files, as places in the dump
};

Garc garc_at(const RomFs& rom, const std::string& path);

// Gives what `read` gives. Whatever that complains of is told of the dump's `part`, as a `Fail`.
template <typename Read>
auto read_part(const std::string& part, Read read) {
  try {
    return read();
  } catch (const cmr::DriveFailed&) {
    throw;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& fault) {
    throw Fail("cannot read " + part + " of this dump, which may be damaged (" + fault.what() + ")");
  }
}

} // namespace n3ds

// The input is a dump, down to the pieces and text lines of its archives' first members.
#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/dump/packing.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <stdexcept>

namespace {

void read_archive(const n3ds::Garc& archive) {
  for (std::size_t file = 0; file < std::min<std::size_t>(archive.count(), 2); ++file) {
    const base::Bytes member = n3ds::lz11_maybe(archive.read(file));
    if (!n3ds::pc_split(member).empty()) continue;
    for (const n3ds::TextKey& key : n3ds::fitting_text_keys(member)) n3ds::decode_text_units(member, key);
  }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const int file = memfd_create("dump", 0);
  if (ftruncate(file, 0) != 0 || pwrite(file, data, size, 0) != static_cast<ssize_t>(size)) std::abort();
  try {
    const n3ds::RomFs rom = n3ds::open_dump("/proc/self/fd/" + std::to_string(file));
    if (!rom.files.empty()) read_archive(n3ds::garc_at(rom, rom.files.begin()->first));
    n3ds::detect(rom);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}

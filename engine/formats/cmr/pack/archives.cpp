/*
 * Reads members out of an archive and extends the archive list, checking bounds before bytes are
 * used. Offsets found in the file lead to further offsets, and each such word goes through one
 * checked read. Failures surface as Fail.
 */
#include "engine/formats/cmr/pack/archives.h"

#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/fsys_format.h"

namespace cmr {
namespace {

constexpr std::uint64_t kArchiveId = 8;

[[noreturn]] void fail_too_short() { throw Fail("pack: file too short"); }

std::uint32_t word_at(base::ByteView bytes, std::uint64_t offset) {
  const base::BigEndian in(bytes);
  if (!in.Holds(offset, 4)) fail_too_short();
  return in.U32(offset);
}

} // namespace

std::uint32_t pack_fsys_group(base::ByteView archive) { return word_at(archive, kArchiveId); }

std::vector<engine::formats::FsysMember> pack_read_members(base::ByteView archive, const std::string& file_name) {
  const base::BigEndian in(archive);
  // Two steps: the word at kLayout gives the place of the layout, whose first word gives the place
  // of the list.
  const std::uint64_t list = word_at(archive, word_at(archive, fsys::kLayout));
  Allowance allowance(archive.size()); // any number of members may name the same bytes
  std::vector<engine::formats::FsysMember> members;
  for (const FsysEntry& entry : fsys_entries(archive)) {
    // A packed member occupies its packed size in the file; the full size is then passed on as
    // unpacked_size, which stays empty for a plain member.
    const std::uint32_t stored_size = entry.packed ? entry.packed_size : entry.size;
    if (!in.Holds(entry.offset, stored_size)) {
      throw Fail((file_name.empty() ? "an archive" : file_name + ": a") + " member runs past the end");
    }
    // The list holds one offset of four bytes per member, so index 3 is read at list + 12, and the
    // id is the first word at that offset. The 64-bit factor keeps the sum from wrapping before
    // the bounds check.
    members.push_back({.id = word_at(archive, word_at(archive, list + std::uint64_t{4} * entry.index)),
                       .type = entry.kind,
                       .name = entry.name,
                       .stored = allowance.copy(in.Slice(entry.offset, stored_size)),
                       .unpacked_size = entry.packed ? std::optional(entry.size) : std::nullopt});
  }
  return members;
}

base::Bytes pack_extend_toc(base::ByteView toc, const std::vector<ListedArchive>& archives) {
  engine::formats::toc::Toc list;
  // Whatever makes the list unreadable is reported as a file that is too short.
  if (!engine::formats::toc::Read(toc, list)) fail_too_short();
  return engine::formats::toc::Add(list, archives);
}

} // namespace cmr

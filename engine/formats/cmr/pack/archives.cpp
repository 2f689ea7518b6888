#include "engine/formats/cmr/pack/archives.h"

#include "engine/formats/archive_list.h"
#include "engine/formats/cmr/fail.h"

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

base::Bytes pack_extend_toc(base::ByteView toc, const std::vector<ListedArchive>& archives) {
  engine::formats::toc::Toc list;
  if (!engine::formats::toc::Read(toc, list)) fail_too_short();
  return engine::formats::toc::Add(list, archives);
}

} // namespace cmr

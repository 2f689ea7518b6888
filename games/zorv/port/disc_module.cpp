// Takes the common module from the open disc.
#include "base/c_buffer.h"
#include "engine/formats/fsys.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/port/conversion.h"
#include "games/zorv/port/error.h"
#include "platform/disc/disc.h"
#include "platform/disc/overlay.h"

#include <memory>

namespace {

using engine::i18n::Tr;
using zorv::port::Fail;

// Reads common.fsys from the open disc, unpacks its common_rel entry and passes the bytes to
// Convert. The flag with_mods decides both which read function gets the archive and whether
// Convert adds the rows of mods. Local owners hold the archive and the unpacked module, so both
// are released on each way out.
struct FreeDiscFile {
  void operator()(const void* file) const { PortDisc_Free(file); }
};

bool LoadCommonRel(bool with_mods, ZORVCommonTables& out, std::string& error) {
  const char* archive_name = "common.fsys";
  std::size_t size = 0;
  const void* content =
      with_mods ? PortDisc_ReadFile(archive_name, &size) : PortDisc_ReadOriginalFile(archive_name, &size);
  const std::unique_ptr<const void, FreeDiscFile> file(content);
  if (!file) {
    return Fail(error, Tr("common.fsys not found on the disc"));
  }
  FsysArchive archive;
  // An archive that doesn't open and one without the entry both give -1 and so share a message.
  const int entry = Fsys_Open(file.get(), size, &archive) ? Fsys_Find(&archive, "common_rel") : -1;
  if (entry < 0) {
    return Fail(error, Tr("common.fsys has no common_rel entry"));
  }
  std::uint32_t module_size = 0;
  // The check above must come first, since the cast would turn -1 into 4294967295.
  const base::CBuffer<std::uint8_t> module(Fsys_Extract(&archive, static_cast<std::uint32_t>(entry), &module_size));
  if (!module) {
    return Fail(error, Tr("Could not unpack common_rel"));
  }
  // The unpacked bytes are released on return, so nothing that stays in out may point into them.
  return zorv::port::Convert({module.get(), module_size}, with_mods, out, error);
}

} // namespace

bool PortZORV_LoadCommonRel(ZORVCommonTables* out, char* error, std::size_t error_size) {
  std::string problem;
  return LoadCommonRel(true, *out, problem) || zorv::port::Fail(error, error_size, problem);
}

bool PortZORV_LoadCommonRelOriginal(ZORVCommonTables* out, char* error, std::size_t error_size) {
  std::string problem;
  return LoadCommonRel(false, *out, problem) || zorv::port::Fail(error, error_size, problem);
}

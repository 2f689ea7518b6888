// Binds the loader to the disc that the process has open.
#include "platform/disc/overlay.h"

#include "engine/mods/load.h"
#include "platform/disc/disc.h"

namespace engine::mods {

DiscView OpenDiscView() {
  DiscView view;
  view.game = PortDisc_GameId();
  // A C callback can't capture anything, so the list travels through the user pointer.
  PortDisc_ListFiles([](const char* path, std::uint32_t,
                        void* files) { static_cast<std::vector<std::string>*>(files)->emplace_back(path); },
                     &view.files);
  // An earlier load may have left an overlay, so the disc's original files are read.
  view.read = [](const std::string& path, base::Bytes& out) {
    std::size_t size = 0;
    // The owner frees the content on every way out, after the bytes have been copied. When reading
    // fails, `out` stays as it was.
    const std::unique_ptr<void, decltype(&PortDisc_Free)> content(PortDisc_ReadOriginalFile(path.c_str(), &size),
                                                                  &PortDisc_Free);
    if (!content) return false;
    const auto* const bytes = static_cast<const std::uint8_t*>(content.get());
    out.assign(bytes, bytes + size);
    return true;
  };
  view.read_program = [](base::Bytes& out) {
    std::size_t size = 0;
    const std::uint8_t* const program = PortDisc_Dol(&size);
    if (program == nullptr || size == 0) return false;
    out.assign(program, program + size);
    return true;
  };
  return view;
}

// The entries point at the strings and bytes in `result` instead of copying them, so it must stay
// unchanged while the call reads them.
bool InstallOverlay(const LoadResult& result) {
  std::vector<PortDiscOverlayFile> files;
  for (const Replacement& made : result.replacements) {
    PortDiscOverlayFile& file = files.emplace_back();
    file.path = made.name.c_str();
    // The flag decides, not the size, so a replacement with zero bytes of its own isn't taken for
    // a file on the drive.
    if (!made.has_bytes) file.file = made.file.c_str();
    file.data = made.bytes.data();
    file.size = made.bytes.size();
  }
  if (PortDisc_SetOverlay(files.data(), files.size())) return true;
  PortDisc_SetOverlay(nullptr, 0);
  return false;
}

} // namespace engine::mods

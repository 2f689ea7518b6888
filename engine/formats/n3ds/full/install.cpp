/*
 * Moves the finished files out of the work folder, with the folders for them worked out from the
 * arguments. install handles the entry texts first, then the pictures, and replaces the pack last.
 * A renamed file is gone from the work folder, so a repeated call goes on with those that are
 * left.
 */
#include "engine/formats/n3ds/full/install.h"

#include "base/files.h"
#include "base/folders.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/support/files.h"

namespace n3ds {
namespace {

namespace fs = std::filesystem;

void move_into(const fs::path& folder, const fs::path& file) {
  const fs::path target = folder / file.filename();
  std::error_code error;
  fs::rename(file, target, error);
  // A rename can't cross file systems, so there the bytes are copied instead. The source then
  // stays behind until the work folder is removed.
  if (error == std::errc::cross_device_link) return write_file(target, read_bytes(file));
  if (error) throw fs::filesystem_error("cannot rename", file, target, error);
}

// Moves the files with this extension. Returns how many they were.
std::uint64_t move_files(const fs::path& from, const char* extension, const fs::path& to) {
  if (to.empty() || !base::IsFolder(from)) return 0;
  fs::create_directories(to);
  std::uint64_t count = 0;
  for (const fs::directory_entry& entry : base::ListFolder(from)) {
    if (entry.path().extension() != extension) continue;
    move_into(to, entry);
    ++count;
  }
  return count;
}

std::uint64_t bytes_below(const fs::path& folder) {
  std::uint64_t bytes = 0;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
    std::error_code error;
    const std::uint64_t size = file.file_size(error);
    // A file whose size can't be read adds nothing, so the total may be too small but the
    // installing goes on.
    if (!error) bytes += size;
    return true;
  });
  return bytes;
}

} // namespace

Destinations destinations_of(const FullArgs& args) {
  if (args.gen57_pack.empty()) return {};
  // The entries lie beside the pack's name, also when that is a link to another disk.
  const fs::path pack = base::WithoutTrailingSeparators(fs::absolute(args.gen57_pack).lexically_normal());
  fs::path pictures = args.pictures_out;
  if (pictures.empty() && !args.data_folder.empty()) pictures = fs::path(args.data_folder) / "icons" / "zibbdex";
  // For the pack /data/gen57 the entries go to /data/zibbdex. With a separator left at the end,
  // parent_path would give /data/gen57 and the entries would land inside the pack.
  return {.entries = cmr::resolved(pack.parent_path() / "zibbdex"),
          .pictures = pictures.empty() ? pictures : cmr::resolved(pictures)};
}

Installed install(const FinishedWork& work, const cmr::OutputFolder& pack, const Destinations& destinations) {
  move_files(work.entries, ".txt", destinations.entries);
  const std::uint64_t pictures = move_files(work.pictures, ".png", destinations.pictures);
  pack.replace_with(work.pack);
  return {.bytes = bytes_below(pack.path()), .pictures = pictures};
}

} // namespace n3ds

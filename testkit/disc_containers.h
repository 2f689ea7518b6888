// Puts made-up discs into every container that players keep theirs in.
#pragma once

#include "base/bytes.h"
#include "platform/disc_image/wia_groups.h"

#include <filesystem>

namespace containers {

base::Bytes MakeCiso(base::ByteView disc);
base::Bytes MakeWbfs(base::ByteView disc);
base::Bytes MakeGcz(base::ByteView disc);
base::Bytes MakeTgc(base::ByteView disc);

// Writes the folders "content" and "code" and returns the image's path.
std::filesystem::path WriteNfs(const std::filesystem::path& folder, base::ByteView disc);

struct WiaOptions {
  bool rvz = false;
  disc_image::Packing packing = disc_image::Packing::kNone;
  bool folded = false;              // RVZ only: packs the data in the form that can hold noise
  std::uint64_t partition_data = 0; // the place on a Wii disc where a partition's data begins; it lasts to the end
  std::uint32_t chunk = 2 << 20;
};
base::Bytes MakeWia(base::ByteView disc, const WiaOptions& options);

// Makes the sums right again after a change of the head, the disc record or the partition table.
void SignWia(base::Bytes& image);

enum class WiiForm { kEncrypted, kPlain, kPlainUnmarked, kWithoutHashes };
inline constexpr std::uint64_t kWiiData = 0x70000;

// Makes a Wii disc with the content of a GameCube disc.
base::Bytes MakeWiiDisc(base::Bytes gamecube, WiiForm form, const disc_image::AesBlock& common_key);

} // namespace containers

#include "platform/disc_image/disc_image.h"

#include "base/text.h"
#include "platform/disc_image/internal.h"

#include <algorithm>

namespace disc_image {
namespace {

constexpr std::uint64_t kWiiMarkAt = 0x18;
constexpr std::uint64_t kGameCubeMarkAt = 0x1C;
constexpr std::uint32_t kWiiMark = 0x5D1C9EA3;
constexpr std::uint32_t kGameCubeMark = 0xC2339F3D;

std::string& Reason() {
  thread_local std::string reason;
  return reason;
}

// Appends the further parts of a split image: "x.wbf1" to "x.wbfs", "x.iso.1" to "x.iso". Images too long for the file
// system of a memory card are split like this.
void AppendSplitParts(HostFile& file, const std::string& name) {
  const bool wbfs = base::SameIgnoringCase(std::filesystem::path(name).extension().string(), ".wbfs");
  const std::string stem = wbfs ? name.substr(0, name.size() - 1) : name + ".";
  for (int part = 1; part < 10 && file.Append(stem + std::to_string(part)); ++part) {
  }
}

// Opens a title whose files lie in "content", and its key in "code".
std::optional<Disc> OpenNfsFolder(const std::shared_ptr<HostFile>& file, const std::filesystem::path& path) {
  const std::filesystem::path folder = path.parent_path();
  for (int part = 1; file->Append(folder / base::Fmt("hif_%06d.nfs", part)); ++part) {
  }
  return OpenNfs(file, folder / ".." / "code" / "htk.bin");
}

} // namespace

const std::string& LastError() { return Reason(); }

Failure Fail(std::string reason) {
  Reason() = std::move(reason);
  return {};
}

Failure FailDamaged() { return Fail("the image is damaged"); }

bool IsGameCube(base::ByteView header) { return base::BigEndian(header).U32(kGameCubeMarkAt) == kGameCubeMark; }
bool IsWii(base::ByteView header) { return base::BigEndian(header).U32(kWiiMarkAt) == kWiiMark; }

std::optional<Disc> OpenDisc(const std::filesystem::path& path) {
  const std::shared_ptr<HostFile> file = HostFile::Open(path);
  if (!file) return std::nullopt;
  std::array<std::uint8_t, 0x20> head{};
  const std::span start = std::span(head).first(std::min<std::uint64_t>(head.size(), file->size()));
  if (!file->Read(0, start)) return std::nullopt;

  // Another console's files have the same mark and a smaller number here.
  constexpr std::uint32_t kSmallestCisoBlock = 0x8000;
  switch (base::BigEndian(head).U32(0)) {
  case 0x4349534F: // "CISO"
    if (base::LittleEndian(head).U32(4) >= kSmallestCisoBlock) return OpenCiso(file);
    break;
  case 0x01C00BB1:
    return OpenGcz(file);
  case 0x45474753:
    return OpenNfsFolder(file, path); // "EGGS"
  case 0x52565A01:                    // "RVZ"
  case 0x57494101:
    return OpenWia(file); // "WIA"
  case 0x57424653:        // "WBFS"
    AppendSplitParts(*file, path.string());
    return OpenWbfs(file);
  case 0xAE0F38A2:
    return OpenTgc(file);
  default:
    break;
  }
  if (!IsGameCube(head) && !IsWii(head)) return Fail("not a GameCube or Wii disc image");
  // Only Wii images are split: the smaller console's discs fit everywhere.
  if (IsWii(head)) AppendSplitParts(*file, path.string());
  return Disc{.format = Format::kIso, .content = file, .partitions = {}};
}

} // namespace disc_image

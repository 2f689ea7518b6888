/*
 * Judges a single file meant for one of the game's archives, by its path and its first bytes. The
 * module with the tables is known by its path and gets only the module check. Other files are
 * tested for a script's tag and, if they are large enough, for the size and header of a model.
 */
#include "base/text.h"
#include "engine/formats/rel.h"
#include "engine/formats/rudo.h"
#include "engine/mods/layout.h"
#include "games/zorv/modrules/checks.h"

#include <array>

namespace zorv::modrules {
namespace {

constexpr std::uint64_t kModelMemory = 600 * 1024;

// The game's container for a creature's model, with its animations, around an archive.
constexpr std::uint64_t kPackedModelHeader = 340;
// Smaller files skip the model checks. The limit also keeps the reads at bytes 0 and 26 inside the
// file.
constexpr std::uint64_t kLeastPackedModel = 513;
// This is the place of the count, not the count: the 16-bit number at bytes 26 and 27.
constexpr std::uint64_t kAnimationCount = 26;
constexpr std::uint16_t kAnimations = 12;

void CheckScript(const std::string& path, const base::Bytes& bytes, Report& report) {
  std::array<char, 160> reason{};
  if (Rudo_Validate(bytes.data(), bytes.size(), reason.data(), reason.size())) return;
  report.Problem("script-invalid", path, 0,
                 std::string("this story script is not laid out as the game reads scripts: ") + reason.data() +
                     " (the game switches it off and keeps its own)");
}

bool IsCommonModule(const std::string& path) {
  // Game folder and capitals are dropped first, so games/GQVE01/fsys/common.fsys/common_rel
  // matches as well.
  const std::string name = base::AsciiLower(engine::mods::StripGameFolder(path));
  return name == "fsys/common.fsys/common_rel" || name == "fsys/common.fsys/common_rel.rel";
}

void CheckModule(const std::string& path, const base::Bytes& bytes, Report& report) {
  RelModule module{};
  // Only whether it parses matters here, so the parsed module is freed at once.
  if (Rel_Parse(bytes.data(), bytes.size(), &module)) return Rel_Free(&module);
  report.Problem("module-invalid", path, 0,
                 "this takes the place of the module with the game's tables, but it is no module: the game would not "
                 "start");
}

} // namespace

void CheckStoryFile(const std::string& path, const base::Bytes& bytes, Report& report) {
  const base::BigEndian in(bytes);
  if (IsCommonModule(path)) return CheckModule(path, bytes, report);
  if (in.Text(0, 4) == "TCOD") CheckScript(path, bytes, report);
  if (in.size() < kLeastPackedModel) return;

  const bool is_packed_model = in.U16(kAnimationCount) == kAnimations;
  const std::uint64_t archive_size = in.U32(0);
  const std::string size = "this model is " + std::to_string(in.size() / 1024) + " KB";
  if (is_packed_model && in.size() > kModelMemory) {
    report.Warn("model-too-big", path, 0,
                size + "; the game's model memory holds about 600 KB (the biggest of the game's own is 614,272 bytes): "
                       "make the model smaller (fewer triangles, a smaller picture)");
  }
  // A first number equal to the file's size marks a bare archive, without the packed header. It
  // has the same memory limit.
  if (in.size() == archive_size && in.size() > kModelMemory) {
    report.Warn("model-too-big", path, 0,
                size + "; the game's model memory holds about 600 KB: make the model smaller");
  }
  // The sum has 64 bits, so a size of 0xFFFFFFFF doesn't wrap. With 614,400 bytes, an archive of
  // 614,060 just fits and one of 614,061 is a byte too long. Extra bytes at the end are accepted.
  if (is_packed_model && in.size() < archive_size + kPackedModelHeader) {
    report.Problem("model-invalid", path, 0,
                   "the header of this model says its archive is " + std::to_string(archive_size) +
                       " bytes, but the file is only " + std::to_string(in.size()) + ": it is damaged or cut short");
  }
}

} // namespace zorv::modrules

/*
 * Finds how a pack spells its list of archives, writes a model's line for "tables.txt" and copies
 * a converted model's archive into the pack.
 */
#include "engine/formats/n3ds/packs/model_files.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/support/files.h"

#include <filesystem>

namespace n3ds {

std::string toc_name_in(const std::string& pack_folder) {
  std::string name = kTocName;
  for (const auto& entry : base::ListFolder(std::filesystem::path(pack_folder) / "files")) {
    // The search doesn't stop at a match, so the last one listed wins if a folder holds several
    // spellings.
    if (base::SameIgnoringCase(entry.path().filename().native(), kTocName)) name = entry.path().filename();
  }
  return name;
}

std::string model_line(std::int64_t model_number, std::optional<std::uint32_t> archive_id) {
  const std::string start = "pkx " + std::to_string(model_number);
  // Archive 0 with file 0 is what marks a missing model: number 500 without an archive gives "pkx
  // 500 0 0".
  return start + (archive_id ? base::Fmt(" %u %u", *archive_id, kModelFileId) : " 0 0");
}

void copy_model_archive(const std::string& models_folder, const std::string& archive, const PackFiles& files) {
  if (models_folder.empty()) return;
  const std::string member = "files/" + archive + ".fsys";
  const std::filesystem::path source = std::filesystem::path(models_folder) / "gen57" / member;
  // An archive that isn't there is passed over without an error.
  if (std::filesystem::exists(source)) files.write_bytes(member, read_bytes(source));
}

} // namespace n3ds

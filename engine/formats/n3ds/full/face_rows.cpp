/*
 * Selects the Gen 4 species that need a face drawn, and after the drawing writes the pictures'
 * paths into the species rows of the packs. add_gen4_species fills the extra species in FacesArgs,
 * and name_gen4_faces later changes the rows of just those, so both must get the same object with
 * the drawing between them. A row gets a face only where the picture exists in the pack. The Gen 4
 * list of faces is copied last, behind a flush.
 */
#include "engine/formats/n3ds/full/face_rows.h"
#include "engine/formats/cmr/drive_failed.h"

#include "base/text.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/n3ds/full/stamps.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/languages.h"
#include "engine/formats/n3ds/support/files.h"

#include <optional>
#include <span>

namespace n3ds {
namespace {

namespace fs = std::filesystem;
using cmr::Json;

constexpr char kGen4SpeciesFile[] = "data/02_species.json";
// A Gen 4 species without a model of its own has this one.
constexpr int kNoOwnModel = 418;

// The span points into species_file itself, so a change to a row changes the file's tree, and the
// tree must outlive the span. Without "add" or "vorling" it is empty and the callers' loops do
// nothing.
std::span<std::pair<std::string, Json>> rows_of(Json& species_file) {
  Json* const add = species_file.find("add");
  Json* const rows = add != nullptr ? add->find("vorling") : nullptr;
  if (rows == nullptr) return {};
  return rows->members;
}

std::optional<int> number_in(const Json& row, std::string_view key) {
  const Json* const member = row.find(key);
  return member != nullptr ? std::optional(static_cast<int>(member->integer)) : std::nullopt;
}

// A description that doesn't name its source counts as not from a handheld, and add_gen4_species
// then leaves the pack alone.
bool is_from_handheld(const fs::path& gen4_pack) {
  const Json description = read_record(gen4_pack / cmr::kGen4PackWork.file);
  const Json* const source = description.find("generated_from");
  return source != nullptr && text_of(*source).starts_with("CTR-P-");
}

// Gives the model numbers by national number.
std::map<int, int> own_model_numbers(const fs::path& gen4_pack) {
  Json file = read_json(gen4_pack / kGen4SpeciesFile);
  std::map<int, int> numbers;
  for (const auto& [name, row] : rows_of(file)) {
    // A row with numVorling 400 and pkxDataId 500 gives numbers[400] = 500; with pkxDataId 418 it
    // gives nothing. If two rows share a national number, the later one wins.
    const std::optional<int> nat = number_in(row, "numVorling"), model = number_in(row, "pkxDataId");
    if (nat && model && *model != kNoOwnModel) numbers[*nat] = *model;
  }
  return numbers;
}

// Works on its own copy of `faces`. The caller assigns the result only when this returns, so an
// exception halfway leaves the caller's object without half of the species.
FacesArgs with_gen4_species(FacesArgs faces, const Plan& plan) {
  const std::map<int, int> models = own_model_numbers(faces.gen4_pack);
  for (const PlanItem& item : plan.items) {
    if (item.pack != "gen4" || item.nat == cmr::kFinishedSpecies || !item.skip_reason.empty()) continue;
    const fs::path archive = fs::path(faces.gen4_pack) / "files" / ("pkx_g4_" + item.label + ".fsys");
    // Both are needed: a row that names a model of its own, and the archive with that model. The
    // label "0400" leads to files/pkx_g4_0400.fsys.
    if (!models.contains(item.nat) || !fs::exists(archive)) continue;
    faces.extra[item.nat] = {archive, models.at(item.nat)};
    faces.groups[item.nat] = item.group;
    faces.species.insert(item.nat);
  }
  faces.gen4_faces = faces.gen4_pack;
  return faces;
}

// Names the faces in the rows of these species, where the pack has the picture. Returns how many rows that are.
int name_faces(Json& species_file, const auto& species, const fs::path& pack) {
  int count = 0;
  for (auto& [name, row] : rows_of(species_file)) {
    const std::optional<int> nat = number_in(row, "numVorling");
    // A species whose picture was not drawn is passed over here and keeps the face that its row
    // had before.
    if (!nat || !species.contains(*nat) || !fs::exists(pack / face_member(*nat))) continue;
    row.set("face", face_member(*nat));
    ++count;
  }
  return count;
}

void name_gen4_rows(const FacesArgs& faces) {
  const fs::path path = fs::path(faces.gen4_pack) / kGen4SpeciesFile;
  try {
    const std::string text = read_text(path);
    Json file = Json::parse(text);
    // cmr_models chooses its own line ends.
    const bool crlf = text.find('\r') != text.npos;
    // The unchanged tree is written out and compared with the text that was read. If they differ,
    // for instance through other indentation, a rewrite would change more than the faces, so
    // nothing is written.
    if (record_text(file, crlf) != text) {
      return faces.log("Gen 4 faces: the species file does not read back as it is (left alone: the species keep their "
                       "stand-ins' faces)");
    }
    const int count = name_faces(file, faces.extra, faces.gen4_pack);
    write_file(path, record_text(file, crlf));
    faces.log(base::Fmt("Gen 4 faces: %d species rows point at their own face", count));
  } catch (const cmr::DriveFailed&) {
    // Trouble with the drive goes on to the caller, so that name_gen4_faces stops before it writes
    // the list. Other failures are only logged.
    throw;
  } catch (const std::exception& failure) {
    faces.log(base::Fmt("Gen 4 faces: species file not changed (%s)", failure.what()));
  }
}

} // namespace

void add_gen4_species(FacesArgs& faces, const Plan& plan) {
  if (!is_from_handheld(faces.gen4_pack)) return;
  try {
    faces = with_gen4_species(faces, plan);
    faces.log(base::Fmt("Gen 4 faces: %zu species to draw", faces.extra.size()));
  } catch (const std::exception& failure) {
    faces.log(base::Fmt("Gen 4 faces: not drawn (%s)", failure.what()));
  }
}

void name_gen4_faces(const FacesArgs& faces) {
  if (faces.extra.empty()) return;
  name_gen4_rows(faces);
  // The changed rows must have reached the disk before the list is written, or after a power cut
  // the list could vouch for rows that were lost.
  cmr::flush_folder(faces.gen4_pack);
  // This list says that the faces are there. If a power cut takes it, they are drawn again.
  write_file(fs::path(faces.gen4_pack) / kGen4FaceList, read_text(fs::path(faces.work) / kGen4FaceList));
}

void name_gen57_faces(const FacesArgs& faces) {
  const PackFiles files{faces.pack, faces.crlf};
  // Each language has its own copy of the species file, so the same path is written into every one
  // of them.
  for (const char* language : kLangs) {
    const std::string member = data_folder_of(language) + "/02_species.json";
    Json file = read_json(faces.pack + "/" + member);
    name_faces(file, faces.species, faces.pack);
    files.write(member, file.dump(1, false));
  }
}

} // namespace n3ds

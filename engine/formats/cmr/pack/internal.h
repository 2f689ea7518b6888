// The steps of the pack's build: from the new creatures to the texts and archives that tell the game about them.
#pragma once

#include "engine/formats/cmr/json/json.h"
#include "engine/formats/cmr/media/cries.h"
#include "engine/formats/cmr/media/faces.h"
#include "engine/formats/cmr/rows/file_form.h"
#include "engine/formats/cmr/rows/species.h"
#include "engine/formats/cmr/support/records.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace cmr::gen4 {

// What the source has for the creatures.
struct Media {
  std::vector<CryOut> cries;
  std::vector<FaceOut> faces;
  std::vector<IconOut> icons;
};

// A model or a cry, and how many of its kind the rows before it have.
template <typename Thing>
struct Counted {
  int index = 0;
  const Thing* thing = nullptr;

  explicit operator bool() const { return thing != nullptr; }
  const Thing* operator->() const { return thing; }
};
using PkxRef = Counted<PackModel>;
using CryRef = Counted<CryOut>;

// A species row with what it gets, which lies in the models and the `Media` that this was made from.
struct Creature : SpeciesRec {
  bool is_new() const { return row > kLastSpeciesRow; }

  PkxRef pkx{};
  CryRef cry{};
  const FaceOut* face = nullptr;
  const IconOut* icon = nullptr;
};

// The creatures in the order of their rows.
using Creatures = std::vector<Creature>;

// Joins each row with its model and media, and gives it a key. Throws `Fail` when two have the same key. `models` goes
// by the models' names.
Creatures gather_creatures(const std::vector<SpeciesRec>& rows, const std::map<std::string, const PackModel*>& models,
                           const Media& media);
std::vector<const Creature*> by_national_number(const Creatures& creatures);
std::map<int, std::string> keys_by_species(const Creatures& creatures);

struct SpeciesDocument {
  Json json;                   // the content of "02_species.json"
  std::string evolution_lines; // for evolutions that name an item, which a species row can't do
};
SpeciesDocument species_document(const Creatures& creatures, const SpeciesSet& species, const PackContent& content);

// `flag_row` is the game's species row whose flags the new ones start from.
std::string tables_text(const Creatures& creatures, base::ByteView flag_row,
                        const std::vector<std::string>& item_lines);
std::string evolutions_text(const Creatures& creatures, const EvolutionWords& words,
                            const std::string& evolution_lines);
std::string randomizer_text(const Creatures& creatures);

struct SpotFiles {
  Json odds;        // the content of "spots.json"
  std::string rows; // the content of "spots_tables.txt"
};
SpotFiles spot_files(const Creatures& creatures, const std::vector<SpotTable>& spots);

// The disc's files that the pack extends.
inline constexpr char kArchiveList[] = "Jnfsys.toc";
inline constexpr char kCryArchive[] = "stm_se_nakigoe_archive.fsys";
inline constexpr char kFaceArchive[] = "zibb_face.fsys";
inline constexpr char kIconArchive[] = "zibb_dance.fsys";

// These take the disc's file and return the pack's.
base::Bytes with_models(base::ByteView archive_list, const Creatures& creatures);
base::Bytes with_cries(base::ByteView archive, const Creatures& creatures);
base::Bytes with_faces(base::ByteView archive, const Creatures& creatures);
base::Bytes with_icons(base::ByteView archive, const Creatures& creatures);

// The name lacks its ".fsys".
inline std::string model_archive_name(const PackModel& model) { return "pkx_g4_" + model.name; }
base::Bytes model_archive(const PkxRef& model);

} // namespace cmr::gen4

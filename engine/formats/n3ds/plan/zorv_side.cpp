#include "engine/formats/n3ds/plan/zorv_side.h"

#include "base/text.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/species_table.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/fail.h"
#include "platform/disc/dol.h"

#include <algorithm>

namespace n3ds {
namespace {

constexpr int kLastGen3Species = 386;

// Each row begins with the id of a model's archive.
constexpr std::uint32_t kModelTableAddress = 0x8040D0A8, kModelRows = 419, kModelRowSize = 8;
constexpr std::uint64_t kArchiveId = 8;
constexpr std::size_t kDolHeaderSize = 0x100;

base::Bytes read_model_table(const cmr::DiscSource& disc) {
  const std::optional<base::Bytes> dol = disc.dol();
  if (!dol) throw Fail("this disc source cannot give main.dol");
  if (dol->empty()) throw Fail("the ZORV image has no main.dol");
  if (dol->size() < kDolHeaderSize) throw Fail("a file of the ZORV image is too short");
  base::Bytes table(kModelRows * kModelRowSize);
  if (PortDol_Read(dol->data(), dol->size(), kModelTableAddress, table.data(), kModelRows * kModelRowSize))
    return table;
  throw Fail("main.dol of the ZORV image does not hold the model table");
}

// The name becomes that of a folder in the models mod.
bool is_model_archive(const std::string& name) {
  const std::string lower = base::AsciiLower(name);
  return lower.starts_with("pkx_") && lower.ends_with(".fsys") && cmr::is_plain_file_name(name);
}

std::map<std::uint32_t, ZorvModel> models_by_archive_id(const cmr::DiscSource& disc,
                                                        std::vector<std::string>& passed_over) {
  std::map<std::uint32_t, ZorvModel> models;
  for (const std::string& name : disc.sorted_names()) {
    if (!is_model_archive(name)) continue;
    try {
      cmr::read_disc_file(disc, name, [&](base::ByteView archive) {
        const std::vector<cmr::FsysEntry> members = cmr::fsys_entries(archive);
        const auto model = std::ranges::find(members, cmr::kModelKind, &cmr::FsysEntry::kind);
        if (model == members.end()) return;
        models[cmr::be32(archive, kArchiveId)] = {name, static_cast<int>(model->index), model->name};
      });
    } catch (const cmr::DamagedSource& damage) {
      passed_over.emplace_back(damage.what());
    }
  }
  return models;
}

} // namespace

std::unique_ptr<cmr::DiscSource> open_iso(const std::string& path) {
  return cmr::open_disc_image(path, "the ZORV image has no file ");
}

ZorvSide::ZorvSide(const cmr::DiscSource& disc) : disc_(disc) {
  const cmr::SpeciesTable species = cmr::read_species_table(disc);
  const base::Bytes model_table = read_model_table(disc);
  const std::map<std::uint32_t, ZorvModel> archives = models_by_archive_id(disc, passed_over);

  namespace field = cmr::species_row;
  for (int number = 1; number <= cmr::kLastSpeciesRow; ++number) {
    const base::BigEndian row = species.row(number);
    if (row.size() < field::kSize) break;
    const int nat = row.U16(field::kNational);
    const std::uint32_t model = row.U32(field::kModel);
    const bool is_species = (nat >= 1 && nat <= kLastGen3Species) || nat == cmr::kFinishedSpecies;
    if (!is_species || model >= kModelRows) continue;
    const auto archive = archives.find(cmr::be32(model_table, model * kModelRowSize));
    if (archive != archives.end()) models.try_emplace(nat, archive->second);
  }
}

base::Bytes ZorvSide::pkx_of(int national) const {
  const auto found = models.find(national);
  if (found == models.end()) throw Fail("ZORV has no model of species " + std::to_string(national));
  const ZorvModel& model = found->second;
  const base::Bytes archive = disc_.read(model.archive);
  base::Bytes pkx;
  cmr::use_disc_file(disc_, model.archive, [&] {
    const std::vector<cmr::FsysEntry> members = cmr::fsys_entries(archive);
    const auto member = std::ranges::find(members, static_cast<std::uint32_t>(model.member), &cmr::FsysEntry::index);
    if (member == members.end()) throw Fail("ZORV's archive " + model.archive + " lost its model");
    pkx = cmr::fsys_extract(archive, *member);
  });
  return pkx;
}

} // namespace n3ds

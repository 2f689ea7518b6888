// Decides which converted models join the pack. A species without one keeps the model of its stand-in.
#include "base/hash.h"
#include "base/text.h"
#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/n3ds/convert/convert.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/packs/model_files.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <cinttypes>
#include <utility>

namespace n3ds::gen57 {
namespace {

// Builds the name from the species' item name: 650 gives "pkx_n3_650". The copied file and the
// entry in the table of contents both use it, so they can't drift apart.
std::string archive_name(int nat) { return "pkx_" + species_item_name(nat); }

// Files a report for the species in any case, but adds it to `kept` only if the result has no
// "error" and its size is within the cap. A result without a "size" is kept.
void vet(int nat, const cmr::Json& result, Models& models) {
  cmr::Json& report = models.reports[nat] = result;
  if (result.find("error")) return;
  const cmr::Json* size = result.find("size");
  // Compares a signed number with an unsigned one without converting either. The cap itself still
  // fits: 614400 bytes are kept, 614401 are left out.
  if (size && std::cmp_greater(size->integer, kLargestModelFile)) {
    report.set("left_out", base::Fmt("over the %zu-byte file cap (%" PRId64 " bytes): stand-in model",
                                     kLargestModelFile, size->integer));
  } else {
    models.kept.push_back(nat);
  }
}

// Lists the archives in the order of `kept`, with the cry archive behind them.
std::vector<cmr::ListedArchive> new_archives(const std::vector<int>& kept, bool with_cries) {
  std::vector<cmr::ListedArchive> archives;
  for (const int nat : kept) archives.emplace_back(gen57_archive_id(nat), archive_name(nat));
  if (with_cries) archives.emplace_back(kGen57CryArchive, kCryArchiveName);
  return archives;
}

// Writes lines for all species, also those that the run leaves out: the model table has no gaps.
std::vector<std::string> model_lines(const std::vector<int>& kept) {
  std::vector<std::string> lines;
  for (int nat = kFirstGen57Species; nat <= kLastGen57Species; ++nat) {
    std::optional<std::uint32_t> archive;
    // The search needs `kept` in ascending order. It is, because `vet` is called along
    // `build.species`, which ascends.
    if (std::ranges::binary_search(kept, nat)) archive = gen57_archive_id(nat);
    lines.push_back(model_line(gen57_model_number(nat), archive));
  }
  return lines;
}

} // namespace

// If no models were made, there are no reports and `kept` stays empty, so each line of the model
// table is written without an archive, even if `results.by_nat` holds something.
Models add_models(const Build& build, const ModelResults& results, const std::string& toc_name) {
  const DataOptions& options = build.options;
  Models models;
  if (results.models_made) {
    for (const int nat : build.species) {
      if (results.by_nat.contains(nat)) vet(nat, results.by_nat.at(nat), models);
      copy_model_archive(options.models, archive_name(nat), build.files);
    }
  }
  for (const auto& [nat, report] : models.reports) {
    build.files.write("reports/" + std::to_string(nat) + ".json", report.dump(-1, true));
  }

  // The new table of contents extends the Gen 4 pack's, so it lists that pack's archives too. The
  // old one is read under the name it has there, and the new one is written as `toc_name`.
  const base::Bytes gen4_toc = read_bytes(options.gen4_pack + "/files/" + toc_name_in(options.gen4_pack));
  build.files.write_bytes("files/" + toc_name,
                          cmr::pack_extend_toc(gen4_toc, new_archives(models.kept, options.cries)));
  // The hash is of the Gen 4 bytes as read, before anything is added, so it tells which Gen 4 pack
  // this one was built on.
  models.gen4_toc_hash = base::Fnv1a(base::kFnvStandardStart, gen4_toc);
  models.table_lines = model_lines(models.kept);
  return models;
}

} // namespace n3ds::gen57

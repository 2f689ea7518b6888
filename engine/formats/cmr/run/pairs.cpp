#include "engine/formats/cmr/run/pairs.h"

#include "base/text.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/source/fsys_members.h"
#include "engine/formats/cmr/source/names.h"

#include <map>
#include <set>

namespace cmr {
namespace {

struct ZorvModel {
  std::string pkx_archive;
  int pkx_index = 0;
  SharedBytes bytes;
};

bool is_model_archive(std::string_view name) { return name.starts_with("pkx_") && name.ends_with(".fsys"); }

// All models stay in memory at once, so together they may unpack to no more than the disc's size explains.
Allowance allowance_for(const DiscSource& source) {
  std::uint64_t bytes = 0;
  for (const auto& [name, size] : source.files()) {
    if (is_model_archive(base::AsciiLower(name))) bytes += size;
  }
  return Allowance(bytes);
}

SharedBytes extract(base::ByteView archive, const FsysEntry& entry, Allowance& allowance) {
  SharedBytes bytes = std::make_shared<base::Bytes>(fsys_extract(archive, entry));
  allowance.draw(bytes->size());
  return bytes;
}

std::map<std::string, ZorvModel> read_game_models(const DiscSource& source) {
  Allowance allowance = allowance_for(source);
  std::map<std::string, ZorvModel> models;
  for (const std::string& file : source.sorted_names()) {
    // The archive's name becomes that of a folder in the mod.
    if (!is_model_archive(base::AsciiLower(file)) || !stays_below(file)) continue;
    const base::Bytes archive = source.read(file);
    for (const FsysEntry& entry : fsys_entries(archive)) {
      if (entry.kind != kModelKind) continue;
      models[entry.name] = {file, static_cast<int>(entry.index), extract(archive, entry, allowance)};
    }
  }
  return models;
}

// That of its first skeleton.
std::optional<std::string_view> model_name(base::ByteView sdr) {
  constexpr std::uint64_t kSkeletonList = 8;
  const std::uint32_t skeleton = be32(sdr, be32(sdr, kSkeletonList));
  return CheckedBigEndian(sdr, buffer_too_short).text(be32(sdr, skeleton));
}

} // namespace

std::vector<PairRow> read_pairs(const DiscSource& cmr_source, const DiscSource& zorv_source,
                                std::vector<PairRow>* all) {
  const std::map<std::string, ZorvModel> game_models = read_game_models(zorv_source);

  Allowance allowance = allowance_for(cmr_source);
  std::vector<PairRow> pairs;
  std::set<std::string> paired;
  for (const std::string& file : cmr_source.sorted_names()) {
    if (!is_model_archive(file)) continue;
    const base::Bytes archive = cmr_source.read(file);
    const std::vector<FsysEntry> entries = fsys_entries(archive);
    if (entries.empty()) continue;
    PairRow row = {.sdr = extract(archive, entries.front(), allowance), .sdr_archive = file};
    const std::optional<std::string_view> name = model_name(*row.sdr);
    if (!name) continue;

    row.name = *name;
    if (const auto own = game_models.find(row.name); own != game_models.end()) {
      row.pkx = own->second.bytes;
      row.pkx_archive = own->second.pkx_archive;
      row.pkx_index = own->second.pkx_index;
      if (paired.insert(row.name).second) pairs.push_back(row);
    }
    if (all) all->push_back(std::move(row));
  }
  return pairs;
}

} // namespace cmr

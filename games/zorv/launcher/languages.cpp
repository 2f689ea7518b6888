#include "games/zorv/launcher/languages.h"
#include "engine/mods/manifest.h"
#include "games/zorv/launcher/extra_sources.h"
#include "games/zorv/settings/zorv_settings.h"
#include "launcher/extra/converters.h"

namespace zorv::languages {
namespace {

// As the Extra assets page judges it.
bool IsMade(const std::filesystem::path& folder, const char* source_id) {
  engine::mods::Manifest manifest;
  std::string unused;
  return engine::mods::ReadManifest(folder / "extra_assets" / source_id, manifest, unused) &&
         manifest.id == launcher::extra::FindSource(ExtraSources(), source_id)->mod_id;
}

} // namespace

Pack ReadPack(const std::filesystem::path& folder) {
  Pack pack;
  if (IsMade(folder, "languages")) pack.ids.insert({"ge", "fr", "it", "sp"});
  if (IsMade(folder, "languages_jp")) pack.ids.insert("jp");
  return pack;
}

std::vector<launcher::Labelled> Available(const Pack& pack) {
  std::vector<launcher::Labelled> available;
  for (const auto& [id, name] : zorv_settings::LanguageChoices()) {
    if (available.empty() || pack.Has(id)) available.push_back({id, name});
  }
  return available;
}

} // namespace zorv::languages

/*
 * Turns the extra assets that have been made into the set of languages that the player can choose;
 * the European pack adds four at once, the Japanese one adds its own.
 */
#include "games/zorv/launcher/languages.h"
#include "games/zorv/launcher/extra_sources.h"
#include "games/zorv/launcher/run_mode.h"
#include "games/zorv/settings/zorv_settings.h"
#include "launcher/extra/converters.h"

namespace zorv::languages {
namespace {

// The result is dereferenced unchecked, so `id` must be one that ExtraSources lists.
const launcher::GameInfo::ExtraSource& SourceOf(const char* id) {
  return *launcher::extra::FindSource(ExtraSources(), id);
}

} // namespace

Pack ReadPack(const std::filesystem::path& folder) {
  Pack pack;
  if (IsMade(folder, SourceOf("languages"))) pack.ids.insert({"ge", "fr", "it", "sp"});
  if (IsMade(folder, SourceOf("languages_jp"))) pack.ids.insert("jp");
  return pack;
}

bool CanBeMade() { return zorv::CanBeMade(SourceOf("languages"), GameProgram().parent_path()); }

std::vector<launcher::Labelled> Available(const Pack& pack) {
  std::vector<launcher::Labelled> available;
  for (const auto& [id, name] : zorv_settings::LanguageChoices()) {
    // The first choice gets in whatever the pack holds, so the list starts with it even for an
    // empty pack.
    if (available.empty() || pack.Has(id)) available.push_back({id, name});
  }
  return available;
}

} // namespace zorv::languages

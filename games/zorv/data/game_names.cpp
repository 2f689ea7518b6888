#include "games/zorv/data/game_names.h"

namespace zorv {
namespace {

std::map<std::uint32_t, std::string> ListOf(const engine::mods::DataCatalog& catalog, std::string_view list) {
  std::map<std::uint32_t, std::string> names;
  const engine::mods::NameList* const found = catalog.FindList(list);
  if (found == nullptr) return names;
  for (const engine::mods::NameList::Entry& entry : found->entries) names.emplace(entry.number, entry.name);
  return names;
}

} // namespace

GameNames NamesIn(const engine::mods::DataCatalog& catalog) {
  return {.species = ListOf(catalog, "species"), .items = ListOf(catalog, "item")};
}

} // namespace zorv

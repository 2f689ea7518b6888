/*
 * Copies the name lists of a data catalog into maps by number, so that later lookups don't need
 * the catalog.
 */
#include "games/zorv/data/game_names.h"

namespace zorv {
namespace {

GameNames::List ListOf(const engine::mods::DataCatalog& catalog, std::string_view list) {
  GameNames::List names;
  const engine::mods::NameList* const found = catalog.FindList(list);
  // A list that the catalog lacks becomes an empty map, and lookups in it give an empty text.
  if (found == nullptr) return names;
  // The first name stays when a number occurs twice.
  for (const engine::mods::NameList::Entry& entry : found->entries) names.emplace(entry.number, entry.name);
  return names;
}

} // namespace

std::string GameNames::Find(const List& list, std::uint32_t number) {
  const auto found = list.find(number);
  return found == list.end() ? "" : found->second;
}

GameNames NamesIn(const engine::mods::DataCatalog& catalog) {
  return {.species = ListOf(catalog, "species"),
          .items = ListOf(catalog, "item"),
          .moves = ListOf(catalog, "move"),
          .natures = ListOf(catalog, "nature"),
          .abilities = ListOf(catalog, "ability")};
}

} // namespace zorv

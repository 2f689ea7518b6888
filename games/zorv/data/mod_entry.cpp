/*
 * Turns the placeholder numbers in a mod's compiled script into the numbers of the rows that mods
 * added. CheckModEntry lets other file types through, refuses a script that doesn't validate, then
 * takes kNamedRows table by table: PlaceholdersFor collects the pairs of placeholder and row
 * number, and Rudo_ReplaceInts applies them to the bytes in place.
 */
#include "games/zorv/data/catalog.h"

#include "base/text.h"
#include "engine/formats/rudo.h"
#include "engine/i18n/i18n.h"

#include <cstdio>

namespace zorv::data {
namespace {

using engine::mods::AddedRow;

constexpr int kScript = 7; // the type of compiled scripts
constexpr std::string_view kSongPrefix = "song:";

struct NamedRows {
  const char* table;
  std::uint32_t (*placeholder)(const char* name);
};
// Rows added to a table that isn't listed here can't be reached from a script by name or label.
constexpr NamedRows kNamedRows[] = {
    {"flag_data", Rudo_FlagPlaceholder},
    {"floordata", Rudo_FloorPlaceholder},
    {"fight_encount_data", Rudo_BattlePlaceholder},
    {"item_data_prime", Rudo_ItemPlaceholder},
    {"vorling_data", Rudo_SpeciesPlaceholder},
    {"snd_data", Rudo_SongPlaceholder},
};

// from[i] becomes to[i]. Add keeps both equally long, which matters because Rudo_ReplaceInts gets
// a single length for the two.
struct Replacement {
  std::vector<std::uint32_t> from;
  std::vector<std::uint32_t> to;

  void Add(std::uint32_t placeholder, std::uint32_t number) {
    from.push_back(placeholder);
    to.push_back(number);
  }
};

// A script calls the rows of its own mod by their names, and those of any mod by their labels.
Replacement PlaceholdersFor(const std::string& mod, const std::vector<AddedRow>& rows, const NamedRows& named) {
  Replacement replacement;
  for (const AddedRow& row : rows) {
    if (row.table != named.table) continue;
    const bool is_song = row.name.starts_with(kSongPrefix);
    // A row named "song:forest" answers to "forest" in scripts. Labels are taken whole, prefix
    // included.
    const std::string name = is_song ? row.name.substr(kSongPrefix.size()) : row.name;
    // A labelled row of the script's own mod gives two pairs with the same number. A row of
    // another mod without a label gives none, so two mods can use the same name.
    if (row.mod == mod) replacement.Add(named.placeholder(name.c_str()), row.id);
    if (!row.label.empty()) replacement.Add(named.placeholder(row.label.c_str()), row.id);
  }
  return replacement;
}

} // namespace

bool CheckModEntry(int file_type, const std::string& mod, base::Bytes& content, const std::vector<AddedRow>& rows,
                   std::string& error) {
  if (file_type != kScript) return true;
  char reason[512] = "";
  if (!Rudo_Validate(content.data(), content.size(), reason, sizeof reason)) {
    error = base::Fmt(engine::i18n::Tr("it is not a valid script: %s"), reason);
    return false;
  }
  for (const NamedRows& named : kNamedRows) {
    const Replacement numbers = PlaceholdersFor(mod, rows, named);
    const std::size_t count =
        Rudo_ReplaceInts(content.data(), content.size(), numbers.from.data(), numbers.to.data(), numbers.from.size());
    if (count > 0) {
      std::fprintf(stderr, "[mods] a script of %s uses %zu number(s) of rows added to %s\n", mod.c_str(), count,
                   named.table);
    }
  }
  return true;
}

} // namespace zorv::data

// Writes the data files that add the forms and their items to the game's tables, one set for each language.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/forms/internal.h"
#include "engine/formats/n3ds/packs/languages.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <algorithm>
#include <filesystem>

namespace n3ds::forms {
namespace {

using cmr::Json;
using cmr::list_at;

// The number of the species that the memories' descriptions name as their holder.
constexpr int kSpeciesWithMemories = 773;

// Leaves the flags of `write` at their defaults, so in the CR LF form these files get CR LF,
// unlike "forms.txt".
void write_additions(const Build& build, const std::string& member, const std::string& note, Json additions) {
  Json document;
  document.set("_note", note);
  document.set("add", std::move(additions));
  build.files.write(member, document.dump(1, false));
}

void write_items(const Build& build, const std::string& member, const std::string& note, Json items) {
  Json additions;
  additions.set("items", std::move(items));
  write_additions(build, member, note, std::move(additions));
}

// A regional form evolves into the regional form, where the dump says so.
void name_evolutions(Json& row, Nuvo& dump, const Prep& form) {
  // The row's kinds and the dump's evolutions are matched by position. A kind of 0 ends the used
  // slots: with the kinds 4, 4, 0 and three evolutions, the first two slots get a name and the
  // third stays as it is.
  const std::vector<int> kinds = ints_of(jget(row, "sinka.kind"));
  const std::vector<EvoRec> evolutions = dump.evolutions(form.record);
  for (std::size_t k = 0; k < std::min(evolutions.size(), kinds.size()) && kinds[k] != 0; ++k) {
    const EvoRec& evolution = evolutions[k];
    const std::string& target = dump.line("en", kSpeciesNames, evolution.species);
    // Both halves are needed: a regional form whose evolution has form 0 points to the plain
    // species, and so does a form of another kind whatever the dump says.
    const bool is_regional = evolution.form != 0 && form.kind == kRegional;
    // The target is a row's key, which is the same in every language, so it is built from the
    // English name and not from the language being written.
    list_at(row.member("sinka.vorlingDataId").items, k) =
        is_regional ? form_key(target, kRegional, evolution.form, evolution.species, "") : target;
  }
}

// mega_letter brings its own space, so a species "ABC" with two mega forms becomes "MEGA ABC X" or
// "MEGA ABC Y". A regional form shows the plain name of its species.
std::string shown_name(Nuvo& dump, const std::string& language, const Prep& form) {
  const std::string name = shown(dump.line(language, kSpeciesNames, form.nat));
  if (form.kind == kPrimal) return "PRIMAL " + name;
  if (form.kind == kMega) return "MEGA " + name + std::string(mega_letter(form.nat, form.form));
  return name;
}

Json species_row(Nuvo& dump, const std::string& language, const Prep& form) {
  // Works on a copy, because the form's row serves as the start for every language.
  Json row = form.row;
  name_evolutions(row, dump, form);
  Json& text = row.member("text");
  text.set("name", shown_name(dump, language, form));
  text.set("typeName", shown_category(dump.line(language, kSpeciesKinds, form.nat)));
  return row;
}

// Makes the part that all new items share: the game's item to start from, and the two texts.
// Callers add a coupon or a price where the item has one.
Json item_row(const Build& build, Json name, Json description) {
  Json row;
  row.set("copy", build.stones.copy);
  Json& text = row.member("text");
  text.set("name", std::move(name));
  text.set("doc", std::move(description));
  return row;
}

// `texts` has a name and a description for each language.
Json listed_item_row(const Build& build, const Json& texts, const std::string& language, Json coupon) {
  const std::vector<Json>& pair = jget(texts, language).items;
  // Has to come before the two elements are read by position.
  require_elements(pair.size(), 2, "gen57_forms.json", "an item's text in the language " + language);
  Json row = item_row(build, pair[0], pair[1]);
  row.set("coupon", std::move(coupon));
  return row;
}

Json form_item_row(const Build& build, const std::string& language, const ItemRow& item) {
  // The charm goes first because kCharm is -1, which is no line of the dump's item names. Its
  // texts come from the settings instead.
  if (item.item == kCharm) {
    return listed_item_row(build, jget(build.settings, "charm_doc"), language, build.stones.charm_coupon);
  }
  const std::string pattern = text_of(jget(jget(build.settings, "stone_doc"), language));
  const std::string species = shown(build.dump.line(language, kSpeciesNames, item.species));
  // Name, species and pattern are all in the language asked for, with each "{S}" of the pattern
  // giving way to the species' name.
  Json row =
      item_row(build, shown(build.dump.line(language, kItemNames, item.item)), replace_all(pattern, "{S}", species));
  // A price of 0 means that the list of forms gave none, so the member is left out rather than
  // written as 0. The coupon doesn't depend on it, and an orb gets neither.
  if (item.is_stone && build.stones.price != 0) row.set("price", build.stones.price);
  if (item.is_stone) row.set("coupon", build.stones.stone_coupon);
  return row;
}

// The texts are English whatever the folder's language. A type "Fire" gives the key "Fire Memory"
// and the shown name "FIRE MEMORY"; the key has to match the one in "forms.txt".
Json memory_rows(const Build& build, const Json& patch) {
  const std::string& holder = build.dump.line("en", kSpeciesNames, kSpeciesWithMemories);
  // Starts as an object, so that an empty list of memories still gives an object and not null.
  Json rows = Json::object();
  for (const Json& memory : jget(patch, "memories").items) {
    const std::string type = text_of(memory);
    Json row =
        item_row(build, upper_str(type) + " MEMORY", "Held by " + holder + ":{00}its type changes{00}to " + type + ".");
    row.set("coupon", jget(patch, "memory_coupon"));
    rows.set(memory_item(type), std::move(row));
  }
  return rows;
}

// Compares whole parts of the path, so "a/../b" is refused although it ends up inside, while
// "a..b" passes. An empty path is refused because it would mean the pack's root.
bool leaves_its_folder(const std::filesystem::path& member) {
  return member.empty() || member.is_absolute() || std::ranges::count(member, "..") > 0;
}

} // namespace

void write_language_files(const Build& build, const std::vector<Prep>& forms, const std::vector<ItemRow>& items) {
  for (std::size_t i = 0; i < kLangs.size(); ++i) {
    // kLangs and kDumpLang run side by side: the same index has to mean the same language in both,
    // one naming the pack's folder and the other the dump's texts.
    const std::string language = kDumpLang[i];
    Json additions;
    // "items" comes into being with the first item, so without items the document has no such
    // member, whereas "vorling" is there even when it stays empty.
    for (const ItemRow& item : items) additions.member("items").set(item.name, form_item_row(build, language, item));
    Json& species = additions.member("vorling");
    for (const Prep& form : forms) species.set(form.name, species_row(build.dump, language, form));
    write_additions(build, data_folder_of(kLangs[i]) + "/03_forms.json",
                    "Made by nuvo_models from the player's own dump: this is game data, never kept in the repository.",
                    std::move(additions));
  }
}

void write_patch_files(const Build& build) {
  const Json& patch = jget(build.tables, "patch");
  for (const auto& [folder, language] : jget(patch, "folders").members) {
    // Comes before the folder is looked up or written to. It throws at the first bad entry, so
    // folders listed ahead of it already have their files.
    if (leaves_its_folder(folder)) {
      throw Fail("a patch folder lies outside the pack: " + folder + in_file(patch.file));
    }
    // A pack needn't have every folder that the table lists; one that it lacks is passed over and
    // not made.
    if (!std::filesystem::is_directory(build.path_of(folder))) continue;
    Json items;
    items.set(kPatchItem, listed_item_row(build, jget(patch, "doc"), text_of(language), jget(patch, "coupon")));
    write_items(build, folder + "/04_ability_patch.json",
                std::string("Made by nuvo_models: the ") + kPatchItem + " (0.7.1). Its price is a placeholder.",
                std::move(items));
    write_items(
        build, folder + "/05_vqx_memories.json",
        "Made by nuvo_models: the 17 memory items of the held-item system (0.7.1). Their price is a placeholder.",
        memory_rows(build, patch));
  }
}

} // namespace n3ds::forms

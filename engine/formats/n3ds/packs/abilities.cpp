/*
 * Turns the dump's ability names and the data document's tables into battle definitions, a report,
 * a text table and a list of hidden abilities. The number of English names sets the upper bound
 * for both the new abilities and the hidden ones, so these two agree on which abilities exist. The
 * functions share no state beyond the dump, and the caller passes the numbers from the first to
 * the one that writes the text.
 */
#include "engine/formats/n3ds/packs/abilities.h"

#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/data/text.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/languages.h"
#include "engine/formats/n3ds/plan/lists.h"

namespace n3ds {
namespace {

using cmr::Json;

// These are the elements of an entry of the data document's "table".
enum EntryElement { kDefinitionName, kDefinition, kStatus, kNote };

// This species gets this ability when its record names no hidden one.
constexpr std::pair kFallbackHiddenAbility{718, 211};

// The last line of the names is no ability's.
int ability_count(Nuvo& dump) { return static_cast<int>(dump.lines("en", kAbilityNames).size()) - 1; }

} // namespace

// Runs from kFirstNewAbility up to, but not including, the count, and so gives nothing for a dump
// whose names end before the first new ability.
std::vector<int> new_abilities(Nuvo& dump) {
  std::vector<int> ids;
  for (int id = kFirstNewAbility, end = ability_count(dump); id < end; ++id) ids.push_back(id);
  return ids;
}

// What both outputs held before is dropped. An ability with an entry in "table" gets a definition
// and takes its status and note from there; one without gets the status "none" and a reason, so
// the report still lists it.
void build_all_abilities(Nuvo& dump, const Json& data, Json& definitions, Json& report) {
  const Json& abilities = jget(data, "abilities");
  const Json& table = jget(abilities, "table");
  const Json& not_built_why = jget(abilities, "not_built_why");
  const Json& form_triggers = jget(abilities, "form_triggers");

  definitions = Json::object();
  report = Json::array();
  for (const int id : new_abilities(dump)) {
    const std::string key = std::to_string(id);
    Json line;
    line.set("id", id);
    line.set("name", dump.line("en", kAbilityNames, id));
    if (const Json* entry = table.find(key)) {
      const std::vector<Json>& elements = entry->items;
      // The elements are read by position below, so the entry's size has to be checked first:
      // kNote + 1 is 4.
      require_elements(elements.size(), kNote + 1, "gen57_tables.json", "the entry of ability " + key);
      Json definition;
      definition.set("id", id);
      for (const auto& [name, value] : elements[kDefinition].members) definition.set(name, value);
      definitions.set(text_of(elements[kDefinitionName]), std::move(definition));
      line.set("status", elements[kStatus]);
      line.set("note", elements[kNote]);
    } else {
      const Json* why = not_built_why.find(key);
      line.set("status", "none");
      line.set("note", why ? *why : "not built");
    }
    // Stands outside the branches above, because an ability can change a form whether or not it
    // has a definition.
    if (const Json* trigger = form_triggers.find(key)) line.set("form_trigger", *trigger);
    report.items.push_back(std::move(line));
  }
}

// A line has the number, then for each language a tab, the name, a tab and the description. With
// two languages that would be five fields, so the order of kDumpLang is part of the format.
std::string ability_lines(Nuvo& dump, const Json& data, const std::vector<int>& ids, const std::set<int>& with_effect) {
  const Json& no_effect = jget(jget(data, "all"), "no_effect");
  std::string text = "format 1\n";
  for (const int id : ids) {
    text += std::to_string(id);
    for (const char* lang : kDumpLang) {
      text += '\t' + shown(dump.line(lang, kAbilityNames, id));
      text += '\t' + desc_text(dump.line(lang, kAbilityDescriptions, id));
      // Goes straight behind the description without a separator, so the sentence in the data has
      // to bring its own space. A language that "no_effect" lacks makes jget throw.
      if (!with_effect.contains(id)) text += text_of(jget(no_effect, lang));
    }
    text += '\n';
  }
  return text;
}

std::vector<std::pair<int, int>> build_hidden(Nuvo& dump, int last_species) {
  const int count = ability_count(dump);
  std::vector<std::pair<int, int>> hidden;
  for (int species = 1; species <= last_species; ++species) {
    const PersonalRec record = dump.personal(species);
    const int ability = record.ability_hidden;
    // A hidden ability that is 0 or repeats one of the two ordinary ones adds nothing, and a
    // number from `count` on has no name to show.
    if (ability != 0 && ability != record.ability1 && ability != record.ability2 && ability < count) {
      hidden.emplace_back(species, ability);
    } else if (species == kFallbackHiddenAbility.first) {
      // Reached only when the record gave no usable ability, so a real one wins over the fallback.
      // Adding it here, in the species' turn, keeps the list ascending.
      hidden.push_back(kFallbackHiddenAbility);
    }
  }
  return hidden;
}

} // namespace n3ds

/*
 * Holds a playthrough's record against the mods and table rows of today. Compare() looks at whole
 * mods and their versions, while BoundProblems() and CheckBound() look up each recorded row of a
 * bound table through CurrentRows, the first to describe what moved and the second to plan the
 * move. TablesStamp() needs only the record and boils it down to one short text.
 */
#include "engine/playthrough/checks.h"

#include "base/hash.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>
#include <tuple>

namespace engine::playthrough {
namespace {

using base::Fmt;
using i18n::Tr;
using i18n::TrLater;
using mods::LabelRow;
using mods::ModFolder;

const BoundTable* FindBound(const std::string& table) {
  // Only the main name is matched; the other names that mods may use are not tried here.
  const auto found = std::ranges::find(BoundTables(), table, &BoundTable::name);
  return found == BoundTables().end() ? nullptr : &*found;
}

bool SaveHoldsNumbersOf(const AddedRowRef& row) { return FindBound(row.table) != nullptr; }

const char* RowKind(const std::string& table) {
  const BoundTable* const bound = FindBound(table);
  return Tr(bound == nullptr ? "entry" : bound->row);
}

std::string VersionText(const std::string& version) { return version.empty() ? Tr("(none)") : version; }

bool SameVersion(const std::string& a, const std::string& b) { return mods::CompareVersions(a, b) == 0; }

void CompareMod(const ModUse& mod, const ModFolder* folder, Check& check) {
  std::string name = mod.name.empty() ? mod.id : mod.name;
  if (!mod.version.empty()) name += " " + mod.version;
  // A mod that doesn't shape the world may change its version without a word; only its absence
  // gives a warning. For one that does, absence and another version are both problems.
  if (mod.applies != mods::Applies::NewPlaythrough) {
    if (folder) return;
    check.warnings.push_back(
        Fmt(Tr("%s (%s) is not in the mods folder any more"), name.c_str(), Tr(mods::AppliesName(mod.applies))));
  } else if (!folder) {
    check.problems.push_back(Fmt(Tr("%s is not in the mods folder any more"), name.c_str()));
  } else if (!SameVersion(folder->manifest.version, mod.version)) {
    check.problems.push_back(
        Fmt(Tr("%s is now version %s"), name.c_str(), VersionText(folder->manifest.version).c_str()));
  }
}

void CompareNumbers(const mods::ModValueSet& set, const ModFolder* folder, Check& check) {
  if (!folder) {
    // The mod may have gone while its numbers stay in the record, so this is a warning and not a
    // problem.
    check.warnings.push_back(
        Fmt(Tr("The numbers %s keeps with this save are not used: the mod is not on"), set.mod.c_str()));
  } else if (!set.version.empty() && !SameVersion(folder->manifest.version, set.version)) {
    check.warnings.push_back(Fmt(Tr("%s keeps numbers with this save made by version %s; it is now version %s"),
                                 set.mod.c_str(), set.version.c_str(), VersionText(folder->manifest.version).c_str()));
  }
}

// Finds the rows that the mods add now. Ids of mods that differ only in case are the same.
class CurrentRows {
public:
  // The maps keep pointers into `rows`, so that vector must outlive this object and stay
  // unchanged.
  explicit CurrentRows(const std::vector<AddedRowRef>& rows) {
    for (const AddedRowRef& row : rows) {
      mods_.insert(base::AsciiLower(row.mod));
      labels_.insert(row.label);
      Named& named = rows_[KeyOf(row)];
      // A mod may add several rows of one name to one table, so they are told apart by number.
      // Should a number come twice, emplace() keeps the first row.
      named.by_number.emplace(row.id, &row);
      named.last = &row;
    }
  }

  // Rows without a label put an empty text into the set, and it must not make two such rows look
  // alike.
  bool HasLabel(const std::string& label) const { return !label.empty() && labels_.contains(label); }

  // Finds the row that the save knows by the right number, whatever its label; null when there is none.
  const AddedRowRef* FindUnmoved(const AddedRowRef& saved) const {
    const auto named = rows_.find(KeyOf(saved));
    if (named == rows_.end()) return nullptr;
    const auto row = named->second.by_number.find(saved.id);
    return row == named->second.by_number.end() ? nullptr : row->second;
  }

  // Goes from the closest match to the loosest: the row is there under another number, the mod is
  // there without the row, or the mod is gone. It doesn't ask whether the row is unmet at all;
  // BoundProblems() does that first.
  std::string DescribeUnmet(const AddedRowRef& saved) const {
    const char *mod = saved.mod.c_str(), *kind = RowKind(saved.table), *name = saved.name.c_str();
    const int number = static_cast<int>(saved.id);
    if (const auto named = rows_.find(KeyOf(saved)); named != rows_.end()) {
      return Fmt(Tr("the mod \"%s\" now gives the %s \"%s\" the number %d, the save has it as %d (another mod before "
                    "it, or another order of the mods)"),
                 mod, kind, name, static_cast<int>(named->second.last->id), number);
    }
    if (mods_.contains(base::AsciiLower(saved.mod))) {
      return Fmt(Tr("the mod \"%s\" no longer adds the %s \"%s\" (it was changed)"), mod, kind, name);
    }
    return Fmt(Tr("the mod \"%s\" is not on: this save has its %s \"%s\" (number %d)"), mod, kind, name, number);
  }

private:
  using Key = std::tuple<std::string, std::string, std::string>;
  struct Named {
    std::map<std::uint32_t, const AddedRowRef*> by_number;
    // The row listed last, whose number DescribeUnmet() quotes when several share the name.
    const AddedRowRef* last = nullptr;
  };

  // Only the mod's id ignores case, so "MyMod" and "mymod" share a key, while table and row names
  // must match exactly.
  static Key KeyOf(const AddedRowRef& row) { return {base::AsciiLower(row.mod), row.table, row.name}; }

  std::set<std::string> mods_;
  std::set<std::string> labels_;
  std::map<Key, Named> rows_;
};

LabelRow ToLabelRow(const AddedRowRef& row, std::string text) {
  // The third text joins the row's origin, as in "mymod|waza_data|Splash", and keeps the case of
  // the id, unlike KeyOf().
  return {row.label, row.id, row.mod + "|" + row.table + "|" + row.name, std::move(text)};
}

// When two mods have one id, the last counts.
const ModFolder* FolderOf(const std::vector<ModFolder>& folders, std::string_view id) {
  const auto found = std::find_if(folders.rbegin(), folders.rend(),
                                  [&](const ModFolder& mod) { return base::SameIgnoringCase(mod.manifest.id, id); });
  return found != folders.rend() ? &*found : nullptr;
}

} // namespace

// Only what the record names is checked, so a mod that has since been added to the folder is not
// mentioned.
Check Compare(const Setup& setup, const std::vector<ModFolder>& folders) {
  Check check;
  for (const ModUse& mod : setup.mods) CompareMod(mod, FolderOf(folders, mod.id), check);
  for (const mods::ModValueSet& set : setup.mod_data) CompareNumbers(set, FolderOf(folders, set.mod), check);
  return check;
}

std::span<const BoundTable> BoundTables() {
  // Built at the first call and kept until the program ends, so the pointers from FindBound() stay
  // valid. TrLater only marks a word; RowKind() translates it when it is used, in the language of
  // that moment.
  static const std::array<BoundTable, 4> kTables = {{
      {"vorling_data", {"vorling", "species"}, "species", "Vorling", {"dex"}},
      {"waza_data", {"moves", "move"}, "move", TrLater("move")},
      {"item_data_prime", {"items", "item"}, "item", TrLater("item")},
      {"flag_data", {"flags", "flag"}, "", TrLater("story flag")},
  }};
  return kTables;
}

std::vector<std::string> BoundProblems(const Setup& setup, const std::vector<AddedRowRef>& current) {
  const CurrentRows rows(current);
  std::vector<std::string> problems;
  std::set<std::string> told;
  for (const AddedRowRef& saved : setup.added_rows) {
    // A row that kept its number is fine here even if its label has changed.
    if (!SaveHoldsNumbersOf(saved) || rows.FindUnmoved(saved)) continue;
    const std::string text = rows.DescribeUnmet(saved);
    // The set drops repeated sentences, while the vector keeps them in the record's order.
    if (told.insert(text).second) problems.push_back(text);
  }
  return problems;
}

BoundCheck CheckBound(const Setup& setup, const std::vector<AddedRowRef>& current) {
  const CurrentRows rows(current);
  std::vector<LabelRow> saved_rows, current_rows;
  for (const AddedRowRef& saved : setup.added_rows) {
    if (!SaveHoldsNumbersOf(saved)) continue;
    // Its label tells best where a row is now. Where that is gone, the row may still be in its place.
    const AddedRowRef* const unmoved = rows.HasLabel(saved.label) ? nullptr : rows.FindUnmoved(saved);
    // Suppose the save has label "a" with number 900, and the same row is now labelled "b" at 900.
    // The current row stands in for the saved one, so both lists hold "b" at 900 and the plan can
    // pair them. The sentence still describes the row as the save has it.
    saved_rows.push_back(ToLabelRow(unmoved ? *unmoved : saved, rows.DescribeUnmet(saved)));
  }
  for (const AddedRowRef& row : current) {
    if (SaveHoldsNumbersOf(row)) current_rows.push_back(ToLabelRow(row, ""));
  }
  return {mods::PlanRemap(saved_rows, current_rows)};
}

std::string TablesStamp(const Setup& setup) {
  // The stamp depends on each tag, separator and position below, so changing any of them gives an
  // unchanged setup another stamp.
  std::string text;
  for (const ModUse* mod : setup.WorldMods()) text += "mod:" + mod->id + "@" + mod->version + ";";
  for (const AddedRowRef& row : setup.added_rows) {
    text += "row:" + row.mod + "/" + row.table + "/" + row.name + "/" + row.label + "=" + std::to_string(row.id) + ";";
  }
  const Randomizer& randomizer = setup.randomizer;
  text += "rando:" + randomizer.name + "/" + randomizer.version + "/" + randomizer.seed + ";";
  text += "shadows:" + setup.more_shadows + ";edition:" + setup.edition + ";";
  for (const std::string& challenge : setup.challenges) text += "ch:" + challenge + ";";
  for (const std::string& option : setup.options) text += "opt:" + option + ";";
  // Without a chosen rule set its fields are left out, so leftovers in them don't alter the stamp.
  if (setup.rule_set.chosen) {
    text += "rules:" + setup.rule_set.rule_set + ";gens:";
    for (const int number : setup.rule_set.gens) text += std::to_string(number) + ",";
    for (const auto& [name, value] : setup.rule_set.mechanics) text += name + "=" + value + ",";
    for (const std::string& option : setup.rule_set.options) text += "vo:" + option + ",";
    text += ";";
  }
  // The zeros in front keep the length at 16 digits even for a small hash.
  return Fmt("%016llx", static_cast<unsigned long long>(base::Fnv1a(base::kFnvStandardStart, text)));
}

std::string Now() { return base::LocalTime("%Y-%m-%d %H:%M"); }

} // namespace engine::playthrough

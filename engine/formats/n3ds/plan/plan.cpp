/*
 * Builds the list of conversion jobs from the dump, the game's own models and the lists.
 * `make_plan` creates a `Planner`, whose constructor names the groups and gathers the possible
 * shells; `make` then builds the table from species to group and adds the items of each pack asked
 * for, in a fixed order. The nuvo and gen4 packs find groups through that table, Gen 5-7 species
 * through `nearest_group`, and forms by an exact match of number and code. Where the search finds
 * nothing, each falls back on the first unreadable group.
 */
#include "engine/formats/n3ds/plan/plan.h"

#include "base/text.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/groups.h"
#include "engine/formats/n3ds/plan/lists.h"
#include "engine/formats/n3ds/plan/shells.h"
#include "engine/formats/n3ds/plan/zorv_side.h"

#include <algorithm>

namespace n3ds {
namespace {

constexpr int kScanThreads = 8;

struct Gen4Entry {
  int nat = 0;
  std::string label;
  int shell = 0;
};

// The label becomes part of file names.
Gen4Entry gen4_entry(const JV::Member& listed) {
  // The key is the species, and the row holds the label and then the shell: "387" with "x" and 25
  // gives species 387 on the shell of 25.
  const std::vector<JV>& row = listed.value.items;
  require_elements(row.size(), 2, kGen4PlanList, "the row of species " + listed.key);
  Gen4Entry entry{cmr::leading_number(listed.key), row[0].text, row[1].integer()};
  if (!cmr::is_plain_file_name(entry.label)) {
    throw Fail(base::Fmt("%s: the label of species %d is not a file name", kGen4PlanList, entry.nat));
  }
  return entry;
}

std::string no_model_number(int nat) { return "no model number for species " + std::to_string(nat); }

// Serves one plan. It keeps references to the options and to the game's side, which must outlive
// it, while `models` is read in the constructor only.
class Planner {
public:
  Planner(Garc personal, const Garc& models, const ZorvSide& side, const PlanOptions& options)
      : options_(options), lists_(options.data), side_(side), personal_(std::move(personal)),
        names_(all_names(models, kScanThreads)), owners_(scan_groups(names_)) {
    // Shells come from the game's own species and must be gathered before the first `shell_for`.
    for (const auto& [nat, model] : side.models) {
      if (can_be_shell(nat)) add_shell(shells_, nat, personal_of(nat));
    }
  }

  // Called on an rvalue because it moves the plan out; afterwards the planner is used up.
  Plan make() && {
    // Has to come before the packs: `group_of` searches this table.
    plan_.lookup = groups_by_species();
    plan_.species_in_zorv = side_.models.size();
    plan_.groups_scanned = owners_.size();
    plan_.direct_models = plan_.lookup.size();
    if (options_.log) {
      options_.log(base::Fmt("lookup: %zu ZORV species with a model, %zu model groups scanned, %zu species with a "
                             "direct model",
                             side_.models.size(), owners_.size(), plan_.lookup.size()));
    }

    if (options_.packs.contains("nuvo")) add_own_species();
    if (options_.packs.contains("gen4")) add_gen4_species();
    // Both lists are read whatever packs are wanted, so a missing gen57_model_numbers.json stops
    // any plan, while missing steps don't.
    const ModelNumbers numbers(lists_);
    const FirstSteps steps(lists_, options_.dump);
    if (options_.packs.contains("g57")) add_gen57_species(numbers, steps);
    if (options_.packs.contains("form")) add_forms(numbers, steps);
    return std::move(plan_);
  }

private:
  bool is_wanted(int nat) const { return options_.only.empty() || options_.only.contains(nat); }
  bool game_has_model(int nat) const { return side_.models.contains(nat); }
  PersonalRec personal_of(int record) const { return read_personal(personal_, record); }
  int shell_for(int nat) const { return pick_from(shells_, personal_of(nat)); }

  // Gives for each species the lowest group of its ordinary form, or failing that its lowest group.
  std::map<int, int> groups_by_species() const {
    std::map<int, int> national_numbers;
    const JV dex_map = json_read_file(lists_ / "nuvo_dex_map.json");
    for (const auto& [key, value] : dex_map.at("vesko_miren", JV::kObject).members) {
      national_numbers[cmr::leading_number(key)] = value.integer();
    }

    std::map<int, int> lookup;
    for (const auto& [group, owner] : owners_) {
      const bool numbered_alike = owner.species >= 1 && owner.species <= kLastSpeciesNumberedAlike;
      // A model number outside 1 to 649 goes through the map; one that the map lacks becomes 0 and
      // is left out.
      const int nat = numbered_alike ? owner.species : national_numbers[owner.species];
      if (nat == 0) continue;
      // Groups come in rising order, so the first one seen is the lowest. With form 11 in group 30
      // and form 00 in groups 31 and 32, 30 is chosen first, then replaced by 31, and 32 changes
      // nothing.
      int& chosen = lookup.try_emplace(nat, group).first->second;
      if (owner.form == kOrdinaryForm && owners_.at(chosen).form != kOrdinaryForm) chosen = group;
    }
    return lookup;
  }

  // A model that isn't found may be in a group that can't be read: the job for that group fails and says so.
  int unreadable_group() const {
    const auto found = std::ranges::find(names_, kUnreadableGroup);
    return found != names_.end() ? static_cast<int>(found - names_.begin()) : -1;
  }

  // Gives -1 only when the table lacks the species and no group is marked as unreadable.
  int group_of(int nat) const {
    const auto found = plan_.lookup.find(nat);
    return found != plan_.lookup.end() ? found->second : unreadable_group();
  }

  void add_own_species() {
    for (const auto& [nat, model] : side_.models) {
      if (!is_wanted(nat)) continue;
      const int group = group_of(nat);
      if (group < 0) {
        plan_.no_model_in_dump.push_back(nat);
        continue;
      }
      plan_.items.push_back({.pack = "nuvo",
                             .name = base::Fmt("zorv_%03d", nat),
                             .label = model.member_name,
                             .archive = model.archive,
                             .member = model.member,
                             .nat = nat,
                             .group = group,
                             .zorv_model = nat});
    }
  }

  // A list without rows stands for every Gen 4 species that the game lacks, each named by its number.
  std::vector<Gen4Entry> gen4_entries() const {
    std::vector<Gen4Entry> entries;
    const JV list = json_read_file(lists_ / kGen4PlanList);
    for (const JV::Member& listed : list.at("plan", JV::kObject).members) entries.push_back(gen4_entry(listed));
    std::ranges::stable_sort(entries, {}, &Gen4Entry::nat);
    if (!entries.empty()) return entries;

    for (int nat = cmr::kFirstGen4Species; nat <= cmr::kLastGen4Species; ++nat) {
      if (nat != cmr::kFinishedSpecies) entries.push_back({nat, std::to_string(nat), shell_for(nat)});
    }
    return entries;
  }

  void add_gen4_species() {
    for (const auto& [nat, label, shell] : gen4_entries()) {
      const int group = group_of(nat);
      // Species without a group, or whose listed shell isn't in the game, are left out with no
      // entry in the plan, unlike those of Gen 5-7, which stay with a reason.
      if (!is_wanted(nat) || group < 0 || !game_has_model(shell)) continue;
      plan_.items.push_back({.pack = "gen4",
                             .name = base::Fmt("g4_%03d", nat),
                             .label = label,
                             .nat = nat,
                             .group = group,
                             .scale = static_cast<double>(personal_of(nat).height),
                             .zorv_model = shell});
    }
  }

  void add_gen57_species(const ModelNumbers& numbers, const FirstSteps& steps) {
    for (int nat = kFirstGen57Species; nat <= kLastGen57Species; ++nat) {
      if (!is_wanted(nat)) continue;
      PlanItem item{.pack = "g57",
                    .name = species_item_name(nat),
                    .nat = nat,
                    .scale = static_cast<double>(personal_of(nat).height),
                    .step = steps.of_species(nat),
                    .gid = gen57_archive_id(nat),
                    .file_id = kModelFileId,
                    .zorv_model = shell_for(nat)};
      if (const std::optional<int> number = numbers.of_species(nat)) {
        const int nearest = nearest_group(names_, *number);
        // The override wins even when the search found a group; the unreadable group is the last
        // resort.
        item.group = numbers.group_override(nat).value_or(nearest < 0 ? unreadable_group() : nearest);
        if (item.group < 0) item.skip_reason = base::Fmt("model pm%d_00 not found", *number);
      } else {
        item.skip_reason = no_model_number(nat);
      }
      plan_.items.push_back(std::move(item));
    }
  }

  void add_forms(const ModelNumbers& numbers, const FirstSteps& steps) {
    const JV list = json_read_file(lists_ / "gen57_forms.json");
    std::uint32_t next_archive = kFirstFormArchive;
    for (const JV& entry : list.at("forms", JV::kArray).items) {
      // Counted before unwanted species are left out, so a form keeps its archive number in a
      // partial run: the third entry gets `kFirstFormArchive` + 2 either way.
      const std::uint32_t archive = next_archive++;
      const int nat = entry.at("nat").integer(), form = entry.at("form").integer();
      const JV* const model = entry.get("model");
      const std::string code = form_model_code(model != nullptr ? model->text : "", entry.at("kind").text, form);
      if (!is_wanted(nat)) continue;

      const std::string name = form_item_name(nat, form);
      // The height is that of the form's own record, and a listed form that the dump lacks ends
      // the plan with an exception. A species that the game has serves as its own shell.
      PlanItem item{.pack = "form",
                    .name = name,
                    .nat = nat,
                    .scale = static_cast<double>(personal_of(record_of_listed_form(personal_, nat, form)).height),
                    .step = steps.of_form(name),
                    .gid = archive,
                    .file_id = kModelFileId,
                    .zorv_model = game_has_model(nat) ? nat : shell_for(nat)};
      if (const std::optional<int> number = numbers.of_species(nat)) {
        item.group = first_group_of({*number, code});
        // This word is later taken literally as the form's status, so another wording would turn
        // it into an error.
        if (item.group < 0) item.skip_reason = "nogroup";
      } else {
        item.skip_reason = no_model_number(nat);
      }
      plan_.items.push_back(std::move(item));
    }
  }

  // `owners_` is sorted by group, so the lowest match wins, not the nearest as for species.
  int first_group_of(const GroupOwner& wanted) const {
    const auto found = std::ranges::find_if(owners_, [&](const auto& entry) { return entry.second == wanted; });
    return found != owners_.end() ? found->first : unreadable_group();
  }

  const PlanOptions& options_;
  const std::filesystem::path lists_;
  const ZorvSide& side_;
  const Garc personal_;
  // `owners_` is built from `names_` and must stay declared after it, since members are
  // initialised in this order.
  const GroupNames names_;
  const std::map<int, GroupOwner> owners_;
  ShellsByType shells_;
  Plan plan_;
};

} // namespace

std::string PlanItem::conversion_mode() const {
  // Only this pack names its mode in the label; forms fall through to "g57", as the Gen 5-7
  // species do.
  if (pack == "plan") return label;
  if (pack == "nuvo") return "zorv";
  return pack == "gen4" ? "g4" : "g57";
}

Plan make_plan(const RomFs& rom, const Detected& detected, const Garc& models, const ZorvSide& side,
               const PlanOptions& options) {
  return Planner(garc_at(rom, detected.personal), models, side, options).make();
}

} // namespace n3ds

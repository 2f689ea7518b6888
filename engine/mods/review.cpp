/*
 * Builds the rows that tell the player how a mod list will work out. Each entry is first judged
 * alone, and those that are on and fit the game go into a shared choice, which then drops the ones
 * that don't fit together. Only the mods left over are compared for order, files and finer
 * clashes, and get hints. Apart from that, the code lists and counts what a single mod changes,
 * and moves entries in a profile.
 */
#include "engine/mods/review.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/choice.h"
#include "engine/mods/fine_conflicts.h"
#include "engine/mods/games.h"
#include "engine/mods/layout.h"

#include <algorithm>
#include <map>
#include <set>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// The game files and archive entries that a mod replaces, in small letters.
struct Keys {
  std::set<std::string> files;
  std::set<std::string> entries;
  std::set<std::string> archives; // the archives in which the entries lie
};

Keys KeysOf(const ModChanges& changes) {
  Keys keys;
  for (const std::string& file : changes.files) keys.files.insert(base::AsciiLower(file));
  for (const std::string& entry : changes.archive_entries) {
    const std::optional<EntryPath> path = SplitEntryPath(entry);
    // A path that can't be split names no archive, so it takes no part in the search for clashes.
    if (!path) continue;
    keys.entries.insert(base::AsciiLower(entry));
    keys.archives.insert(base::AsciiLower(path->archive));
  }
  return keys;
}

// Finds what both replace. Replacing a whole archive clashes with every change inside it.
std::vector<std::string> SharedKeys(const Keys& a, const Keys& b) {
  // If one mod replaces a whole archive and the other only an entry in it, the first loop finds
  // this through `b.archives` and the second finds the reverse. The second skips what is in
  // `a.files`, as the first has already dealt with it.
  std::vector<std::string> shared;
  for (const std::string& file : a.files) {
    if (b.files.contains(file) || b.archives.contains(file)) shared.push_back(file);
  }
  for (const std::string& file : b.files) {
    if (a.archives.contains(file) && !a.files.contains(file)) shared.push_back(file);
  }
  for (const std::string& entry : a.entries) {
    if (b.entries.contains(entry)) shared.push_back(entry);
  }
  return shared;
}

// Needs at least one text. Three texts give the first "and 2 more".
std::string FirstOf(const std::vector<std::string>& texts) {
  if (texts.size() == 1) return texts.front();
  return Fmt(Tr("%s and %zu more"), texts.front().c_str(), texts.size() - 1);
}

// Words a clash for the rows of both mods, in the list's order. That order decides only who wins a table value.
std::pair<std::string, std::string> ClashTexts(FineConflict::Kind kind, const std::string& what,
                                               const std::string& first, const std::string& second) {
  // The names are crossed: the row of the first mod names the second, and the other way round.
  const auto for_both = [&](const char* format) {
    return std::pair(Fmt(format, second.c_str(), what.c_str()), Fmt(format, first.c_str(), what.c_str()));
  };
  switch (kind) {
  case FineConflict::StoryRoom:
    return for_both(Tr("This one and \"%s\" both change the same story room (%s). Only one of them can put people "
                       "there, whatever the order of the list."));
  case FineConflict::ScriptHook:
    return for_both(Tr("This one and \"%s\" both use the same script hook (%s). Both count, one after the other."));
  case FineConflict::TableValue:
    break;
  }
  return {Fmt(Tr("This one and \"%s\" both change the same table value (%s). \"%s\", further down the list, wins."),
              second.c_str(), what.c_str(), second.c_str()),
          Fmt(Tr("This one and \"%s\" both change the same table value (%s). This one, further down the list, wins."),
              first.c_str(), what.c_str())};
}

// Leaves out the word for the kind, which stands in front.
std::string DetailOf(const FineConflict& conflict) {
  if (conflict.kind == FineConflict::TableValue) return conflict.what;
  // Cuts through the first space. Without a space `find` gives `npos`, and adding 1 wraps to 0, so
  // the whole text is kept.
  return conflict.what.substr(conflict.what.find(' ') + 1);
}

// Works once: `Review` moves the rows out. The steps pass their findings on through `choice_`,
// `row_of_` and `used_`.
class Reviewer {
public:
  Reviewer(const ModList::Profile& profile, const std::vector<ModFolder>& folders, std::string_view target)
      : installed_(folders), target_(target), scripts_off_(profile.no_scripts.begin(), profile.no_scripts.end()) {
    // All rows are made here, because growing the vector later would break the pointers to them.
    for (const auto& [id, is_on] : profile.entries) {
      ReviewRow& row = rows_.emplace_back();
      row.id = id;
      row.on = is_on;
      row.folder = installed_.Find(id);
    }
  }

  std::vector<ReviewRow> Review() {
    // From here on the rows stay where they are, so that they can be pointed at.
    for (ReviewRow& row : rows_) JudgeAlone(row);
    // Needs every mod to have been added, since whether one fits depends on the others. What is
    // left afterwards is what `Used` gives.
    for (const Unfit& unfit : choice_.DropUnfit()) row_of_.at(unfit.mod)->problems.push_back(ProblemOf(unfit));
    for (const ModFolder* const mod : choice_.Used()) used_.push_back(row_of_.at(mod));
    AdviseOnOrder();
    FindFileClashes();
    FindFineClashes();
    AddHints();
    return std::move(rows_);
  }

private:
  const Manifest& ModAt(std::size_t i) const { return used_[i]->folder->manifest; }

  const std::string& NameOf(const std::string& id) const { return installed_.NameOf(id); }

  void JudgeAlone(ReviewRow& row) {
    if (row.folder == nullptr) {
      // Said for entries that are off as well, as this comes before the check of `on`.
      row.problems.push_back(Tr("Not in the mods folder any more (left in the list; it isn't used)."));
      return;
    }
    const Manifest& mod = row.folder->manifest;
    if (!SupportsGame(mod, target_)) {
      row.problems.push_back(NotForTargetText(mod, target_) + " " + Tr("It isn't used."));
      row.for_other_game = true;
      return;
    }
    // Without a target there is nothing to compare with. A mod that is off gets this warning too,
    // so the player sees it before turning the mod on.
    if (!target_.empty() && !row.folder->texture_pack) WarnOfMissingParts(row);
    if (!row.on) return;
    choice_.Add(*row.folder);
    // Only mods that reach this point have an entry, and `Review` looks up only mods that come out
    // of the choice.
    row_of_[row.folder] = &row;
  }

  void WarnOfMissingParts(ReviewRow& row) const {
    for (const GameSupport& support : SupportOf(row.folder->folder, row.folder->manifest)) {
      // Full support and other games are passed over. The first match that is left gives the
      // warning and ends the search, so there is at most one.
      if (support.level == GameSupport::kFull || !GameCodeMatches(support.code, target_)) continue;
      row.warnings.push_back(support.level == GameSupport::kSharedPartsOnly
                                 ? Tr("This mod has no part made for this game: only its shared parts (pictures, "
                                      "shared scripts) apply.")
                                 : Tr("This mod has nothing for this game, so it changes nothing."));
      return;
    }
  }

  // The reason decides which pointers are read: `lacking` for the first two, `need` and `other`
  // for a version, `other` and `objector` for a conflict.
  std::string ProblemOf(const Unfit& unfit) const {
    switch (unfit.reason) {
    case Unfit::kLacksPatchedMod:
      return Fmt(
          Tr("A compatibility patch: it is only used when \"%s\" is on too, and that is not the case. Not used."),
          NameOf(*unfit.lacking).c_str());
    case Unfit::kLacksRequirement:
      // An installed mod only has to be turned on or made usable, while an absent one has to be
      // found first, so the texts differ.
      return Fmt(installed_.Find(*unfit.lacking) != nullptr
                     ? Tr("Needs the mod \"%s\", which is not on (or can't be used). Not used.")
                     : Tr("Needs the mod \"%s\", which is not in the mods folder. Not used."),
                 NameOf(*unfit.lacking).c_str());
    case Unfit::kWrongVersion:
      return VersionProblem(*unfit.need, *unfit.other);
    case Unfit::kConflict:
      break;
    }
    return Fmt(Tr("Can't be used together with \"%s\" (%s says so); this one, further down the list, isn't used."),
               unfit.other->name.c_str(), unfit.objector->name.c_str());
  }

  static std::string VersionProblem(const VersionNeed& need, const Manifest& other) {
    if (other.version.empty()) {
      return Fmt(Tr("Needs \"%s\" in version %s %s, but the one in the mods folder is without a version. Not used."),
                 other.name.c_str(), need.op.c_str(), need.version.c_str());
    }
    return Fmt(Tr("Needs \"%s\" in version %s %s, but the one in the mods folder is version %s. Not used."),
               other.name.c_str(), need.op.c_str(), need.version.c_str(), other.version.c_str());
  }

  // Only gives advice; the list itself stays as it is.
  void AdviseOnOrder() {
    for (ReviewRow* const row : used_) {
      for (const Manifest* const other : choice_.ShouldPrecede(row->folder->manifest)) {
        row->warnings.push_back(
            Fmt(Tr("Wants to come before \"%s\": move it further up the list."), other->name.c_str()));
      }
      for (const Manifest* const other : choice_.ShouldFollow(row->folder->manifest)) {
        row->warnings.push_back(
            Fmt(Tr("Wants to come after \"%s\": move it further down the list."), other->name.c_str()));
      }
    }
  }

  void FindFileClashes() {
    std::vector<Keys> keys;
    // The folders are read once for each mod here, so that comparing the pairs needs only the
    // sets. `keys[i]` belongs to `used_[i]`.
    for (const ReviewRow* const row : used_) keys.push_back(KeysOf(ChangesOf(*row->folder, target_)));
    for (std::size_t i = 0; i < used_.size(); ++i) {
      // `k` is always further down than `i`, which is why its mod is named as the winner.
      for (std::size_t k = i + 1; k < used_.size(); ++k) {
        const std::vector<std::string> shared = SharedKeys(keys[i], keys[k]);
        if (shared.empty()) continue;
        const std::string what = FirstOf(shared);
        const char* const winner = ModAt(k).name.c_str();
        used_[i]->warnings.push_back(
            Fmt(Tr("Clashes with \"%s\" over %s: \"%s\", further down the list, wins."), winner, what.c_str(), winner));
        used_[k]->warnings.push_back(Fmt(Tr("Clashes with \"%s\" over %s: this one, further down the list, wins."),
                                         ModAt(i).name.c_str(), what.c_str()));
      }
    }
  }

  // Gives one warning for all clashes of a kind that two mods have.
  void FindFineClashes() {
    std::vector<FineConflict> conflicts = FineConflicts(choice_.Used(), target_);
    // A hook clash needs the scripts of both mods, so it is dropped when either has them turned
    // off. Other kinds stay.
    std::erase_if(conflicts, [this](const FineConflict& conflict) {
      return conflict.kind == FineConflict::ScriptHook &&
             (ContainsId(scripts_off_, conflict.first) || ContainsId(scripts_off_, conflict.second));
    });
    const auto is_another = [](const FineConflict& a, const FineConflict& b) {
      return a.kind != b.kind || a.first != b.first || a.second != b.second;
    };
    for (auto start = conflicts.begin(); start != conflicts.end();) {
      // `adjacent_find` gives the last conflict of the group, as the one after it differs, so the
      // group ends one further. For two story rooms and then a hook between the same mods, `next`
      // is the second room and `end` the hook. Conflicts of one group must stand side by side, or
      // they give several warnings.
      const auto next = std::ranges::adjacent_find(start, conflicts.end(), is_another);
      const auto end = next == conflicts.end() ? next : next + 1;
      std::vector<std::string> details;
      std::transform(start, end, std::back_inserter(details), DetailOf);
      const auto [of_first, of_second] =
          ClashTexts(start->kind, FirstOf(details), NameOf(start->first), NameOf(start->second));
      // Goes by id through all rows, so entries that name the same mod in different case each get
      // the text.
      for (ReviewRow& row : rows_) {
        if (base::SameIgnoringCase(row.id, start->first)) row.warnings.push_back(of_first);
        if (base::SameIgnoringCase(row.id, start->second)) row.warnings.push_back(of_second);
      }
      start = end;
    }
  }

  void AddHints() {
    for (ReviewRow* const row : used_) {
      const Manifest& mod = row->folder->manifest;
      for (const auto* const ids : {&mod.recommends, &mod.works_with}) {
        for (const std::string& id : *ids) {
          // A mod that is on but was dropped from the choice counts as not used, so it still gives
          // a hint.
          if (choice_.IsUsed(id)) continue;
          const bool is_installed = installed_.Find(id) != nullptr;
          row->hints.push_back(Fmt(is_installed ? Tr("Works well with \"%s\" (it is in your mods folder, but not on).")
                                                : Tr("Works well with \"%s\" (not installed)."),
                                   NameOf(id).c_str()));
        }
      }
    }
  }

  ModsById installed_;
  std::string_view target_;
  const std::vector<std::string> scripts_off_; // ids
  // Must not grow or shrink once `row_of_` and `used_` point into it.
  std::vector<ReviewRow> rows_;
  Choice choice_;
  std::map<const ModFolder*, ReviewRow*> row_of_; // the mods that are on
  std::vector<ReviewRow*> used_;                  // in list order
};

std::vector<std::string> NamesIn(const ModFolder& mod, std::string_view target, std::string_view kind) {
  std::vector<std::string> names;
  for (LayoutFile& file : LayoutFiles(mod.folder, target, kind, true)) names.push_back(std::move(file.name));
  return names;
}

} // namespace

std::vector<ReviewRow> ReviewList(const ModList::Profile& profile, const std::vector<ModFolder>& folders,
                                  std::string_view target) {
  return Reviewer(profile, folders, target).Review();
}

ModChanges ChangesOf(const ModFolder& mod, std::string_view target) {
  if (mod.texture_pack) return {};
  // The order must follow the fields of `ModChanges`, as the values are assigned by position.
  ModChanges changes = {NamesIn(mod, target, "files"), NamesIn(mod, target, "fsys"), NamesIn(mod, target, "data")};
  // The case of the ending doesn't matter: "a.JSON" stays and "a.txt" goes.
  std::erase_if(changes.table_files, [](const std::string& name) {
    return base::AsciiLower(std::filesystem::path(name).extension().string()) != ".json";
  });
  return changes;
}

std::string DescribeChanges(const ModChanges& changes) {
  std::string text;
  // Kinds without a change are left out, and the comma is set only after earlier text: 1, 0 and 2
  // give "1 game file, 2 table files".
  const auto add = [&](const std::vector<std::string>& names, const char* one, const char* several) {
    if (names.empty()) return;
    if (!text.empty()) text += ", ";
    text += std::to_string(names.size()) + " " + (names.size() == 1 ? one : several);
  };
  add(changes.files, "game file", "game files");
  add(changes.archive_entries, "archive entry", "archive entries");
  add(changes.table_files, "table file", "table files");
  return text.empty() ? "nothing" : text;
}

bool MoveMod(ModList::Profile& profile, std::size_t index, int step) {
  const std::size_t count = profile.entries.size();
  // Steps other than 1 and -1 are refused. With 3 entries, index 2 can't go down and index 0 can't
  // go up; an index past the end fails first.
  const bool can_move = index < count && ((step == 1 && index + 1 < count) || (step == -1 && index > 0));
  if (can_move) std::swap(profile.entries[index], profile.entries[step == 1 ? index + 1 : index - 1]);
  return can_move;
}

} // namespace engine::mods

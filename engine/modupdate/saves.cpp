/*
 * Works out what becomes of saves when a mod goes from its old version to a new one.
 * `PlaythroughsUsing` first collects the playthroughs from the save records, and `Analyse` then
 * takes that list and fills in the answers. It compares the content folders of both versions by
 * digest, and for each playthrough it builds the world of mods and added rows twice, with the old
 * and with the new version installed. What differs between the two worlds becomes a `Fate`, from
 * which the answers and texts are made.
 */
#include "engine/modupdate/saves.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/choice.h"
#include "engine/mods/data_files.h"
#include "engine/mods/junk.h"
#include "engine/mods/layout.h"
#include "engine/playthrough/checks.h"
#include "engine/playthrough/labels.h"
#include "engine/update/download.h"

#include <algorithm>
#include <array>
#include <map>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using mods::ModFolder;

// Pairs a content folder of a mod with the words that finish a sentence in `Analyse`: "scripts"
// gives "It changes scripts."
struct Content {
  const char* folder;
  const char* words;
};
constexpr std::array<Content, 6> kContents = {{{"data", "numbers or rows in the game's tables"},
                                               {"rooms", "story rooms"},
                                               {"objects", "story objects"},
                                               {"scripts", "scripts"},
                                               {"files", "whole game files"},
                                               {"fsys", "files inside the game's archives"}}};

using Rows = std::vector<playthrough::AddedRowRef>;
using Stop = std::function<bool()>;

bool Holds(const std::vector<std::string>& texts, const std::string& text) {
  return std::ranges::find(texts, text) != texts.end();
}

// Describes the tables whose rows saves know by number.
mods::DataCatalog BoundTables() {
  mods::DataCatalog catalog;
  for (const playthrough::BoundTable& table : playthrough::BoundTables()) {
    // One row of one byte is enough, since no real table is read: `read_row` in `AddedRows` hands
    // out a single zero byte. Only which rows the mods add matters, not what they hold.
    catalog.tables.push_back({.name = table.name,
                              .other_names = table.other_names,
                              .places = {{"", table.name, 0}},
                              .row_size = 1,
                              .row_count = 1,
                              .grows = true,
                              .stands_in = true,
                              .kind = table.kind,
                              .settings = table.settings});
  }
  return catalog;
}

// Gives the digest of each file that a version has in folders of that name.
std::map<std::string, std::string> DigestsBelow(const fs::path& mod, const char* folder) {
  std::map<std::string, std::string> digests;
  for (const fs::path& root : mods::ContentRoots(mod, "")) {
    // Files below the mod's own folder keep their plain name, those below another content root get
    // that root's name in front: `x.json` under the root `abc` becomes `abc/x.json`. Otherwise
    // files of the same name under two roots would share one entry.
    const std::string game = root == mod ? "" : root.filename().string() + "/";
    base::VisitFilesBelow(root / folder, [&](const fs::directory_entry& file) {
      const std::string name = game + modcheck::PathText(file.path().lexically_relative(root / folder));
      if (mods::IsJunkPath(name)) return true;
      std::string unreadable;
      // Naming the entry here creates it even when hashing fails, so a file that comes or goes
      // still makes the two maps differ.
      update::Sha256File(file.path(), digests[name], unreadable);
      return true;
    });
  }
  return digests;
}

// Returns the rows that the mods add to these tables together, as in the game. Only the numbers begin lower than there.
Rows AddedRows(const std::vector<const ModFolder*>& used, const std::string& game, const modcheck::GameRules* rules,
               const Stop& stop) {
  std::vector<mods::DataModFile> files;
  for (const ModFolder* const mod : used) {
    std::ranges::move(DataFilesOf(*mod, game, [](auto, const auto&) {}), std::back_inserter(files));
  }
  mods::DataCatalog tables = BoundTables();
  const auto read_row = [](const std::string&, const std::string&, base::Bytes& row) {
    row = {0};
    return true;
  };
  std::vector<mods::Message> unused;
  std::vector<mods::AddedRow> added = ApplyDataMods(tables, files, read_row, unused, stop).added_rows;
  // This has to come before the copy into `rows`, because the job works on `added` itself through
  // the pointer.
  if (rules != nullptr && rules->build_marks) {
    mods::RowsJob job{.rows = &added, .game = game, .read_entry = read_row, .catalog = &tables};
    rules->build_marks(job);
  }
  Rows rows;
  for (const mods::AddedRow& row : added) rows.push_back({row.mod, row.table, row.name, row.id, row.label});
  return rows;
}

// Holds what the game makes of the mods when it goes on with a playthrough.
struct World {
  Rows rows;
  std::vector<std::string> unused; // why it doesn't use some of them
};

// Chooses the mods as for continuing this playthrough and collects the rows that they add. The two
// calls in `FateOf` differ only in `installed`, so what changes between their results is put down
// to the update.
World WorldOf(const Playthrough& playthrough, const std::vector<ModFolder>& installed, const Update& update,
              const Stop& stop) {
  mods::DiscView disc = {.game = playthrough.game};
  if (update.disc.read && update.disc.game == playthrough.game) {
    disc.files = update.disc.files;
    disc.read = [&](const std::string& file, base::Bytes& bytes) {
      // Once `stop` says so, reads fail at once and the work ends sooner. The world is then
      // incomplete, and `Analyse` returns before it uses a fate made from it.
      return !(stop && stop()) && update.disc.read(file, bytes);
    };
  }
  const mods::LoadOptions options = {.disc = std::move(disc),
                                     .is_media = update.rules == nullptr ? nullptr : update.rules->looks_or_sound,
                                     .playthrough = true,
                                     .playthrough_mods = playthrough.mods};
  std::vector<mods::Message> messages;
  const std::vector<const ModFolder*> used = ChooseForPlaythrough(options, installed, update.list, messages);
  World world = {.rows = AddedRows(used, playthrough.game, update.rules, stop)};
  for (mods::Message& message : messages) { // its warnings are about the list
    if (message.level != mods::Message::Warning) world.unused.push_back(std::move(message.text));
  }
  return world;
}

// Puts the new version in the old one's place in a copy of the installed mods. If the new manifest
// can't be read, the mod is taken out, so its rows are missing from the world after the update. If
// the old folder isn't in the list, the copy stays as it was.
std::vector<ModFolder> InstalledAfter(const Update& update) {
  std::vector<ModFolder> installed = update.installed;
  const auto mod = std::ranges::find(installed, update.old_folder, &ModFolder::folder);
  if (mod == installed.end()) return installed;
  mod->folder = update.new_folder;
  mod->manifest = {};
  std::string unreadable;
  if (!mods::ReadManifest(mod->folder, mod->manifest, unreadable)) installed.erase(mod);
  return installed;
}

// Says what becomes of playthroughs with the same mods.
struct Fate {
  bool is_refused = false;
  // Rows change places but can all be followed; this is never set together with `is_refused`.
  bool is_adjusted = false;
  std::vector<std::string> unused; // why the game no longer uses a mod
};

// Asks what the game asks when it goes on with a save of the old version.
Fate FateOf(const Playthrough& playthrough, const std::vector<ModFolder>& installed_after, const Update& update,
            const Stop& stop) {
  // The rows of the world before stand in for those that a save has bound, and `CheckBound`
  // matches them with the world after. A problem in its plan means refusal, steps without a
  // problem mean adjustment, and a plan with neither leaves both flags false.
  const World before = WorldOf(playthrough, update.installed, update, stop);
  World after = WorldOf(playthrough, installed_after, update, stop);
  const mods::RemapPlan plan = playthrough::CheckBound({.added_rows = before.rows}, after.rows).plan;
  // Reasons that held before the update already are dropped, as the update didn't cause them.
  std::erase_if(after.unused, [&](const std::string& text) { return Holds(before.unused, text); });
  return {.is_refused = !plan.problems.empty(),
          .is_adjusted = plan.problems.empty() && !plan.steps.empty(),
          .unused = std::move(after.unused)};
}

void AddUses(const playthrough::Setup& setup, const std::string& mod_id, Playthrough where,
             std::vector<Playthrough>& found) {
  std::vector<std::string> numbers_of; // the versions whose numbers the save has
  for (const mods::ModValueSet& values : setup.mod_data) {
    if (base::SameIgnoringCase(values.mod, mod_id)) numbers_of.push_back(values.version);
  }
  std::vector<std::string> started_with;
  std::string changeable; // has the version of a mod that may come and go during the playthrough
  for (const playthrough::ModUse& mod : setup.mods) {
    if (!base::SameIgnoringCase(mod.id, mod_id)) continue;
    if (mod.applies == mods::Applies::NewPlaythrough) started_with.push_back(mod.version);
    changeable = mod.version;
  }
  std::vector<std::string> versions = started_with.empty() ? numbers_of : started_with;
  const auto is_its_row = [&](const auto& row) { return base::SameIgnoringCase(row.mod, mod_id); };
  // Only added rows tie the save to the mod here. Its answer starts as `kGoesOn`, which `Analyse`
  // can still turn into `kRefuses`.
  if (versions.empty() && std::ranges::any_of(setup.added_rows, is_its_row)) {
    versions = {changeable};
    where.answer = Playthrough::kGoesOn;
  }
  where.keeps_numbers = !numbers_of.empty();
  where.mods = playthrough::WorldModIds(setup);
  for (const std::string& version : versions) found.emplace_back(where).version = version;
}

} // namespace

std::vector<Playthrough> PlaythroughsUsing(const std::vector<SavePlace>& places, const std::string& mod_id) {
  std::vector<Playthrough> found;
  for (const SavePlace& place : places) {
    base::VisitFilesBelow(place.folder / "playthroughs", [&](const fs::directory_entry& file) {
      playthrough::Setup setup;
      std::string error;
      const bool is_record = base::AsciiLower(file.path().extension().string()) == ".json";
      if (!is_record || !playthrough::ReadFile(file, setup, error)) return true;
      const std::string& trainer = setup.save.trainer;
      const std::string title = trainer.empty() ? file.path().stem().string() : trainer;
      AddUses(setup, mod_id, {.place = place.name, .title = title, .game = place.game}, found);
      return true;
    });
  }
  return found;
}

// Of `playthroughs`, only the answer is written, and only to set `kRefuses`; the other answers
// stay as `PlaythroughsUsing` gave them.
Change Analyse(const Update& update, std::vector<Playthrough>& playthroughs, const Stop& stop) {
  Change change;
  const auto is_stopped = [&] { return stop && stop(); };
  const auto tell = [&](const std::string& text) {
    change.affects_saves = true;
    if (!Holds(change.texts, text)) change.texts.push_back(text);
  };
  for (const Content& content : kContents) {
    if (is_stopped()) return change;
    if (DigestsBelow(update.old_folder, content.folder) == DigestsBelow(update.new_folder, content.folder)) continue;
    tell(std::string("It changes ") + content.words + ".");
  }

  const std::vector<ModFolder> installed_after = InstalledAfter(update);
  std::map<std::pair<std::string, std::vector<std::string>>, Fate> fates; // by the game and the mods
  for (Playthrough& playthrough : playthroughs) {
    // Playthroughs with the same game and the same mods in the same order share one fate, so ten
    // such saves take two worlds to build, not twenty.
    const auto [fate, is_new] = fates.try_emplace({playthrough.game, playthrough.mods});
    if (is_new) fate->second = FateOf(playthrough, installed_after, update, stop);
    if (is_stopped()) return change; // and the fate may be wrong
    if (fate->second.is_refused) playthrough.answer = Playthrough::kRefuses;
  }
  const auto any = [&](bool Fate::*what) {
    return std::ranges::any_of(fates, [&](const auto& fate) { return fate.second.*what; });
  };
  for (const auto& [with, fate] : fates) std::ranges::for_each(fate.unused, tell);
  if (any(&Fate::is_refused)) {
    tell("Rows that mods added (new Vorling, moves, items, story flags) are removed, renamed or moved (or their label "
         "namespace changed): a save that holds them gets other things in their place, so it can't be continued with "
         "this version.");
  }
  if (any(&Fate::is_adjusted)) {
    tell("New Vorling, moves or items changed places: their numbers change, but saves are matched by label and are "
         "adjusted when they are continued.");
  }
  return change;
}

} // namespace engine::modupdate

#include "engine/modupdate/saves.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/data_files.h"
#include "engine/mods/junk.h"
#include "engine/mods/layout.h"
#include "engine/playthrough/checks.h"
#include "engine/playthrough/labels.h"
#include "engine/update/download.h"

#include <algorithm>
#include <array>
#include <map>
#include <tuple>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;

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

// The tables whose rows saves know by number, each with one row to copy.
mods::DataCatalog BoundTables() {
  mods::DataCatalog catalog;
  for (const playthrough::BoundTable& table : playthrough::BoundTables()) {
    catalog.tables.push_back({.name = table.name,
                              .other_names = table.other_names,
                              .places = {{"", table.name, 0}},
                              .row_size = 1,
                              .row_count = 1,
                              .grows = true,
                              .kind = table.kind,
                              .settings = table.settings});
  }
  return catalog;
}

// The digest of each file that a version has in folders of that name.
std::map<std::string, std::string> DigestsBelow(const fs::path& mod, const char* folder) {
  std::map<std::string, std::string> digests;
  for (const fs::path& root : mods::ContentRoots(mod, "")) {
    const std::string game = root == mod ? "" : root.filename().string() + "/";
    base::VisitFilesBelow(root / folder, [&](const fs::directory_entry& file) {
      const std::string name = game + modcheck::PathText(file.path().lexically_relative(root / folder));
      if (mods::IsJunkPath(name)) return true;
      std::string unreadable;
      update::Sha256File(file.path(), digests[name], unreadable);
      return true;
    });
  }
  return digests;
}

// What the mods say of new rows beside their fields. The loader asks only where it finds the row that is copied, which
// takes the disc.
void TakeSettings(const mods::DataCatalog& tables, const std::vector<mods::DataModFile>& files,
                  std::vector<mods::AddedRow>& rows) {
  std::map<std::tuple<std::string, std::string, std::string>, std::map<std::string, std::string>> settings;
  for (const mods::DataModFile& file : files) {
    json::Value top;
    const json::Value* const added = json::Reader{file.text}.Document(top) ? json::Find(top, "add") : nullptr;
    if (added == nullptr) continue;
    for (const auto& [table_name, described] : added->members) {
      const mods::DataTable* const table = tables.FindTable(table_name);
      if (table == nullptr) continue;
      for (const std::string& setting : table->settings) {
        for (const auto& [name, row] : described.members) {
          const std::string text = json::TextIn(row, setting);
          if (!text.empty()) settings[{file.mod, table->name, name}][setting] = text;
        }
      }
    }
  }
  for (mods::AddedRow& row : rows) {
    const auto given = settings.find({row.mod, row.table, row.name});
    if (given != settings.end()) row.settings = given->second;
  }
}

// The rows that the mods add to them together, as the loader and the game do. Only the numbers begin lower than there.
Rows AddedRows(const std::vector<fs::path>& folders, const Update& update) {
  std::vector<mods::DataModFile> files;
  for (const fs::path& folder : folders) {
    mods::ModFolder mod{.folder = folder};
    std::string unreadable;
    if (!mods::ReadManifest(folder, mod.manifest, unreadable)) continue;
    std::ranges::move(DataFilesOf(mod, update.target, [](auto, const auto&) {}), std::back_inserter(files));
  }
  mods::DataCatalog tables = BoundTables();
  const auto read_row = [](const std::string&, const std::string&, base::Bytes& row) {
    row = {0};
    return true;
  };
  std::vector<mods::Message> unused;
  std::vector<mods::AddedRow> added = ApplyDataMods(tables, files, read_row, unused).added_rows;
  if (update.rules != nullptr && update.rules->build_marks) {
    TakeSettings(tables, files, added);
    mods::RowsJob job{.rows = &added, .game = update.target, .read_entry = read_row, .catalog = &tables};
    update.rules->build_marks(job);
  }
  Rows rows;
  for (const mods::AddedRow& row : added) rows.push_back({row.mod, row.table, row.name, row.id, row.label});
  return rows;
}

void AddUses(const playthrough::Setup& setup, const std::string& mod_id, const Playthrough& where,
             std::vector<Playthrough>& found) {
  std::vector<std::string> numbers_of; // versions
  for (const mods::ModValueSet& values : setup.mod_data) {
    if (base::SameIgnoringCase(values.mod, mod_id)) numbers_of.push_back(values.version);
  }
  std::vector<std::string> started_with;
  for (const playthrough::ModUse& mod : setup.mods) {
    const bool is_bound = mod.applies == mods::Applies::NewPlaythrough;
    if (is_bound && base::SameIgnoringCase(mod.id, mod_id)) started_with.push_back(mod.version);
  }
  for (const std::string& version : started_with.empty() ? numbers_of : started_with) {
    found.push_back({where.place, where.title, version, !numbers_of.empty(), playthrough::WorldModIds(setup)});
  }
}

} // namespace

Change Analyse(const Update& update, const std::function<bool()>& stop) {
  Change change;
  const auto is_stopped = [&] { return stop && stop(); };
  for (const Content& content : kContents) {
    if (is_stopped()) return change;
    if (DigestsBelow(update.old_folder, content.folder) == DigestsBelow(update.new_folder, content.folder)) continue;
    change.affects_saves = true;
    change.texts.push_back(std::string("It changes ") + content.words + ".");
  }

  // Asks as the game does when it goes on with a save of the old version.
  std::vector<fs::path> mods = update.mods;
  const Rows before = AddedRows(mods, update);
  if (before.empty() || is_stopped()) return change;
  std::ranges::replace(mods, update.old_folder, update.new_folder);
  const mods::RemapPlan plan = playthrough::CheckBound({.added_rows = before}, AddedRows(mods, update)).plan;
  if (!plan.problems.empty()) {
    change.affects_saves = change.breaks_saves = true;
    change.texts.push_back(
        "Rows that mods added (new Vorling, moves, items, story flags) are removed, renamed or moved (or their label "
        "namespace changed): a save that holds them gets other things in their place, so it can't be continued with "
        "this version.");
  } else if (!plan.steps.empty()) {
    change.affects_saves = true;
    change.texts.push_back("New Vorling, moves or items changed places: their numbers change, but saves are matched by "
                           "label and are adjusted when they are continued.");
  }
  return change;
}

std::vector<Playthrough> PlaythroughsUsing(const std::vector<std::pair<std::string, fs::path>>& places,
                                           const std::string& mod_id) {
  std::vector<Playthrough> found;
  for (const auto& place : places) {
    base::VisitFilesBelow(place.second / "playthroughs", [&](const fs::directory_entry& file) {
      playthrough::Setup setup;
      std::string error;
      const bool is_record = base::AsciiLower(file.path().extension().string()) == ".json";
      if (!is_record || !playthrough::ReadFile(file, setup, error)) return true;
      const std::string& trainer = setup.save.trainer;
      AddUses(setup, mod_id, {.place = place.first, .title = trainer.empty() ? file.path().stem().string() : trainer},
              found);
      return true;
    });
  }
  return found;
}

} // namespace engine::modupdate

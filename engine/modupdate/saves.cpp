#include "engine/modupdate/saves.h"

#include "base/folders.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/junk.h"
#include "engine/mods/labels.h"
#include "engine/mods/layout.h"
#include "engine/mods/manifest.h"
#include "engine/mods/message.h"
#include "engine/modupdate/internal.h"
#include "engine/playthrough/record.h"
#include "engine/update/download.h"

#include <algorithm>
#include <array>
#include <map>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using json::Value;

constexpr std::uint64_t kMostDataFileBytes = std::uint64_t{8} << 20;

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

// Tables whose rows saves know by number. They find a row again by its label.
struct NumberedTable {
  std::string_view name;
  const char* kind;
};
constexpr std::array<NumberedTable, 9> kNumberedTables = {{{"move", "move"},
                                                           {"moves", "move"},
                                                           {"waza_data", "move"},
                                                           {"item", "item"},
                                                           {"items", "item"},
                                                           {"item_data_prime", "item"},
                                                           {"vorling", "species"},
                                                           {"species", "species"},
                                                           {"vorling_data", "species"}}};

struct AddedRows {
  std::vector<std::string> numbered; // "move/punch"
  std::vector<std::string> plain;    // "trainers:new one"
};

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

std::string LabelName(const std::string& row_name, const Value& row) {
  const std::string label = TextIn(row, "label");
  const std::string name = label.substr(label.find('/') + 1);
  return name.empty() ? mods::Slugify(row_name) : name;
}

void ReadAddedRows(const fs::path& file, AddedRows& rows) {
  const std::string text = ReadText(file, kMostDataFileBytes);
  Value data;
  if (!json::Reader{text}.Document(data)) return;
  const Value* const add = Find(data, "add");
  if (add == nullptr) return;
  for (const std::string& table_name : add->keys) {
    const Value& table = add->members.at(table_name);
    const auto numbered = std::ranges::find(kNumberedTables, base::AsciiLower(table_name), &NumberedTable::name);
    for (const std::string& row : table.keys) {
      if (numbered == kNumberedTables.end()) {
        rows.plain.push_back(base::Printable(table_name, mods::kLongestShownName) + ":" + row);
      } else {
        rows.numbered.push_back(std::string(numbered->kind) + "/" + LabelName(row, table.members.at(row)));
      }
    }
  }
}

// In the order in which the game adds them.
AddedRows AddedRowsOf(const fs::path& mod) {
  AddedRows rows;
  for (const fs::path& root : mods::ContentRoots(mod, "")) {
    for (const fs::directory_entry& file : base::ListFolder(root / "data")) {
      const bool is_data = base::AsciiLower(file.path().extension().string()) == ".json" && base::IsFile(file);
      if (is_data && !mods::IsJunkPath(file.path().filename().string())) ReadAddedRows(file, rows);
    }
  }
  return rows;
}

std::string NamespaceOf(const fs::path& mod) {
  mods::Manifest manifest;
  std::string error;
  return mods::ReadManifest(mod, manifest, error) ? manifest.label_namespace : "";
}

bool StartsWith(const std::vector<std::string>& texts, const std::vector<std::string>& start) {
  return start.size() <= texts.size() && std::equal(start.begin(), start.end(), texts.begin());
}

bool IsGone(const std::vector<std::string>& rows, const std::string& row) {
  return std::ranges::find(rows, row) == rows.end();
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
    found.push_back({where.place, where.title, version, !numbers_of.empty()});
  }
}

} // namespace

Change Analyse(const fs::path& old_folder, const fs::path& new_folder) {
  Change change;
  for (const Content& content : kContents) {
    if (DigestsBelow(old_folder, content.folder) == DigestsBelow(new_folder, content.folder)) continue;
    change.affects_saves = true;
    change.texts.push_back(std::string("It changes ") + content.words + ".");
  }

  const AddedRows before = AddedRowsOf(old_folder), after = AddedRowsOf(new_folder);
  const bool lost = std::ranges::any_of(before.numbered, [&](const auto& row) { return IsGone(after.numbered, row); });
  const bool renamed = !before.numbered.empty() && NamespaceOf(old_folder) != NamespaceOf(new_folder);
  if (lost || renamed || !StartsWith(after.plain, before.plain)) {
    change.affects_saves = change.breaks_saves = true;
    change.texts.push_back(
        "Rows the old version added (new Vorling, moves, items) are removed or renamed (or their label namespace "
        "changed): a save that holds them gets other things in their place, so it can't be continued with this "
        "version.");
  } else if (!StartsWith(after.numbered, before.numbered)) {
    change.affects_saves = true;
    change.texts.push_back("New Vorling, moves or items of the old version changed places: their numbers change, but "
                           "saves are matched by label and are adjusted when they are continued.");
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

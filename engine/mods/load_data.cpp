// Applies the mods' data files to the game's tables and texts.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/data_files.h"
#include "engine/mods/loader.h"

#include <algorithm>

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;
using EntryKey = std::pair<std::string, std::string>; // the archive and the entry

// Names the mods that changed each entry.
std::map<EntryKey, std::set<std::string>> ModsByEntry(const DataCatalog& catalog, const DataApplyResult& applied) {
  // A set holds each mod once per entry and in sorted order, so the names that `PlaceChanges`
  // joins from it come out the same on every run.
  std::map<EntryKey, std::set<std::string>> mods;
  const auto add = [&](const std::vector<DataPlace>& places, const std::string& mod) {
    for (const DataPlace& place : places) mods[{place.archive, place.entry}].insert(mod);
  };
  for (const DataChange& change : applied.changes) {
    // A table can lie in more than one place, and each of its places gets the mod's name. A change
    // to a table that the catalogue doesn't know names no mod.
    if (const DataTable* const table = catalog.FindTable(change.table)) add(table->places, change.mod);
  }
  // A text change isn't traced to one place: its mod is named for each place in
  // `catalog.texts.places`, even when it rewrote a single message.
  for (const TextChange& change : applied.text_changes) add(catalog.texts.places, change.mod);
  return mods;
}

// Reads the keys and sizes in `applied` but not the entries' bytes, so it still counts right after
// `PlaceChanges` has moved those bytes out.
std::string Summary(const DataApplyResult& applied) {
  std::set<std::string_view> tables;
  int as_on_disc = 0;
  for (const DataChange& change : applied.changes) {
    tables.insert(change.table);
    // Such changes stay in the total as well: ten changes, two of them equal to the old value, are
    // told as 10 set, 2 of them to the disc's value.
    as_on_disc += change.new_value == change.old_value ? 1 : 0;
  }
  const auto in_program = std::count_if(applied.entries.begin(), applied.entries.end(),
                                        [](const auto& entry) { return entry.first.first == kProgramArchive; });
  // Five changed entries with one in the program give four archive entries here; the program is
  // told of apart, without a number.
  const int in_archives = static_cast<int>(applied.entries.size()) - static_cast<int>(in_program);

  std::string text = Fmt(Tr("Data mods: %d number(s) set in %d table(s)"), static_cast<int>(applied.changes.size()),
                         static_cast<int>(tables.size()));
  if (as_on_disc > 0) text += Fmt(Tr(" (%d of them to the value the disc has)"), as_on_disc);
  text += ", " + Fmt(in_archives == 1 ? Tr("%d archive entry changed") : Tr("%d archive entries changed"), in_archives);
  if (in_program > 0) text += std::string(", ") + Tr("tables in the program changed");
  if (!applied.text_changes.empty()) {
    text += ", " + Fmt(Tr("%d message text(s) rewritten"), static_cast<int>(applied.text_changes.size()));
  }
  return text;
}

std::string ListRows(const std::vector<AddedRow>& rows) {
  std::string list;
  for (const AddedRow& row : rows) {
    if (!list.empty()) list += ", ";
    list += row.name + " (" + row.table + " #" + std::to_string(row.row) + ")";
  }
  return list;
}

} // namespace

// Must run after the mods' files and entries are in the layers, since the reader it hands out
// shows archive entries as those layers leave them. A catalogue can be built here without any data
// files, because scripts, table checks and object folders use it too.
void Loader::ApplyData(const UsedMods& used) {
  std::vector<DataModFile> files;
  // Goes in load order, so the data files of a mod further down the list come later in `files`.
  for (const ModFolder* const mod : used)
    std::ranges::move(DataFilesOf(*mod, target(), say_), std::back_inserter(files));
  if (files.empty() && !NeedsCatalog(used)) return;
  if (!BuildCatalog()) return;
  // Generated files go behind the mods' own. They can also be the first ones in the list, which is
  // why emptiness is tested again after this step.
  if (options_.generate) AddGenerated(files);
  if (files.empty()) return;

  std::vector<Message> messages;
  DataApplyResult applied = ApplyDataMods(*result_.catalog, files, EntryReaderOfMods(), messages, options_.stop);
  for (const Message& message : messages) Say(message.level, message.text);
  // Has to come before `applied.changes` is moved into the result, because the names of the mods
  // for each entry are worked out from it.
  PlaceChanges(applied);
  Say(Message::Note, Summary(applied));
  result_.changes = std::move(applied.changes);
  result_.added_rows = std::move(applied.added_rows);
  result_.added_texts = std::move(applied.added_texts);
  result_.added_text_base = result_.catalog->added_text_base;
  if (result_.added_rows.empty()) return;
  Say(Message::Note, Fmt(Tr("Data mods add %d row(s): %s"), static_cast<int>(result_.added_rows.size()),
                         ListRows(result_.added_rows).c_str()));
}

// Tells whether anything but the data files, which always need it, needs the catalogue.
bool Loader::NeedsCatalog(const UsedMods& used) const {
  // Table checks ask for the catalogue only if the game has a way to build it, so a game without
  // one gets no message for them. A generator asks for it regardless, and `BuildCatalog` then
  // reports the problem.
  if (options_.generate || (options_.check_tables && options_.build_catalog)) return true;
  if (options_.scripts_need_catalog && !result_.scripts.empty() && options_.build_catalog) return true;
  return std::any_of(used.begin(), used.end(), [&](const ModFolder* mod) { return HasObjects(*mod); });
}

// Sets `result_.catalog` only on success. Each failure is told here, so the caller just stops.
bool Loader::BuildCatalog() {
  if (!options_.build_catalog) {
    Say(Message::Problem,
        Tr("Data mods (\"data\" folders) are not supported for this game yet; their changes are not used."));
    return false;
  }
  auto catalog = std::make_shared<DataCatalog>();
  std::string error;
  // `Base` notes here the archive it failed to read. Clearing it first makes sure that a name
  // found after the build comes from this build and not from an earlier read.
  unreadable_.clear();
  bool built = options_.build_catalog(EntryReaderOfMods(), *catalog, error);
  if (!unreadable_.empty()) { // the catalogue took entries that can't be read for missing ones
    built = false;
    error = Fmt(Tr("the archive %s could not be read"), unreadable_.c_str());
  }
  if (!built) {
    Say(Message::Problem,
        Fmt(Tr("The game's tables could not be found on this disc (%s), so the data mods' changes are "
               "not used."),
            error.c_str()));
    return false;
  }
  result_.catalog = std::move(catalog);
  return true;
}

// The generator fills a list of its own, so a failure halfway adds nothing to `files` and the
// mods' data files are still applied.
void Loader::AddGenerated(std::vector<DataModFile>& files) {
  std::vector<DataModFile> generated;
  std::string error;
  if (!options_.generate(*result_.catalog, EntryReaderOfMods(), generated, error)) {
    return Say(
        Message::Problem,
        Fmt(Tr("The generated data (randomizer) could not be made: %s. The game starts without it."), error.c_str()));
  }
  std::move(generated.begin(), generated.end(), std::back_inserter(files));
}

// Turns the changed entries into in-memory entries of the layers, except for the program, which
// has no layer and goes straight to the result. One entry that can't be found doesn't hold back
// the others.
void Loader::PlaceChanges(DataApplyResult& applied) {
  const std::map<EntryKey, std::set<std::string>> mods = ModsByEntry(*result_.catalog, applied);
  for (auto& [key, bytes] : applied.entries) {
    const auto& [archive, entry_name] = key;
    if (archive == kProgramArchive) {
      result_.program = std::move(bytes);
      continue;
    }
    bool created = false;
    Layer& layer = LayerFor(archive, created);
    std::uint32_t number = 0;
    std::string error;
    if (!FindEntry(layer, entry_name, number, error)) {
      Say(Message::Problem, Fmt(Tr("Data mods: %s; those changes are not used."), error.c_str()));
      // Takes back a layer that was made just for this entry, so that no layer without changes
      // stays behind. `layer` is dangling afterwards.
      if (created) RemoveLayer(layer);
      continue;
    }
    const auto changed_by = mods.find(key);
    // Takes the place of a mod's file for the same entry. The reader given to `ApplyDataMods`
    // shows that file's content rather than the disc's.
    layer.entries[number] = {.mod = changed_by == mods.end() ? "" : base::Join(changed_by->second, ", "),
                             .name = entry_name,
                             .in_memory = true,
                             .bytes = std::move(bytes)};
  }
}

} // namespace engine::mods

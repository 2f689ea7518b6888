/*
 * Loads the mods with the game's own load options, prints what the loader reports, and checks that
 * the changed tables still convert. RunMods drives it: LoadMods delivers the result together with
 * the common module as it was before the data mods, the print functions list added rows and
 * changed numbers, and the checks convert the module with and without those changes. Failed checks
 * are reported through the Tool, whose all_passed decides the exit code of a run that reaches the
 * end. The conversions share the port's list of added rows, so that list is emptied again before
 * later checks convert anything.
 */
#include "games/zorv/tools/mods_run.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/modcheck/check.h"
#include "engine/mods/finder.h"
#include "engine/mods/layout.h"
#include "engine/mods/load.h"
#include "engine/script/syntax/syntax.h"
#include "games/zorv/content/load_options.h"
#include "games/zorv/modrules/checks.h"
#include "games/zorv/port/main_program.h"
#include "games/zorv/tools/listings.h"
#include "games/zorv/tools/pc_tables.h"
#include "games/zorv/tools/value_checks.h"
#include "platform/user_folder.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

namespace zorv::tools {
namespace {

using base::Printable;
using engine::mods::AddedRow;
using engine::mods::DataChange;
using engine::mods::LoadResult;
using engine::mods::Message;

// ZORV_SETTINGS_DIR goes before the user's folder, and set to nothing it counts as not set.
std::filesystem::path SettingsFolder() {
  const char* const wanted = std::getenv("ZORV_SETTINGS_DIR");
  return wanted != nullptr && *wanted != '\0' ? std::filesystem::path(wanted) : PortUser_Folder("Vorling ZORV");
}

// `module` becomes the game's common module as the mods' own files leave it: what the data mods started from.
LoadResult LoadMods(const ModsRun& run, base::Bytes& module) {
  engine::mods::LoadOptions options = content::GameLoadOptions();
  options.mods_folder = run.mods_folder;
  options.list_file = run.list_file;
  options.read_only = true;
  // The game's own catalog builder is wrapped to get at the module at the moment the catalog is
  // built from it. `build` has to be a copy: the assignment replaces options.build_catalog, and a
  // lambda that called that member would call itself without end. `module` is written only from
  // this callback, so it stays empty when the loader never builds a catalog.
  options.build_catalog = [&, build = options.build_catalog](const engine::mods::EntryReader& read_entry,
                                                             engine::mods::DataCatalog& catalog, std::string& error) {
    read_entry(kCommonArchive, kCommonModule, module);
    return build(read_entry, catalog, error);
  };
  std::printf("disc %s, mods in %s, list %s\n", engine::mods::OpenDiscView().game.c_str(),
              run.mods_folder.string().c_str(), run.list_file.string().c_str());
  return engine::mods::Load(options);
}

// Messages that are neither problems nor warnings get no prefix.
void PrintMessages(const LoadResult& result) {
  if (result.list_left) {
    std::printf(
        "[mods] the list file is left as it is (this tool only reads; the game or the launcher adds new mods to "
        "it)\n");
  }
  for (const Message& message : result.messages) {
    const char* const level = message.level == Message::Problem   ? "problem: "
                              : message.level == Message::Warning ? "warning: "
                                                                  : "";
    std::printf("[mods] %s%s\n", level, message.text.c_str());
  }
  std::printf("mods on: %s\n", result.active.empty() ? "none" : result.ActiveText().c_str());
}

// The game program reads battle files and scripts by itself, so the loader says nothing of their content.
bool CheckWhatTheGameReads(const std::filesystem::path& mods_folder, const LoadResult& result) {
  std::vector<Message> unused;
  // The result's active list holds manifests and not folders, so the folders are looked up again
  // and matched by id. A manifest whose folder isn't found gets no battle check.
  const std::vector<engine::mods::ModFolder> mods = engine::mods::FindMods(mods_folder, unused);
  engine::modcheck::Report report;
  for (const engine::mods::Manifest& manifest : result.active) {
    const engine::mods::ModFolder* const mod = engine::mods::FindById(mods, manifest.id);
    if (mod != nullptr) modrules::CheckBattleEffects({{.folder = mod->folder}, manifest, &result}, report);
  }
  for (const engine::mods::ScriptFile& script : result.scripts) {
    std::string error;
    if (engine::script::CheckSyntax({script.name, script.text}, error)) continue;
    report.Problem("lua-syntax", script.name, 0, "The mod \"" + script.mod + "\", " + error);
  }
  for (const engine::modcheck::Finding& finding : report.findings) {
    // Each finding is printed as a problem, and a single one makes the function return false,
    // which RunMods counts as an incomplete load.
    std::printf("[mods] problem: %s\n", Printable(finding.text).c_str());
  }
  return report.findings.empty();
}

// Gives the word for a row of the table: "waza_data" gives "move", and a table that isn't in the
// list gives "row".
const char* KindWord(const std::string& table) {
  constexpr std::pair<std::string_view, const char*> kWords[] = {
      {"waza_data", "move"}, {"zibb_face", "face"}, {"item_data_prime", "item"}, {"vorling_data", "species"}};
  for (const auto& [name, word] : kWords) {
    if (table == name) return word;
  }
  return "row";
}

void PrintAddedRows(const LoadResult& result) {
  std::printf("%zu row(s) added by data mods (the mod -> numbers map: --ids):\n", result.added_rows.size());
  for (const AddedRow& row : result.added_rows) {
    const std::string label = row.label.empty() ? "" : "  label " + row.label;
    std::printf("  %s \"%s\" = %s #%u (entry %u, a copy of #%u)%s   [%s, %s]\n", row.table.c_str(),
                Printable(row.name).c_str(), KindWord(row.table), row.id, row.row, row.copy_of, label.c_str(),
                row.mod.c_str(), Printable(row.where).c_str());
  }
  for (const engine::mods::AddedText& text : result.added_texts) {
    std::printf("  text %u (%s): \"%s\"\n", text.message, Printable(text.used_for).c_str(),
                Printable(text.text).c_str());
  }
}

// Shows how the added rows lengthen the tables that the game counts.
void ConvertWithAddedRows(Tool& tool, const std::vector<AddedRow>& added) {
  // Starts from the disc's module, not from the mods' one, so the difference between the two
  // conversions comes from the added rows alone.
  const base::Bytes* module = tool.entries.Find(kCommonArchive, kCommonModule);
  if (module == nullptr) return;
  std::vector<ZORVAddedRow> rows;
  for (const AddedRow& row : added) {
    if (row.outside_common_rel) continue;
    // Each entry only points at the strings and bytes in `added`, so `added` must stay unchanged
    // until the port's list is emptied below.
    rows.push_back({row.table.c_str(), row.id, row.row, row.copy_of, row.bytes.data(), row.bytes.size()});
  }
  // The list is the port's shared state. It is emptied first so that `before` counts the disc's
  // rows alone, and emptied at the end, also when a conversion failed, because the port would
  // otherwise keep pointers into `rows` after it is gone, and later conversions would count these
  // rows too.
  PortZORV_SetAddedRows(nullptr, 0);
  const std::optional<ZORVCommonTables> before = Convert(tool, *module);
  PortZORV_SetAddedRows(rows.data(), rows.size());
  const std::optional<ZORVCommonTables> after = Convert(tool, *module);
  PortZORV_SetAddedRows(nullptr, 0);
  // Convert has already printed the reason and marked the run as failed.
  if (!before || !after) return;
  for (const char* name :
       {"vorling_data_number", "waza_data_number", "item_data_prime_number", "item_data_index_number"}) {
    std::printf("  %s: %u -> %u\n", name, NumberNamed(*before, name), NumberNamed(*after, name));
  }
}

// Needs result.catalog, which RunMods tests before the call.
void PrintChanges(const LoadResult& result) {
  std::printf("%zu number(s) set by data mods:\n", result.changes.size());
  for (const DataChange& change : result.changes) {
    const engine::mods::DataTable* table = result.catalog->FindTable(change.table);
    const auto element = table != nullptr ? FindChangedElement(*table, change) : std::nullopt;
    // Shows names as well as numbers when the changed element is known to the catalog, as in "12
    // (Name)". Without the table or the element it falls back to the plain "12".
    const auto text = [&](std::uint32_t value) {
      return element ? ValueText(*result.catalog, *element, value) : std::to_string(value);
    };
    const std::string row_name = change.row_name.empty() ? "" : " (" + change.row_name + ")";
    std::printf("  %s #%u%s %s: %s -> %s   [%s, %s]\n", change.table.c_str(), change.row, row_name.c_str(),
                change.field.c_str(), text(change.old_value).c_str(), text(change.new_value).c_str(),
                change.mod.c_str(), Printable(change.where).c_str());
  }
}

// Finds the tables' entries in the files that the loader changed. One that isn't there has no content.
ChangedEntries FindChangedEntries(const LoadResult& result) {
  ChangedEntries changed;
  for (const engine::mods::DataTable& table : result.catalog->tables) {
    for (const engine::mods::DataPlace& place : table.places) {
      const std::pair entry(place.archive, place.entry);
      // Tables can share an entry, and one that was already read needn't be taken out of its
      // archive again.
      if (changed.contains(entry)) continue;
      if (place.archive == engine::mods::kProgramArchive) {
        if (!result.program.empty()) changed[entry] = result.program;
        continue;
      }
      // Only replacements that the loader holds in memory count here. One that is just a file on
      // the drive has no bytes and is left to ConvertReplacedModule.
      const auto archive = std::ranges::find_if(result.replacements, [&](const engine::mods::Replacement& file) {
        return file.has_bytes && base::SameIgnoringCase(file.name, place.archive);
      });
      if (archive == result.replacements.end()) continue;
      changed[entry] = data::ReadArchiveEntry(archive->bytes, place.entry).value_or(base::Bytes());
    }
  }
  return changed;
}

// `module` already contains what the mods' own files brought, so the differences found on the PC
// side are those of the data mods only. The disc side is checked first and in any case. The PC
// side follows only if the common module is among the changed entries and converts both before and
// after.
void CheckChanges(Tool& tool, const LoadResult& result, base::ByteView module) {
  const ChangedEntries changed = FindChangedEntries(result);
  CheckDiscSide(tool, *result.catalog, changed, result.changes);
  const auto changed_module = changed.find({kCommonArchive, kCommonModule});
  if (changed_module == changed.end()) return;
  const auto before = Convert(tool, module);
  const auto after = before ? Convert(tool, changed_module->second) : std::nullopt;
  if (after) ComparePcTables(tool, *result.catalog, *before, *after, result.changes, "PC side");
}

// A mod may bring the module as a whole, or the archive that it lies in.
void ConvertReplacedModule(Tool& tool, const LoadResult& result) {
  const auto archive = std::ranges::find_if(result.replacements, [](const engine::mods::Replacement& file) {
    return base::SameIgnoringCase(file.name, kCommonArchive);
  });
  if (archive == result.replacements.end()) return;
  std::error_code error;
  // Takes the loader's bytes if there are any, else reads the mod's file. An archive that can't be
  // read and one without the module both end in the same failed verdict.
  const std::optional<base::Bytes> bytes =
      archive->has_bytes ? archive->bytes : base::ReadFile(archive->file, engine::mods::kLargestArchive, error);
  const std::optional<base::Bytes> module = bytes ? data::ReadArchiveEntry(*bytes, kCommonModule) : std::nullopt;
  if (!module) return tool.Verdict(false, "converting common_rel: the mods' common.fsys has none that can be read");
  const base::Bytes* const original = tool.entries.Find(kCommonArchive, kCommonModule);
  // The disc's own module needs no second test. The tables are dropped here, as only success
  // matters and Convert reports a failure itself.
  if (original == nullptr || *module != *original) Convert(tool, *module);
}

} // namespace

// The two arguments fall back separately. With ZORV_SETTINGS_DIR set to /tmp/z and both null, the
// result is /tmp/z/mods and /tmp/z/mods.ini. `ids` stays false until the caller sets it.
ModsRun ModsRunFrom(const char* mods_folder, const char* list_file) {
  return {mods_folder != nullptr ? std::filesystem::path(mods_folder) : SettingsFolder() / "mods",
          list_file != nullptr ? std::filesystem::path(list_file) : SettingsFolder() / "mods.ini"};
}

// A missing mods folder ends the run before anything is loaded. Problems found in the mods don't:
// the verdict is given and the listing goes on, so that one run shows as much as possible.
int RunMods(Tool& tool, const ModsRun& run) {
  if (!base::IsFolder(run.mods_folder)) {
    std::fprintf(stderr, "FAILED: there is no mods folder %s\n", run.mods_folder.c_str());
    return 1;
  }
  base::Bytes module;
  const LoadResult result = LoadMods(run, module);
  PrintMessages(result);
  // The check stands left of the && so that it runs, and prints its problems, even when the loader
  // already found the load incomplete.
  const bool complete = CheckWhatTheGameReads(run.mods_folder, result) && result.complete;
  if (!complete) tool.Verdict(false, "something of the mods that are on can't be used: see the problems above");
  if (run.ids && !result.added_rows.empty()) {
    std::printf("%s", engine::mods::AddedRowsJson(result.added_rows).c_str());
    // No conversion has run at this point, so the exit code rests on `complete` alone.
    return complete ? 0 : 1;
  }
  if (!result.added_rows.empty()) {
    PrintAddedRows(result);
    ConvertWithAddedRows(tool, result.added_rows);
  }
  if (!result.changes.empty() && result.catalog != nullptr) {
    PrintChanges(result);
    CheckChanges(tool, result, module);
  } else if (complete && result.replacements.empty() && result.added_rows.empty() && result.program.empty()) {
    // Ends early because there is nothing to convert. With replaced files, added rows, a changed
    // program or a problem found, the run goes on to the final line instead.
    std::printf("no data changes: the game reads its tables exactly as on the disc\n");
    return 0;
  }
  // Runs also without any data changes, since a mod that only replaces the archive can still bring
  // a module that doesn't convert.
  ConvertReplacedModule(tool, result);
  std::printf("zorv_data_mods: %s\n", tool.all_passed ? "all passed" : "FAILED");
  return tool.all_passed ? 0 : 1;
}

} // namespace zorv::tools

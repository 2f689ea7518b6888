// Tells what the mod consists of as a whole, and what it can do with that.
#include "base/printable.h"
#include "base/text.h"
#include "engine/modcheck/internal.h"

#include <initializer_list>

namespace engine::modcheck {
namespace {

// Gives " [only for ZORV]" when all files of these kinds lie in game folders.
std::string OnlyFor(const Tally& tally, std::initializer_list<const char*> kinds) {
  // Merges the games noted for the given kinds. A kind without an entry adds nothing, so a mod
  // with data only for ZORV and no story files still gets " [only for ZORV]" when asked for both
  // kinds.
  std::set<std::string> games;
  for (const char* const kind : kinds) {
    const auto found = tally.kind_games.find(kind);
    if (found != tally.kind_games.end()) games.insert(found->second.begin(), found->second.end());
  }
  // The empty string stands for files outside the game folders. One such file is enough to drop
  // the limit: {"", "ZORV"} gives no text.
  if (games.empty() || games.contains("")) return "";
  return " [only for " + base::Join(games, ", ") + "]";
}

} // namespace

void CheckContentAsWhole(Check& check) {
  const Tally& tally = check.tally;
  const bool wants_scripts = check.report.manifest.scripts;
  if (tally.has_scripts_folder && !wants_scripts) {
    check.report.Warn("scripts-not-enabled", "mod.json", 0,
                      "the mod has a \"scripts\" folder but mod.json does not say \"scripts\": true; the scripts are "
                      "not used");
  }
  // Asks for script files and not for the folder, so an enabled but empty "scripts" folder ends up
  // here. The two script warnings need opposite values of `wants_scripts` and can't come together.
  if (wants_scripts && tally.script_files == 0) {
    check.report.Warn("scripts-none", "mod.json", 0, "mod.json says \"scripts\": true but there are no scripts/*.luau");
  }
  // Script files count here whether or not mod.json enables them. A new kind of file has to join
  // this sum, or a mod with nothing else would be called empty.
  const std::uint64_t used_files = tally.data_files + tally.story_files + tally.texture_files + tally.entry_files +
                                   tally.whole_files + tally.script_files + tally.sound_files;
  if (used_files == 0) {
    check.report.Warn("empty-mod", "", 0,
                      "the mod has no files in \"files\", \"fsys\", \"data\", \"scripts\", \"sounds\" or \"textures\": "
                      "it changes nothing");
  }
}

// A code can come twice with different texts: a mod with both whole files and archive entries gets
// two "replaces-files".
void ListPermissions(Check& check) {
  constexpr std::size_t kLongestText = 2000;
  const Tally& tally = check.tally;
  const DataSummary& data = tally.data_summary;
  // The text is built before `has` is looked at, so it must also work with zero counts and empty
  // lists. `Printable` is applied here because the texts can hold names and links from the mod,
  // and `Report::Format` prints them as they are.
  const auto add = [&](bool has, const char* code, const std::string& text) {
    if (has) check.report.permissions.push_back({code, base::Printable(text, kLongestText)});
  };
  const auto number = [](std::uint64_t count) { return std::to_string(count); };

  add(check.report.manifest.scripts && tally.script_files > 0, "scripts",
      "Runs Luau scripts in the game's sandbox (" + number(tally.script_files) +
          " file(s)); scripts can read and change what the game offers them, nothing else" +
          OnlyFor(tally, {"scripts"}));
  add(tally.whole_files > 0, "replaces-files",
      "Replaces whole game files (" + number(tally.whole_files) + ")" + OnlyFor(tally, {"files"}));
  add(tally.entry_files > 0, "replaces-files",
      "Replaces files inside the game's archives (" + number(tally.entry_files) + ")" + OnlyFor(tally, {"entries"}));
  add(data.changes_tables, "changes-tables",
      "Changes numbers in the game's tables (stats, moves, trainers, shops...)" + OnlyFor(tally, {"data"}));
  add(data.changes_text, "text-changes", "Rewrites game message text" + OnlyFor(tally, {"data"}));
  add(data.adds_rows, "adds-rows",
      "Adds new entries to the game's tables (" + base::Join(data.added_tables, ", ") + ")" + OnlyFor(tally, {"data"}));
  add(data.adds_story || tally.story_files > 0, "adds-story",
      "Adds or changes story rooms, scripts or objects (" + number(tally.story_files) + " file(s))" +
          OnlyFor(tally, {"story", "data"}));
  add(tally.texture_files > 0, "textures",
      "Replaces pictures (" + number(tally.texture_files) + " texture file(s))" + OnlyFor(tally, {"textures"}));
  const std::string& link = check.report.manifest.updates;
  add(!link.empty(), "update-link",
      "Has an update link (" + link + "): the launcher may ask that address whether a newer version exists");
}

} // namespace engine::modcheck

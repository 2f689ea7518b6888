/*
 * Boils each mod down to three sets of names (table fields its JSON files set, story rooms it
 * brings, hooks its scripts name) and intersects those sets for each pair of mods. TouchOf reads a
 * mod through the layout functions, so with a target given, folders for other games don't count.
 * FineConflicts gathers the sets of all mods before it compares, so files are read once per mod
 * and not once per pair.
 */
#include "engine/mods/fine_conflicts.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/json/json_file.h"
#include "engine/mods/junk.h"
#include "engine/mods/layout.h"
#include "engine/mods/notice.h"

#include <algorithm>
#include <iterator>
#include <set>

namespace engine::mods {
namespace {

using Names = std::set<std::string>;

constexpr std::size_t kMostValues = 200'000; // values of one mod that are compared: more than the game has
constexpr std::uint64_t kLargestScript = 512 << 10;
constexpr std::size_t kLongestHookName = 80;

// What one mod changes or uses.
struct Touch {
  Names values;
  Names rooms;
  Names hooks;
};

// Applies to tables and fields alike, so a note such as "_why" in two mods is no clash.
bool IsComment(std::string_view key) { return key.starts_with('_'); }

std::string LowerExtension(const std::filesystem::path& file) { return base::AsciiLower(file.extension().string()); }

void AddValues(const json::Value& file, Names& values) {
  const auto add = [&](std::string value) {
    // Past the cap new names are dropped without notice, so a clash among them isn't reported.
    if (values.size() < kMostValues) values.insert(std::move(value));
  };
  for (const auto& [table, entries] : file.members) {
    if (table.empty() || IsComment(table) || table == "add" || entries.kind != json::Value::Object) continue;
    for (const auto& [entry, fields] : entries.members) {
      // A text entry counts as a whole, giving "text / 12", while other tables go one level deeper
      // and give "moves / Tackle / power".
      if (table == "text") {
        add("text / " + Shown(entry));
        continue;
      }
      for (const auto& [field, value] : fields.members) {
        if (!IsComment(field)) add(Shown(table) + " / " + Shown(entry) + " / " + Shown(field));
      }
    }
  }
}

// Adds the names in calls like on("battle_start", ...), but not in those of other functions that end in "on".
void AddHooks(std::string_view script, Names& hooks) {
  constexpr std::string_view kCall = "on(";
  // A dot counts too, so neither `button("x")` nor `events.on("x")` is taken for a hook.
  const auto continues_name = [](char c) {
    const char lower = base::AsciiLower(c);
    return (lower >= 'a' && lower <= 'z') || (c >= '0' && c <= '9') || c == '_' || c == '.';
  };
  for (std::size_t at = script.find(kCall); at != std::string_view::npos; at = script.find(kCall, at + 1)) {
    if (at > 0 && continues_name(script[at - 1])) continue;
    const std::size_t quote = script.find_first_not_of(" \t", at + kCall.size());
    // A call whose first argument isn't a literal string, such as on(name), can't be compared and
    // is passed over.
    if (quote == std::string_view::npos || (script[quote] != '"' && script[quote] != '\'')) continue;
    // Takes one character more than the longest name, so a name of exactly 80 still has its
    // closing quote in view. A longer one finds no quote and is left out.
    const std::string_view rest = script.substr(quote + 1, kLongestHookName + 1);
    const std::size_t end = rest.find(script[quote]);
    if (end != std::string_view::npos) hooks.emplace(rest.substr(0, end));
  }
}

// Files that can't be read or parsed add nothing and don't stop the rest. A texture pack gives
// empty sets, so it never clashes here.
Touch TouchOf(const ModFolder& mod, std::string_view target) {
  Touch touch;
  if (mod.texture_pack) return touch;
  std::error_code error;

  std::size_t bytes = 0;
  for (const LayoutFile& file : LayoutFiles(mod.folder, target, "data", false)) {
    if (LowerExtension(file.path) != ".json") continue;
    const std::optional<std::string> text = json::ReadText(file.path);
    if (!text) continue;
    bytes += text->size();
    // Ends the reading of data files only; values gathered so far stay, and rooms and hooks are
    // still collected.
    if (bytes > json::kMostBytesOfMod) break;
    json::Value value;
    if (json::Reader{*text}.Document(value)) AddValues(value, touch.values);
  }

  const auto add_room = [&](const std::filesystem::path& path) {
    // The ending is cut off, so "D100.json" in one mod and "d100.txt" in another both mean room
    // "d100" and clash.
    if (!IsJunkPath(path.filename().string())) touch.rooms.insert(base::AsciiLower(path.stem().string()));
  };
  for (const auto& folder : LayoutFolders(mod.folder, target, "rooms")) {
    for (const auto& entry : base::ListFolder(folder)) add_room(entry.path());
  }
  for (const char* const kind : {"objects", "texts"}) {
    for (const LayoutFile& file : LayoutFiles(mod.folder, target, kind, false)) add_room(file.path);
  }

  if (!mod.manifest.scripts) return touch;
  for (const LayoutFile& file : LayoutFiles(mod.folder, target, "scripts", false)) {
    const std::string extension = LowerExtension(file.path);
    if (extension != ".luau" && extension != ".lua") continue;
    if (const auto text = base::ReadTextFile(file.path, kLargestScript, error)) AddHooks(*text, touch.hooks);
  }
  return touch;
}

} // namespace

// The pointers must not be null. A name shared by three mods gives three conflicts, one for each
// pair.
std::vector<FineConflict> FineConflicts(const std::vector<const ModFolder*>& mods, std::string_view target) {
  std::vector<Touch> touches;
  for (const ModFolder* const mod : mods) touches.push_back(TouchOf(*mod, target));

  std::vector<FineConflict> conflicts;
  for (std::size_t i = 0; i < mods.size(); ++i) {
    // Starting at i + 1 compares each pair once and makes `first` the mod further up the list.
    for (std::size_t j = i + 1; j < mods.size(); ++j) {
      const auto compare = [&](FineConflict::Kind kind, const char* prefix, const Names Touch::*names) {
        Names shared;
        // Needs both ranges sorted, which std::set guarantees.
        std::set_intersection((touches[i].*names).begin(), (touches[i].*names).end(), (touches[j].*names).begin(),
                              (touches[j].*names).end(), std::inserter(shared, shared.end()));
        for (const std::string& name : shared) {
          conflicts.push_back({kind, prefix + name, mods[i]->manifest.id, mods[j]->manifest.id});
        }
      };
      compare(FineConflict::TableValue, "", &Touch::values);
      compare(FineConflict::StoryRoom, "room ", &Touch::rooms);
      compare(FineConflict::ScriptHook, "hook ", &Touch::hooks);
    }
  }
  return conflicts;
}

} // namespace engine::mods

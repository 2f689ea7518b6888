/*
 * Carries a player's choice of mods to another player as a small JSON text. `ExportList` writes
 * the mods that are on, and on the other side `ParseList` checks the text and fills a
 * `SharedList`. `PlanImport` compares that with the installed mods without changing anything, so
 * the plan can be shown first, and `ApplyImport` then writes the plan into a profile. Nothing is
 * downloaded here: the plan only carries links.
 */
#include "engine/modupdate/shared_list.h"

#include "base/fail.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/mods/games.h"
#include "engine/modupdate/internal.h"
#include "engine/modupdate/trust.h"

#include <algorithm>

namespace engine::modupdate {
namespace {

using base::Fail;
using json::Value;
using mods::FindById;
using mods::ModFolder;

constexpr std::size_t kMostBytes = std::size_t{1} << 20;
constexpr std::size_t kMostMods = 500;
constexpr char kKind[] = "zorv-port-mod-list";

std::string LinkIfAllowed(const std::string& url) {
  std::string why;
  return UrlAllowed(url, why) ? url : "";
}

// A row starts as `missing`, with the name and link from the list. For an installed mod, the name
// comes from its manifest, and a list entry without a version matches whatever is installed. With
// 1.2 in the list and 1.0 installed, the state is `other_version` and the row gets a link if the
// address is allowed.
ImportRow PlanFor(const SharedMod& mod, const std::vector<ModFolder>& folders) {
  ImportRow row{.mod = mod};
  const ModFolder* const installed = FindById(folders, mod.id);
  if (installed == nullptr) {
    row.link = LinkIfAllowed(mod.updates);
    return row;
  }
  row.mod.name = installed->manifest.name;
  row.installed_version = installed->manifest.version;
  const bool is_same = mod.version.empty() || mod.version == row.installed_version;
  row.state = is_same ? ImportRow::present : ImportRow::other_version;
  // For a mod that the player has, its own address counts, not that of the list.
  if (!is_same) row.link = LinkIfAllowed(installed->manifest.updates);
  return row;
}

} // namespace

std::string ExportList(const mods::ModList::Profile& profile, const std::vector<ModFolder>& folders,
                       const std::string& name, const std::string& game) {
  std::string text = "{\n  \"format\": 1,\n  \"kind\": \"" + std::string(kKind) +
                     "\",\n  \"name\": " + JsonEscape(name) + ",\n  \"game\": " + JsonEscape(game) +
                     ",\n  \"note\": \"Only names and versions. Importing this shows what is missing; nothing runs "
                     "until you say yes.\",\n  \"mods\": [";
  const char* separator = "\n";
  for (const auto& [id, on] : profile.entries) {
    // Mods that are off or not installed both end up as null here and are left out, as are texture
    // packs.
    const ModFolder* const mod = on ? FindById(folders, id) : nullptr;
    if (mod == nullptr || mod->texture_pack) continue;
    const mods::Manifest& manifest = mod->manifest;
    // The parentheses make a `std::string` first; without them this would try to add two character
    // pointers.
    text += separator + ("    {\"id\": " + JsonEscape(manifest.id)) + ", \"name\": " + JsonEscape(manifest.name) +
            ", \"version\": " + JsonEscape(manifest.version);
    if (!manifest.updates.empty()) text += ", \"updates\": " + JsonEscape(manifest.updates);
    text += "}";
    separator = ",\n";
  }
  return text + "\n  ]\n}\n";
}

// `list` is emptied first but can be partly filled when this fails, so use it only after true. One
// bad id refuses the whole list.
bool ParseList(const std::string& text, SharedList& list, std::string& why) {
  list = {};
  if (text.size() > kMostBytes) return Fail(why, "the list file is too large");
  Value object;
  if (!json::Reader{text}.Document(object) || object.kind != Value::Object) {
    return Fail(why, "this is not a mod list file (not valid JSON)");
  }
  if (TextIn(object, "kind") != kKind) return Fail(why, "this is not a mod list file made by the launcher");
  const Value* const format = Find(object, "format");
  // A missing format, or one that isn't a number, passes; 2 is refused.
  if (format != nullptr && format->kind == Value::Number && format->number > 1) {
    return Fail(why, "this list was made by a newer launcher");
  }
  list.name = TextIn(object, "name");
  list.game = TextIn(object, "game");
  const Value* const items = Find(object, "mods");
  if (items == nullptr || items->kind != Value::Array) return Fail(why, "the list has no \"mods\"");
  if (items->items.size() > kMostMods) return Fail(why, "the list has too many mods");
  for (const Value& item : items->items) {
    const std::string id = TextIn(item, "id");
    if (!mods::ValidModId(id)) return Fail(why, "a mod in the list has no usable id");
    // `on` keeps its default of true, which fits because `ExportList` writes only mods that are
    // on.
    list.mods.push_back({id, base::Printable(TextIn(item, "name"), 100), base::Printable(TextIn(item, "version"), 40),
                         TextIn(item, "updates").substr(0, 400)});
  }
  return true;
}

ImportPlan PlanImport(const SharedList& list, const std::vector<ModFolder>& folders, const std::string& game) {
  ImportPlan plan;
  // Another game only leads to a note; the rows are planned all the same. If either side doesn't
  // name its game, nothing is compared.
  if (!game.empty() && !list.game.empty() && !base::SameIgnoringCase(game, list.game)) {
    plan.note =
        "This list was made for " + mods::TargetName(list.game) + "; this disc is " + mods::TargetName(game) + ".";
  }
  for (const SharedMod& mod : list.mods) plan.rows.push_back(PlanFor(mod, folders));
  return plan;
}

// Mods of the list come first, in its order, and the rest of the profile follows with its order
// and switches kept. With a on, b off and c on in the profile, and c, b and a missing d in the
// list, the result is c, b, a, all on, and d is returned. If the list names a mod twice, its first
// place counts.
std::vector<std::string> ApplyImport(mods::ModList::Profile& profile, const ImportPlan& plan) {
  using Entry = std::pair<std::string, bool>;
  std::vector<std::string> missing;
  std::vector<Entry> entries;
  const auto find = [](std::vector<Entry>& in, const std::string& id) {
    return std::ranges::find_if(in, [&](const Entry& entry) { return base::SameIgnoringCase(entry.first, id); });
  };
  for (const ImportRow& row : plan.rows) {
    if (row.state == ImportRow::missing) {
      missing.push_back(row.mod.id);
    } else if (find(entries, row.mod.id) == entries.end()) {
      // The profile remembers more about a mod, under the id as the profile spells it.
      const auto known = find(profile.entries, row.mod.id);
      entries.emplace_back(known == profile.entries.end() ? row.mod.id : known->first, row.mod.on);
    }
  }
  for (const Entry& entry : profile.entries) {
    if (find(entries, entry.first) == entries.end()) entries.push_back(entry);
  }
  profile.entries = std::move(entries);
  return missing;
}

} // namespace engine::modupdate

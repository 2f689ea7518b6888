// Gives the songs in the mods' scripts their numbers.
#include "engine/formats/fsys_entry.h"
#include "engine/formats/rudo.h"
#include "engine/mods/layout.h"
#include "engine/mods/loader.h"
#include "games/zorv/content/rooms.h"
#include "games/zorv/content/sounds_step.h"

#include <set>

namespace zorv::sound {
namespace {

// What scripts of the mod call its songs.
struct Names {
  // The two lists run in pairs: placeholders[i] is replaced by numbers[i].
  std::vector<std::uint32_t> placeholders;
  std::vector<std::uint32_t> numbers;
};
Names NamesOf(const SongNumbers& songs, const std::string& mod) {
  Names names;
  // The colon keeps the mod "a" from getting the songs of "ab". For "a:theme" the placeholder is
  // made from "theme" alone, since scripts leave out their own mod's name.
  const std::string prefix = mod + ":";
  // The keys are sorted, so the songs of one mod stand together and the loop can end at the first
  // other key.
  for (auto song = songs.lower_bound(prefix); song != songs.end() && song->first.starts_with(prefix); ++song) {
    names.placeholders.push_back(Rudo_SongPlaceholder(song->first.c_str() + prefix.size()));
    names.numbers.push_back(static_cast<std::uint32_t>(song->second));
  }
  return names;
}

// The archives that hold scripts of the mod, with the names of the entries that it brought: none when all are its own.
std::map<std::string, std::set<std::string>> FindScripts(const RowsJob& job, const std::string& mod,
                                                         const std::filesystem::path& folder) {
  std::map<std::string, std::set<std::string>> scripts;
  for (const engine::mods::LayoutFile& file : engine::mods::LayoutFiles(folder, job.game, "fsys", true)) {
    if (const auto path = engine::mods::SplitEntryPath(file.name)) scripts[path->archive].insert(path->entry);
  }
  const std::optional<content::Archives> archives = content::Archives::Read(job);
  const content::GameTable rooms(job, "floordata");
  for (const AddedRow& row : *job.rows) {
    // Only rooms that this mod adds count. Without the archive list their files can't be told, and
    // just the entries from the folder remain.
    if (!archives || row.table != "floordata" || row.mod != mod) continue;
    scripts.try_emplace(archives->FileOf(job, rooms.Get(row.bytes, data::kRoomArchives)));
  }
  return scripts;
}

// The numbers of all entries, or of those that have these names.
std::set<std::uint32_t> FindEntries(const FsysArchive& archive, const std::string& file,
                                    const std::set<std::string>& names) {
  std::set<std::uint32_t> entries;
  for (const std::string& name : names) {
    std::uint32_t number = 0;
    std::string ignored; // the loader has told the player
    if (engine::mods::ResolveEntry(archive, file, name, number, ignored)) entries.insert(number);
  }
  // Runs only when no names were given. Names that all fail to resolve give an empty set, and not
  // every entry of the archive.
  for (std::uint32_t i = 0; names.empty() && i < archive.count; ++i) entries.insert(i);
  return entries;
}

// A file that can't be read, opened or rebuilt is left as it is, without a message from here.
void NumberSongs(RowsJob& job, const std::string& mod, const Names& songs, const std::string& file,
                 const std::set<std::string>& entry_names) {
  const std::optional<base::Bytes> content = content::ReadDiscFile(job, file);
  FsysArchive archive;
  if (!content || !Fsys_Open(content->data(), content->size(), &archive)) return;
  std::map<std::uint32_t, base::Bytes> changed;
  for (const std::uint32_t number : FindEntries(archive, file, entry_names)) {
    FsysEntryInfo entry;
    // Entries of other types are left alone, as the same bytes may mean something else there.
    if (!Fsys_Entry(&archive, number, &entry) || entry.type != data::kScript) continue;
    std::optional<base::Bytes> script = engine::formats::ReadFsysEntry(archive, number);
    // The result is the number of places changed. A script without any of these songs is not kept
    // for the rebuild.
    if (script && Rudo_ReplaceInts(script->data(), script->size(), songs.placeholders.data(), songs.numbers.data(),
                                   songs.numbers.size()) > 0) {
      changed[number] = std::move(*script);
    }
  }
  // Leaves the disc file alone when no script named a song, so it isn't written for this mod
  // without need.
  if (changed.empty()) return;
  std::optional<base::Bytes> rebuilt = content::RebuildArchive(*content, changed);
  if (rebuilt) content::WriteDiscFile(job, file, std::move(*rebuilt), mod);
}

} // namespace

// Works on the archives as they are at this moment, so the mods' scripts have to be in them
// already. Each mod's scripts get that mod's songs alone, so two mods can use the same song name.
void NumberSongsInScripts(RowsJob& job, const SongNumbers& songs) {
  for (const auto& [mod, folder] : job.mods) {
    const Names names = NamesOf(songs, mod);
    // A mod without songs has nothing to replace, and its archives needn't be read.
    if (names.numbers.empty()) continue;
    for (const auto& [file, entries] : FindScripts(job, mod, folder)) NumberSongs(job, mod, names, file, entries);
  }
}

} // namespace zorv::sound

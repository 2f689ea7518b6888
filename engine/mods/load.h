// Loads mods: makes the files that the game reads in place of the disc's, from the mods folder, the mod list and a
// disc.
#pragma once

#include "engine/mods/data.h"
#include "engine/mods/finder.h"

#include <filesystem>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace engine::mods {

using FileReader = std::function<bool(const std::string& path, base::Bytes& out)>;

// Read access to a disc's own files.
struct DiscView {
  std::string game; // the disc's id; for the loader the target key, see games.h
  std::vector<std::string> files;
  FileReader read;
  std::function<bool(base::Bytes& out)> read_program;
};

// Looks at the disc that the process has open.
DiscView OpenDiscView();

// Judges a mod's replacement for an archive entry, and may rewrite it. False, with a reason, refuses it.
using EntryCheck = std::function<bool(int file_type, const std::string& mod, base::Bytes& content,
                                      const std::vector<AddedRow>& rows, std::string& error)>;

// Tells whether a disc file, or an archive entry of that type, holds only pictures or sound.
using MediaTest = std::function<bool(const std::string& name, int file_type)>;
inline constexpr int kWholeFile = -1;
inline constexpr int kUnknownEntryType = -2;

// Says when a mod's changes take effect: as it declares, and as its files demand.
struct AppliesVerdict {
  Applies declared = Applies::NewPlaythrough;
  Applies effective = Applies::NewPlaythrough;
  std::string why; // a phrase, when the two differ
};

// Without a disc, archive entries are judged by name alone.
AppliesVerdict CheckApplies(const ModFolder& mod, const MediaTest& is_media, const DiscView* disc);

struct ScriptFile {
  std::string mod;
  std::string name; // "scripts/" and the file's name
  std::string text;
};

// Adds the ids that aren't in the text yet. Ids of mods that stand in one text are joined by ", ".
void AddIds(std::string& ids, std::string_view more);

// One disc file as the mods leave it.
struct Replacement {
  std::string name;
  std::filesystem::path file; // holds the new content, unless `has_bytes`
  base::Bytes bytes;          // the new content, or what replaces the first bytes of `file`
  bool has_bytes = false;
  std::vector<std::pair<std::uint32_t, std::filesystem::path>> entry_files; // by ascending number
  bool added = false;                                                       // the disc has no such file
  std::vector<std::pair<std::uint32_t, base::Bytes>> entry_bytes;           // by ascending number
  std::string mods;                                                         // ids, joined by ", "
};

// The game's side gets this job once the data mods are applied: it turns content of the mods into rows and disc files.
struct RowsJob {
  struct OutFile {
    std::string path;
    base::Bytes bytes;
    std::string mods;
    std::filesystem::path file = {}; // holds the content, unless it is empty; `bytes` replace its first ones
  };

  std::vector<AddedRow>* rows = nullptr;
  std::map<std::string, std::filesystem::path> mods; // the folder of each id
  std::string game;                                  // the target key
  FileReader read_file;                              // this and the next see the disc as the mods leave it
  EntryReader read_entry;
  const DataCatalog* catalog = nullptr;
  std::vector<std::string> disc_files;
  EntryCheck check_entry;
  SayFunction say;
  std::function<bool()> stop;                          // see `LoadOptions`
  std::function<std::filesystem::path()> cache_folder; // see `LoadOptions`
  std::vector<OutFile> out;

  bool IsStopped() const { return stop && stop(); }
};

// What the game's side gives the loader. An empty function means that it has nothing to offer there.
struct LoadOptions {
  // A folder laid out like a mod, which the suite puts under all mods.
  struct ExtraLayer {
    std::string name;
    std::string title;
    std::filesystem::path folder;
    std::set<std::string> only; // unless it is empty, only these names are used
    std::set<std::string> skip;
  };

  std::filesystem::path mods_folder;
  std::filesystem::path list_file;
  DiscView disc;
  std::function<bool(const EntryReader& read_entry, DataCatalog& out, std::string& error)> build_catalog;
  bool scripts_need_catalog = false;
  EntryCheck check_entry;
  MediaTest is_media;
  bool playthrough = false; // a playthrough is under way, set up with `playthrough_mods`
  std::vector<std::string> playthrough_mods;
  std::function<bool(const DataCatalog& catalog, const EntryReader& read_entry, std::vector<DataModFile>& out,
                     std::string& error)>
      generate;
  std::function<void(RowsJob& job)> build_rows;
  // Gives the folder in which to keep what takes long to make and may be needed again.
  std::function<std::filesystem::path()> cache_folder;
  bool check_tables = false; // look for the game's tables also when no mod needs them, to tell whether they survive
  // Once this says so, work that takes long is left undone, and the result is only good for throwing away.
  std::function<bool()> stop;
  bool read_only = false; // never write `list_file`
  std::vector<ExtraLayer> extra_layers;
  std::map<std::string, std::filesystem::path> row_folders; // further folders for `RowsJob::mods`
};

struct LoadResult {
  struct LayerResult {
    std::string name;
    std::uint64_t files = 0;
    bool found = false;
  };

  std::vector<LayerResult> layers;
  std::vector<Manifest> active;         // in load order
  std::vector<AppliesVerdict> verdicts; // one for each of `active`
  std::vector<Replacement> replacements;
  std::vector<Message> messages;
  bool complete = true; // false when a mod that is on is missing, or a problem kept something of it from being used
  bool list_written = false;
  bool list_left = false; // the list would have been written, but for `read_only`
  std::vector<DataChange> changes;
  std::vector<AddedRow> added_rows;
  std::vector<AddedText> added_texts;
  std::uint32_t added_text_base = 0;
  std::shared_ptr<DataCatalog> catalog; // null when nothing needed it, or it couldn't be made
  base::Bytes program;                  // the main program, when data mods changed it
  std::vector<ScriptFile> scripts;
  std::vector<std::string> scripts_off; // mods whose scripts the player switched off

  // Notes aren't warnings.
  bool HasWarnings() const;
  std::string Report() const;
  // Gives the first `max` texts for a message box, none of them long.
  std::string ReportCapped(std::size_t max) const;

  // Writes "first-mod, second-mod 1.2".
  std::string ActiveText() const;
};

// Never fails: what can't be used is left out with a message.
LoadResult Load(const LoadOptions& options);

// Lays the result over the disc that the process has open. If that fails, nothing lies over it.
bool InstallOverlay(const LoadResult& result);

} // namespace engine::mods

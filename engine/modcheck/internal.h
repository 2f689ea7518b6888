// What the steps of a mod check share.
#pragma once

#include "engine/json/json_file.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/safety.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

struct FileInfo {
  std::string rel; // the path inside the mod
  std::filesystem::path full;
  std::uint64_t size = 0;
};

struct Tree {
  std::vector<FileInfo> files; // sorted by path
  std::vector<std::string> folders;
};

// Lists what the folder holds, and reports links, devices and what can't be read.
Tree WalkTree(const std::filesystem::path& root, const SafetyLimits& limits, Report& report);

// Sums up what the data files of a mod do.
struct DataSummary {
  bool changes_tables = false;
  bool adds_rows = false;
  bool changes_text = false;
  bool adds_story = false;
  std::set<std::string> added_tables; // no more than a hundred
};

// Counts what the steps of one check learn about the mod's files.
struct Tally {
  std::uint64_t content_files = 0; // all but junk
  std::uint64_t total_bytes = 0;
  std::uint64_t json_bytes = 0;
  std::uint64_t script_files = 0;
  std::uint64_t data_files = 0;
  std::uint64_t story_files = 0;
  std::uint64_t sound_files = 0;
  std::uint64_t texture_files = 0;
  std::uint64_t entry_files = 0;
  std::uint64_t whole_files = 0;
  bool has_scripts_folder = false;
  bool names_other_game = false; // it has files for a game that the rules don't know
  DataSummary data_summary;
  // Holds for each kind ("data", "scripts", ...) the game folders with such files, in capitals. An empty name stands
  // for the mod's top.
  std::map<std::string, std::set<std::string>> kind_games;

  // When there is too much JSON, the rest of it isn't read.
  bool HasTooMuchJson() const { return json_bytes > json::kMostBytesOfMod; }
};

struct Check {
  const Options& options;
  Report report = {};
  Tally tally = {};
  SafetyLimits limits = {};
};

// Judges `mod.json` and keeps the manifest if the game accepts it.
void CheckManifest(const Options& options, Report& report, std::string_view text);

// Checks a safe file by its kind. There are no bytes for whole game files too big to be looked at.
void CheckByKind(Check& check, Kind kind, const FileInfo& file, const base::Bytes& bytes);
void CheckDataFile(const GameRules* rules, Report& report, const std::string& path, std::string_view text,
                   DataSummary& summary);
// With `shared_outside`, games that the rules don't know run the script too.
void CheckLuaFile(const GameRules* rules, Report& report, const std::string& path, std::string_view text,
                  bool shared_outside);

void CheckScriptCount(Check& check);

// These need the manifest and the whole tally.
void CheckContentAsWhole(Check& check);
void CheckLayout(Check& check);
void CheckNeededMods(Check& check);
void ListPermissions(Check& check);
std::optional<engine::mods::LoadResult> TryLoader(Check& check);

// Takes a game's word, its id or the start of that, in whatever case.
bool IsGameFolderName(std::string_view name);

// Tells whether both are the same folder, however they are written.
bool IsSameFolder(const std::filesystem::path& a, const std::filesystem::path& b);

// Gives the candidate that was probably meant; empty when none is like the word.
std::string Closest(std::string_view word, const std::vector<std::string>& candidates);

// Gives " (did you mean "version"?)", or nothing.
std::string DidYouMean(std::string_view word, const std::vector<std::string>& candidates);

} // namespace engine::modcheck

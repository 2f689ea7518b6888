// Knows where a mod keeps its files. Its top holds what serves every game in folders by kind ("data", "scripts", ...);
// a folder below "games" is laid out the same way for one game, and its files take the place of the shared ones.
//
// An empty target stands for every game. Folders that can't be read count as missing, and so does junk.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::mods {

// These limit, in bytes, what is read into memory: an archive that a mod brings, and one thing inside an archive. The
// console has 24 MB in all.
inline constexpr std::uint64_t kLargestArchive = 256 << 20;
inline constexpr std::uint64_t kLargestEntry = 32 << 20;

// Splits "games/gqve01/data/x.json" into "GQVE01" and "data/x.json". False for a path outside the game folders.
bool SplitGameFolder(std::string_view path, std::string& game, std::string& rest);
std::string StripGameFolder(std::string_view path);

// A file below "fsys" stands for an entry of an archive, which may lie in a folder of the disc.
struct EntryPath {
  std::string archive;
  std::string entry;
};
// Gives nothing for a file that lies in no folder.
std::optional<EntryPath> SplitEntryPath(std::string_view name);

// Gives the names in capitals, sorted.
std::vector<std::string> GameFolderNames(const std::filesystem::path& mod);

// Gives the mod's top and then the game folders that serve the target, the most specific last.
std::vector<std::filesystem::path> ContentRoots(const std::filesystem::path& mod, std::string_view target);

struct LayoutFile {
  std::string name; // its path below the folder of its kind
  std::filesystem::path path;
  std::string game; // the game folder that it comes from, in capitals; empty for the mod's top
};

// Lists the files of a kind, each name once: a more specific game folder wins.
std::vector<LayoutFile> LayoutFiles(const std::filesystem::path& mod, std::string_view target, std::string_view kind,
                                    bool recursive);
std::vector<std::filesystem::path> LayoutFolders(const std::filesystem::path& mod, std::string_view target,
                                                 std::string_view kind);
bool HasLayoutFolder(const std::filesystem::path& mod, std::string_view target, std::string_view kind);

// Finds the file that a name in the mod stands for, and gives it as one path however the name is written. False when
// there is none, or when the name could lead out of the mod.
bool ResolveLayoutFile(const std::filesystem::path& mod, std::string_view target, std::string_view name,
                       std::filesystem::path& out);

// Tells whether the top holds more than documentation.
bool HasSharedContent(const std::filesystem::path& mod);

} // namespace engine::mods

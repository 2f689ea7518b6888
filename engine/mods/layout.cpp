/*
 * Finds a mod's files for the game being played, across the mod's own folder and the game folders
 * below `games`. ContentRoots puts these roots in order from general to specific, and the other
 * lookups depend on that order: LayoutFiles and ResolveLayoutFile let the later root win, while
 * LayoutFolders returns all matches in sequence. The Split and Strip functions work on the text of
 * a path alone. The lookups read the disk anew at each call, so a changed folder needs no refresh.
 */
#include "engine/mods/layout.h"

#include "base/folders.h"
#include "base/text.h"
#include "engine/mods/games.h"
#include "engine/mods/junk.h"

#include <algorithm>
#include <array>
#include <set>

namespace engine::mods {
namespace {

namespace fs = std::filesystem;
using base::IsFile;
using base::IsFolder;

constexpr std::string_view kGamesFolder = "games";

std::string Capitals(std::string_view text) {
  std::string capitals(text);
  for (char& c : capitals) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return capitals;
}

std::string CapitalName(const fs::path& path) { return Capitals(path.filename().string()); }

// Lists the folders below `games` that are named for a game, by their names in capitals.
std::vector<fs::path> GameFolders(const fs::path& mod) {
  std::vector<fs::path> folders;
  for (const auto& entry : base::ListFolder(mod / kGamesFolder)) {
    std::error_code error;
    // The check needs capitals, so a folder "gqv" passes as "GQV"; the path keeps its spelling on
    // disk. With the error argument, an entry that can't be examined is skipped instead of
    // throwing.
    if (entry.is_directory(error) && ValidGameFolderName(CapitalName(entry.path()))) folders.push_back(entry.path());
  }
  std::stable_sort(folders.begin(), folders.end(),
                   [](const fs::path& a, const fs::path& b) { return CapitalName(a) < CapitalName(b); });
  return folders;
}

// Gives the game whose folders serve the target. A derived game that has none borrows the main game's, if the mod is
// made for both.
std::string GameToServe(const fs::path& mod, std::string_view target, const std::vector<fs::path>& folders) {
  const auto serves = [&](const fs::path& folder) { return GameCodeMatches(CapitalName(folder), target); };
  const auto [plain, variant] = ParseCode(target);
  // Returns before the manifest is read in the common cases: a main game, or a derived game with a
  // folder of its own.
  if (variant.empty() || std::any_of(folders.begin(), folders.end(), serves)) return std::string(target);
  const std::vector<std::string> codes = ReadGameCodes(mod);
  // For "GQVE01#tessiv" and a lone folder GQV, a mod that lists both "zorv" and "tessiv" is served
  // as "GQVE01", which that folder matches.
  const bool is_for_both = SupportsGameCodes(codes, target) && SupportsGameCodes(codes, plain);
  return is_for_both ? plain : std::string(target);
}

std::vector<LayoutFile> FilesOfRoot(const fs::path& folder, const std::string& game, bool recursive) {
  std::vector<LayoutFile> files;
  const auto add = [&](const fs::directory_entry& entry) {
    // The name is relative to the kind's folder, so names from different roots can be compared,
    // and junk-like names further up the path don't matter.
    std::string name = entry.path().lexically_relative(folder).generic_string();
    if (!IsJunkPath(name)) files.push_back({std::move(name), entry.path(), game});
    return true;
  };
  if (recursive) {
    base::VisitFilesBelow(folder, add);
  } else {
    for (const auto& entry : base::ListFolder(folder)) {
      if (IsFile(entry.path())) add(entry);
    }
  }
  std::sort(files.begin(), files.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
  return files;
}

} // namespace

// "Games/gqv/data/moves.json" gives "GQV" and "data/moves.json". Any folder name is accepted, as
// ValidGameFolderName isn't asked. For "games/GQV" the result is true with an empty `rest`.
bool SplitGameFolder(std::string_view path, std::string& game, std::string& rest) {
  constexpr std::size_t kStart = kGamesFolder.size() + 1;
  if (path.size() <= kStart || path[kStart - 1] != '/') return false;
  if (!base::SameIgnoringCase(path.substr(0, kStart - 1), kGamesFolder)) return false;
  const std::size_t end = std::min(path.find('/', kStart), path.size());
  game = Capitals(path.substr(kStart, end - kStart));
  // Without the limit, a path that ends with the game's name would make substr throw.
  rest = path.substr(std::min(end + 1, path.size()));
  return !game.empty();
}

std::optional<EntryPath> SplitEntryPath(std::string_view name) {
  // The last slash counts: "maps/town.arc/door.bin" is the entry "door.bin" in "maps/town.arc".
  const std::size_t slash = name.rfind('/');
  if (slash == std::string_view::npos) return std::nullopt;
  return EntryPath{.archive = std::string(name.substr(0, slash)), .entry = std::string(name.substr(slash + 1))};
}

std::string StripGameFolder(std::string_view path) {
  std::string game;
  std::string rest;
  // A path that names just the game folder is returned whole, not as an empty text.
  return SplitGameFolder(path, game, rest) && !rest.empty() ? rest : std::string(path);
}

std::vector<std::string> GameFolderNames(const fs::path& mod) {
  std::vector<std::string> names;
  for (const fs::path& folder : GameFolders(mod)) names.push_back(CapitalName(folder));
  return names;
}

std::vector<fs::path> ContentRoots(const fs::path& mod, std::string_view target) {
  std::vector<fs::path> folders = GameFolders(mod);
  std::vector<fs::path> roots = {mod};
  if (target.empty()) {
    roots.insert(roots.end(), folders.begin(), folders.end());
    return roots;
  }
  // Measures the resolved code and not the folder name, so TESSIV counts as 3 characters, like
  // GQV.
  const auto code_length = [](const fs::path& folder) { return ParseCode(CapitalName(folder)).first.size(); };
  // Longer codes come later and so win: files in GQVE01 replace those in GQV. The stable sort
  // keeps equal lengths in order of name.
  std::stable_sort(folders.begin(), folders.end(),
                   [&](const fs::path& a, const fs::path& b) { return code_length(a) < code_length(b); });
  const std::string game = GameToServe(mod, target, folders);
  for (const fs::path& folder : folders) {
    if (GameCodeMatches(CapitalName(folder), game)) roots.push_back(folder);
  }
  return roots;
}

std::vector<LayoutFile> LayoutFiles(const fs::path& mod, std::string_view target, std::string_view kind,
                                    bool recursive) {
  const std::vector<fs::path> roots = ContentRoots(mod, target);
  std::vector<std::vector<LayoutFile>> lists;
  std::set<std::string> taken;
  // Goes from the most specific root back to the mod's own folder, so the first file to claim a
  // name is the one that wins. Root 0 is the mod's folder and has no game.
  for (std::size_t i = roots.size(); i-- > 0;) {
    const std::string game = i == 0 ? std::string() : CapitalName(roots[i]);
    std::vector<LayoutFile>& list = lists.emplace_back(FilesOfRoot(roots[i] / kind, game, recursive));
    // Names are compared without case: games/GQV/data/Moves.json hides data/moves.json.
    std::erase_if(list, [&](const LayoutFile& file) { return !taken.insert(base::AsciiLower(file.name)).second; });
  }

  std::vector<LayoutFile> files;
  // The lists were gathered back to front; this restores the order with shared files first.
  for (auto list = lists.rbegin(); list != lists.rend(); ++list) {
    std::move(list->begin(), list->end(), std::back_inserter(files));
  }
  return files;
}

std::vector<fs::path> LayoutFolders(const fs::path& mod, std::string_view target, std::string_view kind) {
  std::vector<fs::path> folders;
  for (const fs::path& root : ContentRoots(mod, target)) {
    if (IsFolder(root / kind)) folders.push_back(root / kind);
  }
  return folders;
}

bool HasLayoutFolder(const fs::path& mod, std::string_view target, std::string_view kind) {
  return !LayoutFolders(mod, target, kind).empty();
}

bool ResolveLayoutFile(const fs::path& mod, std::string_view target, std::string_view name, fs::path& out) {
  // Joined with "/", a name with a root would replace the mod's folder, and ".." could climb out
  // of it. The test is on plain text, so "a..b" is refused as well.
  if (name.empty() || name.find("..") != std::string_view::npos || name.find('\0') != std::string_view::npos ||
      fs::path(name).has_root_path())
    return false;
  if (IsJunkPath(name)) return false;
  const std::vector<fs::path> roots = ContentRoots(mod, target);
  // Searches from the back, so the most specific root wins as in LayoutFiles. Here the file system
  // decides whether case matters.
  const auto found = std::find_if(roots.rbegin(), roots.rend(), [&](const auto& root) { return IsFile(root / name); });
  if (found == roots.rend()) return false;
  out = *found / fs::path(name).lexically_normal();
  return true;
}

// Files directly in the mod's folder, such as mod.json, don't count; it takes a folder outside
// this list with at least one file that isn't junk.
bool HasSharedContent(const fs::path& mod) {
  constexpr std::array<std::string_view, 4> kOther = {kGamesFolder, "docs", "images", "screenshots"};
  for (const auto& entry : base::ListFolder(mod)) {
    const std::string name = base::AsciiLower(entry.path().filename().string());
    if (!IsFolder(entry.path()) || std::find(kOther.begin(), kOther.end(), name) != kOther.end()) continue;
    bool has_file = false;
    base::VisitFilesBelow(entry.path(), [&](const fs::directory_entry& file) {
      // Taken relative to the mod, so the top folder's own name is checked too and files below
      // ".git" don't count. Returning false ends the walk at the first useful file.
      has_file = !IsJunkPath(file.path().lexically_relative(mod).generic_string());
      return !has_file;
    });
    if (has_file) return true;
  }
  return false;
}

} // namespace engine::mods

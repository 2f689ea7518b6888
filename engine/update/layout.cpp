#include "engine/update/layout.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"
#include "engine/update/version.h"

#include <algorithm>
#include <ranges>

namespace engine::update {
namespace {

namespace fs = std::filesystem;

constexpr char kFirstGameFolder[] = "game"; // came with the player's folder
constexpr char kPointerFile[] = "game_folder.txt";
constexpr std::uint64_t kLongestText = 1 << 16;
constexpr int kMostSuggestions = 99;

std::vector<std::string> Pieces(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  for (const auto piece : std::views::split(text, separator)) {
    if (!piece.empty()) pieces.emplace_back(piece.begin(), piece.end());
  }
  return pieces;
}

// Gives the lines of a small file, without blanks at their ends and without empty lines.
std::vector<std::string> ReadLines(const fs::path& file) {
  std::error_code error;
  std::vector<std::string> lines = Pieces(base::ReadTextFile(file, kLongestText, error).value_or(""), '\n');
  for (std::string& line : lines) line.erase(line.find_last_not_of(" \r") + 1);
  return lines;
}

} // namespace

bool IsGameFolderName(std::string_view name) {
  if (name == kFirstGameFolder) return true;
  constexpr std::string_view kStart = "game-";
  std::vector<std::uint32_t> parts;
  return name.starts_with(kStart) && !name.substr(kStart.size()).starts_with('v') &&
         ParseVersion(name.substr(kStart.size()), parts);
}

bool ReadPointer(const fs::path& player_folder, std::string& current, std::string& previous) {
  current.clear();
  previous.clear();
  for (const std::string& line : ReadLines(player_folder / kPointerFile)) {
    const std::size_t equals = line.find('=');
    if (line.starts_with('#') || equals == line.npos) continue;
    const std::string key = line.substr(0, equals), name = line.substr(equals + 1);
    if (!IsGameFolderName(name)) continue;
    if (key == "current") current = name;
    if (key == "previous") previous = name;
  }
  return !current.empty();
}

bool WritePointer(const fs::path& player_folder, const std::string& current, const std::string& previous,
                  std::string& error) {
  if (!IsGameFolderName(current) || !(previous.empty() || IsGameFolderName(previous))) {
    return base::Fail(error, i18n::Tr("not a game folder name"));
  }
  std::string text = "# Which game folder the starter opens. Written by the launcher's updater; delete this file\r\n"
                     "# to start the \"game\" folder again.\r\n"
                     "current=" +
                     current + "\r\n";
  if (!previous.empty()) text += "previous=" + previous + "\r\n";
  if (!base::ReplaceFile(player_folder / kPointerFile, text, ".new")) return true;
  return base::Fail(error, base::Fmt(i18n::Tr("the choice of version couldn't be saved in %s"), player_folder.c_str()));
}

fs::path GameFolderPath(const Layout& layout, const std::string& name) {
  return layout.mac ? detail::MacProgramFolder(layout, name) : layout.player_folder / name;
}

std::string FolderVersion(const fs::path& folder) {
  std::error_code error;
  std::string version = base::ReadTextFile(folder / "version.txt", kLongestText, error).value_or("");
  version.resize(std::min(version.find('\n'), version.size()));
  version.erase(version.find_last_not_of(" \r") + 1);
  std::vector<std::uint32_t> parts;
  return ParseVersion(version, parts) ? version : "";
}

bool FolderUsable(const fs::path& folder, const std::vector<std::string>& files) {
  return base::IsFolder(folder) &&
         std::ranges::all_of(files, [&](const std::string& name) { return base::IsFile(folder / name); });
}

Layout FindLayout(const fs::path& program_folder, std::string_view starter_names) {
  if (detail::LooksLikeMacApp(program_folder)) return detail::FindMacLayout(program_folder);
  std::error_code error;
  fs::path folder = fs::weakly_canonical(base::WithoutTrailingSeparators(program_folder), error);
  if (error) folder = program_folder;

  Layout layout;
  layout.starter_names = Pieces(starter_names, '|');
  const fs::path above = folder.parent_path();
  const auto starter =
      std::ranges::find_if(layout.starter_names, [&](auto& name) { return base::IsFile(above / name); });
  const std::string running = folder.filename().string();
  if (starter == layout.starter_names.end() || !IsGameFolderName(running)) {
    const std::string wanted = layout.starter_names.empty() ? std::string(starter_names) : layout.starter_names[0];
    layout.refusal =
        base::Fmt(i18n::Tr("Updates can only be installed in the player's folder (\"%s\" with a \"%s\" folder next to "
                           "it); this copy runs from %s."),
                  wanted.c_str(), kFirstGameFolder, folder.c_str());
    layout.suggested_folder = SuggestPlayerFolder(folder);
    return layout;
  }
  layout.ok = true;
  layout.player_folder = above;
  layout.running = running;
  layout.starter = *starter;
  if (!ReadPointer(above, layout.current, layout.previous)) layout.current = kFirstGameFolder;
  return layout;
}

fs::path SuggestPlayerFolder(const fs::path& folder) {
  const fs::path wanted = folder.parent_path() / "Vorling ZORV PC";
  fs::path free = wanted;
  std::error_code error;
  for (int n = 2; n <= kMostSuggestions && fs::exists(free, error); ++n) {
    free = wanted;
    free += base::Fmt(" (%d)", n);
  }
  return free;
}

} // namespace engine::update

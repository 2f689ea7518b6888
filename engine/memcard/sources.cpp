#include "engine/memcard/sources.h"

#include "base/environment.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"

#include <algorithm>
#include <array>
#include <fstream>
#include <optional>
#include <set>

namespace engine::memcard::sources {
namespace {

namespace fs = std::filesystem;
using base::IsFile;
using base::IsFolder;

constexpr std::uint64_t kLongestSettings = 16 << 20;

#if defined(_WIN32)
constexpr Platform kThisPlatform = Platform::kWindows;
#elif defined(__APPLE__)
constexpr Platform kThisPlatform = Platform::kMac;
#else
constexpr Platform kThisPlatform = Platform::kLinux;
#endif

std::string CanonicalText(const fs::path& path) {
  std::error_code error;
  const fs::path canonical = fs::weakly_canonical(path, error);
  return (error ? path : canonical).string();
}

// Keeps the first of all entries that name the same file, possibly through links.
template <typename Entry, typename PathOf>
void DropRepeats(std::vector<Entry>& entries, PathOf path_of) {
  std::set<std::string> seen;
  std::erase_if(entries, [&](const Entry& entry) { return !seen.insert(CanonicalText(path_of(entry))).second; });
}

std::vector<fs::path> FoldersFromVariable(std::string_view value, bool colon_separates) {
  std::vector<fs::path> folders;
  while (!value.empty()) {
    const std::size_t end = std::min(value.find_first_of(colon_separates ? ";:" : ";"), value.size());
    if (end > 0) folders.push_back(base::WithoutTrailingSeparators(value.substr(0, end)));
    value.remove_prefix(std::min(end + 1, value.size()));
  }
  return folders;
}

// A place where the emulator may keep its folder, below the folder that a variable names.
struct Place {
  const char* variable;
  const char* below;
};

std::vector<Place> PlacesOf(Platform platform) {
  switch (platform) {
  case Platform::kLinux:
    return {{"XDG_DATA_HOME", "dolphin-emu"},   {"HOME", ".local/share/dolphin-emu"},
            {"HOME", ".dolphin-emu"},           {"HOME", ".var/app/org.DolphinEmu.dolphin-emu/data/dolphin-emu"},
            {"XDG_CONFIG_HOME", "dolphin-emu"}, {"HOME", ".config/dolphin-emu"}};
  case Platform::kMac:
    return {{"HOME", "Library/Application Support/Dolphin"}, {"HOME", ".dolphin-emu"}};
  case Platform::kWindows:
    return {{"APPDATA", "Dolphin Emulator"},
            {"USERPROFILE", "Documents/Dolphin Emulator"},
            {"OneDrive", "Documents/Dolphin Emulator"},
            {"LOCALAPPDATA", "Dolphin Emulator"}};
  }
  return {};
}

// Lists the regular files directly in a folder that `wanted` accepts, sorted.
std::vector<fs::path> FilesIn(const fs::path& folder, const std::function<bool(const fs::path&)>& wanted) {
  std::vector<fs::path> files;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    if (wanted(entry.path()) && IsFile(entry.path())) files.push_back(entry.path());
  }
  return files;
}

std::string LowerExtension(const fs::path& path) { return base::AsciiLower(path.extension().string()); }

void AddFiles(const std::vector<fs::path>& files, bool card_image, const std::string& label,
              std::vector<Found>& found) {
  for (const fs::path& file : files) found.push_back({file, card_image, label});
}

void AddGciFolder(const fs::path& folder, const std::string& label, std::vector<Found>& found) {
  AddFiles(FilesIn(folder, [](const fs::path& path) { return LowerExtension(path) == ".gci"; }), false, label, found);
}

bool IsNamedCardImage(const fs::path& path) {
  constexpr std::array<std::string_view, 4> kExtensions = {".raw", ".gcp", ".mcd", ".mci"};
  return std::ranges::find(kExtensions, LowerExtension(path)) != kExtensions.end();
}

bool IsCardImageFor(const fs::path& path, std::string_view region) {
  constexpr std::array<std::string_view, 3> kRegions = {"EUR", "JAP", "USA"};
  if (!IsNamedCardImage(path)) return false;
  const std::string name = path.filename().string();
  return std::ranges::none_of(kRegions, [&](std::string_view other) {
    return other != region && name.find("." + std::string(other) + ".") != std::string::npos;
  });
}

// Reads the settings that name cards, in file order. Sections don't matter.
std::vector<std::pair<std::string, std::string>> CardSettings(std::string_view text) {
  constexpr std::array<std::string_view, 6> kKeys = {"MemcardAPath",           "MemcardBPath",
                                                     "GCIFolderAPath",         "GCIFolderBPath",
                                                     "GCIFolderAPathOverride", "GCIFolderBPathOverride"};
  std::vector<std::pair<std::string, std::string>> settings;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find('\n'), text.size());
    std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    const std::size_t equals = line.find('=');
    if (equals == std::string_view::npos) continue;
    const std::string_view key = base::TrimBlanks(line.substr(0, equals));
    const std::string_view value = base::TrimBlanks(line.substr(equals + 1));
    if (!value.empty() && std::ranges::find(kKeys, key) != kKeys.end()) settings.emplace_back(key, value);
  }
  return settings;
}

std::vector<fs::path> SettingsFiles(const fs::path& user_folder) {
  std::vector<fs::path> files = {user_folder / "Config/Dolphin.ini", user_folder / "Dolphin.ini"};
  const fs::path share = user_folder.parent_path(), local = share.parent_path();
  if (user_folder.filename() == "dolphin-emu" && share.filename() == "share" && local.filename() == ".local") {
    files.push_back(local.parent_path() / ".config/dolphin-emu/Dolphin.ini");
  }
  return files;
}

void AddChosenCards(const fs::path& settings, std::string_view region, const std::string& label,
                    std::vector<Found>& found) {
  std::error_code error;
  const std::string text = base::ReadTextFile(settings, kLongestSettings, error).value_or("");
  for (const auto& [key, value] : CardSettings(text)) {
    const fs::path path = value;
    if (key.starts_with("Memcard")) {
      if (IsFile(path)) found.push_back({path, true, label + ": memory card file chosen in Dolphin"});
    } else if (IsFolder(path)) {
      const std::string folder_label = label + ": GCI folder chosen in Dolphin";
      AddGciFolder(path, folder_label, found);
      AddGciFolder(path / region / "Card A", folder_label, found);
    }
  }
}

// A format of another save tool: a header of its own, then what a `.gci` file holds.
struct Wrapped {
  std::string_view magic;
  std::size_t header_size;
  Container container;
  const char* refusal;
};
constexpr std::array<Wrapped, 2> kWrapped = {{
    {"DATELGC_SAVE", 128, Container::kSav,
     "This is a Datel / Action Replay .sav file, but its contents don't add up. In Dolphin's memory card manager, or "
     "on the console, export the save as a .gci file instead."},
    {"GCSAVE", 272, Container::kGcs,
     "This is a GameShark .gcs file, but its contents don't add up. Export the save as a .gci file instead."},
}};

// Reads the `.gci` file behind the header. `swapped` says that the entry's two block numbers are little-endian.
bool ReadWrapped(base::ByteView bytes, std::size_t header_size, bool swapped, CardFile& file) {
  if (bytes.size() < header_size) return false;
  base::Bytes gci(bytes.begin() + static_cast<std::ptrdiff_t>(header_size), bytes.end());
  if (swapped && gci.size() >= kEntrySize) {
    std::swap(gci[0x36], gci[0x37]);
    std::swap(gci[0x38], gci[0x39]);
  }
  std::string unused;
  return ReadGci(gci, file, unused);
}

bool IsWrapped(const fs::path& path) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(path, error);
  return !error && std::ranges::any_of(kWrapped, [&](const Wrapped& format) {
    if (size % kBlockSize != format.header_size + kEntrySize) return false;
    std::string start(format.magic.size(), 0);
    return !std::ifstream(path, std::ios::binary).read(start.data(), std::ssize(start)) || start == format.magic;
  });
}

bool IsGameBoySize(std::size_t size) { return size == 512 || size == 32768 || size == 65536 || size == 131072; }

} // namespace

Environment RealEnvironment() { return {kThisPlatform, base::Environment}; }

std::vector<fs::path> DolphinUserFolders(const Environment& environment) {
  const auto variable = [&](const char* name) { return environment.get ? environment.get(name) : std::string(); };
  std::vector<fs::path> folders =
      FoldersFromVariable(variable("ZORV_DOLPHIN_USER_DIR"), environment.platform != Platform::kWindows);
  for (const Place& place : PlacesOf(environment.platform)) {
    const std::string above = variable(place.variable);
    if (!above.empty()) folders.push_back(fs::path(above) / place.below);
  }
  std::erase_if(folders, [](const fs::path& folder) {
    return !IsFolder(folder) ||
           !(IsFolder(folder / "GC") || IsFile(folder / "Config/Dolphin.ini") || IsFile(folder / "Dolphin.ini"));
  });
  DropRepeats(folders, [](const fs::path& folder) { return folder; });
  return folders;
}

std::vector<Found> FindDolphinCardFiles(const std::vector<fs::path>& user_folders, std::string_view region) {
  std::vector<Found> found;
  for (const fs::path& folder : user_folders) {
    const std::string label = user_folders.size() < 2 ? "Dolphin" : "Dolphin (" + folder.string() + ")";
    for (const char* card : {"Card A", "Card B"}) {
      AddGciFolder(folder / "GC" / region / card, label + ": GCI folder, " + card, found);
    }
    AddFiles(FilesIn(folder / "GC", [&](const fs::path& path) { return IsCardImageFor(path, region); }), true,
             label + ": memory card file", found);
    for (const fs::path& settings : SettingsFiles(folder)) AddChosenCards(settings, region, label, found);
  }
  DropRepeats(found, [](const Found& entry) { return entry.path; });
  return found;
}

const char* ContainerName(Container container) {
  switch (container) {
  case Container::kGci:
    return ".gci file";
  case Container::kCardImage:
    return "memory card image";
  case Container::kGcs:
    return "GameShark .gcs file";
  case Container::kSav:
    return "Datel .sav file";
  case Container::kUnknown:
    break;
  }
  return "unknown";
}

bool MayHoldSaves(const fs::path& file) {
  constexpr std::array<std::string_view, 3> kOfOneSave = {".gci", ".gcs", ".sav"};
  return std::ranges::find(kOfOneSave, LowerExtension(file)) != kOfOneSave.end() || IsNamedCardImage(file) ||
         HoldsCardFiles(file) || IsWrapped(file);
}

bool ReadAnyCardFile(base::ByteView bytes, std::vector<CardFile>& files, Container& container, std::string& error) {
  files.clear();
  container = Container::kUnknown;
  if (bytes.empty()) {
    error = "The file is empty.";
    return false;
  }
  for (const Wrapped& format : kWrapped) {
    const base::ByteView start = base::BigEndian(bytes).Slice(0, format.magic.size());
    if (!std::ranges::equal(start, format.magic)) continue;
    CardFile file;
    const bool read = ReadWrapped(bytes, format.header_size, false, file) ||
                      (format.container == Container::kSav && ReadWrapped(bytes, format.header_size, true, file));
    if (read) {
      files.push_back(std::move(file));
      container = format.container;
    } else {
      error = format.refusal;
    }
    return read;
  }
  if (IsGameBoySize(bytes.size())) {
    error = base::Fmt("This looks like a Game Boy Advance save (%s KB), not a GameCube memory card file. GBA saves go "
                      "through the GBA trade, not through here.",
                      bytes.size() < 1024 ? "0.5" : std::to_string(bytes.size() / 1024).c_str());
    return false;
  }

  const bool single = bytes.size() % kBlockSize == kEntrySize;
  CardImageInfo unused;
  std::string reason;
  if (LoadCardFiles(bytes, files, unused, reason)) {
    container = single ? Container::kGci : Container::kCardImage;
    return true;
  }
  error = single
              ? "This is not a GameCube save file (.gci): " + reason + "."
              : "This is not a GameCube memory card file: it is neither a .gci save nor a whole memory card image (" +
                    reason + ").";
  return false;
}

} // namespace engine::memcard::sources

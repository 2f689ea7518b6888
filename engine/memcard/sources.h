// Finds the memory cards of the Dolphin emulator and reads any file that a player may hand in as a GameCube save.
#pragma once

#include "engine/memcard/card_file.h"

#include <functional>

namespace engine::memcard::sources {

enum class Platform : std::int32_t { kWindows, kLinux, kMac };

// The answers that the search needs from the system. Without `get` every variable is empty.
struct Environment {
  Platform platform = Platform::kLinux;
  std::function<std::string(const char*)> get;
};
Environment RealEnvironment();

// A regular file that may hold saves, as the search met it.
struct Found {
  std::filesystem::path path;
  bool card_image = false; // false for a `.gci` file
  std::string label;       // says to the user where the file was found
};

// Lists the emulator's folders that exist, in search order, each once.
std::vector<std::filesystem::path> DolphinUserFolders(const Environment& environment);

// Lists the card files in the emulator's folders for one region folder name ("USA", "EUR" or "JAP"), each once.
std::vector<Found> FindDolphinCardFiles(const std::vector<std::filesystem::path>& user_folders,
                                        std::string_view region);

enum class Container : std::int32_t { kGci, kCardImage, kGcs, kSav, kUnknown };
const char* ContainerName(Container container);

// Whether a player may have a save in the file, judged by its content or its name. Damaged files count too. Reads only
// as much as it needs to tell.
bool MayHoldSaves(const std::filesystem::path& file);

// Reads a save file in any known form. After a failure there are no files, the container is unknown, and `error` holds
// a sentence for the user.
bool ReadAnyCardFile(base::ByteView bytes, std::vector<CardFile>& files, Container& container, std::string& error);

} // namespace engine::memcard::sources

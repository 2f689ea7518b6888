// Finds the memory cards of the Dolphin emulator and reads any file that a player may hand in as a GameCube save.
#pragma once

#include "engine/memcard/card_file.h"

#include <functional>

namespace engine::memcard::sources {

enum class Platform : std::int32_t { kWindows, kLinux, kMac };

// What the search asks of the system. Without `get` every variable is empty.
struct Environment {
  Platform platform = Platform::kLinux;
  std::function<std::string(const char*)> get;
};
Environment RealEnvironment();

// A place that may hold a card file: a regular file when the search met it.
struct Found {
  std::filesystem::path path;
  bool card_image = false; // otherwise a `.gci` file
  std::string label;       // where it was found, for the user
};

// The emulator's folders that exist, in search order, each once.
std::vector<std::filesystem::path> DolphinUserFolders(const Environment& environment);

// Their cards for one region folder name ("USA", "EUR" or "JAP"), each once.
std::vector<Found> FindDolphinCardFiles(const std::vector<std::filesystem::path>& user_folders,
                                        std::string_view region);

enum class Container : std::int32_t { kGci, kCardImage, kGcs, kSav, kUnknown };
const char* ContainerName(Container container);

// Whether a player may have a save in the file: in any form that is read here, damaged or not, whatever its name is, or
// one that only its name tells. Reads no more than tells that.
bool MayHoldSaves(const std::filesystem::path& file);

// On failure there are no files, the container is unknown, and `error` holds a sentence for the user.
bool ReadAnyCardFile(base::ByteView bytes, std::vector<CardFile>& files, Container& container, std::string& error);

} // namespace engine::memcard::sources

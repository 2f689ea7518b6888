// Finds the folder that holds the player's data, once for each folder name, and keeps to it for the whole run. The
// first call for a name reads ZORV_DATA_FOLDER: call it after the command line was read, never from a static
// initialiser.
#pragma once

#include <filesystem>
#include <string>
#include <system_error>

// Says how the folder was chosen, in `PortUserLocation::mode`.
enum PortUserMode : int {
  kPortUserDefault = 0,  // the program's own folder among the user's files
  kPortUserPortable = 1, // "portable" next to the game
  kPortUserCustom = 2,   // a data_location.json names it
  kPortUserThisRun = 3,  // --data-folder names it for this run
  kPortUserTesting = 4,
};

struct PortUserLocation {
  int mode = kPortUserDefault;
  std::filesystem::path path; // the folder in use
  std::filesystem::path defaultPath;
  std::filesystem::path storedPath; // the next start uses this, unless it is given another
  bool isStoredAbove = false; // true if the choice lies above the program's folder, where a copy elsewhere doesn't look
  std::filesystem::path portablePath; // empty when the program's own folder isn't known
  std::string problem;                // why the data can't lie next to the game; empty when it can
  bool canChange = false;
};

// The name of a file that marks a folder as not yet the player's data: a copy that no program has used, whose maker may
// be ended, or what a first start left when another place was chosen. The first program that uses the folder removes
// the file.
inline constexpr const char* kPortUserUnusedMark = "unused_folder.txt";
inline constexpr const char* kPortUserUnusedCopy = "This copy of the data was never used.\n";
inline constexpr const char* kPortUserUnusedStart = "Another folder was chosen at the first start.\n";
std::error_code PortUser_MarkAsUnused(const std::filesystem::path& folder, const char* why);

// The folder for a name. Null and "" mean "Port". Any thread may ask.
std::filesystem::path PortUser_Folder(const char* name);

// Whether the player's folder couldn't be set up, so that one in the working folder stands in. The note tells why.
bool PortUser_FolderIsFallback(const char* name);

// Whether the folder that this program began with still lies at its path. If it was moved or deleted, or its disk taken
// away, new files land where nobody will look.
bool PortUser_FolderIsThere(const char* name);

// Whether a program that starts now would keep its data in another place than this one does.
bool PortUser_WasMoved(const char* name);

PortUserLocation PortUser_Location(const char* name);

// Chooses where the data lies from the next start on. It moves nothing. Returns false with a sentence in `message`
// after a failure.
bool PortUser_SwitchLocation(const char* name, bool portable, std::string& message);

extern "C" {
// Both texts live as long as the process.
const char* PortUser_FolderUtf8(const char* name);
const char* PortUser_FolderNote(const char* name); // says in a few words how the folder was chosen
}

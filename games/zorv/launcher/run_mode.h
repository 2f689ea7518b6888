// Whose files this run of the launcher works on.
#pragma once

#include <filesystem>
#include <string>

namespace zorv {

inline constexpr char kProduct[] = "Vorling ZORV"; // names the player's data folder

std::filesystem::path DataFolder();
std::filesystem::path SettingsFolder(); // the data folder, unless ZORV_SETTINGS_DIR names another

std::filesystem::path GameProgram(); // beside the launcher, or in the folder "game" there

// Whether a variable of the environment says that a script or a test drives this run.
bool IsTestRun();

// Whether this run must leave the player's own settings, mods and saves as they are.
bool PlayerFilesReadOnly();

// What the player's friends may see of this run. Test runs show nothing, unless they name an endpoint of their own.
namespace presence_info {
std::string TestEndpoint();
bool Allowed();
} // namespace presence_info

} // namespace zorv

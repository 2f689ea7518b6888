/*
 * Asks SDL for the system's folders once, when a manager is built, and hands the answers with the
 * options to a backend that makes the decisions. The public methods mainly forward to that backend
 * or read the `DataPaths` it keeps. `initialize` fills these, so it has to be called before the
 * paths mean anything. A folder that SDL can't name becomes an empty path, which the backend takes
 * for unknown.
 */
#include "vantor/data.h"

#include "vantor/data_backend.h"
#include "vantor/data_paths.h"
#include "vantor/log.h"

#include <SDL3/SDL.h>

namespace vantor::data {
namespace {

namespace fs = std::filesystem;

constexpr Log kLog("vantor::data");

// SDL returns null for a folder it can't find, and building a path from null is undefined.
fs::path path_or_empty(const char* path) { return path != nullptr ? fs::path(path) : fs::path(); }

fs::path sdl_preference_path(const std::string& organization, const std::string& application) {
  // SDL would take an empty variable for the root of the file system, though it means the same as an unset one.
  constexpr const char* kUserData = "XDG_DATA_HOME";
  const char* const user_data = SDL_getenv(kUserData);
  if (user_data != nullptr && *user_data == '\0') SDL_UnsetEnvironmentVariable(SDL_GetEnvironment(), kUserData);

  char* path = SDL_GetPrefPath(organization.empty() ? nullptr : organization.c_str(), application.c_str());
  const fs::path copy = path_or_empty(path);
  // The string from `SDL_GetPrefPath` belongs to the caller, so it is freed once copied. Those
  // from `SDL_GetBasePath` and `SDL_GetUserFolder` belong to SDL and must not be freed.
  SDL_free(path);
  return copy;
}

// Keeps the order of the identities, which decides whose descriptor is read first and whose file
// wins when two old folders hold the same name.
std::vector<fs::path> legacy_preference_paths(const std::vector<LegacyAppIdentity>& identities) {
  std::vector<fs::path> paths;
  for (const LegacyAppIdentity& identity : identities) {
    if (identity.application.empty()) {
      kLog.report(LogLevel::WARNING, "Ignoring a legacy SDL identity with an empty application name");
      continue;
    }
    const fs::path path = sdl_preference_path(identity.organization, identity.application);
    if (path.empty()) {
      kLog.report(LogLevel::WARNING, "Unable to get the legacy SDL preference path for '{}': {}", identity.application,
                  SDL_GetError());
    } else {
      paths.push_back(path);
    }
  }
  return paths;
}

detail::Environment this_machine(const AppInfo& app_info, const Options& options) {
  detail::Environment environment;
  environment.preference_path =
      sdl_preference_path(std::string(app_info.organization), std::string(app_info.application));
  // Not fatal here: `initialize` can still work when an override or a stored choice names another
  // folder. The SDL error is read before the next SDL call can replace it.
  if (environment.preference_path.empty()) {
    kLog.report(LogLevel::ERROR, "Unable to get the SDL preference path: {}", SDL_GetError());
  }
  environment.legacy_preference_paths = legacy_preference_paths(options.legacy_identities);
  environment.base_path = options.program_folder.empty() ? path_or_empty(SDL_GetBasePath()) : options.program_folder;
  environment.home_path = path_or_empty(SDL_GetUserFolder(SDL_FOLDER_HOME));
  environment.documents_path = path_or_empty(SDL_GetUserFolder(SDL_FOLDER_DOCUMENTS));
  return environment;
}

} // namespace

Manager::Manager(AppInfo app_info, Options options)
    : backend_(std::make_unique<detail::ManagerBackend>(options, this_machine(app_info, options))) {}
// The destructor and the moves are defined here, where `ManagerBackend` is a complete type;
// `std::unique_ptr` can't delete it from the header alone.
Manager::~Manager() = default;
Manager::Manager(Manager&&) noexcept = default;
Manager& Manager::operator=(Manager&&) noexcept = default;

Status Manager::initialize(const fs::path& override) { return backend_->initialize(override); }

const DataPaths& Manager::paths() const { return backend_->paths(); }
const fs::path& Manager::active_data_path() const { return paths().active; }
const fs::path& Manager::configured_data_path() const { return paths().configured; }
LocationMode Manager::configured_mode() const { return paths().mode; }
// Reads the descriptor from disk anew, so it also works during an override, when `paths()` gives
// the override's folder instead.
fs::path Manager::stored_data_path() const {
  const std::optional<detail::LocatedDescriptor> found = backend_->read_location_descriptor();
  return backend_->resolve_data_path(found ? &*found : nullptr);
}
bool Manager::has_user_directory_override() const { return paths().user_directory_override; }
bool Manager::is_default_data_path() const { return backend_->is_default_data_path(); }
bool Manager::is_data_path_restart_pending() const { return backend_->is_data_path_restart_pending(); }
Capabilities Manager::capabilities() const { return backend_->capabilities(); }

Status Manager::set_custom_data_path(const fs::path& path) { return backend_->set_custom_data_path(path); }
Status Manager::set_portable_data_path() { return backend_->set_portable_data_path(); }
Status Manager::reset_data_path() { return backend_->reset_data_path(); }

// Before `initialize` this reports `Unsupported`, as the backend opens nothing until then.
Status Manager::open_active_data_path() const { return open_folder(paths().active); }
Status Manager::open_folder(const fs::path& path) const { return backend_->open_folder(path); }

fs::path Manager::normalized_display_path(const fs::path& path) const { return normalized_path(path); }
fs::path Manager::base_path_relative(const fs::path& path) const { return backend_->base_path_relative(path); }
fs::path Manager::user_home_path() const { return backend_->environment().home_path; }
std::string Manager::abbreviated_path_string(const fs::path& path) const {
  return backend_->abbreviated_path_string(path);
}

} // namespace vantor::data

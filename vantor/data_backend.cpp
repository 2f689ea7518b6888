/*
 * Decides which folder holds the data in this run and which one will from the next start on.
 * `initialize` comes first: it takes the override or the stored descriptor, creates the folder,
 * moves earlier data into it and fills `paths_`. The setters then write a new descriptor and
 * change the configured folder, while the active one stays. That descriptor also names the folder
 * being left, from which the next `initialize` fetches the data before it clears the note.
 */
#include "vantor/data_backend.h"

#include "base/files.h"
#include "base/text.h"
#include "vantor/data_migration.h"
#include "vantor/data_paths.h"
#include "vantor/log.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <chrono>

namespace vantor::data::detail {
namespace {

namespace fs = std::filesystem;

constexpr Log kLog("vantor::data");

} // namespace

Status ensure_directory(const fs::path& path) {
  if (path.empty()) return {StatusCode::EmptyPath, path};
  std::error_code error;
  // The return value is false for a folder that exists already, so the error code alone tells of a
  // failure.
  fs::create_directories(path, error);
  if (error) return {StatusCode::CreateFailed, path, error};
  if (!fs::is_directory(path, error)) return {StatusCode::NotADirectory, path, error};
  return {};
}

// Writes a real file, since permission bits don't tell of a read-only disk. The clock value in the
// name keeps the probe apart from one that was left behind earlier.
Status validate_writable_data_path(const fs::path& path) {
  if (Status status = ensure_directory(path); !status.ok()) return status;
  const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
  const fs::path probe = path / (".vantor-write-probe-" + std::to_string(now) + ".tmp");
  if (const std::error_code error = base::ReplaceFileUnflushed(probe, "vantor"))
    return {StatusCode::NotWritable, path, error};
  std::error_code error;
  fs::remove(probe, error);
  // A leftover probe has its own code, with the probe's path rather than the folder's, so that it
  // can be found.
  return error ? Status{StatusCode::ProbeCleanupFailed, probe, error} : Status{};
}

std::string folder_url(const fs::path& path) { return "file://" + base::PercentEncode(normalized_path(path).string()); }

ManagerBackend::ManagerBackend(Options options, Environment environment)
    : options_(std::move(options)), environment_(std::move(environment)) {}

std::vector<fs::path> ManagerBackend::legacy_pref_paths() const {
  std::vector<fs::path> legacy;
  for (const fs::path& path : environment_.legacy_preference_paths) {
    const auto same = [&path](const fs::path& other) { return same_path(path, other); };
    // The first of several equal paths stays. With the current folder P, the list A, P, A, B
    // becomes A, B; P would otherwise be searched and migrated as if it were an old folder.
    if (!same(environment_.preference_path) && std::none_of(legacy.begin(), legacy.end(), same)) {
      legacy.push_back(path);
    }
  }
  return legacy;
}

fs::path ManagerBackend::default_data_path() const {
  if (environment_.prefers_documents_folder && options_.use_documents_folder && !environment_.documents_path.empty()) {
    return environment_.documents_path;
  }
  if (environment_.supports_executable_directory && options_.use_executable_directory &&
      !environment_.base_path.empty()) {
    // The test writes to the disk, so whoever asks for the default folder may cause a probe there,
    // `is_default_data_path` included.
    if (validate_writable_data_path(environment_.base_path).ok()) return environment_.base_path;
    kLog.report(LogLevel::WARNING, "Executable directory '{}' is not writable; using '{}'",
                environment_.base_path.native(), environment_.preference_path.native());
  }
  return environment_.preference_path;
}

fs::path ManagerBackend::resolve_data_path(const LocationDescriptor* descriptor) const {
  if (descriptor == nullptr || descriptor->mode == LocationMode::Default) return default_data_path();
  if (descriptor->mode == LocationMode::Custom) return descriptor->custom_path;
  // The portable folder is worked out from the program's place and not stored, so the data are
  // still found after both have moved together, say from "/media/a/game" to "/media/b/game".
  if (has_portable_folder()) return environment_.base_path / options_.portable_folder_name;
  kLog.report(LogLevel::WARNING, "Ignoring portable data mode because this application disables it");
  return default_data_path();
}

Status ManagerBackend::initialize(const fs::path& override) {
  // Go on without the system's folder: the data may lie elsewhere.
  const Status preference = environment_.preference_path.empty() ? Status{StatusCode::NoPreferencePath}
                                                                 : ensure_directory(environment_.preference_path);
  if (preference.ok()) paths_.preference = environment_.preference_path;

  paths_.user_directory_override = false;
  // Forget the file of an earlier call, as `descriptor_write_paths` would prefer it to any other.
  paths_.descriptor_file.clear();
  if (!override.empty()) {
    paths_.active = absolute_path(override);
    if (Status status = ensure_directory(paths_.active); !status.ok()) return status;
    paths_.configured = paths_.active;
    paths_.mode = LocationMode::Custom;
    paths_.initialized = true;
    paths_.user_directory_override = true;
    return {};
  }

  const std::optional<LocatedDescriptor> found = read_location_descriptor();
  if (found && !found->reach.ok()) return found->reach;
  const LocatedDescriptor* descriptor = found ? &*found : nullptr;
  paths_.mode = LocationMode::Default;
  if (descriptor != nullptr) {
    paths_.descriptor_file = descriptor->file;
    // Has to agree with `resolve_data_path`, which also falls back to the default folder when
    // portable mode is off.
    if (descriptor->mode != LocationMode::Portable || has_portable_folder()) paths_.mode = descriptor->mode;
  }
  if (paths_.mode == LocationMode::Default && !preference.ok()) return preference;
  paths_.active = resolve_data_path(descriptor);
  paths_.configured = paths_.active;
  if (Status status = ensure_directory(paths_.active); !status.ok()) return status;

  const Status migrated = migrate_into_active(descriptor);
  // Set before the result of the migration is looked at, so that the manager can be used even if
  // some files stayed behind.
  paths_.initialized = true;
  if (!migrated.ok() || descriptor == nullptr || descriptor->previous_path.empty()) return migrated;

  // If this write fails, the old note stays, and the next start merely looks through the previous
  // folder again.
  LocationDescriptor settled = *descriptor;
  settled.previous_path.clear();
  return write_descriptor(descriptor->file, settled);
}

// Moves the data of earlier folders into the one in use. The descriptor keeps the previous folder until all of it has
// moved, so the next start tries again.
Status ManagerBackend::migrate_into_active(const LocationDescriptor* descriptor) const {
  std::vector<fs::path> sources = legacy_pref_paths();
  if (descriptor != nullptr && !descriptor->previous_path.empty()) {
    // The previous folder goes first because existing targets are skipped: if it and an older
    // name's folder both hold "a.dat", the more recently used one is moved and the other stays
    // where it is.
    sources.insert(sources.begin(), descriptor->previous_path);
  }
  Status status;
  for (const fs::path& source : sources) {
    const MigrationStats stats =
        migrate_directory(source, paths_.active, environment_.preference_path, options_.migration);
    // A failing source doesn't stop the others; the status names the first that failed.
    if (!stats.complete() && status.ok()) status = {StatusCode::MigrationIncomplete, source};
  }
  return status;
}

bool ManagerBackend::is_default_data_path() const {
  // Compares the configured folder, so this turns true right after a reset, before the restart.
  return paths_.initialized && same_path(paths_.configured, default_data_path());
}

bool ManagerBackend::is_data_path_restart_pending() const {
  return paths_.initialized && !same_path(paths_.active, paths_.configured);
}

Capabilities ManagerBackend::capabilities() const {
  if (!paths_.initialized) return {};
  const bool can_move = environment_.can_relocate && !paths_.user_directory_override;
  return {environment_.can_open_folders, can_move, can_move && has_portable_folder()};
}

Status ManagerBackend::write_location_descriptor(LocationMode mode, const fs::path& path) {
  if (!paths_.initialized) return {StatusCode::NotInitialized};
  if (paths_.user_directory_override) return {StatusCode::OverrideActive};

  const bool custom = mode == LocationMode::Custom;
  // A relative path would lead elsewhere if the next start had another working directory.
  const fs::path target = custom ? absolute_path(path) : path;
  // The previous folder is the active one, where the data lie until the restart. With "/a" active,
  // choosing "/b" notes "/a"; choosing "/a" again before the restart notes nothing, as nothing has
  // to move.
  const LocationDescriptor descriptor{.mode = mode,
                                      .custom_path = custom ? target : fs::path(),
                                      .previous_path = same_path(paths_.active, target) ? fs::path() : paths_.active};
  Status status{StatusCode::DescriptorWriteFailed};
  // `paths_` changes after a successful write, so if no file can be written the earlier choice
  // stands.
  for (const fs::path& file : descriptor_write_paths(mode)) {
    status = write_descriptor(file, descriptor);
    if (!status.ok()) continue;
    paths_.descriptor_file = file;
    paths_.configured = target;
    paths_.mode = mode;
    break;
  }
  return status;
}

Status ManagerBackend::set_custom_data_path(const fs::path& path) {
  // `write_location_descriptor` tests these two as well, but here they must come before the
  // validation, which would create the folder even for a refused call.
  if (!paths_.initialized) return {StatusCode::NotInitialized};
  if (paths_.user_directory_override) return {StatusCode::OverrideActive};
  if (!environment_.can_relocate) return {StatusCode::Unsupported, path};
  if (Status status = validate_writable_data_path(path); !status.ok()) return status;
  return write_location_descriptor(LocationMode::Custom, path);
}

Status ManagerBackend::set_portable_data_path() {
  if (!has_portable_folder() || !environment_.can_relocate) return {StatusCode::Unsupported};
  return write_location_descriptor(LocationMode::Portable, environment_.base_path / options_.portable_folder_name);
}

Status ManagerBackend::reset_data_path() {
  if (!environment_.can_relocate) return {StatusCode::Unsupported};
  // The descriptor gets the mode alone; the default folder passed here is for `paths_.configured`
  // and is worked out afresh at the next start.
  return write_location_descriptor(LocationMode::Default, default_data_path());
}

Status ManagerBackend::open_folder(const fs::path& path) const {
  if (!paths_.initialized || !environment_.can_open_folders) return {StatusCode::Unsupported, path};
  if (SDL_OpenURL(folder_url(path).c_str())) return {};
  const fs::path folder = normalized_path(path);
  kLog.report(LogLevel::WARNING, "Failed to open folder '{}': {}", folder.native(), SDL_GetError());
  return {StatusCode::OpenFailed, folder};
}

fs::path ManagerBackend::base_path_relative(const fs::path& path) const {
  return environment_.base_path.empty() ? path : environment_.base_path / path;
}

std::string ManagerBackend::abbreviated_path_string(const fs::path& path) const {
  if (path.empty() || environment_.home_path.empty()) return path.native();
  const fs::path full = normalized_path(path);
  const fs::path home = normalized_path(environment_.home_path);
  // The relative path would be "." here and give "~/.".
  if (full == home) return "~";
  // With the home folder "/home/me", "/home/me/games/x" becomes "~/games/x". A path outside it
  // keeps the caller's spelling.
  return lies_within(full, home) ? ("~" / full.lexically_relative(home)).native() : path.native();
}

} // namespace vantor::data::detail

// Does the work of `Manager`. It is told everything about the machine, so that it works in any folder.
#pragma once

#include "vantor/data.h"

#include <optional>

namespace vantor::data::detail {

// The system's answers about its folders. A path that it doesn't tell is empty.
struct Environment {
  std::filesystem::path preference_path{};
  std::filesystem::path base_path{}; // the program's own folder
  std::filesystem::path home_path{};
  std::filesystem::path documents_path{};
  std::vector<std::filesystem::path> legacy_preference_paths{}; // these may repeat one another, or the current one
  bool supports_executable_directory = false;
  bool prefers_documents_folder = false;
  bool can_open_folders = true;
  bool can_relocate = true;
};

// The player's choice, as "data_location.json" holds it.
struct LocationDescriptor {
  LocationMode mode = LocationMode::Default;
  std::filesystem::path custom_path{};
  std::filesystem::path previous_path{}; // the folder with data still to be moved, or empty
};

struct LocatedDescriptor : LocationDescriptor {
  std::filesystem::path file{};
  Status reach{}; // unless this is ok, the rest isn't known
};

class ManagerBackend {
public:
  ManagerBackend(Options options, Environment environment);

  Status initialize(const std::filesystem::path& override);

  const DataPaths& paths() const { return paths_; }
  const Environment& environment() const { return environment_; }
  bool is_default_data_path() const;
  bool is_data_path_restart_pending() const;
  Capabilities capabilities() const;

  Status set_custom_data_path(const std::filesystem::path& path);
  Status set_portable_data_path();
  Status reset_data_path();
  Status open_folder(const std::filesystem::path& path) const;
  std::filesystem::path base_path_relative(const std::filesystem::path& path) const;
  std::string abbreviated_path_string(const std::filesystem::path& path) const;

  std::vector<std::filesystem::path> legacy_pref_paths() const;
  std::filesystem::path default_data_path() const;
  std::filesystem::path resolve_data_path(const LocationDescriptor* descriptor) const;

  // Both list candidates, of which the first usable one is taken.
  std::vector<std::filesystem::path> descriptor_read_paths() const;
  std::vector<std::filesystem::path> descriptor_write_paths(LocationMode mode) const;
  std::optional<LocatedDescriptor> read_location_descriptor() const;
  Status write_descriptor(const std::filesystem::path& file, const LocationDescriptor& descriptor) const;

private:
  bool has_portable_folder() const { return !environment_.base_path.empty() && !options_.portable_folder_name.empty(); }
  Status migrate_into_active(const LocationDescriptor* descriptor) const;
  Status write_location_descriptor(LocationMode mode, const std::filesystem::path& path);

  Options options_;
  Environment environment_;
  DataPaths paths_;
};

// Creates the folder and its parents.
Status ensure_directory(const std::filesystem::path& path);
// Creates the folder if need be, and tries whether a file can be written there.
Status validate_writable_data_path(const std::filesystem::path& path);
// The folder's URL for the system's file manager.
std::string folder_url(const std::filesystem::path& path);

} // namespace vantor::data::detail

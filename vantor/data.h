// Finds and remembers the folder where a program keeps its writable data: the system's folder for it, one next to the
// program, or one that the user picked. A new choice takes effect at the next start, which also moves the data there.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace vantor {

struct AppInfo {
  std::string_view organization; // may be empty
  std::string_view application;
};

namespace data {

// An older name of the program, whose folder may still hold data.
struct LegacyAppIdentity {
  std::string organization;
  std::string application;
};

// A name matches when it begins with `prefix` and ends with `suffix`; the two may overlap.
struct FilenamePattern {
  std::string prefix;
  std::string suffix;
};

// Says what moves when the data folder changes. Only `directories` reach below the top of the folder.
struct MigrationRules {
  std::vector<std::string> directories{};
  std::vector<std::string> files{};
  std::vector<std::string> extensions{}; // each begins with its dot
  std::vector<FilenamePattern> patterns{};
};

struct Options {
  bool use_documents_folder = false;
  bool use_executable_directory = false;
  std::string portable_folder_name{};     // an empty name turns portable mode off
  std::filesystem::path program_folder{}; // an empty path stands for the running program's own folder
  std::vector<LegacyAppIdentity> legacy_identities{};
  MigrationRules migration{};
};

enum class LocationMode : std::uint32_t { Default = 0, Portable = 1, Custom = 2 };

// Players are shown these numbers.
enum class StatusCode : std::uint32_t {
  Ok = 0,
  NotInitialized = 1,
  NoPreferencePath = 2,
  EmptyPath = 3,
  CreateFailed = 4,
  NotADirectory = 5,
  NotWritable = 6,
  ProbeCleanupFailed = 7,
  DescriptorWriteFailed = 8,
  MigrationIncomplete = 9,
  OverrideActive = 10,
  Unsupported = 11,
  OpenFailed = 12,
  DescriptorReadFailed = 13,
};

struct Status {
  StatusCode code = StatusCode::Ok;
  std::filesystem::path path{};
  std::error_code error{};

  bool ok() const { return code == StatusCode::Ok; }
};

struct DataPaths {
  std::filesystem::path active;     // the folder of this run
  std::filesystem::path preference; // the system's folder for this program
  std::filesystem::path configured; // the folder from the next start on
  std::filesystem::path descriptor_file;
  LocationMode mode = LocationMode::Default;
  bool initialized = false;
  bool user_directory_override = false;
};

struct Capabilities {
  bool can_open_folders = false;
  bool can_use_custom_path = false;
  bool can_use_portable = false;
};

namespace detail {
class ManagerBackend;
}

// Not ok when the file that names the data's place is a link that leads to nothing: its disk may not be plugged in, and
// if the program began elsewhere, all data would seem to be gone.
Status descriptor_reach(const std::filesystem::path& file);

// Use a manager from one thread only.
class Manager {
public:
  Manager(AppInfo app_info, Options options);
  ~Manager();
  Manager(Manager&&) noexcept;
  Manager& operator=(Manager&&) noexcept;

  // Prefers the folder `override` to every stored choice for this run, and keeps that choice from being changed. After
  // `DescriptorWriteFailed` and `MigrationIncomplete` the folders can be used all the same.
  Status initialize(const std::filesystem::path& override);

  const DataPaths& paths() const;
  const std::filesystem::path& active_data_path() const;
  const std::filesystem::path& configured_data_path() const;
  LocationMode configured_mode() const;
  // The folder to which the stored choice leads now, whatever folder this run was given.
  std::filesystem::path stored_data_path() const;
  bool has_user_directory_override() const;
  bool is_default_data_path() const;
  bool is_data_path_restart_pending() const;
  Capabilities capabilities() const;

  // Each of these three choices takes effect at the next start.
  Status set_custom_data_path(const std::filesystem::path& path);
  Status set_portable_data_path();
  Status reset_data_path();

  // Shows the folder in the system's file manager.
  Status open_active_data_path() const;
  Status open_folder(const std::filesystem::path& path) const;

  std::filesystem::path normalized_display_path(const std::filesystem::path& path) const;
  std::filesystem::path base_path_relative(const std::filesystem::path& path) const;
  std::filesystem::path user_home_path() const;
  // Writes the path with "~" for the user's home folder.
  std::string abbreviated_path_string(const std::filesystem::path& path) const;

private:
  std::unique_ptr<detail::ManagerBackend> backend_;
};

} // namespace data
} // namespace vantor

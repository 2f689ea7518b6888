/*
 * Moves the entries that the rules select from one data folder to another, and leaves alone what
 * already exists at the target. `migrate_directory` checks both folders and walks the source,
 * while `Migration::migrate` decides whether an entry is skipped, moved or entered. A rename is
 * tried first for files and folders; where it fails, files are copied and then removed, and
 * folders are moved entry by entry. Failures are logged and counted in the shared
 * `MigrationStats`, and the walk goes on to clear away empty source folders.
 */
#include "vantor/data_migration.h"

#include "base/files.h"
#include "vantor/data_paths.h"
#include "vantor/log.h"

#include <algorithm>

namespace vantor::data {
namespace {

namespace fs = std::filesystem;

constexpr Log kLog("vantor::data");
// Folders that may not be read are passed over instead of ending the scan. Links to folders aren't
// followed, as that would need another option.
constexpr auto kScan = fs::directory_options::skip_permission_denied;

template <typename... Args>
void fail(MigrationStats& stats, fmt::format_string<Args...> format, Args&&... args) {
  ++stats.failures;
  kLog.report(LogLevel::WARNING, format, std::forward<Args>(args)...);
}

// Asks about the entry itself, so that even a broken link at the target counts as a taken name.
bool exists_without_following(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

bool contains(const std::vector<std::string>& list, std::string_view text) {
  return std::find(list.begin(), list.end(), text) != list.end();
}

bool is_selected(const fs::path& relative, bool is_folder, const MigrationRules& rules) {
  if (relative.empty() || relative.has_root_directory() || *relative.begin() == "..") return false;
  // The first part of the path decides: with "saves" listed, "saves/slot1/a.dat" is selected, and
  // so is the folder "saves" itself, without which the scan wouldn't enter it.
  if (contains(rules.directories, relative.begin()->native())) return true;
  if (is_folder || relative.has_parent_path()) return false;
  const std::string& name = relative.native();
  // The extension is the last one, so "a.tar.gz" is matched by ".gz" and not by ".tar.gz".
  return contains(rules.files, name) || contains(rules.extensions, relative.extension().native()) ||
         std::any_of(rules.patterns.begin(), rules.patterns.end(), [&](const FilenamePattern& pattern) {
           return name.starts_with(pattern.prefix) && name.ends_with(pattern.suffix);
         });
}

// False means that another way must be tried, for instance across disks, so nothing is counted as
// a failure here.
bool try_rename_entry(const fs::path& source, const fs::path& target) {
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  return !error && !base::RenameToFreeName(source, target);
}

bool ensure_parent(const fs::path& target, MigrationStats& stats) {
  const fs::path parent = target.parent_path();
  std::error_code error;
  fs::create_directories(parent, error);
  if (error) fail(stats, "Failed to create migration target parent '{}': {}", parent.native(), error.message());
  return !error;
}

void remove_migrated_source(const fs::path& source, MigrationStats& stats) {
  std::error_code error;
  if (fs::remove(source, error)) {
    ++stats.sources_removed;
  } else {
    fail(stats, "Migrated '{}' but failed to remove the source: {}", source.native(),
         error ? error.message() : "source still exists");
  }
}

void migrate_regular_file(const fs::path& source, const fs::path& target, MigrationStats& stats) {
  if (exists_without_following(target)) {
    ++stats.existing_skipped;
    return;
  }
  if (try_rename_entry(source, target)) {
    ++stats.files;
    ++stats.sources_removed;
    return;
  }
  if (!ensure_parent(target, stats)) return;
  // Let the name appear only once the copy is whole: the next start would take a part of it for the file.
  const std::error_code error = base::CopyToFreeName(source, target);
  // The name can be taken between the check above and the copy; that is a skip like any other.
  if (error == std::errc::file_exists) {
    ++stats.existing_skipped;
  } else if (error) {
    fail(stats, "Failed to migrate file '{}' to '{}': {}", source.native(), target.native(), error.message());
  } else {
    ++stats.files;
    // The source goes last, so that a failed copy leaves the data where they were.
    remove_migrated_source(source, stats);
  }
}

void migrate_symlink(const fs::path& source, const fs::path& target, MigrationStats& stats) {
  if (exists_without_following(target)) {
    ++stats.existing_skipped;
    return;
  }
  if (!ensure_parent(target, stats)) return;
  std::error_code error;
  // Makes a new link with the same text, without touching what it leads to.
  fs::copy_symlink(source, target, error);
  if (error) {
    fail(stats, "Failed to migrate symlink '{}' to '{}': {}", source.native(), target.native(), error.message());
    return;
  }
  ++stats.symlinks;
  remove_migrated_source(source, stats);
}

// Returns true when the folder's entries are still to be moved one by one.
bool migrate_folder(const fs::path& source, const fs::path& target, MigrationStats& stats) {
  // Moves the whole tree in one step, counted as one folder. This can't work for a folder that
  // contains the target, as no folder can be moved into itself; its entries then go singly.
  if (try_rename_entry(source, target)) {
    ++stats.directories;
    ++stats.sources_removed;
    return false;
  }
  std::error_code error;
  fs::create_directories(target, error);
  if (error) {
    fail(stats, "Failed to create migration target directory '{}': {}", target.native(), error.message());
    return false;
  }
  ++stats.directories;
  return true;
}

struct Migration {
  const fs::path& source;
  const fs::path& target;
  const MigrationRules& rules;
  // Filled in by `migrate_directory` before the scan, as `is_in_target` compares with it.
  fs::path normalized_target{};
  MigrationStats stats{};

  bool is_in_target(const fs::path& path) const { return lies_within(normalized_path(path), normalized_target); }

  // Returns true when the scan shall enter the entry.
  bool migrate(const fs::directory_entry& entry) {
    std::error_code error;
    const fs::file_type type = entry.symlink_status(error).type();
    if (error) {
      fail(stats, "Failed to inspect migration source '{}': {}", entry.path().native(), error.message());
      return false;
    }
    // The target may lie inside the source, as with "/data" and "/data/new"; without this, moved
    // files would be found and moved again.
    if (is_in_target(entry.path())) {
      ++stats.inside_target_skipped;
      return false;
    }
    const fs::path relative = entry.path().lexically_relative(source);
    // Tested before the rules, so that a listed ".json" can't carry the descriptor along. A file
    // of that name deeper down is treated like any other.
    if (relative == "data_location.json") {
      ++stats.descriptors_skipped;
      return false;
    }
    if (!is_selected(relative, type == fs::file_type::directory, rules)) {
      ++stats.skipped;
      return false;
    }
    switch (type) {
    case fs::file_type::directory:
      return migrate_folder(entry.path(), target / relative, stats);
    case fs::file_type::regular:
      migrate_regular_file(entry.path(), target / relative, stats);
      return false;
    case fs::file_type::symlink:
      migrate_symlink(entry.path(), target / relative, stats);
      return false;
    // Pipes, sockets and devices stay where they are.
    default:
      ++stats.skipped;
      return false;
    }
  }

  // Goes from the deepest folder up, so that a folder of empty folders goes too.
  std::uint64_t remove_empty_directories(bool remove_root) {
    std::vector<fs::path> folders;
    if (remove_root) folders.push_back(source);
    std::error_code error;
    fs::recursive_directory_iterator entry(source, kScan, error);
    for (; !error && entry != fs::recursive_directory_iterator(); entry.increment(error)) {
      std::error_code ignored;
      if (entry->symlink_status(ignored).type() != fs::file_type::directory) continue;
      // Folders inside the target are left alone even when empty, for they belong to the new data.
      if (is_in_target(entry->path())) {
        entry.disable_recursion_pending();
      } else {
        folders.push_back(entry->path());
      }
    }
    if (error) fail(stats, "Failed to scan empty directories under '{}': {}", source.native(), error.message());

    std::uint64_t removed = 0;
    // The scan lists a folder before its contents, so "a", "a/b", "a/c" is worked through as
    // "a/c", "a/b", "a", and the source itself comes last.
    for (auto folder = folders.rbegin(); folder != folders.rend(); ++folder) {
      std::error_code ignored;
      if (fs::is_empty(*folder, ignored) && !ignored && fs::remove(*folder, ignored)) ++removed;
    }
    return removed;
  }
};

} // namespace

MigrationStats migrate_directory(const fs::path& source, const fs::path& target, const fs::path& keep_root,
                                 const MigrationRules& rules) {
  Migration migration{source, target, rules};
  MigrationStats& stats = migration.stats;
  if (source.empty() || target.empty() || same_path(source, target)) return stats;

  std::error_code error;
  const fs::file_status status = fs::status(source, error);
  // Comes before the error check, as `status` may set an error for a missing path too. An old
  // folder that doesn't exist is no failure.
  if (status.type() == fs::file_type::not_found) return stats;
  if (error) {
    fail(stats, "Failed to inspect migration source '{}': {}", source.native(), error.message());
    return stats;
  }
  fs::create_directories(target, error);
  if (error) {
    fail(stats, "Failed to create migration target '{}': {}", target.native(), error.message());
    return stats;
  }
  migration.normalized_target = normalized_path(target);
  fs::recursive_directory_iterator entry(source, kScan, error);
  if (error) {
    fail(stats, "Failed to begin migration scan for '{}': {}", source.native(), error.message());
    return stats;
  }
  while (entry != fs::recursive_directory_iterator()) {
    // Must precede the increment, which would otherwise enter a folder that was skipped or has
    // just been renamed away.
    if (!migration.migrate(*entry)) entry.disable_recursion_pending();
    entry.increment(error);
    // A failed increment leaves the iterator at the end, so the loop stops by itself.
    if (error) fail(stats, "Migration scan error under '{}': {}", source.native(), error.message());
  }
  // The source folder goes too once it is empty, unless it is `keep_root`, for which the backend
  // passes the preference folder.
  stats.empty_directories_removed = migration.remove_empty_directories(!same_path(source, keep_root));

  // Entries passed over by the rules don't count here, so a start with nothing to move stays
  // silent.
  if (stats.files + stats.symlinks + stats.sources_removed + stats.existing_skipped + stats.failures > 0) {
    kLog.report(LogLevel::INFO,
                "Finished data migration from '{}' to '{}': {} files, {} symlinks, {} sources removed, {} existing "
                "targets skipped, {} failures",
                source.native(), target.native(), stats.files, stats.symlinks, stats.sources_removed,
                stats.existing_skipped, stats.failures);
  }
  return stats;
}

} // namespace vantor::data

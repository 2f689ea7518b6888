// Moves a program's data from one folder into another, overwriting nothing.
#pragma once

#include "vantor/data.h"

namespace vantor::data {

struct MigrationStats {
  std::uint64_t directories = 0;
  std::uint64_t files = 0;
  std::uint64_t symlinks = 0;
  std::uint64_t sources_removed = 0;
  std::uint64_t empty_directories_removed = 0;
  std::uint64_t existing_skipped = 0; // the target had something of that name
  std::uint64_t descriptors_skipped = 0;
  std::uint64_t inside_target_skipped = 0;
  std::uint64_t skipped = 0; // the rules don't select it, or it is neither file, folder nor link
  std::uint64_t failures = 0;

  bool complete() const { return existing_skipped == 0 && failures == 0; }
};

// Moves the data that the rules select. Whatever can't be moved stays where it is, counted and logged. The emptied
// source goes too, unless it is `keep_root`.
MigrationStats migrate_directory(const std::filesystem::path& source, const std::filesystem::path& target,
                                 const std::filesystem::path& keep_root, const MigrationRules& rules);

} // namespace vantor::data

// Copies the player's data to another place, checks the copy, and empties folders.
#pragma once

#include "engine/i18n/text.h"

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace launcher::datafolder {

struct Size {
  std::uint64_t files = 0;
  std::uint64_t bytes = 0;
};
using CopyProgress = std::function<void(std::uint64_t files, std::uint64_t bytes)>;

Size Measure(const std::filesystem::path& folder);

// A folder that isn't there counts as empty.
bool IsEmpty(const std::filesystem::path& folder);

// Tells whether `from` may be copied into `to`, which has to be empty. Here and below, `error` gets a sentence for the
// player.
bool CanCopy(const std::filesystem::path& from, const std::filesystem::path& to, std::string& error);

// Copies everything, with the times of the files, and returns once the copy is written out. Leaves no copy behind when
// it fails or is stopped. `progress` may be null.
bool Copy(const std::filesystem::path& from, const std::filesystem::path& to, const std::atomic<bool>& stop,
          const CopyProgress& progress, std::string& error);

// Tells whether each file of `from` has its copy in `to`. Name the folder `logs` if programs are at work in `from`:
// they go on writing to its files, and may save settings, which `CopyLateSettings` brings.
bool Verify(const std::filesystem::path& from, const std::filesystem::path& to, const std::filesystem::path& logs,
            std::string& error);

// Copies the settings (`.ini`) that were saved in `from` after the copy in `to` was made. Returns the first failure,
// but copies the other files all the same.
std::error_code CopyLateSettings(const std::filesystem::path& from, const std::filesystem::path& to);

// Renames a file or folder. For another disk it copies the item, and removes it once the copy is checked and written
// out, so that it is always whole in one of the two places. Fails with `std::errc::file_exists` when something bears
// the new name; every other failure puts a phrase into `reason`. When only a part could be removed, the copy stays and
// the phrase names it.
std::error_code MoveToFreeName(const std::filesystem::path& item, const std::filesystem::path& target,
                               engine::i18n::Text& reason);

// Makes the system write out all that is still to be written to the folder's disk.
std::error_code WriteOut(const std::filesystem::path& folder);

// Removes all that lies in the folder, but not the folder itself. `leftovers` gets what can't be removed.
bool RemoveContents(const std::filesystem::path& folder, std::vector<std::filesystem::path>& leftovers,
                    std::string& error);

} // namespace launcher::datafolder

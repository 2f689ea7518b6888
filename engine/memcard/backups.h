// Backups of saves: before a save file is overwritten, it goes as it is into a folder named by the time, together with
// its extension file. Putting one back backs up what it replaces.
//
//   CARD ROOT/save_backups/SAVE/2024-05-01_13-45-10/
//   CARD ROOT/save_backups/SAVE/without_save/...        replaced extension files that may be another save's
#pragma once

#include "base/bytes.h"
#include "engine/i18n/text.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

namespace engine::memcard::backups {

// How many of one save every caller keeps.
inline constexpr std::size_t kKept = 10;

// How the name of a backup begins that a trade makes.
inline constexpr std::string_view kOfTrade = "online_trade_";

// A file that goes with a save.
struct Companion {
  std::string name;
  base::Bytes data;
};

struct File {
  std::string name;
  std::uint64_t bytes = 0;
  std::string title;           // the first line of the save's comment
  std::uint32_t card_time = 0; // when the game last wrote it, in seconds since 2000; 0 when unknown
};

struct Backup {
  std::filesystem::path folder;
  std::string save;
  std::string name;
  std::string when; // "2024-05-01 13:45:10"
  std::vector<File> files;
  std::vector<File> extensions;
  std::uint64_t bytes = 0; // of all files
};

// The folder of all backups of a card root.
std::filesystem::path FolderFor(const std::filesystem::path& card_root);

// Whether a folder is a backup, judged by its path. What else lies among them is the player's own.
bool IsBackup(const std::filesystem::path& folder);

// Tells whether a save of the player's, in whatever slot and on whatever card, leads into a backup by a link.
using IsNeeded = bool (*)(const std::filesystem::path& backup);
// Whoever knows where all saves lie names the test before the first backup is made. A backup that is needed is neither
// removed nor renamed here, even if there are more than are kept.
void KeepNeeded(IsNeeded is_needed);

// Newest first.
std::vector<Backup> List(const std::filesystem::path& root);

// A player may have gone back to a backup by a link to it or to its files, for a save or its extension file. Before
// anything in their folder is replaced, or the backup goes, they become files of their own: the backup stays what it
// is, and the card has what it had. `AddWith`, `Add` and `Restore` do this too.
std::error_code TakeOutOfBackups(const std::filesystem::path& folder);

// What goes into a save's backup beside it: the extension files of a folder that belong to the save, and those named in
// `replaced`, which are about to be overwritten. False with a reason when one can't be read: it may be the save's.
bool FindCompanions(const std::filesystem::path& extension_folder, base::ByteView gci,
                    const std::vector<std::string>& replaced, std::vector<Companion>& companions, i18n::Text& error);

// Backs up one save file and returns the new folder. Empty with `error` unchanged: the newest backup already holds the
// same. Empty with `error` set: there is no backup, so the save must not be overwritten. Then the save's backups go,
// but for the newest `keep` and those that are needed.
std::filesystem::path AddWith(const std::filesystem::path& root, const std::string& save, const std::string& file_name,
                              base::ByteView data, const std::vector<Companion>& companions, std::int64_t now,
                              std::size_t keep, i18n::Text* error);
std::filesystem::path Add(const std::filesystem::path& root, const std::string& save, const std::string& file_name,
                          base::ByteView data, std::int64_t now, std::size_t keep, i18n::Text* error);

void Prune(const std::filesystem::path& save_folder, std::size_t keep);

// Puts a backup's save file back as `target`, a file on the card, and its extension files unless `extension_folder` is
// empty; one that isn't this save's doesn't replace another save's. What it replaces is backed up first, and no other
// backup is given up for that. False with a sentence in `error`.
bool Restore(const Backup& backup, const std::string& file_name, const std::filesystem::path& target,
             const std::filesystem::path& extension_folder, i18n::Text& error);

std::string SizeText(std::uint64_t bytes);
std::string CardTimeText(std::uint32_t card_time); // empty for 0

} // namespace engine::memcard::backups

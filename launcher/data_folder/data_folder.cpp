/*
 * Copies, checks, moves and empties whole folders. `Copy` fills an empty or new folder through
 * `Copier`, writes it to disk and empties it again after a failure. `Verify` then compares the two
 * trees, and `CopyLateSettings` brings over settings that were saved since. `MoveToFreeName`
 * renames where it can; between disks it goes through the same copy and check, and removes the
 * original only once the copy has its final name. `Walk` serves copying, checking and the search
 * for leftovers.
 */
#include "launcher/data_folder/data_folder.h"

#include "base/copy.h"
#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "vantor/data_paths.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <unistd.h>

namespace launcher::datafolder {
namespace {

namespace fs = std::filesystem;
using base::Fmt;
using engine::i18n::Text;
using vantor::data::is_inside;

// Holds because `Copier` and `Copy` write to the target alone and leave the source as it is.
constexpr const char* kUntouched = "Nothing was moved; your data is where it was.";

// The place and the error at which a walk through a folder ended early.
struct Unread {
  // The entry reached last, or the folder itself if not even that could be opened.
  fs::path place;
  // Stays empty when the walk reached its end and also when `visit` stopped it, so visitors keep
  // their own result.
  std::error_code error;
};

// Shows `visit` all that lies in the folder, at any depth, until it returns false. Links to folders aren't followed.
Unread Walk(const fs::path& folder, const std::function<bool(const fs::directory_entry&)>& visit) {
  Unread unread{.place = folder, .error = {}};
  fs::recursive_directory_iterator entry(folder, unread.error);
  // A failed step also turns the iterator into the end, so only the error tells a broken walk from
  // a finished one.
  for (const fs::recursive_directory_iterator end; !unread.error && entry != end; entry.increment(unread.error)) {
    unread.place = entry->path(); // the next step goes into it
    if (!visit(*entry)) break;
  }
  return unread;
}

// Makes the copy of a link lead to the same target. A target that lies in `from` itself is in the copy too.
std::error_code CopyLink(const fs::path& link, const fs::path& from, const fs::path& copy) {
  std::error_code error;
  const fs::path named = fs::read_symlink(link, error);
  if (error) return error;
  const fs::path folder = vantor::data::normalized_path(link.parent_path());
  // An absolute `named` replaces `folder` here. With `from` /a, the link /a/x/l to ../y gives
  // /a/y, which becomes ../y again and so leads into the copy. A target outside /a keeps its full
  // path, since a relative one would be wrong from the new place.
  fs::path target = vantor::data::normalized_path(folder / named);
  if (is_inside(target, from)) target = target.lexically_relative(folder);
  // On POSIX systems links to files and to folders are made alike, so this serves both.
  fs::create_directory_symlink(target, copy, error);
  return error;
}

std::error_code CopyFile(const fs::path& file, const fs::path& copy) {
  std::error_code no_time;
  const fs::file_time_type time = fs::last_write_time(file, no_time); // before another program replaces it
  if (const std::error_code error = base::CopyFile(file, copy)) return error;
  // The launcher works out from these times how long a play session took. Not every disk can keep them.
  if (!no_time) fs::last_write_time(copy, time, no_time);
  return {};
}

// Settings have this name for a moment while another launcher saves them.
bool AreHalfSavedSettings(const fs::path& file) { return file.filename().string().ends_with(".ini.tmp"); }

// Tells whether `CopyLateSettings` brings the file.
bool AreLateSettings(const fs::path& file, const fs::path& copy) {
  std::error_code error; // a file that isn't there is older than any
  // `CopyFile` gives a copy the time of its original. Equal times therefore mean that nothing was
  // saved since, and only a later save makes the original newer.
  return file.extension() == ".ini" && fs::last_write_time(file, error) > fs::last_write_time(copy, error);
}

// Copies one tree in one walk. It keeps references to its arguments, so it may not outlive the
// call that made it. A text in `error_` is what ends the walk.
class Copier {
public:
  Copier(const fs::path& from, const fs::path& to, const std::atomic<bool>& stop, const CopyProgress& progress)
      : from_(from), to_(to), stop_(stop), progress_(progress) {}

  bool Copy(std::string& error) {
    const Unread unread = Walk(from_, [this](const fs::directory_entry& entry) { return CopyEntry(entry); });
    if (unread.error) {
      error_ = Fmt("Couldn't read %s (%s). %s", unread.place.c_str(), unread.error.message().c_str(), kUntouched);
    }
    if (error_.empty()) {
      // Reports what came after the last full batch: 47 files are told at 20, at 40 and here at
      // 47.
      Tell();
      return true;
    }
    error = error_;
    return false;
  }

private:
  static constexpr int kFilesPerReport = 20;

  void Tell() const {
    if (progress_) progress_(done_.files, done_.bytes);
  }

  bool CopyEntry(const fs::directory_entry& entry) {
    // Looked at once for each entry, so a file that is being copied is finished first.
    if (stop_) {
      error_ = Fmt("Stopped. %s", kUntouched);
      return false;
    }
    // /from/x/f becomes /to/x/f. The walk shows a folder before what lies in it, so /to/x is there
    // by then.
    const fs::path copy = to_ / entry.path().lexically_relative(from_);
    std::error_code problem;
    // This test follows links: a link to a file is copied as a file with that content, while one
    // to a folder or to nothing goes on to the next branch.
    if (entry.is_regular_file(problem)) {
      problem = CopyFile(entry.path(), copy);
      if (!problem) Count(copy);
      // Such a file may be gone between its listing and its copying, which is no failure.
      if (problem == std::errc::no_such_file_or_directory && AreHalfSavedSettings(entry)) problem.clear();
    } else if (entry.is_symlink(problem)) {
      // Must come before the test for folders, which follows links too: a linked folder would
      // become an empty one, as the walk doesn't enter it.
      problem = CopyLink(entry.path(), from_, copy);
    } else if (entry.is_directory(problem)) {
      fs::create_directory(copy, problem);
      if (problem) error_ = Fmt("Can't make the folder %s (%s)", copy.c_str(), problem.message().c_str());
      return error_.empty();
    }
    // Devices and sockets hold no data.
    if (problem) {
      error_ = Fmt("Can't copy %s (%s). %s", entry.path().c_str(), problem.message().c_str(), kUntouched);
    }
    return error_.empty();
  }

  void Count(const fs::path& copy) {
    std::error_code no_size;
    const std::uintmax_t bytes = fs::file_size(copy, no_size);
    ++done_.files;
    // A file of unknown size still counts as a file.
    if (!no_size) done_.bytes += bytes;
    if (done_.files % kFilesPerReport == 0) Tell();
  }

  const fs::path& from_;
  const fs::path& to_;
  const std::atomic<bool>& stop_;
  const CopyProgress& progress_;
  Size done_;
  std::string error_;
};

// Saves and settings are compared byte by byte, the rest by size.
bool IsPrecious(const fs::path& file) {
  // Only the extension ignores case: SAVE.GCI is precious, but the full name has to match exactly.
  const std::string extension = base::AsciiLower(file.extension().string());
  return extension == ".json" || extension == ".gci" || extension == ".ini" || file.filename() == "MC_SYSTEM_AREA";
}

bool HaveSameContent(const fs::path& a, const fs::path& b) {
  constexpr std::streamsize kBlock = 1 << 16;
  std::ifstream first(a, std::ios::binary);
  std::ifstream second(b, std::ios::binary);
  std::vector<char> first_block(kBlock);
  std::vector<char> second_block(kBlock);
  while (first && second) {
    first.read(first_block.data(), kBlock);
    second.read(second_block.data(), kBlock);
    // The last block is usually short: 100000 bytes are read as 65536 and 34464. The count limits
    // the comparison, since the rest of the buffer is left from the block before.
    if (first.gcount() != second.gcount() ||
        !std::equal(first_block.begin(), first_block.begin() + first.gcount(), second_block.begin())) {
      return false;
    }
  }
  // A file that couldn't be opened never reaches its end, so it counts as different.
  return first.eof() && second.eof(); // a read error ends them too
}

// Copies a file or folder, checks the copy and writes it out. After a failure the caller removes what there is of it.
bool CopyWhole(const fs::path& item, const fs::path& copy, std::string& reason) {
  std::error_code problem;
  // Doesn't follow links, so a link to a folder is copied as a link, without the folder's content.
  const fs::file_type type = fs::symlink_status(item, problem).type();
  if (type == fs::file_type::directory) {
    const std::atomic<bool> stop{false};
    // No logs folder is named, so `Verify` excuses no difference.
    return Copy(item, copy, stop, nullptr, reason) && Verify(item, copy, {}, reason);
  }
  problem = type == fs::file_type::symlink ? CopyLink(item, item, copy) : base::CopyToFreeName(item, copy);
  reason = problem.message();
  return !problem;
}

} // namespace

Size Measure(const fs::path& folder) {
  Size size;
  base::VisitFilesBelow(folder, [&](const fs::directory_entry& file) {
    std::error_code no_size;
    const std::uintmax_t bytes = file.file_size(no_size);
    ++size.files;
    if (!no_size) size.bytes += bytes;
    return true;
  });
  return size;
}

bool IsEmpty(const fs::path& folder) {
  std::error_code error;
  // A folder that isn't there counts as empty, so that `Copy` may make it. A file of that name
  // doesn't.
  if (!fs::exists(folder, error)) return true;
  return base::IsFolder(folder) && fs::directory_iterator(folder, error) == fs::directory_iterator();
}

bool CanCopy(const fs::path& from, const fs::path& to, std::string& error) {
  if (!base::IsFolder(from)) {
    error = Fmt("The folder to copy from isn't there: %s", from.c_str());
  } else if (is_inside(to, from) || is_inside(from, to)) {
    // A target within the source would turn up in the walk while it grows, and be copied into
    // itself.
    error = Fmt("The two folders are inside each other (%s and %s); nothing was copied.", from.c_str(), to.c_str());
  } else if (!IsEmpty(to)) {
    error = Fmt("The folder %s already has something in it, so nothing was copied (a copy never mixes with older "
                "files). It may hold saves of another copy of the game: give it another name first.",
                to.c_str());
  } else {
    return true;
  }
  return false;
}

bool Copy(const fs::path& from, const fs::path& to, const std::atomic<bool>& stop, const CopyProgress& progress,
          std::string& error) {
  // The target is known to be empty from here on, which is what allows a failed copy to remove
  // everything in it.
  if (!CanCopy(from, to, error)) return false;
  std::error_code problem;
  // Has to be asked before the folder is made: after a failure, a folder that the player had
  // already stays, though empty.
  const bool was_there = fs::exists(to, problem);
  fs::create_directories(to, problem);
  if (problem) {
    error = Fmt("Can't make the folder %s (%s)", to.c_str(), problem.message().c_str());
    return false;
  }
  bool copied = Copier(from, to, stop, progress).Copy(error);
  // Data may still be in memory only after copying. A full or failing disk has to show before the
  // caller relies on the copy.
  if (copied && (problem = WriteOut(to))) {
    error = Fmt("Can't write to %s (%s). %s", to.c_str(), problem.message().c_str(), kUntouched);
    copied = false;
  }
  if (copied) return true;

  std::string ignored;
  std::vector<fs::path> leftovers;
  // The text goes to `ignored`, so the caller gets the reason for the failed copy and not that of
  // the cleanup.
  RemoveContents(to, leftovers, ignored);
  // Removes only an empty folder, so leftovers keep it in place.
  if (!was_there) fs::remove(to, problem);
  return false;
}

bool Verify(const fs::path& from, const fs::path& to, const fs::path& logs, std::string& error) {
  const auto may_differ = [&](const fs::path& file, const fs::path& copy) {
    std::error_code not_there;
    // Without a logs folder the check is strict. With one, files directly in it may differ, as
    // they may be written to meanwhile.
    if (logs.empty()) return false;
    if (fs::equivalent(file.parent_path(), logs, not_there)) return true;
    // Only settings at the top of the folder are excused, because `CopyLateSettings` looks no
    // deeper. It has to run afterwards to make up for them.
    return copy.parent_path() == to && (AreHalfSavedSettings(file) || AreLateSettings(file, copy));
  };
  error.clear();
  const Unread unread = Walk(from, [&](const fs::directory_entry& entry) {
    std::error_code problem;
    // Folders and links to folders aren't compared. The walk goes through `from` alone, so
    // additional files in `to` go unnoticed.
    if (!entry.is_regular_file(problem)) return true;
    const fs::path& file = entry.path();
    const fs::path copy = to / file.lexically_relative(from);
    const bool same_size = base::IsFile(copy) && fs::file_size(copy, problem) == fs::file_size(file, problem);
    if (!same_size || problem) {
      error = Fmt("The copy of %s is missing or a different size.", file.c_str());
    } else if (IsPrecious(file) && !HaveSameContent(file, copy)) {
      error = Fmt("The copy of %s is not the same as the original.", file.c_str());
    }
    // An excused difference is forgotten and the walk goes on; any other ends it at the first
    // file.
    if (!error.empty() && may_differ(file, copy)) error.clear();
    return error.empty();
  });
  if (unread.error) {
    error = Fmt("Couldn't read %s to check the copy (%s).", unread.place.c_str(), unread.error.message().c_str());
  }
  return error.empty();
}

std::error_code CopyLateSettings(const fs::path& from, const fs::path& to) {
  constexpr std::uint64_t kLongestSettings = 16 << 20;
  std::error_code failure;
  for (const fs::directory_entry& entry : base::ListFolder(from)) {
    const fs::path copy = to / entry.path().filename();
    if (!AreLateSettings(entry, copy)) continue;
    std::error_code error;
    const auto text = base::ReadTextFile(entry, kLongestSettings, error);
    // The new copy is younger than its original, so another call skips the file unless it is saved
    // again.
    if (text) error = base::ReplaceFile(copy, *text);
    // Keeps the first failure but still tries the remaining files.
    if (!failure) failure = error;
  }
  return failure;
}

std::error_code MoveToFreeName(const fs::path& item, const fs::path& target, Text& reason) {
  const std::error_code renamed = base::RenameToFreeName(item, target);
  reason = renamed.message();
  // Success ends here too, as does any error except that of two different disks, which only
  // copying can get round.
  if (renamed != std::errc::cross_device_link) return renamed;

  const std::error_code failed = std::make_error_code(std::errc::io_error);
  std::error_code problem;
  // Looks at the name itself, so even a link that leads nowhere makes it taken.
  if (fs::exists(fs::symlink_status(target, problem))) return std::make_error_code(std::errc::file_exists);
  if (access(item.parent_path().c_str(), W_OK) != 0) {
    reason = std::string(std::strerror(errno));
    return failed; // it couldn't be removed after all the copying
  }
  // It lies beside the target and thus on the same disk, where a rename puts the whole copy in
  // place in one step. /b/data is never seen half filled, only /b/data.unfinished.
  fs::path copy = target; // until it is whole
  copy += ".unfinished";
  fs::remove_all(copy, problem); // left by a killed process
  std::string why;
  if (!CopyWhole(item, copy, why)) {
    problem = failed;
  } else if ((problem = base::RenameToFreeName(copy, target))) {
    why = problem.message();
  }
  if (problem) {
    reason = why;
    std::error_code unused;
    fs::remove_all(copy, unused);
    return problem;
  }
  // The new name has to be on disk before the original goes, or a power cut could leave neither.
  base::FlushName(target);
  fs::remove_all(item, problem);
  if (!problem) return {};
  reason = problem.message();
  std::string unused;
  // The arguments are swapped on purpose: this asks whether each file of the copy is still in the
  // original. If so, the copy goes and the move is undone. If some are gone, only the copy is
  // whole, so it stays.
  const bool nothing_went = !base::IsFolder(item) || Verify(target, item, {}, unused);
  if (std::error_code ignored; nothing_went) {
    fs::remove_all(target, ignored);
  } else {
    reason = Text("%s; all that was in it is in %s now", reason, target.string());
  }
  return problem;
}

std::error_code WriteOut(const fs::path& folder) {
  const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  // Writes out the whole file system that holds the folder, which covers all the copied files and
  // their names with one call.
  const bool done = descriptor >= 0 && syncfs(descriptor) == 0;
  // Must be read before `close`, which may change `errno`.
  const std::error_code error = done ? std::error_code() : std::error_code(errno, std::generic_category());
  if (descriptor >= 0) close(descriptor);
  return error;
}

bool RemoveContents(const fs::path& folder, std::vector<fs::path>& leftovers, std::string& error) {
  leftovers.clear();
  std::error_code unread;
  const std::vector<fs::directory_entry> entries = base::ListFolder(folder, unread);
  // A folder that isn't there has nothing to remove and counts as success. One that can't be read
  // is itself a leftover.
  if (unread && unread != std::errc::no_such_file_or_directory) leftovers.push_back(folder);
  for (const fs::directory_entry& entry : entries) {
    std::error_code problem;
    fs::remove_all(entry.path(), problem);
    // What still exists decides, not the error of the removal: an entry that somebody else removed
    // meanwhile is gone as well.
    if (fs::symlink_status(entry.path(), problem).type() == fs::file_type::not_found) continue;
    const std::size_t before = leftovers.size();
    // A walk that begins at a link would enter its target and list files that don't belong to this
    // folder.
    if (!entry.is_symlink(problem)) {
      Walk(entry.path(), [&](const fs::directory_entry& left) {
        std::error_code unknown;
        if (!left.is_directory(unknown)) leftovers.push_back(left.path());
        return true;
      });
    }
    // Nothing was found below, so the entry is a file, a link or a folder without files, and
    // stands for itself. A folder with three stuck files adds those three and not itself.
    if (leftovers.size() == before) leftovers.push_back(entry.path());
  }
  if (leftovers.empty()) return true;
  error = Fmt("%zu file(s) could not be removed (in use?), first: %s", leftovers.size(), leftovers.front().c_str());
  return false;
}

} // namespace launcher::datafolder

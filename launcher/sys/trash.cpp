// The trash as desktops on this system share it: the item lies in "files", and a note of the same name in "info" tells
// where it came from.
#include "base/files.h"
#include "launcher/data_folder/data_folder.h"
#include "launcher/sys/sys.h"

#include <sys/stat.h>
#include <unistd.h>

namespace launcher::sys {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Text;

constexpr int kMostOfOneName = 1000;

// One of the places that hold trash.
struct Trash {
  fs::path folder;
  fs::path top; // the notes' paths begin here; empty: the notes have whole paths
};

bool IsGone(const fs::path& item) {
  std::error_code error;
  return fs::symlink_status(item, error).type() == fs::file_type::not_found;
}

bool MakePrivateFolder(const fs::path& folder) { return mkdir(folder.c_str(), 0700) == 0 || errno == EEXIST; }

// Finds the highest folder above the item that lies on the same disk.
fs::path TopOfDisk(const fs::path& item) {
  struct stat own {};
  struct stat above {};
  fs::path top = item.parent_path();
  if (lstat(top.c_str(), &own) != 0) return {};
  while (top != top.parent_path() && lstat(top.parent_path().c_str(), &above) == 0 && above.st_dev == own.st_dev) {
    top = top.parent_path();
  }
  return top;
}

// Accepts an administrator's folder for everybody's trash only if nobody can remove or redirect another's part of it.
bool IsSharedTrash(const fs::path& folder) {
  struct stat status {};
  return lstat(folder.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && (status.st_mode & S_ISVTX) != 0;
}

std::vector<Trash> TrashFor(const fs::path& item) {
  std::vector<Trash> all;
  fs::path data = EnvPath("XDG_DATA_HOME");
  if (data.is_relative() && !EnvPath("HOME").empty()) data = EnvPath("HOME") / ".local" / "share";
  if (data.is_absolute()) {
    std::error_code ignored;
    fs::create_directories(data, ignored);
    all.push_back({.folder = data / "Trash"});
  }
  const fs::path top = TopOfDisk(item);
  if (top.empty()) return all;
  const std::string user = std::to_string(getuid());
  if (IsSharedTrash(top / ".Trash")) all.push_back({.folder = top / ".Trash" / user, .top = top});
  all.push_back({.folder = top / (".Trash-" + user), .top = top});
  return all;
}

// Writes a note and so claims its name. Returns false when the name is taken, or the note can't be written.
bool WriteNote(const fs::path& note, const fs::path& item_path) {
  std::FILE* const file = OpenFile(note, "wx");
  if (file == nullptr) return false;
  const std::string text = "[Trash Info]\nPath=" + base::PercentEncode(item_path.native()) +
                           "\nDeletionDate=" + base::LocalTime("%Y-%m-%dT%H:%M:%S") + "\n";
  const bool written = std::fputs(text.c_str(), file) >= 0;
  if (std::fclose(file) == 0 && written) return true;
  unlink(note.c_str());
  return false;
}

enum class Outcome {
  kMoved,
  kTorn, // the trash has a copy of all, but a part of the item couldn't be removed
  kRefused
};

fs::path NoteOf(const fs::path& place) {
  return place.parent_path().parent_path() / "info" / (place.filename().string() + ".trashinfo");
}

// Items are renamed into the trash of their own disk; into one on another disk they have to be copied.
Outcome MoveTo(const Trash& trash, const fs::path& item, OtherDisk other_disk, fs::path& place, Text& reason) {
  const fs::path files = trash.folder / "files";
  const fs::path notes = trash.folder / "info";
  if (!MakePrivateFolder(trash.folder) || !MakePrivateFolder(files) || !MakePrivateFolder(notes)) {
    return Outcome::kRefused;
  }
  const fs::path noted = trash.top.empty() ? item : item.lexically_relative(trash.top);
  for (int i = 0; i < kMostOfOneName; ++i) {
    const std::string name = item.filename().string() + (i == 0 ? "" : " " + std::to_string(i));
    place = files / name;
    if (!IsGone(place)) continue;
    const fs::path note = NoteOf(place);
    if (!WriteNote(note, noted)) {
      const std::error_code problem(errno, std::generic_category());
      if (!IsGone(note)) continue;
      reason = problem.message();
      return Outcome::kRefused;
    }
    const std::error_code error = other_disk == OtherDisk::kCopy ? datafolder::MoveToFreeName(item, place, reason)
                                                                 : base::RenameToFreeName(item, place);
    if (!error) return Outcome::kMoved;
    if (error != std::errc::file_exists && !IsGone(place)) return Outcome::kTorn;
    unlink(note.c_str());
    if (error != std::errc::file_exists) return Outcome::kRefused;
  }
  return Outcome::kRefused;
}

} // namespace

bool ToRecycleBin(const fs::path& path, Text& message, OtherDisk other_disk, fs::path* place) {
  std::error_code error;
  fs::path item = base::WithoutTrailingSeparators(fs::absolute(path, error));
  // The item itself may be a link, which goes alone; the way to it must be the real one.
  const fs::path folder = fs::canonical(item.parent_path(), error);
  if (!error) item = folder / item.filename();
  if (IsGone(item)) return true;
  const std::vector<Trash> all = TrashFor(item);
  Text reason;
  fs::path moved_to;
  Outcome outcome = Outcome::kRefused;
  const auto try_all = [&](OtherDisk other) {
    for (const Trash& trash : all) {
      if (outcome == Outcome::kRefused) outcome = MoveTo(trash, item, other, moved_to, reason);
    }
  };
  try_all(OtherDisk::kNo);
  if (other_disk == OtherDisk::kCopy) try_all(OtherDisk::kCopy);
  if (outcome == Outcome::kMoved) {
    if (place != nullptr) *place = moved_to;
    return true;
  }
  message = reason.empty() ? Text("It couldn't be moved to the trash: %s", path.string())
                           : Text("It couldn't be moved to the trash: %s (%s)", path.string(), reason);
  return false;
}

bool FromRecycleBin(const fs::path& place, const fs::path& path, Text& reason) {
  if (datafolder::MoveToFreeName(place, path, reason)) return false;
  unlink(NoteOf(place).c_str());
  return true;
}

} // namespace launcher::sys

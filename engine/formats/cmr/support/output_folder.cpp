/*
 * Builds an output in a scratch folder beside its place and swaps it in at the end. The
 * constructor refuses whatever would make that swap fail or destroy foreign data, and
 * `check_apart` does so between several outputs and inputs. After that `begin` gives an empty
 * folder, `write_file` fills it without flushing, and `replace_with` flushes everything once
 * before the swap. What a killed run leaves behind is known by the folders' names alone.
 */
#include "engine/formats/cmr/support/output_folder.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/links.h"
#include "engine/formats/cmr/drive_failed.h"

#include <algorithm>
#include <unistd.h>

namespace cmr {
namespace {

namespace fs = std::filesystem;
using engine::formats::MadeFolder;

constexpr std::uint64_t kLongestMark = 16 << 20;

DriveFailed cannot_write(const fs::path& path, std::error_code error) {
  return DriveFailed("cannot write " + path.string() + " (" + error.message() + ")");
}

// An empty folder needs no mark. A mark that can't be read counts as none, so the folder is
// refused.
bool may_replace(const fs::path& folder, const OwnWork& own_work) {
  if (!base::IsFolder(folder)) return false;
  if (fs::is_empty(folder)) return true;
  std::error_code error;
  const std::optional<std::string> mark = base::ReadTextFile(folder / own_work.file, kLongestMark, error);
  return mark && mark->find(own_work.text) != std::string::npos;
}

// Refuses a folder that couldn't be replaced at the end of the run, which may be hours later.
void check_replaceable(const MadeFolder& folder) {
  if (folder.IsWholeDisk()) {
    throw Fail(folder.path().string() + " is a whole disk, which can't be replaced: name a folder on it.",
               kUnusableInput);
  }
  // Folders that don't exist yet will be made, so the nearest existing one above decides: for
  // /a/b/out with only /a there, /a is tested. It must allow both writing and searching for
  // entries to be added or renamed in it.
  fs::path above = folder.path().parent_path();
  while (!fs::exists(above) && above.has_relative_path()) above = above.parent_path();
  if (access(above.c_str(), W_OK | X_OK) != 0) throw cannot_write(above, {errno, std::generic_category()});
}

// Compares whole path components: /out holds itself and /out/a, but not /output.
bool holds(const fs::path& folder, const fs::path& other) {
  return std::mismatch(folder.begin(), folder.end(), other.begin(), other.end()).first == folder.end();
}

} // namespace

fs::path resolved(const fs::path& named) {
  std::error_code error;
  fs::path path = base::Resolved(named, error);
  if (error) throw cannot_write(named, error);
  return path;
}

void refuse_scratch_name(const fs::path& named) {
  // The ending is looked for in the resolved path, not in the name as it was given.
  const std::string path = named.empty() ? "" : resolved(named).string();
  for (const std::string_view ending : {MadeFolder::kUnfinished, MadeFolder::kAside}) {
    if (!path.ends_with(ending)) continue;
    throw Fail(path + " would be removed by a run that makes " + path.substr(0, path.size() - ending.size()) +
                   ": name another folder.",
               kUnusableInput);
  }
}

OutputFolder::OutputFolder(const fs::path& named, const OwnWork& own_work, const HoldsPlayerData& holds_player_data)
    : folder_(named) {
  if (named.empty()) throw Fail("An output folder has no name.", kUnusableInput);
  resolved(named); // throws for one that can't be looked at
  // The folder set aside is checked as well, since it may be put back or removed later.
  for (const fs::path& earlier : {path(), aside()}) {
    if (!fs::exists(earlier) || may_replace(earlier, own_work)) continue;
    throw Fail(earlier.string() + " was not made by this program and would be replaced: name a new or empty folder.",
               kUnusableInput);
  }
  for (const fs::path& earlier : folder_.WithAllBeside()) {
    // The order of the tests matters: calling an empty function would throw, and so would
    // `is_empty` on a path that doesn't exist.
    if (!holds_player_data || !fs::exists(earlier) || fs::is_empty(earlier) || !holds_player_data(earlier)) continue;
    throw Fail("Your saves or settings lie in " + earlier.string() + ", which would be replaced: move them first.",
               kUnusableInput);
  }
  check_replaceable(folder_);
  // Comes last, so that nothing on the disk changes before every check has passed. Only the aside
  // folder exists when a run ended between moving the old folder away and putting the new one in
  // place.
  if (!fs::exists(path()) && fs::exists(aside())) fs::rename(aside(), path());
}

bool OutputFolder::takes_with_it(const fs::path& other) const {
  // Both sides are resolved, so that different spellings of one path still match.
  return std::ranges::any_of(folder_.WithAllBeside(), [target = resolved(other)](const fs::path& folder) {
    return holds(resolved(folder), target);
  });
}

fs::path OutputFolder::begin() const {
  // Leftovers of an earlier run would otherwise get mixed into the new output.
  if (base::IsFolder(work())) fs::remove_all(work());
  fs::create_directories(work());
  return work();
}

void OutputFolder::replace_with(const fs::path& fresh) const {
  // Has to precede the swap: otherwise a power cut could leave a folder in its final place whose
  // files never reached the disk.
  flush_folder(fresh);
  std::error_code error;
  if (base::IsFolder(path())) {
    error = base::Swap(fresh, path(), aside());
  } else {
    fs::rename(fresh, path(), error);
  }
  if (error) throw Fail("cannot replace " + path().string() + " (" + error.message() + ")");

  // The new folder is in place, and the next run removes what stays of the old.
  fs::remove_all(fresh, error);
  if (base::IsFolder(aside())) base::RemoveByWayOf(aside(), work());
}

void check_apart(const std::vector<OutputFolder>& outputs, const std::vector<fs::path>& inputs) {
  for (const OutputFolder& output : outputs) {
    for (const OutputFolder& other : outputs) {
      // Compares addresses, not paths, so the same folder listed twice is refused. Each pair is
      // tried both ways, because /out would take /out/a with it but not the reverse.
      if (&other == &output || !output.takes_with_it(other.path())) continue;
      throw Fail("Each output needs a folder of its own: " + other.path().string() + " would be replaced with " +
                     output.path().string() + ".",
                 kUnusableInput);
    }
    for (const fs::path& input : inputs) {
      if (input.empty() || !output.takes_with_it(input)) continue;
      throw Fail(input.string() + " would be removed with the output folder " + output.path().string() + ".",
                 kUnusableInput);
    }
  }
}

void flush_folder(const fs::path& folder) {
  if (const std::error_code error = base::FlushTree(folder)) throw cannot_write(folder, error);
}

void write_file(const fs::path& path, base::ByteView bytes) {
  std::error_code error;
  if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
  // Left unflushed because `flush_folder` does that for the whole tree; a file written outside
  // such a folder has no such guarantee.
  if (!error) error = base::ReplaceFileUnflushed(path, bytes, ".part");
  if (error) throw cannot_write(path, error);
}

void write_file(const fs::path& path, std::string_view text) {
  write_file(path, base::ByteView(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()));
}

} // namespace cmr

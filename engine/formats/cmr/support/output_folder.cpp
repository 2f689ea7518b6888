#include "engine/formats/cmr/support/output_folder.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/links.h"
#include "engine/formats/cmr/drive_failed.h"

#include <algorithm>

namespace cmr {
namespace {

namespace fs = std::filesystem;

// Not inside or under the name of the work folder, which the launcher removes before every run.
constexpr std::string_view kAside = ".old";
constexpr std::string_view kUnfinished = ".tmp";
constexpr std::uint64_t kLongestMark = 16 << 20;

DriveFailed cannot_write(const fs::path& path, std::error_code error) {
  return DriveFailed("cannot write " + path.string() + " (" + error.message() + ")");
}

bool may_replace(const fs::path& folder, const OwnWork& own_work) {
  if (!base::IsFolder(folder)) return false;
  if (fs::is_empty(folder)) return true;
  std::error_code error;
  const std::optional<std::string> mark = base::ReadTextFile(folder / own_work.file, kLongestMark, error);
  return mark && mark->find(own_work.text) != std::string::npos;
}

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
  const std::string path = named.empty() ? "" : resolved(named).string();
  for (const std::string_view ending : {kUnfinished, kAside}) {
    if (!path.ends_with(ending)) continue;
    throw Fail(path + " would be removed by a run that makes " + path.substr(0, path.size() - ending.size()) +
                   ": name another folder.",
               kUnusableInput);
  }
}

OutputFolder::OutputFolder(const fs::path& named, const OwnWork& own_work, const HoldsPlayerData& holds_player_data,
                           std::vector<std::string_view> scratch_endings)
    : scratch_endings_(std::move(scratch_endings)) {
  if (named.empty()) throw Fail("An output folder has no name.", kUnusableInput);
  path_ = resolved(named);
  const fs::path aside = beside(kAside);
  for (const fs::path& earlier : {path_, aside}) {
    if (!fs::exists(earlier)) continue;
    if (!may_replace(earlier, own_work)) {
      throw Fail(earlier.string() + " was not made by this program and would be replaced: name a new or empty folder.",
                 kUnusableInput);
    }
    if (holds_player_data && !fs::is_empty(earlier) && holds_player_data(earlier)) {
      throw Fail("Your saves or settings lie in " + earlier.string() + ", which would be replaced: move them first.",
                 kUnusableInput);
    }
  }
  if (!fs::exists(path_) && fs::exists(aside)) fs::rename(aside, path_);
}

fs::path OutputFolder::beside(std::string_view ending) const { return fs::path(path_) += ending; }

bool OutputFolder::takes_with_it(const fs::path& other) const {
  const auto lies_in = [target = resolved(other)](const fs::path& folder) { return holds(resolved(folder), target); };
  return lies_in(path_) || lies_in(work()) || lies_in(beside(kAside)) ||
         std::ranges::any_of(scratch_endings_, [&](std::string_view ending) { return lies_in(beside(ending)); });
}

fs::path OutputFolder::begin() const {
  if (base::IsFolder(work())) fs::remove_all(work());
  fs::create_directories(work());
  return work();
}

void OutputFolder::replace_with(const fs::path& fresh) const {
  flush_folder(fresh);
  std::error_code error;
  if (base::IsFolder(path_)) {
    error = base::Swap(fresh, path_, beside(kAside));
  } else {
    fs::rename(fresh, path_, error);
  }
  if (error) throw Fail("cannot replace " + path_.string() + " (" + error.message() + ")");

  // The new folder is in place, and the next run removes what stays of the old.
  fs::remove_all(fresh, error);
  if (base::IsFolder(beside(kAside))) base::RemoveByWayOf(beside(kAside), work());
}

void check_apart(const std::vector<OutputFolder>& outputs, const std::vector<fs::path>& inputs) {
  for (const OutputFolder& output : outputs) {
    for (const OutputFolder& other : outputs) {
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
  if (!error) error = base::ReplaceFileUnflushed(path, bytes, ".part");
  if (error) throw cannot_write(path, error);
}

void write_file(const fs::path& path, std::string_view text) {
  write_file(path, base::ByteView(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()));
}

} // namespace cmr

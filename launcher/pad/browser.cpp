// The controller's file browser: its way through the folders, its lists and its result.
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/pad/pad.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <utility>

namespace launcher::pad {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Tr;
using engine::i18n::TrLater;

// Holds what the file browser remembers between frames: the folder, its entries, the filter and
// the result. Open picks a folder to start in and has Look list it; Go and NextFilter change the
// folder or the filter and call Look again. Finish merely stores the result and closes the
// browser, and the callback runs at the next Poll. An empty result stands for "cancelled", and an
// empty folder for the top level, where nothing is listed.
constexpr std::size_t kMostRecent = 8;

// With an error code nothing is thrown: a path that is missing or can't be read counts as no
// folder.
bool IsFolder(const fs::path& path) {
  std::error_code error;
  return fs::is_directory(path, error);
}

bool IsHidden(const std::string& name) {
  return name.empty() || name[0] == '.' || name[0] == '$' || name == "System Volume Information";
}

// Returns the folder, or the nearest one above it that exists.
fs::path ExistingFolder(fs::path folder) {
  while (!folder.empty() && !IsFolder(folder)) {
    const fs::path above = folder.parent_path();
    // The parent of "/" is "/" itself, so without this test the loop would never end.
    if (above == folder) return {};
    folder = above;
  }
  return folder;
}

// Sorts folders before files, and each group by name.
bool ComesFirst(const FileBrowser::Entry& a, const FileBrowser::Entry& b) {
  if (a.folder != b.folder) return a.folder;
  return base::AsciiLower(a.name) < base::AsciiLower(b.name);
}

// Lists the folders in which the system shows disks and cards that are plugged in.
std::vector<fs::path> MountFolders() {
  // Without a user name, "/media" itself would be searched and its users' folders taken for disks.
  const std::string user = Environment("USER");
  if (user.empty()) return {"/mnt"};
  return {fs::path("/media") / user, fs::path("/run/media") / user, "/mnt"};
}

} // namespace

void FileBrowser::Open(const Request& wanted, std::function<void(const std::string&)> done) {
  request = wanted;
  callback = std::move(done);
  open = just_opened = want_focus = true;
  finished = false;
  frames = 0;
  filter_index = 0;
  places = DefaultPlaces();
  LoadRecent();
  file_name.clear();
  highlight.clear();
  to_replace.clear();

  fs::path start = request.start;
  // A start that isn't a folder is split: "/games/a.iso" opens "/games", with "a.iso" as the
  // proposed name when saving and as the highlighted row otherwise.
  if (!start.empty() && !IsFolder(start)) {
    (request.mode == Mode::SaveFile ? file_name : highlight) = start.filename();
    start = start.parent_path();
  }
  std::error_code error;
  // Made absolute first, because climbing up from a relative path would soon end at an empty one.
  if (!start.empty()) start = fs::absolute(start, error).lexically_normal();
  folder = ExistingFolder(base::WithoutTrailingSeparators(start));
  if (folder.empty() && !recent.empty()) folder = recent.front();
  if (!IsFolder(folder)) folder = Environment("HOME");
  if (!IsFolder(folder)) folder = fs::current_path(error);
  Look();
}

void FileBrowser::Poll() {
  if (!finished) return;
  // The flag and the callback are cleared before the call, so the callback may open the browser
  // again without its new request being wiped out.
  finished = false;
  const auto done = std::exchange(callback, nullptr);
  if (done) done(result);
}

std::vector<Prompt> FileBrowser::Prompts() const {
  std::vector<Prompt> prompts = {{Btn::A, Tr("Open")}, {Btn::B, Tr("Up##one folder")}, {Btn::X, Tr("Cancel")}};
  if (request.filters.size() > 1) prompts.push_back({Btn::Y, Tr("Kind")});
  if (request.mode == Mode::Folder) prompts.push_back({Btn::Start, Tr("Use this folder")});
  return prompts;
}

std::string FileBrowser::Where() const { return at_top ? "(drives)" : folder.string(); }

std::vector<FileBrowser::Place> FileBrowser::DefaultPlaces() const {
  std::vector<Place> found;
  const fs::path home = Environment("HOME");
  if (IsFolder(home)) {
    found.push_back({Tr("Home##folder"), home});
    // The untranslated name is looked up on the disk; the translation serves as the label.
    for (const char* name : {TrLater("Desktop"), TrLater("Documents"), TrLater("Downloads")}) {
      if (IsFolder(home / name)) found.push_back({Tr(name), home / name});
    }
  }
  for (const fs::path& mounts : MountFolders()) {
    for (const fs::directory_entry& disk : base::ListFolder(mounts)) {
      if (IsFolder(disk)) found.push_back({disk.path().filename(), disk});
    }
  }
  found.push_back({Tr("Computer"), "/"});
  return found;
}

void FileBrowser::LoadRecent() {
  if (std::exchange(recent_loaded, true)) return;
  recent.clear();
  for (const std::string& line : LinesIn(recent_file)) {
    if (IsFolder(line)) recent.emplace_back(line);
  }
}

void FileBrowser::AddRecent(const fs::path& chosen) {
  if (chosen.empty()) return;
  // The saved list has to be loaded before the new folder goes in, or writing the file below would
  // lose the older ones.
  LoadRecent();
  std::erase(recent, chosen);
  recent.insert(recent.begin(), chosen);
  if (recent.size() > kMostRecent) recent.resize(kMostRecent);
  if (recent_file.empty()) return;
  std::string text;
  for (const fs::path& path : recent) text += path.string() + "\n";
  std::error_code ignored;
  fs::create_directories(recent_file.parent_path(), ignored);
  base::ReplaceFileUnflushed(recent_file, text); // a list that can't be kept is no loss
}

bool FileBrowser::Matches(const std::string& name) const {
  if (filter_index >= request.filters.size()) return true;
  const std::vector<std::string>& extensions = request.filters[filter_index].extensions;
  if (extensions.empty()) return true;
  // Compares what follows the last dot in lower case, so "Game.ISO" matches "iso". The filter's
  // extensions must therefore be in lower case and have no dot.
  const std::size_t dot = name.rfind('.');
  return dot != std::string::npos && std::ranges::count(extensions, base::AsciiLower(name.substr(dot + 1))) > 0;
}

void FileBrowser::Look() {
  entries.clear();
  message.clear();
  at_top = folder.empty();
  if (at_top) return;
  std::error_code error;
  // This iterator is thrown away. It tells a folder that can't be opened from an empty one.
  if (fs::directory_iterator(folder, error); error) {
    message = Tr("That folder can't be opened.");
    return;
  }
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    const std::string name = entry.path().filename();
    const bool is_folder = entry.is_directory(error);
    if (IsHidden(name) || (!is_folder && !Matches(name))) continue;
    const std::uintmax_t size = is_folder ? 0 : entry.file_size(error);
    // A failed file_size returns the largest number there is, which would show as an absurd size.
    entries.push_back({name, is_folder, error ? 0 : size});
  }
  std::ranges::stable_sort(entries, ComesFirst);
}

void FileBrowser::Go(const fs::path& to, const std::string& highlighted) {
  folder = to;
  highlight = highlighted;
  want_focus = true;
  Look();
}

void FileBrowser::GoUp() {
  if (at_top) return Finish("");
  // Going up from "/media/disk" highlights "disk" in "/media". At "/" there is no relative path
  // left, and nothing happens.
  if (folder.has_relative_path()) Go(folder.parent_path(), folder.filename());
}

void FileBrowser::NextFilter() {
  // Needs at least one filter, or this divides by zero. With three, index 2 goes back to 0.
  filter_index = (filter_index + 1) % request.filters.size();
  want_focus = true;
  Look();
}

void FileBrowser::Save() {
  const fs::path file = folder / file_name;
  std::error_code error;
  if (IsFolder(file)) {
    file_name.clear();
    Go(file, "");
  } else if (fs::symlink_status(file, error).type() == fs::file_type::not_found) {
    Finish(file);
  } else {
    to_replace = file;
  }
}

void FileBrowser::Finish(const std::string& chosen) {
  open = false;
  finished = true;
  result = chosen;
  // Remembers the folder and not the file: saving "/a/b.txt" adds "/a". A cancelled request adds
  // nothing.
  if (!chosen.empty()) AddRecent(request.mode == Mode::Folder ? fs::path(chosen) : fs::path(chosen).parent_path());
}

} // namespace launcher::pad

#include "platform/user_folder.h"

#include "base/environment.h"
#include "base/files.h"
#include "base/links.h"
#include "base/stamp.h"
#include "base/text.h"
#include "platform/program_places.h"
#include "vantor/data.h"
#include "vantor/data_paths.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string_view>
#include <sys/stat.h>

namespace {

namespace fs = std::filesystem;
using base::Environment;
using vantor::data::LocationMode;
using vantor::data::StatusCode;

constexpr const char* kDescriptorName = "data_location.json";
constexpr const char* kPortableName = "portable";
constexpr std::uint64_t kLongestDescriptor = 1 << 20;

// The folder where a program would keep its data if it started now and were given none.
struct NextStart {
  std::mutex lock;
  std::string stamps; // the stamps of the descriptors from which the path comes
  fs::path path;
};

struct Folder {
  fs::path path;
  std::string utf8;
  std::string note;
  int mode = kPortUserDefault;
  bool is_fallback = false;
  fs::path defaultPath;
  std::optional<struct stat> identity; // tells which folder lay at `path` at the start
  std::unique_ptr<NextStart> next = std::make_unique<NextStart>();
  std::unique_ptr<vantor::data::Manager> manager;
};

bool Exists(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

// Finds the text that follows a quoted key. Descriptors written by hand needn't be proper JSON for this.
std::string JsonValue(std::string_view text, std::string_view key) {
  std::size_t at = text.find('"' + std::string(key) + '"');
  if (at != std::string_view::npos) at = text.find(':', at + key.size() + 2);
  if (at != std::string_view::npos) at = text.find('"', at);
  if (at == std::string_view::npos) return {};

  std::string value;
  for (++at; at < text.size() && text[at] != '"'; ++at) {
    if (text[at] == '\\' && at + 1 < text.size()) ++at;
    value += text[at];
  }
  return value;
}

struct Choice {
  fs::path path{}; // an empty path means that nothing was chosen
  std::string note{};
  int mode = kPortUserDefault;
  vantor::data::Status reach{}; // the state of the file that names the path
};

// Reads the choice in a folder above the program. The manager itself reads the descriptors next to the program and
// among the user's files.
Choice ChoiceAbove(const Places& places) {
  if (places.aboveFolder.empty() || Exists(places.programFolder / kDescriptorName)) return {};
  const fs::path descriptor = places.aboveFolder / kDescriptorName;
  std::error_code error;
  const auto text = base::ReadTextFile(descriptor, kLongestDescriptor, error);
  if (!text) return {.reach = vantor::data::descriptor_reach(descriptor)};

  const char* place = places.inAppBundle ? "next to the app" : "next to the program above";
  const std::string mode = JsonValue(*text, "mode");
  if (mode == "portable") {
    return {places.aboveFolder / kPortableName, base::Fmt("portable (%s %s)", kDescriptorName, place),
            kPortUserPortable};
  }
  const fs::path custom = vantor::data::path_named_in(descriptor, JsonValue(*text, "customPath"));
  if (mode != "custom" || custom.empty()) return {};
  return {custom, base::Fmt("custom location (%s %s)", kDescriptorName, place), kPortUserCustom};
}

Choice ChoiceForThisRun() {
  if (const std::string given = Environment("ZORV_DATA_FOLDER"); !given.empty()) {
    return {given, "--data-folder (for this run)", kPortUserThisRun};
  }
  return ChoiceAbove(FindPlaces());
}

Choice ChoiceOfManager(const vantor::data::Manager& manager) {
  switch (manager.configured_mode()) {
  case LocationMode::Portable:
    return {manager.paths().active, "portable", kPortUserPortable};
  case LocationMode::Custom:
    return {manager.paths().active, "custom location", kPortUserCustom};
  default:
    return {manager.paths().active, "default", kPortUserDefault};
  }
}

// The folder that serves when there is no other. It isn't made here, because some callers only ask where it lies.
Choice Fallback(const std::string& name, const vantor::data::Status& status) {
  std::error_code ignored;
  return {fs::absolute(name, ignored),
          base::Fmt("Vantor couldn't set up the data folder (code %d at %s: %s), so the old one",
                    static_cast<int>(status.code), status.path.c_str(), status.error.message().c_str())};
}

// Whether the descriptor's content is known: it can be read, or it is missing.
bool IsKnown(const fs::path& descriptor) {
  std::error_code error;
  return base::ReadTextFile(descriptor, kLongestDescriptor, error) || base::IsMissing(descriptor);
}

// The data folder of the next start, or an empty path when it can't be told. Cheap enough for every frame: descriptors
// are read only after they changed.
fs::path NextFolder(const Folder& folder) {
  const Places places = FindPlaces();
  const std::array descriptors = {places.programFolder / kDescriptorName, places.aboveFolder / kDescriptorName,
                                  folder.defaultPath / kDescriptorName};
  std::string stamps;
  for (const fs::path& descriptor : descriptors) stamps += base::StampOf(descriptor) + '\n';
  const std::lock_guard guard(folder.next->lock);
  if (stamps != folder.next->stamps && std::ranges::all_of(descriptors, IsKnown)) {
    folder.next->stamps = stamps;
    folder.next->path = ChoiceAbove(places).path;
    if (folder.next->path.empty()) folder.next->path = folder.manager->stored_data_path();
  }
  return folder.next->path;
}

// Tells which folder this is. The folder stays open until the process ends, so that the system gives its number to no
// other one.
std::optional<struct stat> IdentityOf(const fs::path& folder) {
  const int file = open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  struct stat identity {};
  if (file < 0 || fstat(file, &identity) != 0) return {};
  return identity;
}

void ExportCacheFolder(const fs::path& folder) {
  if (!Environment("ZORV_CACHE_DIR").empty()) return;
  const fs::path cache = folder / "cache";
  std::error_code ignored;
  fs::create_directories(cache, ignored);
  setenv("ZORV_CACHE_DIR", cache.c_str(), 1);
}

Folder SetUp(const std::string& name) {
  Folder folder;
  folder.manager = std::make_unique<vantor::data::Manager>(
      vantor::AppInfo{.organization = {}, .application = name},
      vantor::data::Options{.portable_folder_name = kPortableName, .program_folder = FindPlaces().programFolder});

  Choice choice = ChoiceForThisRun();
  const vantor::data::Status status = choice.reach.ok() ? folder.manager->initialize(choice.path) : choice.reach;
  // Both failures leave the player's folder in use: another one would look as if all saves were gone.
  if (status.ok() || status.code == StatusCode::DescriptorWriteFailed ||
      status.code == StatusCode::MigrationIncomplete) {
    if (choice.path.empty()) choice = ChoiceOfManager(*folder.manager);
    choice.path = folder.manager->paths().active;
    folder.defaultPath = folder.manager->paths().preference;
  } else {
    choice = Fallback(name, status);
    folder.is_fallback = true;
  }
  folder.path = base::WithoutTrailingSeparators(choice.path);
  folder.utf8 = folder.path.native();
  folder.note = choice.note;
  folder.mode = choice.mode;
  if (folder.defaultPath.empty()) folder.defaultPath = folder.path;
  if (!folder.is_fallback) folder.identity = IdentityOf(folder.path);
  std::error_code ignored;
  fs::remove(folder.path / kPortUserUnusedMark, ignored);
  // Name the folder by its full path, for the programs that are started from here work in other folders.
  if (folder.mode == kPortUserThisRun) setenv("ZORV_DATA_FOLDER", folder.path.c_str(), 1);
  if (folder.mode != kPortUserDefault) ExportCacheFolder(folder.path);
  return folder;
}

// Finds a folder by name, and sets it up at the first call. The entry stays where it is, unchanged, until the process
// is gone: threads and exit handlers still use it.
const Folder& Find(const char* name) {
  static std::mutex& lock = *new std::mutex;
  static auto& folders = *new std::map<std::string, Folder>;
  const std::string key = name != nullptr && *name != '\0' ? name : "Port";
  const std::lock_guard guard(lock);
  auto entry = folders.find(key);
  if (entry == folders.end()) entry = folders.emplace(key, SetUp(key)).first;
  return entry->second;
}

const Folder& FindForUse(const char* name) {
  const Folder& folder = Find(name);
  std::error_code ignored;
  if (folder.is_fallback) fs::create_directories(folder.path, ignored);
  return folder;
}

// Says why nothing can be written to a folder, or nothing when it can. Tries it once for each folder.
std::string WriteProblem(const fs::path& folder) {
  static std::mutex& lock = *new std::mutex;
  static auto& problems = *new std::map<fs::path, std::string>;
  const std::lock_guard guard(lock);
  const auto [entry, is_new] = problems.try_emplace(folder);
  if (!is_new) return entry->second;

  const fs::path probe = folder / "write_test.tmp";
  if (base::ReplaceFileUnflushed(probe, "")) {
    entry->second = "this folder can't be written to: " + folder.native();
  } else {
    std::error_code ignored;
    fs::remove(probe, ignored);
  }
  return entry->second;
}

std::string PortableProblem(const Places& places, int mode) {
  if (places.baseFolder.empty()) return "the program's folder isn't known";
  if (places.inAppBundle && places.programFolder.native().find("/AppTranslocation/") != std::string::npos) {
    return "macOS runs this app from a read-only copy until you move it out of the Downloads folder; move the app to a "
           "folder first";
  }
  return mode == kPortUserPortable ? "" : WriteProblem(places.baseFolder);
}

// Removes every descriptor but `kept`, which may be none. The one beside the program counts before the others, so it
// goes last: until then nothing has changed. If one is kept, only a failure with that beside the program matters.
bool RemoveChoices(const PortUserLocation& location, const fs::path& kept, std::string& message) {
  const Places places = FindPlaces();
  for (const fs::path& folder : {location.defaultPath, places.aboveFolder, places.programFolder}) {
    const fs::path descriptor = folder / kDescriptorName;
    std::error_code error;
    if (folder.empty() || !Exists(descriptor) || fs::equivalent(descriptor, kept, error)) continue;
    fs::remove(descriptor, error);
    if (!error || (!kept.empty() && folder != places.programFolder)) continue;
    message = "can't remove " + descriptor.native() + ": " + error.message();
    return false;
  }
  return true;
}

} // namespace

std::error_code PortUser_MarkAsUnused(const fs::path& folder, const char* why) {
  return base::ReplaceFile(folder / kPortUserUnusedMark, std::string_view(why));
}

fs::path PortUser_Folder(const char* name) { return FindForUse(name).path; }
bool PortUser_FolderIsFallback(const char* name) { return Find(name).is_fallback; }
bool PortUser_FolderIsThere(const char* name) {
  const Folder& folder = Find(name);
  if (!folder.identity) return true;
  struct stat found {};
  if (stat(folder.path.c_str(), &found) != 0) return errno != ENOENT && errno != ENOTDIR; // a server may be back soon
  return found.st_dev == folder.identity->st_dev && found.st_ino == folder.identity->st_ino;
}
bool PortUser_WasMoved(const char* name) {
  const Folder& folder = Find(name);
  if (folder.mode == kPortUserThisRun || folder.is_fallback) return false;
  const fs::path next = NextFolder(folder);
  std::error_code ignored;
  if (next.empty() || next == folder.path || fs::equivalent(next, folder.path, ignored)) return false;
  return !vantor::data::same_path(next, folder.path);
}
const char* PortUser_FolderUtf8(const char* name) { return FindForUse(name).utf8.c_str(); }
const char* PortUser_FolderNote(const char* name) { return Find(name).note.c_str(); }

PortUserLocation PortUser_Location(const char* name) {
  const Folder& folder = Find(name);
  const Places places = FindPlaces();
  PortUserLocation location;
  location.mode = folder.mode;
  location.path = folder.path;
  location.defaultPath = folder.defaultPath;
  location.storedPath = ChoiceAbove(places).path;
  location.isStoredAbove = !location.storedPath.empty();
  if (!location.isStoredAbove) location.storedPath = folder.manager->stored_data_path();
  if (!places.baseFolder.empty()) location.portablePath = places.baseFolder / kPortableName;
  location.problem = PortableProblem(places, folder.mode);
  location.canChange =
      folder.mode == kPortUserTesting ? Environment("ZORV_LOCATION_FILE") == "1" : folder.mode != kPortUserThisRun;
  return location;
}

bool PortUser_SwitchLocation(const char* name, bool portable, std::string& message) {
  const PortUserLocation location = PortUser_Location(name);
  if (!location.canChange) {
    message =
        "This run keeps its data in a folder it was given (--data-folder); the choice can't be changed from here.";
    return false;
  }
  if (!portable) return RemoveChoices(location, {}, message);
  if (!location.problem.empty()) {
    message = location.problem;
    return false;
  }
  const fs::path target = FindPlaces().baseFolder / kDescriptorName;
  std::error_code error;
  const auto before = base::ReadTextFile(target, kLongestDescriptor, error);
  error = base::ReplaceFile(target, "{\"version\": 1, \"mode\": \"portable\"}\n");
  if (error) {
    message = "can't write " + target.native() + ": " + error.message();
    return false;
  }
  if (RemoveChoices(location, target, message)) return true;
  if (before) {
    base::ReplaceFile(target, *before);
  } else {
    fs::remove(target, error);
  }
  return false;
}

#include "platform/program_places.h"

#include <algorithm>
#include <string_view>

namespace {

namespace fs = std::filesystem;

bool lies_in_own_folder = false;

// Whether a folder is called "game", or "game-" and a version. Several such folders share the folder above them.
bool IsGameFolder(std::string_view name) {
  constexpr std::string_view kVersioned = "game-";
  if (name == "game") return true;
  return name.size() > kVersioned.size() && name.starts_with(kVersioned) &&
         name.find_first_not_of("0123456789.", kVersioned.size()) == std::string_view::npos;
}

} // namespace

Places PlacesOf(const fs::path& executable) {
  Places places;
  if (executable.empty()) return places;
  places.programFolder = executable.parent_path();

  const fs::path contents = places.programFolder.parent_path();
  const fs::path bundle = contents.parent_path();
  if (places.programFolder.filename() == "MacOS" && contents.filename() == "Contents" && bundle.extension() == ".app") {
    places.inAppBundle = true;
    places.aboveFolder = bundle.parent_path();
    places.baseFolder = places.aboveFolder;
    return places;
  }
  if (contents != places.programFolder) places.aboveFolder = contents;
  const bool shared = !places.aboveFolder.empty() && IsGameFolder(places.programFolder.filename().native());
  places.baseFolder = shared ? places.aboveFolder : places.programFolder;
  return places;
}

Places FindPlaces() {
  std::error_code error;
  const fs::path executable = fs::read_symlink("/proc/self/exe", error);
  if (error) return {};
  return PlacesOf(lies_in_own_folder ? executable.parent_path() : executable);
}

void UsePlacesOfGame() { lies_in_own_folder = true; }

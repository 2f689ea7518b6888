#include "platform/player_data.h"

#include "base/environment.h"
#include "base/folders.h"
#include "platform/user_folder.h"
#include "vantor/data_paths.h"

#include <algorithm>

namespace {

namespace fs = std::filesystem;
using vantor::data::is_inside;
using vantor::data::normalized_path;

// Of a save below a data folder: an edition, "saves", a slot, a region, a card and the file. The rest is room.
constexpr int kDeepest = 8;

bool IsThere(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

// Goes through folders and all that links in them lead to.
class Walk {
public:
  explicit Walk(std::function<void(const fs::path&)> visit) : visit_(std::move(visit)) {}

  void Through(std::vector<fs::path> folders) {
    std::ranges::sort(folders); // a folder comes before those in it
    for (const fs::path& folder : folders) {
      if (IsKnown(folder)) continue;
      places_.push_back(normalized_path(folder));
      GoInto(folder, kDeepest);
    }
  }

  // The folders, and the folders and files behind links, resolved.
  const std::vector<fs::path>& places() const { return places_; }

private:
  void GoInto(const fs::path& folder, int depth) {
    for (const fs::directory_entry& entry : base::ListFolder(folder)) {
      std::error_code error;
      if (entry.is_symlink(error) && !TakeLink(entry)) continue;
      if (entry.is_directory(error)) {
        if (depth > 1) GoInto(entry, depth - 1);
      } else if (visit_ && entry.is_regular_file(error)) {
        visit_(entry);
      }
    }
  }

  bool IsKnown(const fs::path& path) const {
    return std::ranges::any_of(places_, [&](const fs::path& place) { return is_inside(path, place); });
  }

  // A link to a folder above, such as "z:" of a Wine prefix, doesn't make all of that the player's data.
  bool TakeLink(const fs::path& link) {
    const auto is_above = [&](const fs::path& place) { return is_inside(place, link); };
    if (IsKnown(normalized_path(link)) || std::ranges::any_of(places_, is_above)) return false;
    places_.push_back(normalized_path(link));
    return true;
  }

  std::function<void(const fs::path&)> visit_;
  std::vector<fs::path> places_;
};

} // namespace

PlayerData PlayerData::Of(const char* name) {
  const PortUserLocation location = PortUser_Location(name);
  PlayerData data;
  data.Add(location.path);
  data.Add(base::Environment("ZORV_CARD_DIR"));
  data.others_ = {location.storedPath, location.defaultPath, location.portablePath,
                  base::Environment("ZORV_SETTINGS_DIR")};
  if (location.isStoredAbove) data.bound_ = location.storedPath;
  return data;
}

bool PlayerData::IsChosenIn(const fs::path& program_folder) {
  return IsThere(program_folder / "data_location.json") || IsThere(program_folder / "portable");
}

void PlayerData::Add(const fs::path& folder_in_use) {
  if (!folder_in_use.empty()) in_use_.push_back(folder_in_use);
}

std::vector<fs::path> PlayerData::All() const {
  std::vector<fs::path> all = in_use_;
  std::ranges::copy_if(others_, std::back_inserter(all), [](const fs::path& folder) { return !folder.empty(); });
  return all;
}

bool PlayerData::Holds(const fs::path& path) const {
  const auto holds = [&](const fs::path& place) { return is_inside(path, place); };
  if (std::ranges::any_of(All(), holds)) return true;
  Walk walk({});
  walk.Through(All());
  return std::ranges::any_of(walk.places(), holds);
}

bool PlayerData::LiesIn(const fs::path& folder) const {
  const auto goes_along = [&](const fs::path& place) { return IsThere(place) && is_inside(place, folder); };
  if (IsChosenIn(folder) || std::ranges::any_of(All(), goes_along)) return true;
  Walk walk({});
  walk.Through(All());
  return std::ranges::any_of(walk.places(), goes_along);
}

fs::path PlayerData::BoundTo(const fs::path& program_folder) const {
  if (!bound_.empty()) return bound_;
  for (const fs::path& place : All()) {
    if (IsThere(place) && is_inside(place, program_folder)) return place;
  }
  return {};
}

void PlayerData::VisitFiles(const std::function<void(const fs::path& file)>& visit) const {
  Walk(visit).Through(in_use_);
}

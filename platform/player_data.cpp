#include "platform/player_data.h"

#include "base/environment.h"
#include "base/folders.h"
#include "base/links.h"
#include "platform/user_folder.h"
#include "vantor/data_paths.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <set>

namespace {

namespace fs = std::filesystem;
using vantor::data::is_inside;
using vantor::data::normalized_path;

// Levels of folders that are gone through behind a link, which may lead to a whole disk. Of a save below a data folder:
// an edition, "saves", a slot, a region and a card; the rest is room.
constexpr std::size_t kDeepestBehindLink = 6;
// Of what lies in a data folder itself, and goes when that is emptied.
constexpr std::size_t kAllLevels = kDeepestBehindLink + 1;

bool IsThere(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

bool IsUnused(const fs::path& folder) { return IsThere(folder / kPortUserUnusedMark); }

bool HoldsCard(const fs::path& region) {
  return base::IsFolder(region / "Card A") || base::IsFolder(region / "Card B");
}

// Whether the programs find saves behind a link, however much else lies there. The folder in which it lies may bear
// several names, so that one tells nothing.
bool LeadsToSaves(const fs::path& link) {
  const fs::path name = link.filename();
  return name == "saves" || name == "Card A" || name == "Card B" || base::IsFolder(link / "saves") || HoldsCard(link) ||
         std::ranges::any_of(base::ListFolder(link), HoldsCard);
}

// Goes through folders and all that links in them lead to. Each folder is gone through once, from where most levels
// below it are still to be seen: so neither the order of the links nor a circle of them changes what is found.
class Walk {
public:
  // `data` is all that is known to hold data, wherever the walk begins.
  explicit Walk(const std::vector<fs::path>& data, PlayerData::Visit visit = {}, PlayerData::Test passes_over = {})
      : visit_(std::move(visit)), passes_over_(std::move(passes_over)) {
    for (const fs::path& folder : data) {
      if (IsThere(folder)) data_.push_back(normalized_path(folder));
    }
  }

  void Through(const std::vector<fs::path>& folders) {
    for (const fs::path& folder : folders) {
      places_.push_back(normalized_path(folder));
      waiting_[kAllLevels].push_back({folder, places_.back()});
    }
    for (std::size_t levels = kAllLevels; levels > 0; --levels) {
      for (std::deque<Found>& waiting = waiting_[levels]; !waiting.empty(); waiting.pop_front()) {
        if (seen_.insert(waiting.front().place).second) GoInto(waiting.front(), levels);
      }
    }
    for (const auto& [file, link] : linked_files_) {
      if (visit_ && !seen_.contains(file.parent_path())) visit_(link);
    }
  }

  // The folders, and the folders and files behind links, resolved.
  const std::vector<fs::path>& places() const { return places_; }
  const std::vector<fs::path>& unread() const { return unread_; }
  // Where links lead that stand for what converters make. Only for a walk without `visit`.
  const std::vector<fs::path>& made() const { return made_; }

private:
  struct Found {
    fs::path name;
    fs::path place; // resolved
  };

  void GoInto(const Found& folder, std::size_t levels) {
    // Whoever asks for links alone doesn't mean those by which converters reach what they work on.
    const bool is_made = !visit_ && folder.name.filename() == "extra_assets" &&
                         std::ranges::find(data_, normalized_path(folder.name.parent_path())) != data_.end();
    std::error_code unread;
    const std::vector<fs::directory_entry> entries = base::ListFolder(folder.name, unread);
    if (visit_) NoteUnread(folder.name, unread);
    for (const fs::directory_entry& entry : entries) {
      std::error_code error;
      if (is_made && entry.is_symlink(error)) {
        made_.push_back(normalized_path(entry));
      } else if (entry.is_symlink(error)) {
        TakeLink(entry, folder, levels - 1);
      } else if (entry.is_directory(error)) {
        const fs::path place = folder.place / entry.path().filename();
        if (!is_made) WaitFor({entry, place}, levels == kAllLevels ? kAllLevels : levels - 1);
      } else if (visit_ && entry.is_regular_file(error)) {
        visit_(entry);
      }
    }
  }

  // A link to a folder above, such as "z:" of a Wine prefix, doesn't make all of that the player's data.
  void TakeLink(const fs::path& link, const Found& folder, std::size_t levels) {
    const fs::path place = normalized_path(link);
    const auto is_above = [&](const fs::path& below) { return vantor::data::lies_within(below, place); };
    if ((is_above(folder.place) || std::ranges::any_of(data_, is_above)) && !LeadsToSaves(link)) return;
    places_.push_back(place);
    std::error_code error;
    const fs::file_status status = fs::status(link, error);
    if (fs::is_directory(status)) {
      WaitFor({link, place}, levels);
    } else if (fs::is_regular_file(status)) {
      linked_files_.try_emplace(place, link);
    } else if (error && error != std::errc::too_many_symbolic_link_levels) {
      unread_.push_back(link); // perhaps to a disk that isn't plugged in; a circle leads nowhere
    }
  }

  void WaitFor(Found folder, std::size_t levels) {
    if (!passes_over_ || !passes_over_(folder.name)) waiting_[levels].push_back(std::move(folder));
  }

  void NoteUnread(const fs::path& folder, std::error_code error) {
    const std::string name = folder.filename();
    if (name == "lost+found" || name.starts_with(".Trash")) return; // of a whole disk, and for its owner alone
    std::error_code unreached;
    const fs::directory_iterator reached(folder / ".", unreached); // or else, what it lists can't be reached either
    if (!error) error = unreached;
    if (error && !base::IsMissing(folder)) unread_.push_back(folder);
  }

  PlayerData::Visit visit_;
  PlayerData::Test passes_over_;
  std::vector<fs::path> data_; // resolved
  std::vector<fs::path> places_;
  std::vector<fs::path> made_;
  std::vector<fs::path> unread_;
  std::array<std::deque<Found>, kAllLevels + 1> waiting_; // by the levels that are still to be seen
  std::set<fs::path> seen_;
  std::map<fs::path, fs::path> linked_files_; // the links, by their places
};

} // namespace

PlayerData PlayerData::Of(const char* name) {
  const PortUserLocation location = PortUser_Location(name);
  PlayerData data;
  data.Add(location.path);
  data.Add(base::Environment("ZORV_CARD_DIR"));
  data.others_ = {location.storedPath, base::Environment("ZORV_SETTINGS_DIR")};
  for (const fs::path& folder : {location.defaultPath, location.portablePath}) {
    if (!IsUnused(folder)) data.others_.push_back(folder);
  }
  if (location.isStoredAbove) data.bound_ = location.storedPath;
  return data;
}

fs::path PlayerData::ChoiceIn(const fs::path& program_folder) {
  const fs::path portable = program_folder / "portable";
  if (IsThere(portable) && !IsUnused(portable)) return portable;
  const fs::path descriptor = program_folder / "data_location.json";
  return IsThere(descriptor) ? descriptor : fs::path();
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
  Walk walk(All());
  walk.Through(All());
  return std::ranges::any_of(walk.places(), holds) || std::ranges::any_of(walk.made(), holds);
}

bool PlayerData::LiesIn(const fs::path& folder) const {
  const auto goes_along = [&](const fs::path& place) { return IsThere(place) && is_inside(place, folder); };
  if (!ChoiceIn(folder).empty() || std::ranges::any_of(All(), goes_along)) return true;
  Walk walk(All());
  walk.Through(All());
  // What is made again in its place is no loss; what would go with another folder is.
  const auto is_another = [&](const fs::path& place) { return goes_along(place) && !is_inside(folder, place); };
  return std::ranges::any_of(walk.places(), goes_along) || std::ranges::any_of(walk.made(), is_another);
}

fs::path PlayerData::BoundTo(const fs::path& program_folder) const {
  if (!bound_.empty()) return bound_;
  for (const fs::path& place : All()) {
    if (IsThere(place) && is_inside(place, program_folder)) return place;
  }
  return {};
}

std::vector<fs::path> PlayerData::VisitFiles(const Visit& visit, const Test& passes_over) const {
  Walk walk(All(), visit, passes_over);
  walk.Through(in_use_);
  return walk.unread();
}

// Gives the launcher's window the icon that the player has chosen, and keeps it as a file, so that shortcuts can show
// it too.
#include "base/copy.h"
#include "base/folders.h"
#include "launcher/actions/disc.h"
#include "launcher/sys/text.h"
#include "platform/window_icon.h"

#include <algorithm>

namespace launcher {
namespace {

constexpr int kProgramsOwn = 1; // icon resource that every window has from the start
constexpr std::size_t kDiscIdLength = 6;

std::string Filename(const std::string& id) { return SafeId(id) + ".ico"; }

const GameInfo::OwnIcon* FindOwnIcon(const GameInfo& info, const std::string& id) {
  const auto found = std::ranges::find(info.own_icons, id, &GameInfo::OwnIcon::id);
  return found != info.own_icons.end() ? &*found : nullptr;
}

// Saves an icon of the program's resources as a file.
std::filesystem::path SaveOwnIcon(const GameInfo& info, const std::string& id) {
  const GameInfo::OwnIcon* const icon = FindOwnIcon(info, id);
  if (icon == nullptr || icon->index == kProgramsOwn) return {};
  std::error_code error;
  std::filesystem::create_directories(info.icons_folder, error);
  const std::filesystem::path file = info.icons_folder / Filename(id);
  return PortWindowIcon_SaveResource(icon->index, file.c_str()) ? file : std::filesystem::path{};
}

// Finds the icon that `KeepForDisc` has left in an earlier run, so that the window needn't wait for the disc's check.
std::filesystem::path FindLastIcon(const GameInfo& info) {
  std::filesystem::path last;
  for (const std::filesystem::directory_entry& entry : base::ListFolder(info.icons_folder)) {
    const std::string stem = entry.path().stem().string();
    if (entry.path().extension() == ".ico" && stem.size() == kDiscIdLength &&
        std::ranges::all_of(stem, [](unsigned char c) { return c < 0x80 && std::isalnum(c); })) {
      last = entry.path();
    }
  }
  return last;
}

// Copies the icon to the disc's own name and returns the copy, or the chosen file if it can't be copied.
std::filesystem::path KeepForDisc(const GameInfo& info, const std::string& key, const std::filesystem::path& chosen) {
  const std::filesystem::path kept = info.icons_folder / Filename(key);
  std::error_code error;
  if (chosen.empty()) {
    std::filesystem::remove(kept, error);
    return {};
  }
  error = base::CopyFile(chosen, kept, std::filesystem::copy_options::overwrite_existing);
  if (!error) return kept;
  Log("the icon couldn't be copied to " + kept.string() + ": " + error.message());
  return chosen;
}

} // namespace

void DiscState::ApplyIconChoice(SDL_Window* window) {
  applied_icon = settings.Text("system.app_icon");
  std::string name = ResolvedIconId();
  std::string key;
  icon_file = SaveOwnIcon(info, name);
  {
    const std::lock_guard lock(background.mutex);
    key = background.icon_key;
    const auto choice = std::ranges::find(background.icon_choices, name, &Background::IconChoice::id);
    if (choice != background.icon_choices.end()) icon_file = choice->file;
  }
  if (!key.empty()) {
    icon_file = KeepForDisc(info, key, icon_file);
  } else if (icon_file.empty() && FindOwnIcon(info, *applied_icon) == nullptr) {
    icon_file = FindLastIcon(info);
    name = "last time's";
  }
  PortWindowIcon_SetAppId(window, info.app_id.c_str());
  const bool applied = PortWindowIcon_Apply(window, icon_file.empty() ? nullptr : icon_file.c_str()) != 0;
  Log("window icon: " + (applied ? name + " (" + icon_file.string() + ")" : "the program's own"));
}

} // namespace launcher

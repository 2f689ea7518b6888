#include "base/text.h"
#include "engine/update/layout.h"

#include <algorithm>

namespace engine::update {

std::string SyncedFolderName(const std::filesystem::path& path) {
  // The names of their folders begin like this, and often go on with an account's name.
  constexpr const char* kServices[] = {"onedrive", "dropbox",   "google drive", "googledrive",
                                       "icloud",   "nextcloud", "syncthing",    "mobile documents",
                                       "pcloud",   "mega",      "box sync",     "sync.com"};
  for (const std::filesystem::path& part : path) {
    const std::string name = part.string(), lower = base::AsciiLower(name);
    if (std::ranges::none_of(kServices, [&](const char* service) { return lower.starts_with(service); })) continue;
    if (lower == "onedrive") return "OneDrive";
    if (lower == "mobile documents") return "iCloud Drive";
    return name;
  }
  return "";
}

} // namespace engine::update

#include "games/zorv/launcher/updates.h"

#include "engine/update/layout.h"
#include "games/zorv/launcher/run_mode.h"
#include "launcher/sys/text.h"

#include <algorithm>
#include <cstdlib>

namespace zorv {
namespace {

bool IsOnThisComputer(const std::string& address) {
  constexpr const char* kLocal[] = {"file:///", "http://127.0.0.1:", "http://127.0.0.1/",
                                    "http://localhost:", "http://localhost/"};
  if (std::ranges::none_of(kLocal, [&](const char* start) { return address.starts_with(start); })) return false;
  // The part before an "@" is a user's name: the host comes after it.
  const std::size_t host = address.find("//") + 2;
  return address.substr(host, address.find('/', host) - host).find('@') == address.npos;
}

void UseTestFeed(launcher::GameInfo::Updates& updates) {
  const char* const feed = std::getenv("ZORV_UPDATE_FEED");
  const char* const key = std::getenv("ZORV_UPDATE_KEY");
  if (feed == nullptr || key == nullptr) return;
  if (!IsOnThisComputer(feed)) {
    return launcher::Log("ZORV_UPDATE_FEED ignored: only a feed on this PC can be used for tests");
  }
  updates.feed = feed;
  updates.public_key = key;
  launcher::Log("testing: update feed " + updates.feed);
}

} // namespace

std::string ProgramVersion(const std::filesystem::path& program_folder) {
  const std::string version = engine::update::FolderVersion(program_folder);
  return version.empty() ? kThisVersion : version;
}

void SetUpUpdates(launcher::GameInfo::Updates& updates, const std::filesystem::path& program_folder) {
  updates.version = ProgramVersion(program_folder);
  updates.product = "vorling-zorv-pc";
  updates.feed = ZORV_RELEASE_FEED;
  updates.public_key = ZORV_RELEASE_KEY;
  UseTestFeed(updates);
  updates.state_folder = DataFolder() / "updates";
  updates.start_files = "Vorling ZORV Launcher.sh|Vorling ZORV.sh";
  updates.program_files = {"zorv_launcher", "zorv"};
}

} // namespace zorv

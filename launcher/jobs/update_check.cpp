// Looks for a newer version of the program, and changes nothing on the disk.
#include "engine/update/download.h"
#include "engine/update/version.h"
#include "launcher/actions/updates.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

constexpr std::uint64_t kLargestFeed = 65536;

using Finding = VersionsState::UpdateNews;

Finding Look(const GameInfo::Updates& updates, const std::string& newest, const StopFlag& stop) {
  engine::update::FetchOptions options;
  options.max_bytes = kLargestFeed;
  options.user_agent = updates.product + "/" + updates.version;
  options.progress = [&](std::uint64_t, std::uint64_t) { return !stop; };

  Finding finding{.state = UpdateState::kFailed};
  std::string text, error;
  if (!FetchToString(updates.feed, options, text, error)) {
    finding.message = Text("Couldn't check for updates: %s.", error);
    return finding;
  }
  const std::string system(engine::update::CurrentSystem());
  if (!ParseSignedManifest(text, updates.public_key, updates.product, finding.manifest, error, system)) {
    finding.message = Text("The update information was refused: %s.", error);
    return finding;
  }
  const std::string& version = finding.manifest.version;
  if (!finding.manifest.has_package) {
    Log("updates: the information names version " + version + " but has no package for " + system + " yet");
  } else if (engine::update::IsNewer(version, newest)) {
    finding.state = UpdateState::kOffered;
    finding.message = Text("Version %s is available (you have %s).", version, newest);
    return finding;
  }
  finding.state = UpdateState::kNewest;
  finding.message = Text("You have the newest version (%s).", newest);
  return finding;
}

// A skipped version is offered again only to a player who asks.
bool IsOffered(const Finding& finding, bool asked, const std::string& skipped) {
  if (finding.state != UpdateState::kOffered) return false;
  if (asked || finding.manifest.version != skipped) return true;
  Log("updates: version " + skipped + " was skipped earlier: not asked");
  return false;
}

} // namespace

void VersionsState::StartUpdateCheck(bool asked) {
  if (!info.updates.Available() || update_job.Running()) return;
  update_state = UpdateState::kChecking;
  update_message = {};
  if (asked) update_answer.Show();
  Log("updates: checking " + info.updates.feed + (asked ? " (Check now)" : " (at start)"));
  update_job.Start(
      [this, asked, newest = NewestInstalled(), skipped = skipped_version](const StopFlag& stop) -> JobEnd<Finding> {
        Finding finding = Look(info.updates, newest, stop);
        if (finding.state == UpdateState::kFailed) return JobFailed{finding.message};
        Log("updates: " + finding.message.English());
        finding.offer = IsOffered(finding, asked, skipped);
        return finding;
      });
}

} // namespace launcher

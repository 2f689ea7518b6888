// Looks for a newer version of the program. It only looks: nothing on the disk changes.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/download.h"
#include "engine/update/version.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"

namespace launcher {
namespace {

using engine::i18n::Tr;

constexpr std::uint64_t kLargestFeed = 65536;

struct Finding {
  UpdateState state = UpdateState::kFailed;
  engine::update::Manifest manifest;
  std::string message;
};

Finding Look(const App& app, const std::string& newest) {
  const GameInfo::Updates& updates = app.info.updates;
  engine::update::FetchOptions options;
  options.max_bytes = kLargestFeed;
  options.user_agent = updates.product + "/" + updates.version;
  options.progress = [&](std::uint64_t, std::uint64_t) { return !app.update_stop; };

  Finding finding;
  std::string text, error;
  if (!FetchToString(updates.feed, options, text, error)) {
    finding.message = base::Fmt(Tr("Couldn't check for updates: %s."), error.c_str());
    return finding;
  }
  const std::string system(engine::update::CurrentSystem());
  if (!ParseSignedManifest(text, updates.public_key, updates.product, finding.manifest, error, system)) {
    finding.message = base::Fmt(Tr("The update information was refused: %s."), error.c_str());
    return finding;
  }
  const std::string& version = finding.manifest.version;
  if (!finding.manifest.has_package) {
    Log("updates: the information names version " + version + " but has no package for " + system + " yet");
  } else if (engine::update::IsNewer(version, newest)) {
    finding.state = UpdateState::kOffered;
    finding.message = base::Fmt(Tr("Version %s is available (you have %s)."), version.c_str(), newest.c_str());
    return finding;
  }
  finding.state = UpdateState::kNewest;
  finding.message = base::Fmt(Tr("You have the newest version (%s)."), newest.c_str());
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

void App::StartUpdateCheck(bool asked) {
  if (!info.updates.Available() || update_busy) return;
  StopUpdateJob();
  {
    const std::lock_guard lock(update_mutex);
    update_state = UpdateState::kChecking;
    update_install_started = false;
    update_message.clear();
  }
  Log("updates: checking " + info.updates.feed + (asked ? " (Check now)" : " (at start)"));
  update_busy = true;
  update_thread = std::thread([this, asked, newest = NewestInstalled(), skipped = skipped_version] {
    Finding finding = Look(*this, newest);
    Log("updates: " + finding.message);
    const std::lock_guard lock(update_mutex);
    update_offer = IsOffered(finding, asked, skipped);
    update_state = finding.state;
    update_manifest = std::move(finding.manifest);
    update_message = std::move(finding.message);
    ++update_generation;
    update_busy = false;
  });
}

} // namespace launcher

#include "engine/update/mac.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/new_process.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"

#include <cstdlib>
#include <fcntl.h>
#include <unistd.h>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using i18n::Tr;

constexpr char kApp[] = "app", kPending[] = "pending", kPrevious[] = "previous"; // names of versions

// Gives the place where the application of a version waits; it always bears the running one's name.
fs::path WaitingPlace(const Layout& layout, const char* version) {
  return MacStateFolder(layout) / version / layout.app.filename();
}

// Writes the text as one word of the shell.
std::string Quote(const std::string& text) {
  std::string quoted = "'";
  for (const char c : text) quoted += c == '\'' ? "'\\''" : std::string(1, c);
  return quoted + "'";
}

// Starts the script in a session of its own, so that it outlives the launcher.
bool StartScript(const fs::path& script) {
  const int nowhere = open("/dev/null", O_RDWR | O_CLOEXEC);
  base::StartFailure unused;
  const pid_t process = base::StartProcess(
      {.words = {"/bin/sh", script.string()}, .standard_files = {nowhere, nowhere, nowhere}, .own_session = true},
      unused);
  close(nowhere);
  return process != 0;
}

} // namespace

fs::path MacStateFolder(const Layout& layout) { return layout.player_folder / ".Vorling ZORV updates"; }

std::string MacHelperScript(const fs::path& app, const fs::path& waiting, const fs::path& previous,
                            std::int64_t launcher_process, bool open_afterwards) {
  std::string script = R"(#!/bin/sh
# Written by the launcher's updater (docs/UPDATER.md): puts a new Vorling ZORV.app in place once the
# launcher has ended, and opens it. Any failure puts the old app back.
)";
  script += "PID=" + std::to_string(launcher_process) + "\n";
  script += "APP=" + Quote(app) + "\n";
  script += "PENDING=" + Quote(waiting) + "\n";
  script += "PREV=" + Quote(previous) + "\n";
  script += R"sh(i=0
while kill -0 "$PID" 2>/dev/null && [ "$i" -lt 120 ]; do sleep 1; i=$((i+1)); done
if kill -0 "$PID" 2>/dev/null; then exit 1; fi
[ -d "$PENDING" ] || exit 1
mkdir -p "$(dirname "$PREV")" || exit 1
rm -rf "$PREV"
if mv "$APP" "$PREV"; then
  if ! mv "$PENDING" "$APP"; then mv "$PREV" "$APP"; fi
fi
rmdir "$(dirname "$PENDING")" 2>/dev/null
rm -rf "$(dirname "$PENDING")"
rm -f "$0"
)sh";
  if (open_afterwards) script += "[ -d \"$APP\" ] && open \"$APP\"\n";
  return script;
}

bool MacApplyPending(const Layout& layout, std::string& error) {
  error.clear();
  if (!layout.mac || !layout.ok) return false;
  const fs::path waiting = WaitingPlace(layout, kPending);
  if (!base::IsFolder(waiting)) return false;
  const fs::path script = MacStateFolder(layout) / "swap.sh";
  const bool open_afterwards = std::getenv("ZORV_UPDATE_NO_OPEN") == nullptr;
  if (base::ReplaceFile(
          script, MacHelperScript(layout.app, waiting, WaitingPlace(layout, kPrevious), getpid(), open_afterwards))) {
    return base::Fail(error, Tr("the update helper couldn't be written"));
  }
  return StartScript(script) || base::Fail(error, Tr("the update helper couldn't be started"));
}

namespace detail {

bool LooksLikeMacApp(const fs::path& program_folder) {
  const fs::path folder = base::WithoutTrailingSeparators(program_folder), above = folder.parent_path();
  return folder.filename() == "MacOS" && above.filename() == "Contents" && above.parent_path().extension() == ".app";
}

Layout FindMacLayout(const fs::path& program_folder) {
  std::error_code error;
  fs::path folder = fs::weakly_canonical(base::WithoutTrailingSeparators(program_folder), error);
  if (error) folder = program_folder;
  Layout layout{.mac = true, .app = folder.parent_path().parent_path(), .running = kApp};
  const std::string app = layout.app.string();
  const fs::path place = layout.app.parent_path();
  if (app.find("/AppTranslocation/") != app.npos || app.starts_with("/Volumes/")) {
    layout.refusal = base::Fmt(Tr("This copy runs from a disk image or from a temporary place the Mac made for it "
                                  "(%s). Drag Vorling ZORV to your Applications folder (or any folder of yours), open "
                                  "it from there, and updates can be installed."),
                               app.c_str());
    return layout;
  }
  if (access(place.c_str(), W_OK | X_OK) != 0) {
    layout.refusal = base::Fmt(Tr("Vorling ZORV is in a folder this account can't write to (%s), so an update can't be "
                                  "put in place. Move the app into a folder of yours (or install the new version by "
                                  "hand)."),
                               place.c_str());
    return layout;
  }
  layout.ok = true;
  layout.player_folder = place;
  const bool waits = base::IsFolder(WaitingPlace(layout, kPending));
  layout.current = waits ? kPending : kApp;
  if (waits) {
    layout.previous = kApp;
  } else if (base::IsFolder(WaitingPlace(layout, kPrevious))) {
    layout.previous = kPrevious;
  }
  return layout;
}

fs::path MacProgramFolder(const Layout& layout, const std::string& name) {
  const bool is_beside = name == kPending || name == kPrevious;
  return (is_beside ? WaitingPlace(layout, name.c_str()) : layout.app) / "Contents/MacOS";
}

bool GoBackMac(const Layout& layout, const std::vector<std::string>& files, std::string& error) {
  const fs::path waiting = MacStateFolder(layout) / kPending;
  const bool waits = layout.current == kPending;
  if (!waits && (layout.previous != kPrevious || !FolderUsable(MacProgramFolder(layout, kPrevious), files))) {
    return Fail(error, Tr("there is no previous version to go back to"));
  }
  if (!RemoveFolder(waiting)) return Fail(error, Tr("the waiting update couldn't be removed"));
  if (waits) return true;
  std::error_code problem;
  fs::rename(MacStateFolder(layout) / kPrevious, waiting, problem);
  return !problem ||
         Fail(error, base::Fmt(Tr("the previous version couldn't be made ready: %s"), problem.message().c_str()));
}

} // namespace detail
} // namespace engine::update

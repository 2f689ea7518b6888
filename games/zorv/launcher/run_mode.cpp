/*
 * Decides from environment variables which folders and game program a launcher run uses, whether
 * it may write the player's files, and whether friends may see it. The variables are read anew on
 * each call, and the test switches feed both of the last two answers.
 */
#include "games/zorv/launcher/run_mode.h"

#include "base/files.h"
#include "launcher/sys/sys.h"
#include "launcher/sys/text.h"
#include "platform/user_folder.h"

#include <algorithm>

namespace zorv {
namespace {

struct Switch {
  const char* variable;
  bool only_one = false; // counts as "1" alone
};
constexpr Switch kTestRunSwitches[] = {
    {"ZORV_TEST_RUN", true},
    {"ZORV_INPUT_SCRIPT"},
    {"ZORV_REPLAY"},
    {"ZORV_MENU_SCRIPT"},
    {"ZORV_DEV_ACTIONS"},
    {"ZORV_PHOTO_SCRIPT"},
    {"ZORV_WARP"},
    {"ZORV_LAUNCHER_SCRIPT"},
    {"ZORV_BUG_REPORT_AT"},
    {"ZORV_TEST_CRASH"},
    {"ZORV_FOCUS_TEST"},
    {"ZORV_BUTTON_ICONS_AT"},
    {"ZORV_RENDER_ICON"},
    {"ZORV_PREPARE_SHADERS"},
    {"ZORV_NO_MESSAGE_BOXES", true},
    {"ZORV_WINDOW_OFFSCREEN", true},
    {"ZORV_WINDOW_HIDDEN", true},
    {"ZORV_REQUIRE_ORIGINAL", true},
};

// "0" turns on ZORV_WARP, as any text does, but not ZORV_TEST_RUN, which needs exactly "1".
bool IsOn(const Switch& test) {
  const std::string value = launcher::Environment(test.variable);
  return test.only_one ? value == "1" : !value.empty();
}

} // namespace

std::filesystem::path DataFolder() { return PortUser_Folder(kProduct); }

std::filesystem::path SettingsFolder() {
  const std::string folder = launcher::Environment("ZORV_SETTINGS_DIR");
  return folder.empty() ? DataFolder() : base::WithoutTrailingSeparators(folder);
}

std::filesystem::path GameProgram() {
  const std::filesystem::path folder = launcher::sys::ProgramFolder();
  const std::string name = launcher::sys::ProgramName("zorv");
  const std::filesystem::path beside = folder / name, below = folder / "game" / name;
  std::error_code unknown;
  // The path beside the launcher wins, and is also the answer when neither exists, so the result
  // may name no file. The error code keeps a failed lookup from throwing.
  return !std::filesystem::exists(beside, unknown) && std::filesystem::exists(below, unknown) ? below : beside;
}

bool IsTestRun() { return std::ranges::any_of(kTestRunSwitches, IsOn); }

bool PlayerFilesReadOnly() {
  // Comes first: a run with a settings folder of its own is not read-only, even with test switches
  // on.
  if (!launcher::Environment("ZORV_SETTINGS_DIR").empty()) return false;
  // A battle replay protects the files without counting as a test run, so it doesn't hide the
  // player's presence.
  return !launcher::Environment("ZORV_BATTLE_REPLAY").empty() || IsTestRun();
}

std::string presence_info::TestEndpoint() { return launcher::Environment("ZORV_DISCORD_TEST"); }

bool presence_info::Allowed() { return !TestEndpoint().empty() || !IsTestRun(); }

} // namespace zorv

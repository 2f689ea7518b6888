/*
 * Turns the ZORV_ variables of a run into overrides on the settings registry and gathers a log
 * line for what came of them. ApplyEnvironment builds a short-lived RunSettings, whose Apply runs
 * the steps in a fixed order: the preset, the single settings, the switches with rules of their
 * own, and last the free list. Each step reads its variable through the given getter, tries the
 * override and logs it when the registry accepts it. An unset variable and an empty one count the
 * same: the step does nothing.
 */
#include "games/zorv/settings/zorv_settings.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

namespace zorv_settings {
namespace {

using engine::settings::Registry;

// Goes through the variables one by one; the later ones have the last word.
class RunSettings {
public:
  // The comparison is exact, so "Original" with a capital doesn't set is_original_. Variable()
  // already reads get_ here, so get_ has to stay declared before is_original_.
  RunSettings(Registry& registry, const Environment& get)
      : registry_(registry), get_(get), is_original_(Variable("ZORV_PRESET") == "original") {}

  std::vector<std::string> Apply() {
    ApplyPreset();
    ApplyTo("system.disc_timing", "ZORV_DISC_TIMING");
    ApplyTo("system.card_timing", "ZORV_CARD_TIMING");
    ApplyTo("system.game_clock", "ZORV_GAME_CLOCK");
    ApplyTo("system.cpu_timing", "ZORV_CPU_TIMING");
    ApplyTurbo();
    ApplyDevMenu();
    ApplyCheats();
    ApplyPhotoScript();
    ApplyList();
    // Moves the lines out instead of copying the member, which leaves lines_ empty: Apply is meant
    // to be called once for each object.
    return std::move(lines_);
  }

private:
  std::string Variable(const char* name) const {
    const char* const value = get_(name);
    return value == nullptr ? "" : value;
  }

  bool Override(const std::string& id, std::string_view value) { return registry_.Override(id, value); }
  void Log(std::string line) { lines_.push_back(std::move(line)); }

  void ApplyPreset() {
    const std::string value = Variable("ZORV_PRESET");
    // ApplyOverrides returns how many items it refused, so an unknown preset leaves no log line
    // here.
    if (value.empty() || registry_.ApplyOverrides("preset=" + value) != 0) return;
    Log("ZORV_PRESET=" + value + " -> the " + value + " preset for this run");
  }

  void ApplyTo(const std::string& id, const char* name) {
    const std::string value = Variable(name);
    if (!value.empty() && Override(id, value)) Log(name + ("=" + value) + " -> " + id + "=" + value);
  }

  void ApplyTurbo() {
    const std::string value = Variable("ZORV_TURBO");
    const std::size_t speed = registry_.Find("system.game_speed");
    if (value.empty() || speed == engine::settings::npos) return;
    // atof gives 0 for a text that isn't a number, and the clamp lifts that to 1. So "abc" and
    // "0.5" both become 1, "3.5" stays and "40" becomes 16.
    const auto times = static_cast<float>(std::clamp(std::atof(value.c_str()), 1.0, 16.0));
    if (!Override("system.game_speed", registry_.TextOf(speed, {.f = times}))) return;
    // Logs the value now in force, not the typed one: for "40" the line ends in
    // system.game_speed=16.
    Log("ZORV_TURBO=" + value + " -> system.game_speed=" + registry_.ValueText(speed));
  }

  void ApplyDevMenu() {
    const std::string value = Variable("ZORV_DEV_MENU");
    if (value.empty() || value == "0") return;
    if (is_original_) {
      Log("ZORV_DEV_MENU=" + value + " ignored: ZORV_PRESET=original runs the pure game");
    } else if (Override("system.dev_menu", "on")) {
      Log("ZORV_DEV_MENU=" + value + " -> system.dev_menu=on");
    }
  }

  void ApplyCheats() {
    const std::string value = Variable("ZORV_CHEATS");
    if (value.empty() || value == "0") return;
    if (is_original_ || Variable("ZORV_REQUIRE_ORIGINAL") == "1") {
      return Log("ZORV_CHEATS=" + value + " ignored: Original runs the pure game");
    }
    // Without the main switch no single cheat is tried.
    if (!Override("cheats.enabled", "on")) return;
    std::string line = "ZORV_CHEATS=" + value + " -> cheats.enabled=on";
    for (std::string_view rest = value; !rest.empty();) {
      const std::string_view item = rest.substr(0, rest.find(';'));
      // Drops the item and its semicolon. The last item has none, so min keeps the cut within the
      // text: for "a;b" it removes 2 characters, then 1.
      rest.remove_prefix(std::min(rest.size(), item.size() + 1));
      line += ApplyCheat(item);
    }
    Log(std::move(line));
  }

  // Applies a cheat such as "money_infinite" or "exp=x5". Returns what the log line says of it.
  std::string ApplyCheat(std::string_view item) {
    // These words ask for nothing beyond the main switch; "all" doesn't turn on the single cheats.
    if (item.empty() || item == "1" || item == "on" || item == "all") return "";
    const std::size_t equals = item.find('=');
    const std::string id = "cheats." + std::string(item.substr(0, equals));
    const std::string value(equals == item.npos ? "on" : item.substr(equals + 1));
    // A refused cheat adds nothing to the line, so the log names just those that took effect.
    return Override(id, value) ? ", " + id + "=" + value : "";
  }

  void ApplyPhotoScript() {
    if (Variable("ZORV_PHOTO_SCRIPT").empty()) return;
    if (is_original_) {
      Log("ZORV_PHOTO_SCRIPT ignored: ZORV_PRESET=original runs the pure game");
    } else if (Override("video.photo_mode", "on")) {
      Log("ZORV_PHOTO_SCRIPT -> video.photo_mode=on");
    }
  }

  void ApplyList() {
    const std::string value = Variable("ZORV_SETTINGS");
    if (value.empty()) return;
    const unsigned refused = registry_.ApplyOverrides(value);
    Log("ZORV_SETTINGS=" + value + (refused == 0 ? "" : " (" + std::to_string(refused) + " refused, see above)"));
  }

  Registry& registry_;
  // Kept by reference: the getter has to outlive this object.
  const Environment& get_;
  const bool is_original_;
  std::vector<std::string> lines_;
};

} // namespace

std::vector<std::string> ApplyEnvironment(Registry& registry, const Environment& get) {
  return RunSettings(registry, get).Apply();
}

} // namespace zorv_settings

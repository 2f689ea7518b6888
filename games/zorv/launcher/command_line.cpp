/*
 * Turns the command line into Options and those into environment variables for the game. Parse
 * hands the arguments to a Parser that lives for one call and keeps going after a mistake, so the
 * caller has to look at `error` itself. Apply then makes the paths absolute, creates the data
 * folder and sets the variables that EnvFor lists. EnvFor only builds that list and changes
 * nothing.
 */
#include "games/zorv/launcher/command_line.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "launcher/sys/text.h"

#include <cstdlib>
#include <optional>

namespace zorv::cli {
namespace {

// Good for one Read, which moves the result out. The methods that handle an option share name_ and
// given_, so they rely on TakeOption having set both for the current argument.
class Parser {
public:
  Parser(int count, const char* const* arguments) {
    for (int i = 1; i < count; ++i) arguments_.emplace_back(arguments[i] != nullptr ? arguments[i] : "");
  }

  Options Read() {
    for (next_ = 0; next_ < arguments_.size();) {
      const std::string argument = arguments_[next_++];
      if (argument.empty()) continue;
      // Stands before the tests for options, so after "--" even "--help" or a second "--" is a
      // name.
      if (only_names_) {
        TakeName(argument);
      } else if (argument == "/?") {
        options_.help = true;
      } else if (argument == "--") {
        only_names_ = true;
      } else if (argument == "-" || !argument.starts_with('-')) {
        TakeName(argument);
      } else if (!argument.starts_with("-psn_")) { // a system's own mark
        TakeOption(argument);
      }
    }
    return std::move(options_);
  }

private:
  void Fail(const std::string& error) {
    if (options_.error.empty()) options_.error = error;
  }

  void TakeName(const std::string& argument) {
    // The first name is the disc unless --disc came before it: "--disc a.iso b.iso" keeps a.iso
    // and notes b.iso.
    if (options_.disc.empty()) {
      options_.disc = argument;
    } else {
      options_.notes.push_back("extra argument left out: " + argument);
    }
  }

  void TakeOption(const std::string& argument) {
    // Only long options are split: "--turn=5" gives the name "--turn" and the value "5", while
    // "-h=5" stays whole and is unknown. Without "=", substr(0, npos) takes everything. "--turn="
    // gives an empty value, which is not the same as none: TakeValue then refuses it instead of
    // taking the next argument.
    const std::size_t equals = argument.starts_with("--") ? argument.find('=') : argument.npos;
    name_ = argument.substr(0, equals);
    given_.reset();
    if (equals != argument.npos) given_ = argument.substr(equals + 1);

    if (name_ == "--data-folder") return TakeValue(options_.data_folder);
    if (name_ == "--disc") return TakeValue(options_.disc);
    if (name_ == "--save") return TakeValue(options_.save);
    if (name_ == "--replay") return TakeValue(options_.replay);
    if (name_ == "--preset") return TakePreset();
    if (name_ == "--turn") return TakeTurn();
    if (name_ == "--fullscreen") return TakeScreen(Options::kFullscreen);
    if (name_ == "--windowed") return TakeScreen(Options::kWindowed);
    if (name_ == "--no-launcher") return TakeFlag(options_.no_launcher);
    if (name_ == "--help" || name_ == "-h" || name_ == "-?") {
      options_.help = true;
    } else if (name_ == "--version" || name_ == "-v") {
      options_.version = true;
    } else {
      Fail("Unknown option " + argument + " (--help lists the options).");
    }
  }

  // The next argument is the value, whatever it looks like.
  void TakeValue(std::string& target) {
    if (!given_ && next_ < arguments_.size()) given_ = arguments_[next_++];
    if (!given_ || given_->empty()) return Fail("The option " + name_ + " needs a value after it.");
    target = *given_;
  }

  void TakeFlag(bool& target) {
    if (given_) return Fail("The option " + name_ + " takes no value.");
    target = true;
  }

  void TakePreset() {
    std::string value;
    TakeValue(value);
    // TakeValue has reported the mistake already when it leaves this empty.
    if (value.empty()) return;
    const std::string preset = base::AsciiLower(value);
    if (preset != "original" && preset != "enhanced") {
      return Fail("--preset must be \"original\" or \"enhanced\" (not \"" + value + "\").");
    }
    options_.preset = preset;
  }

  void TakeTurn() {
    std::string value;
    TakeValue(value);
    if (value.empty()) return;
    // Signs and points are refused, so "-3" and "1.5" fail. The digits stay text, with no upper
    // limit here.
    if (value.find_first_not_of("0123456789") != value.npos) {
      return Fail("--turn needs a turn number (not \"" + value + "\").");
    }
    options_.turn = value;
  }

  void TakeScreen(Options::Screen screen) {
    // A local flag lets TakeFlag refuse "--fullscreen=1" without touching the screen. Naming the
    // same mode twice is fine; naming both is an error, though the later one is still stored.
    bool wanted = false;
    TakeFlag(wanted);
    if (!wanted) return;
    if (options_.screen != Options::kAsSet && options_.screen != screen) {
      Fail("--fullscreen and --windowed can't be used together.");
    }
    options_.screen = screen;
  }

  std::vector<std::string> arguments_;
  std::size_t next_ = 0;
  bool only_names_ = false;
  std::string name_;                 // the option being read
  std::optional<std::string> given_; // its value after "="
  Options options_;
};

std::string UseDataFolder(std::string& data_folder) {
  std::error_code error;
  const std::filesystem::path folder = std::filesystem::absolute(data_folder, error);
  if (error) return "The data folder " + data_folder + " can't be used: " + error.message();
  const std::filesystem::path made = base::WithoutTrailingSeparators(folder.lexically_normal());
  std::filesystem::create_directories(made, error);
  // The outcome is judged by the folder itself, not by the error code: one that was there before
  // is fine, and a file of that name is not. data_folder changes only on success, from
  // "saves/../data/" to a full path ending in "data".
  if (!base::IsFolder(made)) {
    return "The data folder " + data_folder + " can't be made or isn't a folder.";
  }
  data_folder = made.string();
  return {};
}

// The game runs in a folder of its own, and remembers the disc for other runs.
void MakeAbsolute(std::string& file) {
  std::error_code error;
  const std::filesystem::path path = std::filesystem::absolute(file, error);
  // An option that wasn't given must stay empty, or EnvFor would pass it on.
  if (!file.empty() && !error) file = path.lexically_normal().string();
}

// The programs that the launcher starts work in other folders.
void MakeVariableAbsolute(const char* name) {
  std::string path = launcher::Environment(name);
  if (path.empty() || path.starts_with('/')) return; // as it is, it means the same to them all
  MakeAbsolute(path);
  setenv(name, path.c_str(), 1);
}

} // namespace

const char kHelp[] = R"(Vorling ZORV PC port - options

  --disc <file>            use this disc image (a disc that loads is remembered, as always)
  --fullscreen             full screen, for this run
  --windowed               a window, for this run
  --data-folder <folder>   keep saves, settings, logs, cache and mods in this folder, for this run
  --preset original|enhanced   play with this preset, for this run
  --save <name>            load this save (a name from the launcher's Save page), for this run
  --replay <file>          watch a battle replay file (zorv only), for this run
  --turn <number>          with --replay: start at that turn
  --no-launcher            start the game at once with the remembered disc (the launcher and the
                           start script; zorv itself never opens the launcher)
  --help                   this text
  --version                the version

An option is for that run only and is never saved. The old way still works: zorv <disc image>.
More: docs/COMMAND_LINE.md
)";

Options Parse(int count, const char* const* arguments) { return Parser(count, arguments).Read(); }

std::string Apply(Options& options) {
  for (const char* const path : {"ZORV_DATA_FOLDER", "ZORV_SETTINGS_DIR", "ZORV_CARD_DIR", "ZORV_CACHE_DIR",
                                 "ZORV_SAVE_BIN_DIR", "ZORV_LOCALE_DIR", "ZORV_BATTLE_REPLAY", "XDG_DATA_HOME"}) {
    MakeVariableAbsolute(path);
  }
  if (!options.data_folder.empty()) {
    if (std::string problem = UseDataFolder(options.data_folder); !problem.empty()) return problem;
  }
  // EnvFor copies these paths, so they must be absolute before it is called.
  MakeAbsolute(options.disc);
  MakeAbsolute(options.replay);
  for (const auto& [name, value] : EnvFor(options, launcher::Environment("ZORV_SETTINGS"))) {
    // The 1 replaces a variable that is already set, so an option beats the environment. An option
    // that wasn't given is missing from the list and leaves its variable alone.
    setenv(name.c_str(), value.c_str(), 1);
  }
  return {};
}

std::vector<std::pair<std::string, std::string>> EnvFor(const Options& options, const std::string& settings) {
  std::vector<std::pair<std::string, std::string>> variables;
  const auto add = [&](const char* name, const std::string& value) {
    if (!value.empty()) variables.emplace_back(name, value);
  };
  add("ZORV_DATA_FOLDER", options.data_folder);
  add("ZORV_PRESET", options.preset);
  add("ZORV_SAVE_NAME", options.save);
  add("ZORV_BATTLE_REPLAY", options.replay);
  add("ZORV_BATTLE_REPLAY_TURN", options.turn);
  if (options.screen == Options::kAsSet) return variables;

  // The last item of the list counts.
  const std::string item = options.screen == Options::kFullscreen ? "video.fullscreen=on" : "video.fullscreen=off";
  // "a=1" becomes "a=1;video.fullscreen=on", and "a=1;" gets no second semicolon. A list that
  // already ends with the item stays as it is. The semicolon in the test keeps a longer name with
  // the same ending from counting as this item.
  if (settings == item || settings.ends_with(";" + item)) {
    add("ZORV_SETTINGS", settings);
  } else {
    add("ZORV_SETTINGS", settings + (settings.empty() || settings.ends_with(';') ? "" : ";") + item);
  }
  return variables;
}

} // namespace zorv::cli

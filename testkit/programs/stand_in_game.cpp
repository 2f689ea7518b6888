// Stands in for the game program: tells how it was started, does what the real one leaves behind, and ends as told.
//
//   stand_in_game [STAND_IN_NAME=value ...] [any other arguments]
//
// The orders may also come from the environment:
//   STAND_IN_PRINT=N      prints N bytes more, in lines
//   STAND_IN_MESSAGE=TEXT plays until the player closes a window with this text
//   STAND_IN_SLEEP=N      stays for N milliseconds
//   STAND_IN_LANGUAGE=de  changes the language in settings.ini
//   STAND_IN_DONE=FILE    writes this file as its last deed
//   STAND_IN_EXIT=N       ends with this code; without it 7, or 0 after hidden work
//   STAND_IN_SKIP=a,b     leaves these pictures undrawn
//   STAND_IN_SMALL=a,b    draws these pictures too small
//   STAND_IN_SIZE=N       draws N pixels wide and high, whatever is asked: for scenes with many pictures
//
// The hidden work is that of the real program: ZORV_RENDER_ICON draws pictures, ZORV_PREPARE_SHADERS reports progress.
#include "base/environment.h"
#include "base/files.h"
#include "base/text.h"
#include "platform/claim/folder_claim.h"
#include "platform/message.h"
#include "testkit/picture.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>

namespace {

namespace fs = std::filesystem;
using base::Environment;

constexpr int kExitCodeOfAGame = 7;

int Number(std::string_view text, int otherwise) {
  int number = otherwise;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

std::vector<std::string> Split(std::string_view text, char separator) {
  std::vector<std::string> parts;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    parts.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return parts;
}

bool Contains(const std::vector<std::string>& names, const std::string& name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}

fs::path DataFolder() { return Environment("ZORV_DATA_FOLDER"); }

fs::path SettingsFolder() {
  const std::string folder = Environment("ZORV_SETTINGS_DIR");
  return folder.empty() ? DataFolder() : fs::path(folder);
}

class Game {
public:
  explicit Game(std::span<char*> arguments) : arguments_(arguments.begin(), arguments.end()) {}

  int Run() {
    TellStart();
    int exit_code = kExitCodeOfAGame;
    if (!Environment("ZORV_PREPARE_SHADERS").empty()) {
      exit_code = PrepareShaders();
    } else if (!Environment("ZORV_RENDER_ICON").empty()) {
      exit_code = RenderPictures();
    } else {
      Play();
    }
    exit_code = Number(Order("STAND_IN_EXIT"), exit_code);
    if (const std::string done = Order("STAND_IN_DONE"); !done.empty()) {
      base::ReplaceFile(done, base::Fmt("exit code %d\n", exit_code));
    }
    return exit_code;
  }

private:
  std::string Order(const char* name) const {
    const std::string start = std::string(name) + "=";
    for (const std::string& argument : arguments_) {
      if (argument.starts_with(start)) return argument.substr(start.size());
    }
    return Environment(name);
  }

  void Sleep(int parts = 1) const {
    std::this_thread::sleep_for(std::chrono::milliseconds(Number(Order("STAND_IN_SLEEP"), 0) / parts));
  }

  void TellStart() const {
    std::error_code error;
    std::printf("game: started in %s\n", fs::current_path(error).c_str());
    for (std::size_t i = 1; i < arguments_.size(); ++i) std::printf("game: argument %s\n", arguments_[i].c_str());
    for (const fs::directory_entry& pack : fs::directory_iterator(SettingsFolder() / "extra_assets", error)) {
      std::printf("game: found the pack %s\n", pack.path().filename().c_str());
    }
    std::fflush(stdout);
  }

  // Keeps the data folder to itself while it plays.
  void Play() const {
    std::puts(PortFolderClaim_Take(DataFolder().c_str()) ? "game: plays" : "game: another one has the data folder");
    std::fflush(stdout);
    if (const std::string language = Order("STAND_IN_LANGUAGE"); !language.empty()) ChangeLanguage(language);
    const std::string line(63, '.');
    for (int left = Number(Order("STAND_IN_PRINT"), 0); left > 0; left -= 64) std::puts(line.c_str());
    std::fflush(stdout);
    if (const std::string message = Order("STAND_IN_MESSAGE"); !message.empty()) {
      PortMessage_Show(kPortMessageNote, "Vorling ZORV", message.c_str());
    }
    Sleep();
  }

  static void ChangeLanguage(const std::string& language) {
    const fs::path file = SettingsFolder() / "settings.ini";
    std::error_code error;
    std::string text;
    std::string section;
    for (const std::string& line : Split(base::ReadTextFile(file, 1 << 20, error).value_or("format = 1\n"), '\n')) {
      if (line.starts_with('[')) section = line;
      if (section != "[system]" || !line.starts_with("language")) text += line + "\n";
    }
    text += base::Fmt("[system]\nlanguage = %s\n", language.c_str());
    base::ReplaceFile(file, std::string_view(text));
  }

  int PrepareShaders() const {
    constexpr int kSteps = 10;
    const std::string marker = Environment("ZORV_PREPARE_SHADERS");
    for (int step = 0; step <= kSteps; ++step) {
      base::ReplaceFile(marker + ".progress", base::Fmt("%d %d\n", step, kSteps));
      Sleep(kSteps);
    }
    return base::ReplaceFile(marker, Environment("ZORV_PREPARE_SHADERS_KEY") + "\n") ? 1 : 0;
  }

  int RenderPictures() const {
    const std::string wanted = Environment("ZORV_RENDER_ICON");
    fs::path folder = Environment("ZORV_RENDER_ICON_DIR");
    if (folder.empty()) folder = DataFolder() / "icons" / (wanted == "offer" ? "offer" : "rendered");
    const std::string items = wanted == "all"     ? "taviren,row:494,row:494:shiny"
                              : wanted == "offer" ? "offer_1,offer_2,offer_3"
                                                  : wanted;
    std::string log;
    for (const std::string& item : Split(items, ',')) {
      log += DrawItem(folder, item) ? "drawn: " : "left out: ";
      log += item + "\n";
    }
    base::ReplaceFile(folder / "render_icon.txt", std::string_view(log));
    Sleep();
    return 0;
  }

  // Draws an item: a name, "row:494" with ":shiny" or without, "trainer:5:name:pose", "vorling:525:face=...:name".
  bool DrawItem(const fs::path& folder, const std::string& item) const {
    const std::vector<std::string> words = Split(item, ':');
    const int number = words.size() > 1 ? Number(words[1], 0) : 0;
    std::string name = words[0];
    if (name == "row" && words.size() > 1) name = "vorling_" + words[1] + (item.ends_with(":shiny") ? "_shiny" : "");
    if (name == "trainer" && words.size() > 2) name = words[2];
    if (name == "vorling" && words.size() > 3) name = words[3];
    if (Contains(Split(Order("STAND_IN_SKIP"), ','), name)) return false;

    const int size = Number(Order("STAND_IN_SIZE"), Number(Environment("ZORV_RENDER_ICON_SIZE"), 256));
    const testkit::Colour colour = {static_cast<std::uint8_t>(60 + number * 37 % 190),
                                    static_cast<std::uint8_t>(60 + number * 91 % 190),
                                    static_cast<std::uint8_t>(item.ends_with(":shiny") ? 200 : 80), 255};
    const bool small = Contains(Split(Order("STAND_IN_SMALL"), ','), name);
    const base::Bytes png = testkit::MakePng(testkit::Draw(size, size, colour, Shapes(name, small)));
    return !base::ReplaceFile(folder / (name + ".png"), png);
  }

  // The shapes to draw for a name. Names that begin with "w" ask for a whole body, the others for a face.
  static std::vector<testkit::Ellipse> Shapes(const std::string& name, bool small) {
    if (small) return {{0.5, 0.5, 0.1, 0.1}};
    if (name.starts_with('w')) return {{0.5, 0.25, 0.12, 0.12}, {0.5, 0.6, 0.2, 0.3}};
    return {{}};
  }

  std::vector<std::string> arguments_;
};

} // namespace

int main(int argc, char** argv) { return Game({argv, static_cast<std::size_t>(argc)}).Run(); }

// Stands in for the programs that make assets from other games' discs: tells of its progress as they do, and leaves
// what the launcher looks for. Which one it plays shows in the name of the folder after --out.
//
// Orders come from the environment:
//   STAND_IN_STEPS=N      makes N things; without it 3
//   STAND_IN_DELAY=N      takes N milliseconds for each
//   STAND_IN_ERROR=TEXT   gives up half way with this reason
//   STAND_IN_EXIT=N       ends with this code; without it 0, or 1 after giving up
//   STAND_IN_VERSION=1.2  its version; without it 1.0
#include "base/files.h"
#include "base/text.h"
#include "engine/formats/converter_lines.h"
#include "engine/formats/made_folder.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <span>
#include <string>
#include <thread>

namespace {

namespace fs = std::filesystem;
namespace converter_lines = engine::formats::converter_lines;
using engine::formats::MadeFolder;

// A variable that is set but empty counts as set, so its empty text is returned and not the
// default. STAND_IN_STEPS= therefore means 0 steps, not 3.
std::string Order(const char* name, const char* otherwise) {
  const char* const value = std::getenv(name);
  return value != nullptr ? value : otherwise;
}
// Reads the leading digits and gives 0 for text without a number, so a state file with no usable
// number starts the work from the first step.
int Number(const std::string& text) { return std::atoi(text.c_str()); }

// The members are the inside of a JSON object without its braces. Finish puts the braces around
// them, and may append more members first.
struct Product {
  const char* folder;
  const char* file;
  const char* members;
};
constexpr Product kProducts[] = {
    {"cmr", "mod.json", R"("id": "clash-meridian-models", "name": "Clash Meridian models")"},
    {"cmr_gen4", "gen4.json", R"("id": "clash-meridian-gen4", "version": 2, "species": 107)"},
    {"brimhall", "mod.json", R"("id": "brimhall-characters", "name": "Brimhall characters")"},
    {"languages", "mod.json",
     R"("id": "zorv-languages", "name": "Languages", "unit": "language", "units": "languages")"},
    {"languages_jp", "mod.json", R"("id": "zorv-languages-jp", "name": "Japanese", "unit": "file", "units": "files")"},
    {"nuvo", "mod.json", R"("id": "nuvo-solenne-lunette-models", "name": "Nuvo models")"},
    {"nuvo_gen4", "gen4.json", R"("id": "nuvo-gen4", "version": 2, "recipe": 1, "species": 107)"},
    {"nuvo_gen57", "gen57.json", R"("id": "nuvo-solenne-lunette-gen57", "version": 1, "make": 6, "species": 300)"},
};

// Run tells its arguments, does the steps in Work and then leaves the products through Finish. The
// version, the reason for giving up and the number of steps are read once, when the object is
// made; the delay and the exit code are read when they are needed.
class Converter {
public:
  explicit Converter(std::span<char*> arguments) : arguments_(arguments.begin(), arguments.end()) {}

  int Run() const {
    if (std::ranges::find(arguments_, "--version") != arguments_.end()) {
      Say(base::Fmt("stand_in_converter v%s", version_.c_str()));
      return 0;
    }
    for (const std::string& argument : arguments_) Say("argument " + argument);
    const bool finished = Work();
    if (finished) {
      // An option that wasn't given yields an empty path. Its file name matches no product, so
      // Finish leaves it alone.
      for (const char* option : {"--out", "--gen4-pack", "--gen57-pack"}) Finish(Option(option));
      Say(converter_lines::Done(steps_, 0, steps_ << 20));
    } else {
      Say(converter_lines::Error(error_));
    }
    // The order wins over the result: with STAND_IN_EXIT=0 even a run that gave up ends with 0.
    return Number(Order("STAND_IN_EXIT", finished ? "0" : "1"));
  }

private:
  // Flushes after each line, because output to a pipe is buffered in blocks and a reader would
  // otherwise get the progress late and all at once.
  static void Say(const std::string& line) {
    std::puts(line.c_str());
    std::fflush(stdout);
  }

  // Gives the argument after the name. The result is empty if the name is missing or is the last
  // argument, which also keeps the read inside the list.
  fs::path Option(const char* name) const {
    const auto option = std::ranges::find(arguments_, name);
    return option == arguments_.end() || option + 1 == arguments_.end() ? "" : *(option + 1);
  }

  // Does long work in two stages, and goes on where it was stopped.
  bool Work() const {
    const fs::path out = Option("--out"), pack = Option("--gen57-pack");
    const fs::path state = MadeFolder(pack).Beside(MadeFolder::kWork) / "state.json";
    std::error_code error;
    // The state file holds the number of the last finished step. If it says 2, the loop begins at
    // step 3; without the file, or without --gen57-pack, it begins at step 1.
    const int done = pack.empty() ? 0 : Number(base::ReadTextFile(state, 100, error).value_or("0"));
    fs::create_directories(out.string() + ".tmp", error);
    if (!pack.empty()) fs::create_directories(state.parent_path(), error);
    if (!pack.empty()) Say(converter_lines::Stage("models", 0, 60));
    for (int step = done + 1; step <= steps_; ++step) {
      std::this_thread::sleep_for(std::chrono::milliseconds(Number(Order("STAND_IN_DELAY", "0"))));
      // Half of the steps is rounded down: of 3 steps only the first is told and the second gives
      // up. The state file stays behind with 1, so the next run goes on at step 2.
      if (!error_.empty() && step > steps_ / 2) return false;
      Say(converter_lines::Progress(step, steps_, "model_" + std::to_string(step)));
      // Written only after the step is done, so that a run stopped in between repeats that step
      // and doesn't skip it.
      if (!pack.empty()) base::ReplaceFile(state, std::to_string(step));
    }
    if (!pack.empty()) Say(converter_lines::Stage("check", 60, 100));
    // Without this, the next run would find the last step in the state file and have nothing to
    // do.
    if (!pack.empty()) fs::remove_all(state.parent_path(), error);
    return true;
  }

  // Chooses the product by the last part of the path alone, wherever the folder lies. A folder
  // with another name is not even created.
  void Finish(const fs::path& folder) const {
    const auto product =
        std::ranges::find_if(kProducts, [&](const Product& known) { return folder.filename() == known.folder; });
    if (product == std::end(kProducts)) return;
    std::error_code error;
    fs::create_directories(folder, error);
    fs::remove_all(folder.string() + ".tmp", error);
    std::string members = product->members;
    // Products that carry their own version keep their members as they are. The others get the
    // version and step count of this run, for example "version": "1.0" and "count": 3 without any
    // orders.
    if (members.find("\"version\"") == members.npos) {
      members += base::Fmt(R"(, "game": "GQVE01", "version": "%s", "count": %d)", version_.c_str(), steps_);
    }
    base::ReplaceFile(folder / product->file, "{" + members + "}\n");
    if (folder.filename() == "brimhall") {
      base::ReplaceFile(folder / "characters.json",
                        std::string_view(R"([{"name": "Alva"}, {"name": "Tomo, the guide"}])"));
    }
  }

  std::vector<std::string> arguments_;
  std::string version_ = Order("STAND_IN_VERSION", "1.0");
  std::string error_ = Order("STAND_IN_ERROR", "");
  int steps_ = Number(Order("STAND_IN_STEPS", "3"));
};

} // namespace

// Leaves out the program's own name, so that it is neither echoed nor searched for options.
int main(int argc, char** argv) { return Converter({argv + 1, static_cast<std::size_t>(argc - 1)}).Run(); }

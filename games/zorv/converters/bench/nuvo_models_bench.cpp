// Follows a whole run of the delivered nuvo_models over a dump with 314 models as large as real ones.
#include "engine/formats/cmr/support/stopwatch.h"
#include "engine/formats/n3ds/support/process.h"
#include "testkit/bench.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <sys/resource.h>

#include <ctime>

namespace {

namespace fs = std::filesystem;

constexpr int kCores = 8;

// Adds up the wall time, and the converter's processor time, of the stages that convert models.
class ModelStages {
public:
  void Take(const std::string& line) {
    if (line.starts_with("pid ")) clock_getcpuclockid(std::stoi(line.substr(4)), &clock_);
    if (line.starts_with("error ")) throw std::runtime_error(line);
    if (!line.starts_with("stage ")) return;
    timespec used{};
    clock_gettime(clock_, &used);
    const Times now = {stopwatch_.seconds(),
                       static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9};
    if (converts_) sum_ = {sum_.wall + now.wall - start_.wall, sum_.processor + now.processor - start_.processor};
    start_ = now;
    converts_ =
        line.starts_with("stage base ") || line.starts_with("stage models ") || line.starts_with("stage forms ");
  }

  double PercentBusy() const { return 100 * sum_.processor / (kCores * sum_.wall); }

private:
  struct Times {
    double wall = 0;
    double processor = 0;
  };

  cmr::Stopwatch stopwatch_;
  clockid_t clock_{};
  bool converts_ = false;
  Times start_, sum_;
};

} // namespace

int main() {
  const fs::path build = fs::read_symlink("/proc/self/exe").parent_path().parent_path();
  const testkit::ScratchFolder folder;
  testkit::WholeGame(testkit::WholeGameModels::kAllLarge).Write(folder.path());
  if (testkit::MakeDiscImage(testkit::ConverterGameDisc()).Write(folder / "game.iso")) return 1;

  // The shell becomes the converter.
  const std::string command = R"(echo pid $$ && cd "$1" && exec "$0/dist/nuvo_models/nuvo_models" --rom NUVO.3ds )"
                              R"(--zorv-disc game.iso --data lists --out nuvo --gen4-pack gen4 --gen57-pack gen57 )"
                              R"(--zorv-exe "$0/testkit/stand_in_game" --data-folder . --jobs "$2")";
  ModelStages stages;
  if (n3ds::run_process("/bin/sh", {"-c", command, build, folder.path(), std::to_string(kCores)}, nullptr, {},
                        [&](const std::string& line) { stages.Take(line); }) != 0) {
    return 1;
  }
  rusage usage{};
  getrusage(RUSAGE_CHILDREN, &usage);
  testkit::ExpectAtLeast("model stages, % of 8 cores busy", stages.PercentBusy(), 80);
  // An upper limit: a child starts with the mark of this process, which has held the whole dump.
  testkit::ExpectAtMost("memory of the largest process, MB", static_cast<double>(usage.ru_maxrss) / 1024, 4096);
}

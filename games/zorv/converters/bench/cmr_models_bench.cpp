// Times cmr_models on discs with 250 models and all Gen 4 creatures, as large as real ones.
#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/formats/cmr/run/run.h"
#include "games/zorv/converters/zorv_cmr_tables.h"
#include "testkit/bench.h"
#include "testkit/converters/discs.h"
#include "testkit/scratch.h"

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Does the work in a process of its own, and gives the most memory that this had, in megabytes.
double InOwnProcess(const std::function<bool()>& work) {
  // The child gets a copy of output still in the buffer, and would print it a second time if the
  // work flushed stdout.
  std::fflush(stdout);
  const pid_t child = fork();
  // Ends the child without the exit handlers and static destructors that belong to the parent.
  if (child == 0) _exit(work() ? 0 : 1);
  // Starts as a failure: if fork or wait4 fails, nothing is written here and the run still counts
  // as failed.
  int status = 1;
  rusage usage{};
  wait4(child, &status, 0, &usage);
  if (status != 0) throw std::runtime_error("a run failed");
  return static_cast<double>(usage.ru_maxrss) / 1024;
}

bool WriteDiscs(const testkit::ScratchFolder& folder) {
  std::vector<testkit::DiscModel> models = testkit::ManyModels(true);
  for (int number = 391; number <= 493; ++number) {
    models.push_back({number, testkit::BattleModel{.name = base::Fmt("mon%d", number), .large = true}});
  }
  // Write gives an error, so each result is turned round; the second disc is not written if the
  // first fails.
  return !MakeDiscImage(testkit::BattleDisc(models)).Write(folder / "battle.iso") &&
         !MakeDiscImage(testkit::ConverterGameDisc(models)).Write(folder / "game.iso");
}

bool Convert(const testkit::ScratchFolder& folder, int jobs, const std::string& out, const std::string& pack = "") {
  cmr::run_models({.cmr_disc = folder / "battle.iso",
                   .zorv_disc = folder / "game.iso",
                   .out = out,
                   .jobs = jobs,
                   .gen4_pack = pack},
                  {.open_disc = [](const std::string& path) { return cmr::open_disc_image(path); },
                   .make_tables = cmr_make_zorv_tables,
                   .emit = [](const std::string&) {}});
  return true;
}

// Counts the files below a that have the same bytes at the same relative path in b. Files that are
// only in b are not noticed.
int SameFiles(const std::filesystem::path& a, const std::filesystem::path& b) {
  int same = 0;
  base::VisitFilesBelow(a, [&](const std::filesystem::directory_entry& file) {
    std::error_code error;
    same += base::ReadFile(file, ~0ULL, error) == base::ReadFile(b / file.path().lexically_relative(a), ~0ULL, error);
    return true;
  });
  return same;
}

} // namespace

int main() {
  const testkit::ScratchFolder folder;
  // The discs are built in a child so that their memory never belongs to this process; later
  // children are forked from it, and its size would show in their figures.
  InOwnProcess([&] { return WriteDiscs(folder); });
  const auto seconds = [&](int jobs, const char* out) {
    return testkit::BestSeconds([&] { InOwnProcess([&] { return Convert(folder, jobs, folder / out); }); }, 1);
  };
  // The runs follow one another, so they don't compete for cores. With 55 seconds for one job,
  // eight jobs may take 10 at most to reach 5.5.
  const double one = seconds(1, "one"), eight = seconds(8, "eight");
  testkit::ExpectAtLeast("250 models, 8 jobs against 1", one / eight, 5.5);
  // Must come before the last run, which writes to the folder "eight" again.
  testkit::ExpectAtLeast("models with the same bytes", SameFiles(folder / "one/fsys", folder / "eight/fsys"), 250);
  testkit::ExpectAtMost("memory with the Gen 4 pack, MB",
                        InOwnProcess([&] { return Convert(folder, 8, folder / "eight", folder / "pack"); }), 2048);
}

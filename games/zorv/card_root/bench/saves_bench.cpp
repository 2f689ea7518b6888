// How long the list of saves takes, and what a backup costs beside a plain copy of the file.
#include "engine/memcard/backups.h"
#include "engine/playthrough/labels.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "testkit/bench.h"
#include "testkit/saves.h"
#include "testkit/scratch.h"

#include <cstdio>

namespace {

namespace fs = std::filesystem;
namespace backups = engine::memcard::backups;
using engine::memcard::MakeGci;

std::size_t ReadSlot(const fs::path& root) {
  const zorv::CardRootScope scope(root);
  base::Bytes data;
  fs::path file;
  if (!zorv::playthrough::FindSave(zorv::playthrough::CardFolder(), data, file)) return 0;
  const zorv::playthrough::SaveId id = zorv::playthrough::SaveIdOf(data);
  engine::playthrough::Setup setup;
  std::string error;
  engine::playthrough::ReadFile(zorv::playthrough::SetupFileFor(id), setup, error);
  return engine::playthrough::Label(setup).size();
}

void TimeList(const testkit::ScratchFolder& folder) {
  constexpr int kSlots = 50;
  const auto root = [](int i) { return fs::path("s" + std::to_string(i)); };
  for (int i = 0; i < kSlots; ++i) {
    folder.Write(root(i) / "USA/Card A/alex.gci", MakeGci(testkit::MakeSaveFile()));
    const fs::path setups = folder / root(i) / "playthroughs/Card A";
    engine::playthrough::WriteFile(engine::playthrough::FileFor(setups, "pt_12345678_aa87f4c5"), {});
  }
  std::size_t letters = 0;
  const double seconds = testkit::BestSeconds([&] {
    for (int i = 0; i < kSlots; ++i) letters += ReadSlot(folder / root(i));
  });
  if (letters == 0) std::puts("no save was read");
  testkit::ExpectAtMost("list of 50 saves, ms", seconds * 1e3, 100);
}

void TimeBackup(const testkit::ScratchFolder& folder) {
  testkit::MadeUpSave save;
  const base::Bytes one = MakeGci(testkit::MakeSaveFile(save));
  save.times_saved = 1000;
  const base::Bytes two = MakeGci(testkit::MakeSaveFile(save));
  const fs::path file = folder.Write("alex.gci", one);
  std::int64_t now = 1714571110;
  std::string error;
  const auto back_up = [&] {
    backups::Add(folder / "save_backups", "Card A", "alex.gci", now % 2 ? one : two, now, backups::kKept, &error);
    ++now;
  };
  for (std::size_t i = 0; i < backups::kKept; ++i) back_up();
  int copies = 0;
  const auto copy_plainly = [&] { fs::copy_file(file, folder / ("copy" + std::to_string(++copies))); };
  // By turns, since a busy disk would slow one of them alone.
  double backup = 1e9, copy = 1e9;
  for (int round = 0; round < 20; ++round) {
    backup = std::min(backup, testkit::BestSeconds(back_up));
    copy = std::min(copy, testkit::BestSeconds(copy_plainly));
  }
  testkit::ExpectAtMost("backup, times a plain copy", backup / copy, 5);
}

} // namespace

int main() {
  const testkit::ScratchFolder folder;
  TimeList(folder);
  TimeBackup(folder);
}

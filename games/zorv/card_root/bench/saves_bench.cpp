// What a backup costs beside a copy of the file that is flushed as well.
#include "base/flush.h"
#include "engine/memcard/backups.h"
#include "testkit/bench.h"
#include "testkit/saves.h"
#include "testkit/scratch.h"

namespace {

namespace fs = std::filesystem;
namespace backups = engine::memcard::backups;
using engine::memcard::MakeGci;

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
  const auto copy_plainly = [&] {
    const fs::path copy = folder / ("copy" + std::to_string(++copies));
    fs::copy_file(file, copy);
    base::Flush(copy);
    base::FlushName(copy);
  };
  // By turns, since a busy disk would slow one of them alone.
  double backup = 1e9, copy = 1e9;
  for (int round = 0; round < 20; ++round) {
    backup = std::min(backup, testkit::BestSeconds(back_up));
    copy = std::min(copy, testkit::BestSeconds(copy_plainly));
  }
  testkit::ExpectAtMost("backup, times a flushed copy", backup / copy, 5);
}

} // namespace

int main() {
  const testkit::ScratchFolder folder;
  TimeBackup(folder);
}

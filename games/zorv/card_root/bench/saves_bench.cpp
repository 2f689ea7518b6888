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
  std::vector<base::Bytes> saves; // one more than are kept, so that each is new when its turn comes
  for (testkit::MadeUpSave save; saves.size() <= backups::kKept; ++save.times_saved) {
    saves.push_back(MakeGci(testkit::MakeSaveFile(save)));
  }
  const fs::path file = folder.Write("alex.gci", saves[0]);
  std::int64_t now = 1714571110;
  const auto back_up = [&] {
    const base::Bytes& save = saves[static_cast<std::size_t>(now) % saves.size()];
    backups::Add(folder / "save_backups", "Card A", "alex.gci", save, now, backups::kKept, nullptr);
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
  // The two take turns, since a busy disk would slow one of them alone.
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

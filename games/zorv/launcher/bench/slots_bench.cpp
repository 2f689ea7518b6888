// How long the launcher's look at the list of saves takes, which the drawing waits for every two seconds.
#include "engine/playthrough/record.h"
#include "games/zorv/launcher/game_info.h"
#include "launcher/app.h"
#include "testkit/bench.h"
#include "testkit/saves.h"
#include "testkit/scratch.h"

int main() {
  namespace slots = engine::memcard::slots;
  constexpr int kSlots = 50;
  const testkit::ScratchFolder folder;
  setenv("ZORV_DATA_FOLDER", folder.path().c_str(), 1);
  std::string id = slots::kMain.id, error;
  for (int i = 0; i < kSlots; ++i) {
    // The main save's id is there from the start, so the first pass only fills it. The other 49
    // call Create, and RootOf then uses `id` as that call left it.
    if (i > 0 && !slots::Create(folder.path(), "Save", id, error)) return 1;
    const std::filesystem::path root = slots::RootOf(folder.path(), id);
    folder.Write(root / "USA/Card A/alex.gci", engine::memcard::MakeGci(testkit::MakeSaveFile()));
    engine::playthrough::WriteFile(root / "playthroughs/Card A/pt_12345678_aa87f4c5.json", {});
  }

  const launcher::GameInfo info = zorv::DescribeGame({}, {});
  launcher::App app(info);
  const auto look = [&] { app.LookAtSlots(true); };
  // Emptying known_rows before each look makes every row count as new. The last measurement leaves
  // them in place, which is what makes its saves the unchanged ones.
  const double first = testkit::BestSeconds([&] {
    app.known_rows.clear();
    look();
  });
  // Without all 50 rows the times would mean nothing, so the run ends with 1 before they are
  // reported.
  if (app.slot_rows.size() != kSlots || app.slot_rows.back().state != launcher::GameInfo::SaveRow::kReadable) return 1;
  testkit::ExpectAtMost("list of 50 new saves, ms", first * 1e3, 100);
  testkit::ExpectAtMost("list of 50 unchanged saves, ms", testkit::BestSeconds(look) * 1e3, 5);
}

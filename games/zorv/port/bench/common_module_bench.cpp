// Times the conversion of a common module with more rows than the game's.
#include "games/zorv/data/common_tables.h"
#include "games/zorv/port/common_module.h"
#include "testkit/bench.h"
#include "testkit/common_module.h"

// Builds a test module with its described tables resized to 1000, times its conversion against a
// limit of 100 ms, and returns 1 if a conversion failed.
int main() {
  testkit::CommonModule made;
  for (const DataTableDesc* table : zorv::data::DescribedTables()) made.Resize(table->name, 1000);
  const base::Bytes module = made.Make();

  static ZORVCommonTables tables;
  char error[512] = "";
  bool converted = true;
  // The &= keeps one failed run on record, whatever later runs return.
  const double seconds = testkit::BestSeconds(
      [&] { converted &= PortZORV_ConvertCommonRel(module.data(), module.size(), &tables, error, sizeof error); });
  testkit::ExpectAtMost("common module, ms", seconds * 1000, 100);
  if (!converted) std::puts(error);
  return converted ? 0 : 1;
}

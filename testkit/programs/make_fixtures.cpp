// Writes all made-up test data into a folder: make_fixtures DIR [--large]
#include "testkit/fixtures.h"

#include <cstdio>
#include <string_view>

// Passes one folder object through all the Add functions and ends with Finish, whose error code
// decides between success and an exit code of 1. New kinds of test data need their call before
// Finish.
int main(int argc, char** argv) {
  // The option counts only as the second argument. Any other word there leaves large false, and
  // the check below then shows the usage and returns 2.
  const bool large = argc == 3 && std::string_view(argv[2]) == "--large";
  if (argc != 2 && !large) {
    std::fprintf(stderr, "Usage: make_fixtures DIR [--large]\n"
                         "Writes made-up discs and other test data; DIR/README names them.\n"
                         "--large adds those with hundreds of models, for the converters.\n");
    return 2;
  }
  testkit::FixtureFolder out(argv[1]);
  testkit::AddDiscs(out);
  testkit::AddGameFiles(out);
  testkit::AddHandheldDumps(out);
  testkit::AddModels(out);
  testkit::AddMods(out);
  testkit::AddPackSpecies(out);
  testkit::AddSaves(out);
  testkit::AddModShelf(out);
  testkit::AddSounds(out);
  testkit::AddTrades(out);
  testkit::AddUpdates(out);
  testkit::AddWholeHandheldGame(out);
  testkit::AddConverterDiscs(out);
  if (large) {
    testkit::AddLargeHandheldGames(out);
    testkit::AddDiscsOfManyModels(out);
  }
  if (const std::error_code error = out.Finish()) {
    std::fprintf(stderr, "make_fixtures: %s: %s\n", argv[1], error.message().c_str());
    return 1;
  }
  std::printf("%s/README names what was made.\n", argv[1]);
}

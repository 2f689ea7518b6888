// Writes all made-up test data into a folder: make_fixtures DIR
#include "testkit/fixtures.h"

#include <cstdio>

int main(int argc, char** argv) {
  if (argc != 2) {
    std::fprintf(stderr,
                 "Usage: make_fixtures DIR\nWrites made-up discs and other test data; DIR/README names them.\n");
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
  if (const std::error_code error = out.Finish()) {
    std::fprintf(stderr, "make_fixtures: %s: %s\n", argv[1], error.message().c_str());
    return 1;
  }
  std::printf("%s/README names what was made.\n", argv[1]);
}

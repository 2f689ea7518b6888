// Tries texts of a `mod.json` that were made to break the checker.
#include "engine/modcheck/internal.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  static const engine::modcheck::GameRules kRules = {.name = "the game", .game_codes = {"GQVE01"}};
  const engine::modcheck::Options options = {.rules = &kRules};
  engine::modcheck::Report report;
  engine::modcheck::CheckManifest(options, report, {reinterpret_cast<const char*>(data), size});
  return 0;
}

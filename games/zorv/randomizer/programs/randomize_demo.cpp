// Stands in for the game program as it begins a randomized playthrough.
#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"
#include "games/zorv/randomizer/extra_species.h"
#include "games/zorv/randomizer/generate.h"
#include "platform/disc/disc.h"

#include <cstdio>

namespace {

using namespace zorv::randomizer;

// The argument check in main accepts each form shown here: three arguments without a pack, four
// with one, five with both.
constexpr char kUsage[] = R"(Usage: randomize_demo DISC CODE MOD_FOLDER [GEN4_PACK [GEN57_PACK]]
CODE is a settings code, a seed, or a style and a seed, as in classic:42.
)";

// The arguments start at the disc, so index 1 is the code, 2 the mod folder, and 3 and 4 the
// optional packs. The first step that fails ends the run.
bool Randomize(std::span<char*> arguments, std::string& error) {
  const auto species_of = [&](std::size_t pack) { return std::filesystem::path(arguments[pack]) / "randomizer.txt"; };
  std::string code;
  engine::randomizer::Settings settings;
  bool seed_only = false;
  // NormalizeCode has already encoded a bare seed together with the classic switches, so the empty
  // settings handed to DecodeCode don't decide its style.
  if (!NormalizeCode(arguments[1], code, error) || !DecodeCode(GetSchema(), code, settings, seed_only, error))
    return false;
  // The size counts the disc, the code and the folder too, so more than 3 means that a pack was
  // named.
  if (arguments.size() > 3 && !LoadGen4Species(species_of(3), error)) return false;
  if (arguments.size() > 4 && !LoadGen57Species(species_of(4), error)) return false;

  zorv::data::DiscEntries entries;
  engine::mods::DataCatalog catalog;
  const StarterBase starter;
  Result result;
  if (!zorv::data::BuildDataCatalog(entries.Reader(), catalog, error)) return false;
  if (!Generate(catalog, entries.Reader(), settings, result, error, &starter)) return false;
  if (!WriteMod(result, settings, arguments[2], error)) return false;
  std::printf("%s: %zu values, %zu texts\n", result.code.c_str(), result.Count(), result.texts.size());
  return true;
}

} // namespace

int main(int argc, char** argv) {
  if (argc < 4 || argc > 6) {
    std::fputs(kUsage, stderr);
    return 2;
  }
  char reason[512] = "";
  const bool opened = PortDisc_Open(argv[1], reason, sizeof reason);
  // Carries the reason of a failed open to the final message, since Randomize doesn't run then.
  std::string error = reason;
  const bool made = opened && Randomize({argv + 1, argv + argc}, error);
  PortDisc_Close();
  if (!made) std::fprintf(stderr, "%s\n", error.c_str());
  return made ? 0 : 1;
}

// zorv_data_mods: shows the game's tables, names and texts as data mods see them, and checks mods and saves against
// them. It writes no file but songs into the cache.
#include "games/zorv/data/catalog.h"
#include "games/zorv/port/main_program.h"
#include "games/zorv/tools/listings.h"
#include "games/zorv/tools/mods_run.h"
#include "games/zorv/tools/save_check.h"
#include "games/zorv/tools/self_test.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_file.h"
#include "platform/disc/disc_lease.h"

#include <cstdio>
#include <cstdlib>

namespace zorv::tools {
namespace {

// The %s is filled with the name by which the program was started.
constexpr char kUsage[] = "Usage: %s <disc> --tables | --fields <table> | --show <table> <entry> | --names <list> |\n"
                          "                 --mods [mods folder] [mods.ini] | --labels <species|move|item> |\n"
                          "                 --effects | --selftest\n";

// Opens the disc and loads the tables of its main program, in that order. If opening fails,
// PortDisc_Dol isn't called and program stays null, so both kinds of failure end in the same
// message.
bool OpenDisc(const char* path) {
  char error[512] = "";
  std::size_t size = 0;
  const std::uint8_t* program = PortDisc_Open(path, error, sizeof error) ? PortDisc_Dol(&size) : nullptr;
  if (program != nullptr && PortZORV_LoadDolTables(program, size, error, sizeof error)) return true;
  std::fprintf(stderr, "FAILED: %s\n", error);
  return false;
}

// A number as C writes it.
std::uint32_t NumberFrom(const std::string& text) {
  // Base 0 lets the prefix decide: "16" and "0x10" both give 16, while "010" is octal and gives 8.
  // A text without a number gives 0.
  return static_cast<std::uint32_t>(std::strtoul(text.c_str(), nullptr, 0));
}

// Handles the commands that need the data catalog, which is built first for all of them. A known
// command with too few arguments matches no line and ends in the same message as an unknown one,
// with code 2; a catalog that can't be built gives 1.
int RunOnCatalog(Tool& tool, const std::string& command, std::span<const char* const> arguments) {
  engine::mods::DataCatalog catalog;
  std::string error;
  if (!data::BuildDataCatalog(tool.entries.Reader(), catalog, error)) {
    std::fprintf(stderr, "FAILED: %s\n", error.c_str());
    return 1;
  }
  const std::size_t count = arguments.size();
  if (command == "--tables") return ListTables(catalog);
  if (command == "--fields" && count >= 1) return ListFields(catalog, arguments[0]);
  if (command == "--show" && count >= 2) return ShowEntry(tool, catalog, arguments[0], arguments[1]);
  if (command == "--labels" && count >= 1) return ListLabels(catalog, arguments[0]);
  if (command == "--show-range" && count >= 3) {
    return ShowRange(tool, catalog, arguments[0], std::atoi(arguments[1]), std::atoi(arguments[2]));
  }
  if (command == "--names" && count >= 1) return ShowNames(catalog, arguments[0]);
  if (command == "--text" && count >= 1) {
    // With one number, the range begins and ends there, so a single text is shown.
    return ShowTexts(tool, catalog, NumberFrom(arguments[0]), NumberFrom(arguments[count >= 2 ? 1 : 0]));
  }
  if (command == "--selftest") return SelfTest(tool, catalog);
  std::fprintf(stderr, "unknown or incomplete option %s\n", command.c_str());
  return 2;
}

int Run(std::span<const char* const> arguments) {
  // The first argument is the program's own name, so three are needed for a disc and a command.
  if (arguments.size() < 3) {
    std::fprintf(stderr, kUsage, arguments.empty() ? "zorv_data_mods" : arguments[0]);
    return 2;
  }
  // Taken before the disc is opened and held by name until Run returns, so it covers all the
  // reading in between.
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  if (!OpenDisc(arguments[1])) return 1;
  Tool tool;
  const std::string command = arguments[2];
  const std::span<const char* const> rest = arguments.subspan(3);
  // These commands, like the two after them, are handed on without building the catalog here.
  if (command == "--mods" || command == "--ids") {
    ModsRun run = ModsRunFrom(rest.size() >= 1 ? rest[0] : nullptr, rest.size() >= 2 ? rest[1] : nullptr);
    run.ids = command == "--ids";
    return RunMods(tool, run);
  }
  if (command == "--effects") return ListEffects(tool);
  if (command == "--check-saves") return CheckSaves(tool, rest);
  return RunOnCatalog(tool, command, rest);
}

} // namespace
} // namespace zorv::tools

int main(int argc, char** argv) {
  // Stays 1 if a read from the disc throws, so that the program then reports failure.
  int code = 1;
  try {
    code = zorv::tools::Run(std::span<const char* const>(argv, static_cast<std::size_t>(argc)));
  } catch (const port_disc::ReadFailed& failure) {
    std::fprintf(stderr, "FAILED: %s\n", failure.what());
  }
  // Output is buffered, so a full disk may show only at the flush; ferror also catches a write
  // that failed earlier. Either way a cut-off listing doesn't end with a code for success.
  if (std::fflush(stdout) == 0 && std::ferror(stdout) == 0) return code;
  std::fputs("FAILED: the output could not be written\n", stderr);
  return 1;
}

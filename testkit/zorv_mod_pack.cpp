// Checks mods on the command line, as the launcher does before a mod is switched on.
//
//   zorv_mod_pack --check MOD [--disc IMAGE] [--mods FOLDER] [--strict]
//
// MOD is a mod's folder or its zip. With a disc, the game's own loader tries the mod. Ends with 1 when the mod has a
// problem, with 2 when it has warnings and those count
// (--strict), with 3 when it was called wrongly or the disc can't be used, else with 0.
#include "base/files.h"
#include "base/folders.h"
#include "engine/modcheck/archive.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/shared.h"
#include "games/zorv/modrules/rules.h"
#include "testkit/scratch.h"

#include <cstdio>
#include <cstring>

namespace {

namespace fs = std::filesystem;
using engine::modcheck::Options;
using engine::modcheck::Report;

constexpr int kWrongCall = 3;

struct Arguments {
  fs::path check;
  fs::path disc;
  fs::path mods_folder;
  bool strict = false;
};

// The checker names mods by the last part of their path and looks for others beside them.
fs::path WholePath(const char* path) {
  std::error_code error;
  return base::WithoutTrailingSeparators(fs::absolute(path, error).lexically_normal());
}

bool Parse(int argc, char** argv, Arguments& out) {
  for (int i = 1; i < argc; ++i) {
    const bool has_value = i + 1 < argc;
    if (std::strcmp(argv[i], "--strict") == 0) {
      out.strict = true;
    } else if (std::strcmp(argv[i], "--check") == 0 && has_value) {
      out.check = WholePath(argv[++i]);
    } else if (std::strcmp(argv[i], "--disc") == 0 && has_value) {
      out.disc = argv[++i];
    } else if (std::strcmp(argv[i], "--mods") == 0 && has_value) {
      out.mods_folder = WholePath(argv[++i]);
    } else {
      return false;
    }
  }
  return !out.check.empty();
}

Report CheckZip(const Options& options) {
  constexpr std::uint64_t kMostBytes = std::uint64_t{512} << 20;
  Report report;
  base::Bytes zip;
  if (!engine::modcheck::ReadFileBytes(options.folder, zip, kMostBytes)) {
    report.Problem("unreadable", "", 0, "this file can't be read");
  } else {
    // Beside the mod there must be nothing that could be taken for another one.
    const testkit::ScratchFolder scratch;
    engine::modcheck::CheckAndExtractArchive(zip, scratch / "mod", options, {}, report);
  }
  report.folder = options.folder;
  return report;
}

int Check(const Arguments& arguments) {
  const engine::modcheck::GameRules rules = zorv::modrules::Rules();
  Options options = {.folder = arguments.check, .rules = &rules, .mods_folder = arguments.mods_folder};
  engine::mods::LoadOptions load;
  if (!arguments.disc.empty()) {
    std::string error;
    if (!zorv::modrules::OpenDisc(arguments.disc, load, error)) {
      std::fprintf(stderr, "zorv_mod_pack: %s\n", error.c_str());
      return kWrongCall;
    }
    options.load = &load;
  }
  const Report report = base::IsFile(arguments.check) ? CheckZip(options) : engine::modcheck::CheckMod(options);
  std::fputs(report.Format().c_str(), stdout);
  return report.ExitCode(arguments.strict);
}

} // namespace

int main(int argc, char** argv) {
  Arguments arguments;
  if (Parse(argc, argv, arguments)) return Check(arguments);
  std::fputs("Usage: zorv_mod_pack --check MOD [--disc IMAGE] [--mods FOLDER] [--strict]\n"
             "MOD is a mod's folder or its zip.\n",
             stderr);
  return kWrongCall;
}

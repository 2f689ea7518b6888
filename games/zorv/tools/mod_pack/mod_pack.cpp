// Checks mods on the command line, as the launcher does before a mod is switched on, and packs them for others.
//
//   zorv_mod_pack --check MOD [--disc IMAGE] [--mods FOLDER] [--strict]
//   zorv_mod_pack MOD [--out FOLDER] [--key FILE] [--url-base ADDRESS] [--notes TEXT] [--allow-same-size-textures] ...
//   zorv_mod_pack --make-key FILE
//   zorv_mod_pack --rotate-key OLD NEW
//
// MOD is a mod's folder, or for a check its zip. With a disc, the game's own loader tries the mod. Ends with 1 when the
// mod has a problem or wasn't packed, with 2 when it has warnings and those count (--strict), with 3 when it was called
// wrongly or the disc can't be used, else with 0.
#include "base/files.h"
#include "base/folders.h"
#include "base/private_folder.h"
#include "engine/modcheck/archive.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/shared.h"
#include "engine/modupdate/pack.h"
#include "engine/modupdate/signing.h"
#include "games/zorv/modrules/rules.h"

#include <cstdio>
#include <functional>
#include <map>

namespace {

namespace fs = std::filesystem;
using engine::modcheck::Options;
using engine::modcheck::Report;

constexpr int kWrongCall = 3;

struct Arguments {
  fs::path check;
  fs::path disc;
  engine::modcheck::PackOptions pack; // its `check` is for both
};

// The checker names mods by the last part of their path and looks for others beside them.
fs::path WholePath(const char* path) {
  std::error_code error;
  return base::WithoutTrailingSeparators(fs::absolute(path, error).lexically_normal());
}

bool Parse(int argc, char** argv, Arguments& out) {
  engine::modcheck::PackOptions& pack = out.pack;
  const std::map<std::string_view, std::function<void(const char*)>> with_value = {
      {"--check", [&](const char* value) { out.check = WholePath(value); }},
      {"--disc", [&](const char* value) { out.disc = value; }},
      {"--mods", [&](const char* value) { pack.check.mods_folder = WholePath(value); }},
      {"--out", [&](const char* value) { pack.out_folder = WholePath(value); }},
      {"--key", [&](const char* value) { pack.key_file = value; }},
      {"--url-base", [&](const char* value) { pack.url_base = value; }},
      {"--notes", [&](const char* value) { pack.notes = value; }},
  };
  for (int i = 1; i < argc; ++i) {
    const std::string_view word = argv[i];
    const auto option = with_value.find(word);
    if (option != with_value.end() && i + 1 < argc) {
      option->second(argv[++i]);
    } else if (word == "--strict") {
      pack.strict = true;
    } else if (word == "--allow-same-size-textures") {
      pack.allow_same_size_textures = true;
    } else if (!word.starts_with("-") && pack.check.folder.empty()) {
      pack.check.folder = WholePath(argv[i]);
    } else {
      return false;
    }
  }
  return out.check.empty() != pack.check.folder.empty();
}

Report CheckZip(const Options& options) {
  constexpr std::uint64_t kMostBytes = std::uint64_t{512} << 20;
  Report report;
  base::Bytes zip;
  const base::PrivateFolder scratch;
  if (scratch.problem()) {
    report.Problem("unreadable", "", 0, "there is no temporary folder to unpack it in");
  } else if (!engine::modcheck::ReadFileBytes(options.folder, zip, kMostBytes)) {
    report.Problem("unreadable", "", 0, "this file can't be read");
  } else {
    // Beside the mod there must be nothing that could be taken for another one.
    engine::modcheck::CheckAndExtractArchive(zip, scratch.path() / "mod", options, {}, report);
  }
  report.folder = options.folder;
  return report;
}

int Check(const Options& options, bool strict) {
  const Report report = base::IsFile(options.folder) ? CheckZip(options) : engine::modcheck::CheckMod(options);
  std::fputs(report.Format().c_str(), stdout);
  return report.ExitCode(strict);
}

int Pack(const engine::modcheck::PackOptions& options) {
  const engine::modcheck::PackResult result = engine::modcheck::PackMod(options);
  std::fputs(result.Format().c_str(), stdout);
  return result.ok ? 0 : 1;
}

int Run(Arguments& arguments) {
  const engine::modcheck::GameRules rules = zorv::modrules::Rules();
  engine::modcheck::PackOptions& options = arguments.pack;
  options.check.rules = &rules;
  engine::mods::LoadOptions load;
  if (!arguments.disc.empty()) {
    std::string error;
    if (!zorv::modrules::OpenDisc(arguments.disc, load, error)) {
      std::fprintf(stderr, "zorv_mod_pack: %s\n", error.c_str());
      return kWrongCall;
    }
    options.check.load = &load;
    options.disc = &load.disc;
  }
  if (arguments.check.empty()) return Pack(options);
  options.check.folder = arguments.check;
  return Check(options.check, options.strict);
}

// Prints what an author has to know about the new key.
int Tell(bool done, const std::string& report, const std::string& error) {
  std::fprintf(done ? stdout : stderr, "%s\n", done ? report.c_str() : error.c_str());
  return done ? 0 : 1;
}

} // namespace

int main(int argc, char** argv) {
  const std::string_view first = argc > 1 ? argv[1] : "";
  std::string report, error;
  if (first == "--make-key" && argc == 3) {
    return Tell(engine::modcheck::MakeKeyFile(argv[2], report, error), report, error);
  }
  if (first == "--rotate-key" && argc == 4) {
    return Tell(engine::modcheck::RotateKeyFile(argv[2], argv[3], report, error), report, error);
  }
  Arguments arguments;
  if (Parse(argc, argv, arguments)) return Run(arguments);
  std::fputs("Usage: zorv_mod_pack --check MOD [--disc IMAGE] [--mods FOLDER] [--strict]\n"
             "       zorv_mod_pack MOD [--out FOLDER] [--key FILE] [--url-base ADDRESS] [--notes TEXT]\n"
             "                     [--allow-same-size-textures] [--disc IMAGE] [--mods FOLDER] [--strict]\n"
             "       zorv_mod_pack --make-key FILE\n"
             "       zorv_mod_pack --rotate-key OLD NEW\n"
             "MOD is a mod's folder, or for a check its zip.\n",
             stderr);
  return kWrongCall;
}

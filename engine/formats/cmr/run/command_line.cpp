#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/run/run.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/converter_lines.h"

#include <cstdlib>
#include <map>
#include <optional>
#include <set>

namespace cmr {
namespace {

namespace converter_lines = engine::formats::converter_lines;

struct CommandLine {
  RunArgs args;
  std::set<std::string> given;
  bool help = false;

  bool is_complete() const {
    if (!given.contains("--zorv-disc")) return false;
    if (!args.gen4_source.empty() && !args.gen4_pack.empty()) return true;
    return given.contains("--cmr-disc") && given.contains("--out");
  }
};

bool set_option(RunArgs& args, const std::string& option, const std::string& value) {
  static const std::map<std::string, std::string RunArgs::*> paths = {{"--cmr-disc", &RunArgs::cmr_disc},
                                                                      {"--zorv-disc", &RunArgs::zorv_disc},
                                                                      {"--out", &RunArgs::out},
                                                                      {"--gen4-out", &RunArgs::gen4_out},
                                                                      {"--gen4-pack", &RunArgs::gen4_pack},
                                                                      {"--gen4-source", &RunArgs::gen4_source}};
  if (const auto path = paths.find(option); path != paths.end()) {
    args.*path->second = value;
    return true;
  }
  if (option != "--jobs" || value.empty()) return false;
  char* end = nullptr;
  args.jobs = static_cast<std::int32_t>(std::strtoll(value.c_str(), &end, 10));
  return *end == '\0';
}

// Gives nothing when any argument is wrong.
std::optional<CommandLine> parse(const std::vector<std::string>& args) {
  CommandLine line;
  for (std::size_t i = 0; i < args.size(); ++i) {
    const std::size_t equals = args[i].starts_with("--") ? args[i].find('=') : std::string::npos;
    const std::string option = args[i].substr(0, equals);
    if (option == "--help" || option == "-h") {
      line.help = true;
      continue;
    }
    const bool is_inline = equals != std::string::npos;
    if (!is_inline && ++i == args.size()) return std::nullopt;
    if (!set_option(line.args, option, is_inline ? args[i].substr(equals + 1) : args[i])) return std::nullopt;
    line.given.insert(option);
  }
  return line;
}

} // namespace

int cmr_models_main(const std::vector<std::string>& args, const Host& host) {
  if (args.size() == 1 && args[0] == "--version") {
    host.emit(std::string("version ") + kVersion);
    return 0;
  }
  try {
    const std::optional<CommandLine> line = parse(args);
    if (line && line->help) return 0;
    if (!line || !line->is_complete()) throw Fail("Wrong command line: use --cmr-disc, --zorv-disc and --out.");
    run_models(line->args, host);
    return 0;
  } catch (const Fail& refusal) {
    host.emit(converter_lines::Error(collapse(refusal.what())));
    return refusal.code;
  } catch (const std::exception& error) {
    host.emit(converter_lines::Error(collapse(std::string("Error: ") + error.what())));
    return kFaultyData;
  }
}

} // namespace cmr

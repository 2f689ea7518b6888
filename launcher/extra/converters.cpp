/*
 * Finds the converter that belongs to a source, decides which game disc it gets, fills in its
 * command line and asks it for its version. The source's description supplies the names, the
 * argument templates and the environment variables, so nothing here is tied to one particular
 * converter. The functions keep no state between calls; only the version query starts a program,
 * and it closes that process before it returns.
 */
#include "launcher/extra/converters.h"

#include "base/folders.h"
#include "base/text.h"
#include "launcher/extra/converter_output.h"
#include "launcher/sys/sys.h"

#include <algorithm>
#include <span>

namespace launcher::extra {
namespace {

namespace fs = std::filesystem;
using Source = GameInfo::ExtraSource;

using Placeholder = std::pair<std::string_view, std::string>; // a placeholder, and what replaces it

// Replaces all placeholders in one pass: a file's name may hold what looks like one.
std::string Fill(std::string_view text, std::span<const Placeholder> placeholders) {
  std::string filled;
  while (!text.empty()) {
    const auto found =
        std::ranges::find_if(placeholders, [&](const Placeholder& known) { return text.starts_with(known.first); });
    // Text that starts no known placeholder is taken over one character at a time, so an unknown
    // "{name}" stays as it is. The closing brace is part of each placeholder, so "{out}" can't
    // match the start of "{out2}" and their order doesn't matter.
    filled += found == placeholders.end() ? text.substr(0, 1) : found->second;
    text.remove_prefix(found == placeholders.end() ? 1 : found->first.size());
  }
  return filled;
}

bool Exists(const fs::path& path) {
  std::error_code error;
  return fs::exists(path, error);
}

} // namespace

const Source* FindSource(const std::vector<Source>& sources, std::string_view id) {
  const auto source =
      std::ranges::find_if(sources, [&](const Source& known) { return base::SameIgnoringCase(known.id, id); });
  return source == sources.end() ? nullptr : &*source;
}

bool AcceptsGameId(const Source& source, std::string_view game_id) {
  return std::ranges::any_of(source.disc_ids,
                             [&](const std::string& id) { return base::SameIgnoringCase(id, game_id); });
}

fs::path ConverterPath(const Source& source, const fs::path& game_folder) {
  if (!source.program_variable.empty()) {
    // A path from the environment wins even if nothing is there, so a mistake in it shows up
    // instead of being covered by the usual converter.
    if (const fs::path chosen = sys::EnvPath(source.program_variable.c_str()); !chosen.empty()) return chosen;
  }
  std::error_code error;
  // Resolves links, which only works for a folder that exists; otherwise the plain path still says
  // where the converter belongs.
  fs::path folder = fs::canonical(game_folder / source.program_folder, error);
  if (error) folder = game_folder / source.program_folder;
  const fs::path program = folder / sys::ProgramName(source.program);
  if (source.variant_program.empty() || source.variant_variable.empty() ||
      sys::EnvPath(source.variant_variable.c_str()) == "0") {
    return program;
  }
  const fs::path variant = folder / sys::ProgramName(source.variant_program);
  // The plain program is used only when it is there and the variant isn't. If both are missing,
  // the result names the variant.
  return !Exists(variant) && Exists(program) ? program : variant;
}

std::vector<std::string> ConverterArguments(const Source& source, const ConverterFiles& files) {
  // A run with fewer outputs gets an empty text for the others.
  const auto out = [&](std::size_t i) { return i < files.out.size() ? files.out[i].string() : ""; };
  const Placeholder placeholders[] = {{"{disc}", files.disc},
                                      {"{game_disc}", files.game_disc},
                                      {"{out}", out(0)},
                                      {"{out2}", out(1)},
                                      {"{out3}", out(2)},
                                      {"{game_program}", files.game_program.string()},
                                      {"{data}", files.data_folder.string()}};
  std::vector<std::string> arguments = source.arguments;
  for (std::string& argument : arguments) argument = Fill(argument, placeholders);
  return arguments;
}

GameDiscChoice ChooseGameDisc(const Source& source, const std::string& disc, const std::string& edition,
                              const std::string& plain_disc, const std::function<bool(const std::string&)>& usable) {
  // Only a source that needs the plain disc, together with a disc of some edition, calls for
  // another choice.
  if (!source.needs_plain_disc || edition.empty()) return {disc, {}};
  // The remembered disc must differ from the refused one and pass `usable`; a null `usable`
  // accepts it.
  if (!plain_disc.empty() && plain_disc != disc && (!usable || usable(plain_disc))) return {plain_disc, {}};
  return {{}, source.plain_disc_advice};
}

std::string QueryVersion(const fs::path& program, std::int32_t milliseconds, const std::string& version_argument) {
  if (!base::IsFile(program)) return {};
  std::vector<std::string> arguments = {"--version"};
  if (!version_argument.empty()) arguments.push_back(version_argument);
  std::string reason;
  sys::Process* const process = sys::StartProgram({.program = program.string(),
                                                   .arguments = std::move(arguments),
                                                   .folder = program.parent_path().string(),
                                                   .hidden = true,
                                                   .keep_output = true,
                                                   .new_process_group = true},
                                                  reason);
  if (process == nullptr) return {};
  // A program that is too slow or ends with an error counts as no answer, whatever it has printed.
  const bool answered = sys::Ended(process, milliseconds) && sys::ExitCode(process) == 0;
  sys::Stop(process); // changes nothing for a program that has ended
  const std::string answer = answered ? sys::ReadOutput(process) : "";
  // Has to come after `ReadOutput`, which still needs the process.
  sys::Close(process);
  return ParseVersionOutput(answer);
}

} // namespace launcher::extra

/*
 * Reads the command line, picks the mode and fills in what a full run can find beside the program.
 * Two tables tie words to members of `Options`, so a plain text option or switch needs a row and
 * no branch. `parse_options` refuses nothing: it passes over words that it doesn't know, and
 * `mode_of` then throws when a required option is empty.
 */
#include "engine/formats/n3ds/run/options.h"

#include "base/folders.h"
#include "base/split.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <map>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

const std::map<std::string_view, std::string Options::*> kTextOptions = {
    {"--rom", &Options::rom},
    {"--out", &Options::out},
    {"--zorv-disc", &Options::zorv_disc},
    {"--plan", &Options::plan},
    {"--write-plan", &Options::write_plan},
    {"--data", &Options::data},
    {"--only", &Options::only},
    {"--packs", &Options::packs},
    {"--stage", &Options::stage},
    {"--gen4-pack", &Options::gen4_pack},
    {"--gen57-pack", &Options::gen57_pack},
    {"--pack-out", &Options::pack_out},
    {"--work", &Options::work},
    {"--dex-out", &Options::dex_out},
    {"--cmr-models", &Options::gen4_builder},
    {"--gen4-values", &Options::gen4_values},
    {"--data-mods-exe", &Options::data_mods_exe},
    {"--zorv-exe", &Options::zorv_exe},
    {"--data-folder", &Options::data_folder},
    {"--pictures-out", &Options::pictures_out},
    {"--gen57-only", &Options::gen57_only},
    {"--gen57-skip", &Options::gen57_skip},
    {"--nuvo-models", &Options::self_path},
};

const std::map<std::string_view, bool Options::*> kSwitches = {
    {"--version", &Options::version},
    {"--plan-only", &Options::plan_only},
    {"--data-only", &Options::data_only},
    {"--no-models", &Options::no_models},
};

// For a program in "tools/n3ds" the places are "tools/n3ds", "tools/cmr_models" and "tools", and
// the first hit wins. The result is empty when none has the file.
std::string data_mods_around(const fs::path& folder) {
  for (const fs::path& place : {folder, folder.parent_path() / "cmr_models", folder.parent_path()}) {
    if (base::IsFile(place / "zorv_data_mods")) return place / "zorv_data_mods";
  }
  return {};
}

} // namespace

Options parse_options(std::span<const std::string> words) {
  Options options;
  std::size_t at = 0;
  // Past the last word this gives an empty text, so an option without its value reads as if it
  // weren't given.
  const auto next_word = [&] { return at < words.size() ? words[at++] : std::string(); };
  // "--version" ends the reading; the words after it don't matter.
  while (at < words.size() && !options.version) {
    const std::string word = next_word();
    if (kTextOptions.contains(word)) {
      // The next word is taken as it is, even when it looks like an option. A repeated option
      // keeps its last value.
      options.*kTextOptions.at(word) = next_word();
    } else if (kSwitches.contains(word)) {
      options.*kSwitches.at(word) = true;
    } else if (word == "--jobs") {
      options.jobs = cmr::leading_number(next_word());
    } else if (word == "--percent") {
      options.percent_from = cmr::leading_number(next_word());
      options.percent_to = cmr::leading_number(next_word());
    } else if (word == "--eol") {
      // Any value but "crlf" switches it off.
      options.crlf = next_word() == "crlf";
    } else if (word == "--decimate") {
      // The value is read and dropped, or it would be taken for an option of its own.
      next_word();
    }
  }
  return options;
}

Mode mode_of(const Options& options) {
  // The order decides: the version needs no other option, a plan file needs no disc, and "--plan"
  // wins over "--data-only".
  if (options.version) return Mode::kVersion;
  if (options.rom.empty() || options.out.empty() || (options.plan.empty() && options.zorv_disc.empty())) {
    throw Fail("usage: nuvo_models_cpp --rom <dump> --zorv-disc <ZORV image> --out <folder> [--data <json folder>] "
               "[--jobs N]   (or --plan <plan.tsv> --out <pack>)");
  }
  if (!options.plan.empty()) return Mode::kPlanFile;
  if (options.data_only) return Mode::kDataOnly;
  // Either pack folder is enough to ask for the full run.
  return options.gen57_pack.empty() && options.gen4_pack.empty() ? Mode::kModels : Mode::kFull;
}

FullArgs full_args(const Options& options, const fs::path& program) {
  // The path is made absolute first, since a bare program name has no parent folder to search.
  const fs::path folder = fs::absolute(program).lexically_normal().parent_path();
  FullArgs args = options;
  if (args.data_mods_exe.empty()) args.data_mods_exe = data_mods_around(folder);
  if (args.self_path.empty()) args.self_path = folder / "nuvo_models";
  // The program's folder is taken only when the list lies there; else `data` stays empty.
  if (args.data.empty() && fs::exists(folder / kGen4PlanList)) args.data = folder;
  return args;
}

std::set<std::string> name_set(std::string_view list) {
  std::set<std::string> names;
  // Empty pieces and repeats vanish: "a,,b,a" gives "a" and "b", and an empty list gives an empty
  // set.
  for (std::string& piece : base::Split(list, ',')) {
    if (!piece.empty()) names.insert(std::move(piece));
  }
  return names;
}

std::set<int> number_set(std::string_view list) {
  std::set<int> numbers;
  for (const std::string& piece : name_set(list)) numbers.insert(cmr::leading_number(piece));
  return numbers;
}

} // namespace n3ds

// Writes a result as the files of a mod.
#include "base/fail.h"
#include "base/files.h"
#include "base/text.h"
#include "games/zorv/randomizer/generate.h"

namespace zorv::randomizer {
namespace {

namespace fs = std::filesystem;
using engine::randomizer::Settings;

// The code goes into the JSON unescaped, which relies on codes being made of letters, digits and
// hyphens.
std::string ManifestOf(const Result& result, const Settings& settings) {
  return base::Fmt(R"({
  "id": "randomizer",
  "name": "Randomizer %s",
  "version": "%u",
  "description": "Made by the randomizer from code %s",
  "game": "GQVE01",
  "applies": "new_playthrough",
  "priority": 1000
}
)",
                   result.code.c_str(), GetSchema().CodeVersion(settings), result.code.c_str());
}

std::string SpoilerOf(const Result& result, const Settings& settings) {
  const engine::randomizer::Schema& schema = GetSchema();
  std::string text = "Randomizer spoiler log\ncode: " + result.code + "\nseed: " + std::to_string(settings.seed);
  text += "\n\nswitches:\n";
  for (const engine::randomizer::SwitchDef& one : schema.switches) {
    const std::uint32_t value = settings.Get(schema, one.key);
    // A switch newer than the code's version is left out: one with since 5 doesn't show for a
    // version 2 code.
    if (one.since > schema.CodeVersion(settings)) continue;
    // A value past the named choices is printed as its number: with three choices, 2 gives the
    // third name and 3 gives "3".
    text += "  " + one.label + ": " + (value < one.choices.size() ? one.choices[value] : std::to_string(value)) + "\n";
  }
  text += "\n";
  for (const std::string& line : result.spoiler) text += line + "\n";
  return text;
}

} // namespace

std::string Result::GameJson(std::string_view note) const {
  // Erasing works on a copy of the tables, so the result keeps its "doc" fields for ToJson, which
  // WriteMod calls for the data file.
  ModOutput values = {.tables = tables};
  for (const std::uint32_t item : textItems) values.Erase("item_data_prime", item, "doc");
  return values.ToJson(note, texts);
}

bool WriteMod(const Result& result, const Settings& settings, const fs::path& folder, std::string& error) {
  const fs::path data = folder / "data", game = folder / "game.json";
  const auto fail = [&](const fs::path& file) { return base::Fail(error, "can't write " + file.string()); };
  // ReplaceFile's result tests true on failure, hence the negation; only then does fail put the
  // file's name in the error.
  const auto write = [&](const fs::path& file, const std::string& text) {
    return !base::ReplaceFile(file, text) || fail(file);
  };

  std::error_code problem;
  // This makes the mod folder too, as the parent of data; folders that exist already are no error.
  fs::create_directories(data, problem);
  if (problem) return base::Fail(error, "can't make the folder " + folder.string() + ": " + problem.message());
  // Removing a file that isn't there sets no error, so a first run passes here as well.
  fs::remove(game, problem);
  if (problem) return fail(game); // the game would play by the file of an earlier code

  const std::string note = "randomizer " + result.code;
  // The first failed write stops the chain, and files written before it stay. The game file comes
  // last and only when there are texts; without them it stays removed.
  return write(folder / "mod.json", ManifestOf(result, settings)) &&
         write(data / "randomizer.json", result.ToJson(note)) &&
         write(folder / "spoiler.txt", SpoilerOf(result, settings)) &&
         (result.texts.empty() || write(game, result.GameJson(note)));
}

} // namespace zorv::randomizer

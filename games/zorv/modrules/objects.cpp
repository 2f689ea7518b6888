/*
 * Warns of room texts outside the top texts folder, then parses each objects file only for its
 * problems and throws the parsed room away.
 */
#include "games/zorv/port/objects.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/shared.h"
#include "games/zorv/modrules/checks.h"

namespace zorv::modrules {

void CheckStoryObjects(const GameRules::Context& context, Report& report) {
  for (const ModText& file : JsonFilesOf(context.options.folder, "texts", false)) {
    // The path is relative to the mod, so games/zorv/texts/M1_town.json doesn't match and gets the
    // warning.
    if (file.path.starts_with("texts/")) continue;
    report.Warn("texts-place", file.path, 0,
                "the game doesn't read this file: the texts of rooms lie in texts/ at the mod's top, for every game");
  }
  for (const ModText& file : JsonFilesOf(context.options.folder, "objects", false)) {
    objects::Room ignored;
    std::vector<std::string> problems;
    objects::Parse(file.text, ignored, problems);
    for (const std::string& problem : problems) {
      std::string text;
      // Takes the line number out of the problem, so that the report can carry it as a place.
      const std::int32_t line = engine::modcheck::SplitReaderError(problem, text);
      report.Problem("objects-invalid", file.path, line, text);
    }
  }
}

} // namespace zorv::modrules

// The checks behind the game's rules.
#pragma once

#include "engine/json/json.h"
#include "engine/modcheck/rules.h"

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace zorv::modrules {

using engine::modcheck::GameRules;
using engine::modcheck::Report;

// Checks a file for an archive of the game: a compiled script, a model or the module with the tables.
void CheckStoryFile(const std::string& path, const base::Bytes& bytes, Report& report);

// Checks that the mod has the pictures, models and sounds that its new creatures name.
void CheckSpeciesFaces(const GameRules::Context& context, Report& report);
// Checks what moves, abilities and rule sets do in battle.
void CheckBattleEffects(const GameRules::Context& context, Report& report);
void CheckStoryObjects(const GameRules::Context& context, Report& report);
// Checks the lists of sounds and the files that they name.
void CheckSounds(const GameRules::Context& context, Report& report);

struct ModText {
  std::string path; // inside the mod
  std::string text;
};

// Finds the JSON files in the folder of that name, at the mod's top and in the folders for this game. Each is to be
// checked, so none takes another's place.
std::vector<ModText> JsonFilesOf(const std::filesystem::path& mod, std::string_view folder, bool recursive);

// Finds the files that the mod's own lists name. Such a file is used wherever in the mod it lies, so the report no
// longer calls it ignored.
class NamedFiles {
public:
  NamedFiles(const std::filesystem::path& mod, Report& report) : mod_(mod), report_(report) {}

  std::optional<std::filesystem::path> Find(const std::string& name);

private:
  const std::filesystem::path& mod_;
  Report& report_;
  std::set<std::string> found_;
};

// The member of that name if it has that type, else null.
const engine::json::Value* FindOf(const engine::json::Value& object, std::string_view name,
                                  engine::json::Value::Kind kind);

} // namespace zorv::modrules

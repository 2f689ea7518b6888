// The checks behind the game's rules.
#pragma once

#include "engine/modcheck/rules.h"
#include "engine/mods/json.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace zorv::modrules {

using engine::modcheck::GameRules;
using engine::modcheck::Report;

// A compiled script or a model, for an archive of the game.
void CheckStoryFile(const std::string& path, const base::Bytes& bytes, Report& report);

// Whether the mod has the pictures, models and sounds that its new creatures name.
void CheckSpeciesFaces(const GameRules::Context& context, Report& report);
// What moves, abilities and rule sets do in battle.
void CheckBattleEffects(const GameRules::Context& context, Report& report);
void CheckStoryObjects(const GameRules::Context& context, Report& report);
// The lists of sounds and the files that they name.
void CheckSounds(const GameRules::Context& context, Report& report);

struct ModText {
  std::string path; // inside the mod
  std::string text;
};

// The JSON files in the folder of that name, at the mod's top and in the folders for this game. None takes another's
// place here: each is checked.
std::vector<ModText> JsonFilesOf(const std::filesystem::path& mod, std::string_view folder, bool recursive);

// Finds a file that the mod's own lists name. Such a file is used wherever in the mod it lies, so the report no longer
// calls it ignored.
bool FindNamedFile(const std::filesystem::path& mod, const std::string& name, Report& report,
                   std::filesystem::path& file);

// The member of that name if it has that type, else null.
const engine::mods::json::Value* FindOf(const engine::mods::json::Value& object, std::string_view name,
                                        engine::mods::json::Value::Kind kind);

} // namespace zorv::modrules

#include "engine/modcheck/check.h"
#include "games/zorv/battle/defs.h"
#include "games/zorv/modrules/checks.h"

#include <map>

namespace zorv::modrules {
namespace {

// Takes every name: whether the game has it shows when the game's loader tries the mod. Moves get numbers of their own,
// or they would pass for one move that is defined twice.
class AnyName {
public:
  bool operator()(const std::string& kind, const std::string& name, std::int64_t& number) {
    number = kind == "move" ? moves_.try_emplace(name, static_cast<std::int64_t>(moves_.size()) + 1).first->second : 1;
    return true;
  }

private:
  std::map<std::string, std::int64_t> moves_;
};

} // namespace

void CheckBattleEffects(const GameRules::Context& context, Report& report) {
  for (const ModText& file : JsonFilesOf(context.options.folder, "battle", true)) {
    battle::Defs defs;
    battle::ParseFile(context.manifest.id, file.path, file.text, AnyName(), defs);
    battle::Finish(defs);
    for (const std::string& problem : defs.problems) report.Problem("battle-effects", file.path, 0, problem);
  }
}

} // namespace zorv::modrules

#include "engine/modcheck/check.h"
#include "games/zorv/battle/defs.h"
#include "games/zorv/modrules/checks.h"

#include <map>
#include <set>

namespace zorv::modrules {
namespace {

// Takes every name but those of moves that neither the disc has nor a mod adds. Moves get numbers of their own, or they
// would pass for one move that is defined twice.
class Names {
public:
  explicit Names(const engine::mods::LoadResult* loaded) {
    if (loaded == nullptr || loaded->catalog == nullptr) return;
    const engine::mods::NameList* const moves = loaded->catalog->FindList("move");
    if (moves == nullptr) return;
    for (const engine::mods::NameList::Entry& move : moves->entries) known_.insert(engine::mods::NameKey(move.name));
    for (const engine::mods::AddedRow& row : loaded->added_rows) {
      if (row.table == "waza_data") known_.insert(engine::mods::NameKey(row.name));
    }
  }

  bool operator()(const std::string& kind, const std::string& name, std::int64_t& number) {
    number = kind == "move" ? moves_.try_emplace(name, static_cast<std::int64_t>(moves_.size()) + 1).first->second : 1;
    const bool is_name = name.find_first_of("#:") == std::string::npos; // "#12" is a number, "move:base/tackle" a label
    return kind != "move" || !is_name || known_.empty() || known_.contains(engine::mods::NameKey(name));
  }

private:
  std::set<std::string> known_;
  std::map<std::string, std::int64_t> moves_;
};

} // namespace

void CheckBattleEffects(const GameRules::Context& context, Report& report) {
  const Names names(context.loaded);
  for (const ModText& file : JsonFilesOf(context.options.folder, "battle", true)) {
    battle::Defs defs;
    battle::ParseFile(context.manifest.id, file.path, file.text, names, defs);
    battle::Finish(defs);
    for (const std::string& problem : defs.problems) report.Problem("battle-effects", file.path, 0, problem);
  }
}

} // namespace zorv::modrules

/*
 * Describes the game to the mod checker and holds the helpers that the game's checks share. Rules
 * bundles names, hooks and check functions, and the checker calls back into those functions. They
 * in turn use JsonFilesOf to list their input, FindOf to read members by type and NamedFiles to
 * look up the files that a list names.
 */
#include "games/zorv/modrules/rules.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/modcheck/safety.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/junk.h"
#include "engine/mods/layout.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "games/zorv/content/species.h"
#include "games/zorv/data/message_bank.h"
#include "games/zorv/modrules/checks.h"

#include <algorithm>

namespace zorv::modrules {

namespace fs = std::filesystem;

GameRules Rules() {
  // The species faces have to stay first in `.extras`, since a test runs them as extras[0].
  return {
      .name = "Vorling ZORV",
      .game_codes = {"GQVE01", "GQVP01", "GQVJ01"},
      .hooks = {"battle.damage", "battle.damage_predict", "battle.move_used", "battle.turn_start", "battle.turn_end",
                "battle.end", "field.room_ready", "field.battle_start", "field.battle_end", "field.item_use",
                "field.step", "field.flag_changed", "field.money_changed", "field.vorling_caught", "field.menu_open",
                "battle.ability", "battle.ai_switch", "battle.ai_item", "field.replay_kept"},
      .game_only_names = {"story_function", "position", "room", "in_zone", "FLAG", "STORY", "set_trainer_team",
                          "lend_team", "battle_tables"},
      .check_text = data::CheckMessageText,
      .looks_or_sound = playthrough::LooksOrSound,
      .check_story_file = CheckStoryFile,
      .extra_folders =
          {{"rooms", "entry"}, {"objects", "json"}, {"texts", "json"}, {"common_script", "entry"}, {"battle", "json"}},
      .extras = {{"species faces", CheckSpeciesFaces},
                 {"battle effects", CheckBattleEffects},
                 {"story objects", CheckStoryObjects},
                 {"sounds", CheckSounds}},
      .build_marks = species::BuildMarks,
  };
}

std::vector<ModText> JsonFilesOf(const fs::path& mod, std::string_view folder, bool recursive) {
  const std::uint64_t most_bytes = engine::modcheck::SafetyLimits().max_json_bytes;
  std::vector<ModText> files;
  const auto add = [&](const fs::directory_entry& entry) {
    std::error_code error;
    std::string path = engine::modcheck::PathText(entry.path().lexically_relative(mod));
    if (entry.path().extension() != ".json" || !base::IsFile(entry.path()) || engine::mods::IsJunkPath(path))
      return true;
    // A file that yields no text, for instance because it can't be read, is left out here without
    // a finding.
    std::optional<std::string> text = base::ReadTextFile(entry.path(), most_bytes, error);
    if (text) files.push_back({std::move(path), std::move(*text)});
    return true;
  };
  for (const fs::path& root : engine::mods::ContentRoots(mod, "")) {
    const std::string game = base::AsciiLower(root.filename().string());
    // The mod's own folder may have any name, so it is let through before the names are compared.
    // Of the others, games/zorv and games/GQVE01 are kept, and games/tessiv is skipped.
    if (root != mod && game != "zorv" && !game.starts_with("gqv")) continue;
    if (recursive) {
      base::VisitFilesBelow(root / folder, add);
    } else {
      for (const auto& entry : base::ListFolder(root / folder)) add(entry);
    }
  }
  // The roots are read one after another. Sorting the whole list makes the order of findings
  // depend on the paths alone.
  std::sort(files.begin(), files.end(), [](const ModText& a, const ModText& b) { return a.path < b.path; });
  return files;
}

std::optional<fs::path> NamedFiles::Find(const std::string& name) {
  fs::path file;
  if (!engine::mods::ResolveLayoutFile(mod_, "", name, file)) return std::nullopt;
  // Brings different spellings together: "./a.wav" becomes "a.wav", and "sounds//a.wav" becomes
  // "sounds/a.wav".
  const std::string path = engine::modcheck::PathText(fs::path(name).lexically_normal());
  // The findings are searched only the first time a path is found. The "unknown-kind" findings
  // must therefore be in the report before the first call, or they would stay.
  if (found_.insert(path).second) {
    std::erase_if(report_.findings, [&](const engine::modcheck::Finding& finding) {
      // The game folder is stripped from the finding's path, so naming models/moss.pkx also clears
      // games/zorv/models/moss.pkx.
      return finding.code == "unknown-kind" && engine::mods::StripGameFolder(finding.path) == path;
    });
  }
  return file;
}

const engine::json::Value* FindOf(const engine::json::Value& object, std::string_view name,
                                  engine::json::Value::Kind kind) {
  // A member of the wrong type looks like an absent one to the caller. CheckEffect uses Find
  // itself because it has a separate message for a wrong type.
  const engine::json::Value* const value = engine::json::Find(object, name);
  return value != nullptr && value->kind == kind ? value : nullptr;
}

} // namespace zorv::modrules

// Keeps the playthrough record: how a save is being played and what happened to that setup, as one JSON file per save.
#pragma once

#include "engine/mods/labels.h"
#include "engine/mods/manifest.h"
#include "engine/rulesets/rulesets.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::playthrough {

// Faithful plays with the original preset's values, enhanced with the player's own.
enum class Engine : std::int32_t { faithful, enhanced };
const char* EngineId(Engine engine);   // the word in records
const char* EngineName(Engine engine); // the name in English
bool ParseEngine(std::string_view text, Engine& out);
Engine OtherEngine(Engine engine);

struct ModUse {
  std::string id;
  std::string name;
  std::string version;
  mods::Applies applies = mods::Applies::NewPlaythrough;
};

// Names a row that a mod added to a table of the game, with the number that this save knows it by.
struct AddedRowRef {
  std::string mod;
  std::string table;
  std::string name;
  std::uint32_t id = 0;
  std::string label;

  bool operator==(const AddedRowRef&) const = default;
};

struct Randomizer {
  std::string name; // empty when the game isn't randomized
  std::string version;
  std::string seed;
};

struct SpeedBreak {
  std::uint32_t at_ms = 0;
  std::uint32_t length_ms = 0;
  std::uint32_t epoch = 0;
};

struct SpeedSplit {
  std::string id;
  std::uint32_t rta_ms = 0;
  std::uint32_t load_ms = 0;
};

// The game gives the codes their meaning.
struct Speedrun {
  struct Final {
    std::uint32_t rta_ms = 0;
    std::uint32_t load_ms = 0;
  };

  bool on = false;
  bool without_loads = false;
  std::int32_t start = 2;
  std::int32_t end = 2;
  std::int32_t category = 0;
  std::vector<SpeedBreak> breaks;
  bool break_pending = false;
  std::uint32_t break_epoch = 0;
  std::uint32_t break_at_ms = 0;
  std::vector<std::string> invalid; // why the run doesn't count
  std::uint32_t rta_ms = 0;
  std::uint32_t load_ms = 0;
  std::vector<SpeedSplit> splits;
  std::optional<Final> final; // once the run has ended
};

struct Stats {
  std::uint32_t battles_won = 0;
  std::uint32_t battles_lost = 0;
  std::uint32_t battles_other = 0;
};

struct ZibbdexSummary {
  std::string caught;
  std::string shiny;
};

struct SaveOwner {
  std::string trainer;
  std::uint32_t trainer_id = 0;
  std::uint32_t secret_id = 0;
};

struct Setup {
  std::optional<Speedrun> speedrun;
  std::optional<Stats> stats;
  Engine engine = Engine::faithful;
  std::vector<AddedRowRef> added_rows;
  std::vector<ModUse> mods;
  Randomizer randomizer;
  std::vector<std::string> challenges;
  std::vector<std::string> options;
  std::string physical_special_split; // "on", "off" or not recorded
  std::string more_shadows;           // empty when they are off
  std::string edition;
  rulesets::Choice rule_set;
  std::string rule_set_started;
  std::vector<std::string> rule_set_changed;
  std::string started;
  std::string port_version;
  std::string chosen_by;
  std::vector<std::string> engine_changed;
  Engine engine_started = Engine::faithful;
  std::vector<std::string> cheats_used;
  std::vector<std::string> cheats;
  bool cheat_warned = false;
  std::vector<std::string> setup_changed;
  std::vector<std::string> challenge_log;
  std::vector<std::string> challenge_state;
  std::vector<mods::ModValueSet> mod_data;
  std::optional<std::vector<std::uint32_t>> battles_won; // numbers of battles
  std::optional<ZibbdexSummary> zibbdex;
  std::vector<std::string> ext_required;
  SaveOwner save;

  // Lists the mods that change the game world, so that they join or leave only with a new playthrough.
  std::vector<const ModUse*> WorldMods() const;

  // Tells whether the challenge run has failed.
  bool Failed() const;
};

// Gives the file's text, which is the same to the byte for the same record.
std::string ToJson(const Setup& setup);

// False with the reason when the text is no record of a version that is known here. Then `setup` is filled in part and
// must not be written back. Odd members of a record are passed over.
bool FromJson(std::string_view text, Setup& setup, std::string& error);

bool ReadFile(const std::filesystem::path& file, Setup& setup, std::string& error);
bool WriteFile(const std::filesystem::path& file, const Setup& setup);

// Gives the file in a setup folder that records a save.
std::filesystem::path FileFor(const std::filesystem::path& folder, std::string_view save_id);

} // namespace engine::playthrough

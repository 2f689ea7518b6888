// What the two kinds of sounds share: both are lists in JSON files of the mods.
#pragma once

#include "engine/audio/sound_file.h"
#include "engine/json/json.h"
#include "games/zorv/content/sound_budget.h"
#include "games/zorv/content/sounds.h"
#include "games/zorv/content/tables.h"

#include <map>
#include <memory>
#include <span>

namespace zorv::sound {

using content::AddedRow;
using content::RowsJob;

// An element of such a list.
struct Entry {
  std::string mod;
  std::shared_ptr<const engine::json::Value> file; // holds `value`
  const engine::json::Value& value;

  // The member of that name if it is of that kind, else null.
  const engine::json::Value* Find(const char* name, engine::json::Value::Kind kind) const;
};

// The elements of the list `member` in the file "sounds/`member`.json" of every mod.
std::vector<Entry> ReadLists(const RowsJob& job, const std::string& member);

// Names the place of an entry for messages.
std::string Place(const Entry& entry, const std::string& member);

// A sound file may be named as it lies in the mod or in its folder "sounds".
std::optional<std::filesystem::path> FindSoundFile(const RowsJob& job, const Entry& entry, const std::string& name);

// Each mod has a budget of its own for the sounds of one kind.
class SoundBudgets {
public:
  SoundBudgets(const RowsJob& job, SoundBudget::Kind kind) : job_(job), kind_(kind) {}

  SoundBudget& Of(const std::string& mod) { return budgets_.try_emplace(mod, kind_, job_.stop).first->second; }

private:
  const RowsJob& job_;
  SoundBudget::Kind kind_;
  std::map<std::string, SoundBudget> budgets_;
};

// Cuts off the fraction. A number that is out of range becomes the nearest one in it.
std::int64_t WholePart(double number);

void BuildEffects(RowsJob& job, const std::vector<Entry>& entries);

// A song's number by its name, with and without its mod. Negative for a name that several mods use.
using SongNumbers = std::map<std::string, std::int64_t>;

struct TakenRows {
  std::uint32_t files = 0;
  std::uint32_t data = 0;
};
SongNumbers BuildSongs(RowsJob& job, const std::vector<Entry>& entries, const TakenRows& taken);

// Scripts name songs before these have numbers. Fills the numbers in where mods brought scripts.
void NumberSongsInScripts(RowsJob& job, const SongNumbers& songs);

} // namespace zorv::sound

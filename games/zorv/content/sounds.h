// Sound effects that mods replace and songs that they add.
#pragma once

#include "engine/mods/load.h"

#include <string>

namespace zorv::sound {

void BuildSounds(engine::mods::RowsJob& job);

// The number of a song that a mod added in the last run, by "mod:name" or, when no other mod has one of that name, by
// "name". Negative when there is none.
std::int64_t SongNumber(const std::string& name);

// Tells how many rows of "snd_file" and "snd_data" are in use beyond the disc's own. Call it before mods are loaded.
void SetTaken(std::uint32_t files, std::uint32_t data);

// The game's sound effects lie in three banks: three entries of "common.fsys" and a file with the samples.
struct Bank {
  const char* name;
  const char* project;
  const char* pool;
  const char* directory;
  const char* samples;
  const char* description;
};
inline constexpr Bank kBanks[] = {
    {"menu", "snd_se_proj", "snd_se_pool", "snd_se_sdir", "sound/snd_se.samp",
     "menus, the field, doors, steps, most sounds outside battle (effects 0-200)"},
    {"battle", "snd_se_battle_proj", "snd_se_battle_pool", "snd_se_battle_sdir", "sound/snd_se_battle.samp",
     "battle sounds: hits, moves, balls (effects 201 and up)"},
    {"atmos", "snd_music_atmos_proj", "snd_music_atmos_pool", "snd_music_atmos_sdir", "sound/snd_music_atmos.samp",
     "ambient loops"},
};

} // namespace zorv::sound

// Keeps the archives of songs that mods add: encoding a song takes seconds, and the game loads its mods at every start.
#pragma once

#include "engine/audio/sound_file.h"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace zorv::sound {

struct MadeSong {
  engine::audio::SoundLength length; // how long the mod's file is
  std::vector<std::string> notes;    // what the encoder remarked
  std::filesystem::path file;        // the archive in the cache folder; empty where `archive` holds it
  base::Bytes archive;
};

class MadeSongs {
public:
  // Without a folder nothing is kept.
  explicit MadeSongs(const std::filesystem::path& cache_folder);

  // `settings` tells apart what was made of the same sound in several ways.
  static std::string NameOf(const std::filesystem::path& sound, const std::string& settings);

  std::optional<MadeSong> Find(const std::string& name) const;
  // Moves the archive into a file. If that fails, the song stays as it is.
  void Keep(const std::string& name, MadeSong& song) const;
  void ForgetUnused() const;

private:
  std::filesystem::path folder_;
};

} // namespace zorv::sound

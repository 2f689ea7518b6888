// The creatures that the Gen 4 pack and the Gen 5-7 pack add. Their lists are loaded before a run; nothing here
// locks.
#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace zorv::randomizer {

// A creature of either pack.
struct Gen4Species {
  std::uint32_t slot = 0; // its row in the game's table of species
  std::uint32_t national = 0;
  bool legendary = false;
  std::string name;
  std::array<std::uint32_t, 6> stats{};
  std::array<std::uint32_t, 2> types{};
  std::array<std::uint32_t, 2> abilities{};
  std::array<std::uint32_t, 5> evolutions{};
  std::array<std::uint32_t, 20> moveLevels{};
  std::array<std::uint32_t, 20> moves{};
};

// Reads a pack's "randomizer.txt", and the names in the "tables.txt" beside it. False with a phrase, and the list as it
// was.
bool LoadSpeciesFile(const std::filesystem::path& path, std::vector<Gen4Species>& list, std::size_t min_count,
                     std::string& error);
bool LoadGen4Species(const std::filesystem::path& path, std::string& error);
bool LoadGen57Species(const std::filesystem::path& path, std::string& error);

void SetGen4Species(std::vector<Gen4Species> list);
void TranslateGen4Species(const std::function<void(Gen4Species&)>& translate);
void TranslateGen57Species(const std::function<void(Gen4Species&)>& translate);

// Returns an empty list while the pack isn't loaded.
const std::vector<Gen4Species>& Gen4List();
const std::vector<Gen4Species>& Gen57List();

} // namespace zorv::randomizer

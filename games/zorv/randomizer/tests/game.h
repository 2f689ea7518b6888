// The made-up game and its packs, ready to be randomized.
#pragma once

#include "games/zorv/randomizer/extra_species.h"
#include "games/zorv/randomizer/generate.h"
#include "testkit/game_tables.h"
#include "testkit/pack_species.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace zorv::randomizer {

using Switches = std::initializer_list<std::pair<const char*, std::uint32_t>>;

// Each test gets its own game, folder and result, and Refusal and Randomize both leave their
// outcome in result_.
class Game : public testing::Test {
protected:
  // The loaded species live outside the fixture, so they would otherwise reach the next test.
  void TearDown() override { SetGen4Species({}); }

  static engine::randomizer::Settings SettingsOf(Switches switches, std::uint64_t seed = 42) {
    engine::randomizer::Settings settings = {.seed = seed};
    // No style is applied, so a test turns on just the switches it names.
    for (const auto& [key, value] : switches) settings.Set(GetSchema(), key, value);
    return settings;
  }

  // The reason of a refusal, or nothing.
  std::string Refusal(const engine::randomizer::Settings& settings, const StarterBase* base = nullptr) {
    std::string error;
    return Generate(game_.catalog(), game_.Reader(), settings, result_, error, base) ? "" : error;
  }
  // The reference is to result_, which the next run overwrites; a test that compares two runs must
  // copy the first.
  const Result& Randomize(Switches switches, std::uint64_t seed = 42) {
    EXPECT_EQ(Refusal(SettingsOf(switches, seed)), "");
    return result_;
  }

  std::filesystem::path WritePack(const testkit::PackSpecies& pack) {
    folder_.Write("tables.txt", std::string_view(pack.TablesTxt()));
    return folder_.Write("randomizer.txt", std::string_view(pack.RandomizerTxt()));
  }
  // Both packs use the same two file names, so the first must be loaded before the second is
  // written.
  void LoadPacks() {
    std::string error;
    ASSERT_TRUE(LoadGen4Species(WritePack(testkit::kGen4Species), error)) << error;
    ASSERT_TRUE(LoadGen57Species(WritePack(testkit::kGen57Species), error)) << error;
  }

  testkit::GameTables game_;
  testkit::ScratchFolder folder_;
  Result result_;
};

} // namespace zorv::randomizer

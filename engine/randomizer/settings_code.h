// Randomizer settings as a short code that players can read aloud, type or paste: "ZORVR1-2622-2222-2222-22G2-6XC2".
//
// A game describes its switches in a `Schema`. A code carries the seed and the switches that its version knows, so
// codes that use old switches alone stay readable by older builds.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine::randomizer {

struct Settings;

struct SwitchDef {
  std::string key;
  std::string label;                // in English
  std::vector<std::string> choices; // a value is an index into them; 0 is the default
  std::uint32_t since = 1;          // the code version that introduced it
};

struct Schema {
  std::string prefix; // every code begins with it
  std::uint32_t version = 1;
  std::vector<SwitchDef> switches; // codes depend on their order

  int Find(std::string_view key) const; // gives -1 when there is none

  // Gives the lowest code version that can carry the settings.
  std::uint32_t CodeVersion(const Settings& settings) const;
};

struct Settings {
  std::uint64_t seed = 0;
  std::vector<std::uint32_t> values; // one for each switch; missing ones are 0

  std::uint32_t Get(const Schema& schema, std::string_view key) const;
  // A value that isn't among the switch's choices becomes 0.
  void Set(const Schema& schema, std::string_view key, std::uint32_t value);
};

std::string EncodeCode(const Schema& schema, const Settings& settings);

// Also takes a bare decimal number, which sets the seed alone; `seed_only` tells. For text that is no code the result
// is false, with a phrase in `error`, and the settings stay as they were.
bool DecodeCode(const Schema& schema, std::string_view text, Settings& settings, bool& seed_only, std::string& error);

} // namespace engine::randomizer

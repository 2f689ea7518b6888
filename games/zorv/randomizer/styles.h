// The game's randomizer settings: its switches, its ready-made styles and the codes of both.
#pragma once

#include "engine/randomizer/settings_code.h"

#include <cstdint>
#include <string>

namespace zorv::randomizer {

// The game's own starter.
inline constexpr std::uint32_t kStarterSpecies = 133;
inline constexpr char kStarterName[] = "Emberfox";

enum class Style : std::int32_t { Light, Classic, Chaos, Custom };

const engine::randomizer::Schema& GetSchema();

// Knows the names "light", "classic", "chaos" and "custom".
bool StyleFromName(const std::string& name, Style& style);

// Sets the switches and leaves the seed. `Custom` keeps the switches.
void ApplyStyle(engine::randomizer::Settings& settings, Style style);
Style StyleOf(const engine::randomizer::Settings& settings);

std::string CodeFor(Style style, std::uint64_t seed);

// Turns what a player typed into a code: a code, a seed alone, or a style and a seed as in "chaos:42". False with a
// phrase in `error`, and `code` as it was, for anything else.
bool NormalizeCode(const std::string& text, std::string& code, std::string& error);

// The lowest version that can carry the code's settings; the newest one for a bare seed and for what is no code.
std::uint32_t CodeVersionOf(const std::string& code);

bool CodeIncludesGen4(const std::string& code); // also when it includes what continues Gen 4
bool CodeIncludesGen57(const std::string& code);

} // namespace zorv::randomizer

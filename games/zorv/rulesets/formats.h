// The battle formats that players of this game can meet under.
#pragma once

#include "engine/rulesets/format.h"

namespace zorv::rulesets {

const std::vector<engine::rulesets::Format>& Formats();
const engine::rulesets::Format* FindFormat(std::string_view id); // null when there is none

// Returns eight hexadecimal digits: two players whose formats have the same ones agree on every rule.
std::string FormatDigest(const engine::rulesets::Format& format);

// What the checks of teams have to know of this game.
engine::rulesets::ClauseData ClauseDataFor();

} // namespace zorv::rulesets

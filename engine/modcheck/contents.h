// Finds files that are damaged, or that would cost the game's own readers too much.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/report.h"
#include "engine/modcheck/safety.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::modcheck {

// All of these add what is wrong to the report, under `path`, and are true for a file that passed.

// Tells whether a JSON reader may have the text, which needn't be JSON.
bool CheckJsonLimits(const std::string& path, std::string_view text, const SafetyLimits& limits, Report& report);

// Unpacks the picture to find out whether it is as big as it says. `width` and `height` get its size unless they are
// null.
bool CheckPng(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report,
              std::uint32_t* width = nullptr, std::uint32_t* height = nullptr);

bool CheckDds(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report);

} // namespace engine::modcheck

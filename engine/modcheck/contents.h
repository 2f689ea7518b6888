// Keeps files away from the game's own readers that would cost them too much, or that are damaged.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/report.h"
#include "engine/modcheck/safety.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::modcheck {

// All of them add what is wrong to the report, under `path`, and are true for a file that passed.

// Whether a JSON reader may have the text; it needn't be JSON.
bool CheckJsonLimits(const std::string& path, std::string_view text, const SafetyLimits& limits, Report& report);

// Unpacks the picture to find out whether it is as big as it says. The size goes where it is wanted.
bool CheckPng(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report,
              std::uint32_t* width = nullptr, std::uint32_t* height = nullptr);

bool CheckDds(const std::string& path, base::ByteView bytes, const SafetyLimits& limits, Report& report);

} // namespace engine::modcheck

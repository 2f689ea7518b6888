// Writes a plan as a text with a line for each job, and reads it back, so that a later run converts exactly these.
#pragma once

#include "engine/formats/n3ds/plan/plan.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Items that can't be converted become comments.
std::string plan_text(const std::vector<PlanItem>& items);

// The items are of the pack "plan". Both throw for a line that is too short or whose name isn't a file's name.
std::vector<PlanItem> parse_plan(std::string_view text);
std::vector<PlanItem> read_plan_file(const std::filesystem::path& path);

} // namespace n3ds

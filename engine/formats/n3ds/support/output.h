// Writes to standard output, from which the launcher reads the converter's progress. Any thread may write: lines stay
// whole.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace n3ds {

void say(const std::string& line);

// The stage fills the bar between these two percentages.
void say_stage(std::string_view name, std::int64_t from, std::int64_t to);
void say_progress(std::int64_t done, std::int64_t total, std::string_view text);
// Writes the last line of a run that succeeded. What the numbers count depends on the mode.
void say_done(std::uint64_t first, std::uint64_t second, std::uint64_t bytes);
// Writes the last line of a run that failed.
void say_error(std::string_view sentence);

} // namespace n3ds

// What the converters print for the launcher: a line for each event, whose first word tells its kind. The launcher
// passes over all other lines.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::formats::converter_lines {

inline constexpr std::string_view kProgress = "progress", kStage = "stage", kDone = "done", kError = "error";

// `what` was just made, or is being made.
inline std::string Progress(std::int64_t finished, std::int64_t total, std::string_view what) {
  return std::string(kProgress) + " " + std::to_string(finished) + " " + std::to_string(total) + " " +
         std::string(what);
}

// The progress from here on fills the bar between these two percentages.
inline std::string Stage(std::string_view name, std::int64_t from, std::int64_t to) {
  return std::string(kStage) + " " + std::string(name) + " " + std::to_string(from) + " " + std::to_string(to);
}

// The last line of a run that succeeded. `not_made` are those that the game has already, or that could not be
// converted; with a whole pack, the launcher doesn't ask for them, and the number is that of the pack's forms.
inline std::string Done(std::uint64_t made, std::uint64_t not_made, std::uint64_t bytes) {
  return std::string(kDone) + " " + std::to_string(made) + " " + std::to_string(not_made) + " " + std::to_string(bytes);
}

// Says why a run failed, for the player.
inline std::string Error(std::string_view sentence) { return std::string(kError) + " " + std::string(sentence); }

} // namespace engine::formats::converter_lines

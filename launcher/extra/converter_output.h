// What the converters say while they work: a line for every event, among others that are only for people.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace launcher::extra {

struct Line {
  enum Kind : std::int32_t { kNone, kProgress, kDone, kError, kStage };

  Kind kind = kNone;
  std::uint64_t number1 = 0; // progress: the step; stage: where it starts, in percent of the whole run
  std::uint64_t number2 = 0; // progress: how many steps there are; stage: where it ends
  std::string text;          // progress: what is being made; stage: its name
  std::uint64_t made = 0;
  std::uint64_t not_made = 0; // see converter_lines.h
  std::uint64_t bytes = 0;
  std::string message;
};

// Parses one line without its line feed. An unknown line gets the kind "none".
Line ParseLine(std::string_view line);

// Gives the first word that looks like a version, without a "v" before it; empty when there is none.
std::string ParseVersionOutput(std::string_view text);

} // namespace launcher::extra

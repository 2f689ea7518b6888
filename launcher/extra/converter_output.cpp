/*
 * Reads what a converter prints: its event lines, and its answer when asked for a version. `Word`
 * and `Number` shorten the view they are given, so the fields must be read in the order in which
 * they stand in the line. A line is accepted whole or not at all.
 */
#include "launcher/extra/converter_output.h"

#include "base/text.h"
#include "engine/formats/converter_lines.h"

#include <algorithm>
#include <charconv>

namespace launcher::extra {
namespace {

namespace converter_lines = engine::formats::converter_lines;

constexpr std::string_view kSpaces = " \t\r\n\v\f";
constexpr std::size_t kMostDigits = 19; // they always fit into 64 bits

std::string Trim(std::string_view text) {
  const std::size_t start = std::min(text.find_first_not_of(kSpaces), text.size());
  // For blank text the search gives `npos`, and adding 1 wraps it to 0; the `max` below then makes
  // the length 0.
  const std::size_t end = text.find_last_not_of(kSpaces) + 1;
  return std::string(text.substr(start, std::max(end, start) - start));
}

// Takes the next word off `rest`; false when there is none.
bool Word(std::string_view& rest, std::string& out) {
  rest.remove_prefix(std::min(rest.find_first_not_of(kSpaces), rest.size()));
  out = rest.substr(0, rest.find_first_of(kSpaces));
  rest.remove_prefix(out.size());
  return !out.empty();
}

bool Number(std::string_view& rest, std::uint64_t& out) {
  std::string word;
  // Signs and fractions such as "-5" or "1.5" are refused. The word is gone from `rest` even then.
  if (!Word(rest, word) || word.size() > kMostDigits || !std::ranges::all_of(word, base::IsDigit)) return false;
  std::from_chars(word.data(), word.data() + word.size(), out);
  return true;
}

} // namespace

Line ParseLine(std::string_view rest) {
  std::string kind;
  Word(rest, kind);
  Line line;
  bool complete = false;
  if (kind == converter_lines::kProgress) {
    line.kind = Line::kProgress;
    complete = Number(rest, line.number1) && Number(rest, line.number2);
    line.text = Trim(rest);
  } else if (kind == converter_lines::kStage) {
    line.kind = Line::kStage;
    complete = Word(rest, line.text) && Number(rest, line.number1) && Number(rest, line.number2);
  } else if (kind == converter_lines::kDone) {
    line.kind = Line::kDone;
    complete = Number(rest, line.made) && Number(rest, line.not_made) && Number(rest, line.bytes);
  } else if (kind == converter_lines::kError) {
    line.kind = Line::kError;
    complete = true;
    line.message = Trim(rest);
  }
  // Drops numbers that were read before a later one turned out to be missing.
  return complete ? line : Line{};
}

std::string ParseVersionOutput(std::string_view text) {
  for (std::string word; Word(text, word);) {
    // A lone "v" is kept, so that `word[0]` below exists.
    if (word.size() > 1 && (word[0] == 'v' || word[0] == 'V')) word.erase(0, 1);
    if (!base::IsDigit(word[0])) continue;
    // Turns "v1.2.3)," into "1.2.3".
    return word.substr(0, word.find_last_not_of("),;") + 1);
  }
  return {};
}

} // namespace launcher::extra

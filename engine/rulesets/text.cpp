/*
 * Cuts one-line texts into pieces and numbers and joins lists back into text, with plain functions
 * that keep no state.
 */
#include "engine/rulesets/text.h"

#include "base/text.h"

#include <charconv>

namespace engine::rulesets {

std::vector<std::string> SplitOn(std::string_view text, char separator) {
  std::vector<std::string> pieces;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(separator), text.size());
    pieces.emplace_back(text.substr(0, end));
    // A last piece without a separator puts end + 1 past the text, so the limit keeps
    // remove_prefix in range. "a;;b" gives "a", "" and "b"; "a;" gives just "a".
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return pieces;
}

bool SplitPair(std::string_view piece, char separator, std::string& key, std::string& value) {
  const std::size_t at = piece.find(separator);
  if (at == std::string_view::npos) return false;
  key = piece.substr(0, at);
  value = piece.substr(at + 1);
  return true;
}

bool ToInt(std::string_view text, int& out) {
  const bool digits = std::ranges::all_of(text, base::IsDigit);
  // Nine digits reach 999999999, which fits a 32-bit int, so from_chars can't overflow. A refused
  // text leaves out as it was.
  if (text.empty() || text.size() > 9 || !digits) return false;
  std::from_chars(text.data(), text.data() + text.size(), out);
  return true;
}

std::string GensText(const std::vector<int>& numbers) {
  std::vector<std::string> texts;
  for (const int number : numbers) texts.push_back(std::to_string(number));
  return base::Join(texts, ",");
}

std::string JsonList(const std::vector<std::string>& texts) {
  std::vector<std::string> quoted;
  for (const std::string& text : texts) quoted.push_back(base::JsonQuote(text));
  return "[" + base::Join(quoted, ", ") + "]";
}

} // namespace engine::rulesets

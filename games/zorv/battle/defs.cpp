/*
 * Turns words and numbers from mod files into the whole numbers that battle definitions hold, and
 * collects the problems found on the way. The word tables answer 0 for a word they lack, while the
 * checked conversions answer with an empty optional, so a caller can refuse the definition in
 * either case. `Ctx` asks the game's lookup for its own numbers and writes to the problem list in
 * `Defs`, where `FieldIndex` also keeps the field names.
 */
#include "games/zorv/battle/defs.h"

#include "games/zorv/battle/internal.h"

#include <cmath>
#include <limits>

namespace zorv::battle {
namespace {

// The comparison is exact, capitals included. Since 0 means not found, no table may give a word
// the number 0.
std::int32_t NumberOfText(std::initializer_list<Word> words, std::string_view text) {
  const auto found = std::find_if(words.begin(), words.end(), [&](const Word& word) { return word.word == text; });
  return found == words.end() ? 0 : found->number;
}

} // namespace

std::int32_t StatNumber(const std::string& name) {
  return NumberOfText({{"atk", 1},
                       {"attack", 1},
                       {"def", 2},
                       {"defense", 2},
                       {"spe", 3},
                       {"speed", 3},
                       {"spa", 4},
                       {"spatk", 4},
                       {"spd", 5},
                       {"spdef", 5},
                       {"acc", 6},
                       {"accuracy", 6},
                       {"eva", 7},
                       {"evasion", 7},
                       {"best", 8}},
                      name);
}

// Effects hold these numbers. Conditions use others: burn is 3 here but 6 there.
std::int32_t StatusCode(const std::string& name) {
  return NumberOfText({{"sleep", 1},
                       {"poison", 2},
                       {"burn", 3},
                       {"freeze", 4},
                       {"paralysis", 5},
                       {"toxic", 6},
                       {"bad_poison", 6},
                       {"confusion", 7},
                       {"confuse", 7},
                       {"flinch", 8},
                       {"trap", 32}},
                      name);
}

std::int32_t WeatherNumber(const std::string& name) {
  return NumberOfText({{"sun", 1}, {"rain", 2}, {"sand", 3}, {"sandstorm", 3}, {"hail", 4}}, name);
}

// Clamps first, because casting a double that doesn't fit is undefined. The cast then drops the
// fraction: 3e9 gives 2147483647 and -2.7 gives -2.
std::int32_t Saturated(double number) {
  using Limits = std::numeric_limits<std::int32_t>;
  return static_cast<std::int32_t>(std::clamp<double>(number, Limits::min(), Limits::max()));
}

// Both ends belong to the range. A null value and NaN fail, so callers may read `number` after a
// true answer.
bool IsNumber(const Value* value, double min, double max) {
  return value != nullptr && value->kind == Value::Number && value->number >= min && value->number <= max;
}

bool IsText(const Value* value) { return value != nullptr && value->kind == Value::String; }

std::optional<std::int32_t> Tenths(const Value* percent) {
  // 0 is refused like a missing value; 12.5 becomes 125.
  if (!IsNumber(percent, 0, 100) || percent->number == 0) return std::nullopt;
  return Saturated(std::round(percent->number * 10));
}

std::optional<std::int32_t> Hundredths(const Value* mult) {
  if (!IsNumber(mult, 0, 10) || mult->number == 0) return std::nullopt;
  return Saturated(std::round(mult->number * 100));
}

std::optional<std::int32_t> TypeValue(const Ctx& ctx, const Value* value) {
  constexpr std::int32_t kLastType = 18;
  if (value == nullptr || value->kind != Value::Number) return ctx.Number("type", value);
  // The fraction goes before the range check, so 18.9 counts as 18 and 19 is refused.
  const double number = std::trunc(value->number);
  if (number < 0 || number > kLastType) return std::nullopt;
  return Saturated(number);
}

std::int32_t FieldIndex(Defs& defs, const std::string& name) {
  // The size before the insertion is the next free index: the first name gets 0, the second 1. For
  // a known name `emplace` changes nothing and yields the old index, so both containers must grow
  // together.
  const auto [place, is_new] = defs.field_indices.emplace(name, static_cast<std::int32_t>(defs.fields.size()));
  if (is_new) defs.fields.push_back(name);
  return place->second;
}

std::int32_t NumberOf(std::initializer_list<Word> words, const Value* value) {
  return IsText(value) ? NumberOfText(words, value->text) : 0;
}

bool OneOf(std::initializer_list<std::string_view> words, std::string_view word) {
  return std::find(words.begin(), words.end(), word) != words.end();
}

// Returns false in every case, so that a reader can report and fail in one statement.
bool Ctx::Problem(std::size_t line, const std::string& text) const {
  constexpr std::size_t kMostProblems = 10'000;
  // The list ends at 10,001 lines: 10,000 problems and the closing notice.
  if (defs.problems.size() > kMostProblems) return false;
  const bool is_last = defs.problems.size() == kMostProblems;
  defs.problems.push_back(source + ": " + file + " line " + std::to_string(line) + ": " +
                          (is_last ? "too many problems; the rest are not listed" : text));
  return false;
}

std::optional<std::int32_t> Ctx::Number(const char* kind, const Value* name) const {
  std::int64_t number = 0;
  if (!IsText(name) || !lookup(kind, name->text, number)) return std::nullopt;
  return Saturated(static_cast<double>(number));
}

} // namespace zorv::battle

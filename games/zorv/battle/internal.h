// What the readers of moves, abilities and effects share.
#pragma once

#include "engine/json/json.h"
#include "games/zorv/battle/defs.h"

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <optional>
#include <string_view>

namespace zorv::battle {

using engine::json::Find;
using engine::json::Value;

// The file being read.
struct Ctx {
  const std::string& source;
  const std::string& file;
  const Lookup& lookup;
  Defs& defs;

  // Notes a problem. Always returns false, for readers that end with it.
  bool Problem(std::size_t line, const std::string& text) const;

  // The game's number for the name in a JSON text. Nothing for other values and for names that the game doesn't know.
  std::optional<std::int32_t> Number(const char* kind, const Value* name) const;
};

// `for_move`: effects that only moves can have are welcome, and some effects hit the target unless told otherwise.
bool ParseBlocks(const Ctx& ctx, const Value* value, std::vector<Block>& out, bool for_move);
bool ParseWhen(const Ctx& ctx, const Value* value, std::vector<Condition>& out);
// `name` is the key under which the rules stand.
bool ParseRules(const Ctx& ctx, const Value* value, std::vector<PowerRule>& out, const std::string& name);

void ParseMove(const Ctx& ctx, const std::string& name, const Value& value);
void ParseRuleSet(const Ctx& ctx, const std::string& name, const Value& value);
void ParseHiddenAbility(const Ctx& ctx, const std::string& species, const Value& value);
void ParseAbility(const Ctx& ctx, const std::string& name, const Value& value);

// ---- Values

// Converts to 32 bits. A number that doesn't fit becomes the nearest one that does.
std::int32_t Saturated(double number);

bool IsNumber(const Value* value, double min, double max);
bool IsText(const Value* value);
inline bool IsTrue(const Value* value) { return value != nullptr && value->kind == Value::Bool && value->boolean; }
inline std::int32_t LineOf(const Value& value) { return Saturated(static_cast<double>(value.line)); }

// Tenths of a percentage above 0, up to 100.
std::optional<std::int32_t> Tenths(const Value* percent);
// Hundredths of a multiplier above 0, up to 10.
std::optional<std::int32_t> Hundredths(const Value* mult);
// A type by its name or number.
std::optional<std::int32_t> TypeValue(const Ctx& ctx, const Value* value);

std::int32_t FieldIndex(Defs& defs, const std::string& name);

struct Word {
  std::string_view word;
  std::int32_t number = 0;
};
// Returns the number of the word that the value is, or 0 when it is none of them.
std::int32_t NumberOf(std::initializer_list<Word> words, const Value* value);

// The first key, in the file's order, that `is_known` doesn't know.
const std::string* UnknownKey(const Value& object, const auto& is_known) {
  const auto unknown = std::find_if_not(object.keys.begin(), object.keys.end(), is_known);
  return unknown == object.keys.end() ? nullptr : &*unknown;
}

bool OneOf(std::initializer_list<std::string_view> words, std::string_view word);

// Reads each entry of a list. A missing list is good; true when `read` was for all entries.
bool ReadList(const Ctx& ctx, const Value* list, const std::string& not_a_list, const auto& read) {
  if (list == nullptr) return true;
  if (list->kind != Value::Array) return ctx.Problem(list->line, not_a_list);
  bool good = true;
  for (const Value& entry : list->items) good &= read(entry);
  return good;
}

} // namespace zorv::battle

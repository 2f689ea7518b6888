#include "base/text.h"
#include "engine/script/read_only.h"
#include "engine/script/sandbox.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace engine::script {
namespace {

// Calls Lua's own function, which the running one wraps. Errors still name the script's line, since this takes the
// wrapper's place.
int CallWrapped(lua_State* state) { return lua_tocfunction(state, lua_upvalueindex(1))(state); }

// Gives a table's length, less if need be, so that one more element fits. A table with a few far keys can claim any
// length.
int Length(lua_State* state, int index) {
  // The cap is one below the largest int, so that `length + 1` in Insert does not overflow.
  return static_cast<int>(std::min<std::size_t>(lua_rawlen(state, index), std::numeric_limits<int>::max() - 1));
}

// Takes the steps for work on so many elements before the work is done: a huge range of nothing would run for minutes.
void Charge(lua_State* state, std::int64_t elements) {
  constexpr std::int64_t kElementsPerStep = 64;
  // Fewer than 64 elements cost nothing extra; 6400 cost 100 steps.
  if (elements >= kElementsPerStep) Step(state, static_cast<std::uint32_t>(elements / kElementsPerStep));
}

// Moves elements [first, last] of the table at 1 by `by` places.
void Shift(lua_State* state, int first, int last, int by) {
  // Charges before the first move, so running out of steps here leaves the table as it was. An
  // empty range, as when Remove takes the last element, costs nothing.
  Charge(state, last - first + 1);
  for (int k = 0; k <= last - first; ++k) {
    // Goes from the end that is being moved towards, so that no element is overwritten before it
    // is read. Inserting at 2 of 3 elements copies 3 to 4, then 2 to 3.
    const int from = by > 0 ? last - k : first + k;
    lua_rawgeti(state, 1, from);
    lua_rawseti(state, 1, from + by);
  }
}

int Insert(lua_State* state) {
  CheckWritable(state, 1);
  const int length = Length(state, 1);
  const int count = lua_gettop(state);
  if (count != 2 && count != 3) return luaL_error(state, "wrong number of arguments to 'insert'");
  const int position = count == 2 ? length + 1 : luaL_checkint(state, 2);
  // A position outside the list moves nothing; the value is simply set at that index.
  if (position >= 1 && position <= length) Shift(state, position, length, 1);
  // Takes the value from the top of the stack, where it is with two arguments as well as with
  // three.
  lua_rawseti(state, 1, position);
  return 0;
}

int Remove(lua_State* state) {
  CheckWritable(state, 1);
  const int length = Length(state, 1);
  const int position = luaL_optint(state, 2, length);
  // An empty table has the default position 0, so it ends here and returns nothing.
  if (position < 1 || position > length) return 0;
  // This copy stays on the stack below the nil that is pushed later, and is what the function
  // returns.
  lua_rawgeti(state, 1, position);
  Shift(state, position + 1, length, -1);
  lua_pushnil(state);
  lua_rawseti(state, 1, length);
  return 1;
}

int Clear(lua_State* state) {
  CheckWritable(state, 1);
  lua_settop(state, 1);
  lua_pushnil(state);
  while (lua_next(state, 1)) {
    lua_pop(state, 1);
    // lua_rawset takes a key and a value off the stack, while lua_next needs the key to go on, so
    // a copy is used up. Setting existing fields to nil is allowed during a traversal.
    lua_pushvalue(state, -1);
    lua_pushnil(state);
    lua_rawset(state, 1);
  }
  return 0;
}

int Clone(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  // luaL_getmetafield gives true when the field exists, so a table whose metatable has
  // `__metatable` is refused.
  luaL_argcheck(state, !luaL_getmetafield(state, 1, "__metatable"), 1, "table has a protected metatable");
  lua_settop(state, 1);
  const bool frozen = IsFrozen(state, 1);
  SeeThrough(state, 1);
  lua_createtable(state, Length(state, 1), 0);
  for (lua_pushnil(state); lua_next(state, 1);) {
    // Puts a second key below the value, so that one is left for lua_next after lua_rawset. The
    // copy is shallow: tables inside are shared with the original.
    lua_pushvalue(state, -2);
    lua_insert(state, -2);
    lua_rawset(state, 2);
  }
  // The copy shares the metatable of the original, but a copy of a frozen table gets none.
  if (!frozen && lua_getmetatable(state, 1)) lua_setmetatable(state, 2);
  return 1;
}

int Find(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  luaL_checkany(state, 2);
  const int first = luaL_optint(state, 3, 1);
  luaL_argcheck(state, first >= 1, 3, "index out of range");
  for (int i = first;; ++i) {
    lua_rawgeti(state, 1, i);
    // The first nil ends the search and is itself the answer for "not found", so elements behind a
    // gap are not seen.
    if (lua_isnil(state, -1)) return 1;
    GlanceAtClock(state); // two texts of megabytes may differ in their last byte alone
    if (lua_compare(state, 2, -1, LUA_OPEQ)) {
      lua_pushinteger(state, i);
      return 1;
    }
    lua_pop(state, 1);
  }
}

int Move(lua_State* state) {
  luaL_checktype(state, 1, LUA_TTABLE);
  // 64 bits, because `last - first + 1` can exceed an int, for example with a negative first
  // index.
  const std::int64_t first = luaL_checkint(state, 2), last = luaL_checkint(state, 3), to = luaL_checkint(state, 4);
  const int target = lua_isnoneornil(state, 5) ? 1 : 5;
  CheckWritable(state, target);
  const std::int64_t count = last - first + 1;
  if (count > 0) {
    constexpr std::int64_t kLastIndex = std::numeric_limits<int>::max();
    // Makes sure that the last index written, `to + count - 1`, still fits an int, as the casts
    // below need.
    luaL_argcheck(state, count < kLastIndex && to <= kLastIndex - count + 1, 4, "destination wrap around");
    Charge(state, count);
    // Within table 1 the order matters when the target begins inside the source: moving 1 to 3 to
    // position 2 has to copy 3, 2, 1, or element 1 would end up in all places.
    const bool upwards = to > last || to <= first || target != 1;
    for (std::int64_t k = 0; k < count; ++k) {
      const std::int64_t at = upwards ? k : count - 1 - k;
      lua_rawgeti(state, 1, static_cast<int>(first + at));
      lua_rawseti(state, target, static_cast<int>(to + at));
    }
  }
  lua_pushvalue(state, target);
  return 1;
}

int Pack(lua_State* state) {
  const int count = lua_gettop(state);
  lua_createtable(state, count, 1);
  // With the table at the bottom, the last argument is on top, so the loop stores from `count`
  // down. "n" counts nils too: packing 5, nil, nil gives 3.
  lua_insert(state, 1);
  for (int i = count; i > 0; --i) lua_rawseti(state, 1, i);
  lua_pushinteger(state, count);
  lua_setfield(state, 1, "n");
  return 1;
}

// Compares in place of "<" and of native functions, which take no steps: sorting a hostile list may need hours.
int CompareOnTheClock(lua_State* state) {
  GlanceAtClock(state);
  if (lua_isnil(state, lua_upvalueindex(1))) {
    lua_pushboolean(state, lua_compare(state, 1, 2, LUA_OPLT));
    return 1;
  }
  // Calls the native comparison from the upvalue; it has to lie below its two arguments.
  lua_pushvalue(state, lua_upvalueindex(1));
  lua_insert(state, 1);
  lua_call(state, 2, 1);
  return 1;
}

int Clamp(lua_State* state) {
  const double value = luaL_checknumber(state, 1), low = luaL_checknumber(state, 2), high = luaL_checknumber(state, 3);
  // Also refuses a limit that is NaN, since it compares false. A `value` of NaN passes through as
  // NaN.
  luaL_argcheck(state, low <= high, 3, "max must be greater than or equal to min");
  lua_pushnumber(state, std::min(std::max(value, low), high));
  return 1;
}

int Round(lua_State* state) {
  // Halves go away from zero: 2.5 gives 3 and -2.5 gives -3.
  lua_pushnumber(state, std::round(luaL_checknumber(state, 1)));
  return 1;
}

int Sign(lua_State* state) {
  const double value = luaL_checknumber(state, 1);
  lua_pushnumber(state, value > 0 ? 1 : value < 0 ? -1 : 0);
  return 1;
}

// Gives a number as 32 bits, whatever its size.
std::uint32_t Bits(lua_State* state, int index) {
  const double value = luaL_checknumber(state, index);
  // NaN and infinity have no remainder that could be cast to an integer.
  if (!std::isfinite(value)) return 0;
  // fmod keeps the sign, and the cast to 32 bits wraps: -1 gives 0xFFFFFFFF, and 2^32 + 5 gives 5.
  return static_cast<std::uint32_t>(static_cast<std::int64_t>(std::fmod(std::trunc(value), 0x1p32)));
}

int PushBits(lua_State* state, std::uint32_t value) {
  lua_pushnumber(state, value);
  return 1;
}

// Without arguments the result is `start`, so it has to be neutral for `join`: all ones for "and",
// 0 for "or" and "xor".
template <typename Join>
std::uint32_t JoinAll(lua_State* state, std::uint32_t start, Join join) {
  const int count = lua_gettop(state);
  for (int i = 1; i <= count; ++i) start = join(start, Bits(state, i));
  return start;
}

std::uint32_t And(lua_State* state) { return JoinAll(state, ~0U, std::bit_and<std::uint32_t>()); }

// Shifts to the left, or to the right by a negative number.
std::uint32_t Shifted(std::uint32_t value, std::int64_t by) {
  // C++ leaves shifts by 32 or more on 32 bits undefined, so these are answered here.
  if (by <= -32 || by >= 32) return 0;
  return by >= 0 ? value << by : value >> -by;
}

std::uint32_t ShiftedWithSign(std::uint32_t value, int right) {
  // A shift to the left, or a value with a clear top bit, needs no sign. The wider type lets the
  // smallest int be negated.
  if (right < 0 || value >> 31 == 0) return Shifted(value, -std::int64_t{right});
  // Shifting the inverted value brings in zeros, which inverting back turns into ones: 0x80000000
  // by 4 gives 0xF8000000.
  return right >= 32 ? ~0U : ~(~value >> right);
}

struct BitField {
  int start;
  std::uint32_t mask;
};

// Reads the field's start from the argument at `index`, and its width from the next; without that it is 1.
BitField CheckBitField(lua_State* state, int index) {
  const int start = luaL_checkint(state, index);
  const int width = luaL_optint(state, index + 1, 1);
  luaL_argcheck(state, start >= 0, index, "field cannot be negative");
  luaL_argcheck(state, width > 0, index + 1, "width must be positive");
  // Added as 64 bits, since the two ints could overflow.
  if (std::int64_t{start} + width > 32) luaL_error(state, "trying to access non-existent bits");
  // A width of 32 needs the 64-bit one: shifted by 32 and less 1 it gives 0xFFFFFFFF. A width of 8
  // gives 0xFF.
  return {start, static_cast<std::uint32_t>((std::uint64_t{1} << width) - 1)};
}

int Extract(lua_State* state) {
  const std::uint32_t value = Bits(state, 1);
  const BitField field = CheckBitField(state, 2);
  // The shift binds tighter than the "&": 0xABCD from bit 4 with width 8 gives 0xBC.
  return PushBits(state, value >> field.start & field.mask);
}

int ReplaceField(lua_State* state) {
  const std::uint32_t value = Bits(state, 1), content = Bits(state, 2);
  const BitField field = CheckBitField(state, 3);
  // Clears the field, then fills in the content cut to its width: 7 put into 0xABCD at bit 4 with
  // width 8 gives 0xA07D.
  return PushBits(state, (value & ~(field.mask << field.start)) | (content & field.mask) << field.start);
}

int TestBits(lua_State* state) {
  lua_pushboolean(state, And(state) != 0);
  return 1;
}

// Writes a negative number, which Lua refuses for "%x" and its like, as its 64 bits. `directive` is without its letter.
std::string AsUnsigned(lua_State* state, const std::string& directive, char letter, double number) {
  constexpr std::size_t kMostFlags = 5, kMostDigits = 2;
  // Gives the place after at most `most` of the given bytes. The size is among the candidates
  // because the search gives npos when nothing else follows.
  const auto skip = [&](std::size_t from, const char* bytes, std::size_t most) {
    return std::min({directive.find_first_not_of(bytes, from), from + most, directive.size()});
  };
  std::size_t end = skip(skip(1, " #+-0", kMostFlags), "0123456789", kMostDigits);
  if (end < directive.size() && directive[end] == '.') end = skip(end + 1, "0123456789", kMostDigits);
  // The directive goes straight to base::Fmt and Lua sees only a "%s" in its place, so its length
  // has to be checked here.
  if (end < directive.size()) luaL_error(state, "invalid format (width or precision too long)");
  // Nothing below -2^63 fits the cast, so smaller numbers and minus infinity are raised to it. For
  // "%x", -1 comes out as sixteen "f".
  const auto whole = static_cast<long long>(std::max(number, -0x1p63));
  return base::Fmt((directive + "ll" + letter).c_str(), static_cast<unsigned long long>(whole));
}

void ReplaceByText(lua_State* state, int index, const std::string& text) {
  lua_pushlstring(state, text.data(), text.size());
  lua_replace(state, index);
}

// Gives the directive that Lua's own function needs for the argument, which it may turn into a text for that.
std::string Prepare(lua_State* state, const std::string& directive, char letter, int argument) {
  if (letter == 'a' || letter == 'A' || letter == 'p')
    luaL_error(state, "string.format: '%%%c' is not available to mod scripts", letter);
  luaL_argcheck(state, argument <= lua_gettop(state), argument, "no value");
  if (letter == '*' || letter == 's') {
    if (lua_type(state, argument) != LUA_TSTRING) ReplaceByText(state, argument, PlainText(state, argument));
    // Flags and width stay: "%-5*" becomes "%-5s".
    return directive + 's';
  }
  const bool is_unsigned = std::string_view("ouxX").find(letter) != std::string_view::npos;
  // Written as "not below 0" so that NaN too is left to Lua's function.
  if (!is_unsigned || !(luaL_checknumber(state, argument) < 0)) return directive + letter;
  ReplaceByText(state, argument, AsUnsigned(state, directive, letter, lua_tonumber(state, argument)));
  // The width is already worked into the text, so it must not be applied again.
  return "%s";
}

} // namespace

const luaL_Reg kTableFunctions[] = {{"clear", Clear}, {"clone", Clone}, {"find", Find},     {"insert", Insert},
                                    {"move", Move},   {"pack", Pack},   {"remove", Remove}, {nullptr, nullptr}};

const luaL_Reg kMathFunctions[] = {{"clamp", Clamp}, {"round", Round}, {"sign", Sign}, {nullptr, nullptr}};

// Rotations take their distance modulo 32, so -1 to the left becomes 31, the same as 1 to the
// right. "countlz" and "countrz" give 32 for 0.
const luaL_Reg kBitFunctions[] = {
    {"band", [](lua_State* s) { return PushBits(s, And(s)); }},
    {"bor", [](lua_State* s) { return PushBits(s, JoinAll(s, 0, std::bit_or<std::uint32_t>())); }},
    {"bxor", [](lua_State* s) { return PushBits(s, JoinAll(s, 0, std::bit_xor<std::uint32_t>())); }},
    {"btest", TestBits},
    {"bnot", [](lua_State* s) { return PushBits(s, ~Bits(s, 1)); }},
    {"lshift", [](lua_State* s) { return PushBits(s, Shifted(Bits(s, 1), luaL_checkint(s, 2))); }},
    {"rshift", [](lua_State* s) { return PushBits(s, Shifted(Bits(s, 1), -std::int64_t{luaL_checkint(s, 2)})); }},
    {"arshift", [](lua_State* s) { return PushBits(s, ShiftedWithSign(Bits(s, 1), luaL_checkint(s, 2))); }},
    {"lrotate", [](lua_State* s) { return PushBits(s, std::rotl(Bits(s, 1), luaL_checkint(s, 2) & 31)); }},
    {"rrotate", [](lua_State* s) { return PushBits(s, std::rotr(Bits(s, 1), luaL_checkint(s, 2) & 31)); }},
    {"extract", Extract},
    {"replace", ReplaceField},
    {"countlz", [](lua_State* s) { return PushBits(s, static_cast<std::uint32_t>(std::countl_zero(Bits(s, 1)))); }},
    {"countrz", [](lua_State* s) { return PushBits(s, static_cast<std::uint32_t>(std::countr_zero(Bits(s, 1)))); }},
    {"byteswap", [](lua_State* s) { return PushBits(s, __builtin_bswap32(Bits(s, 1))); }},
    {nullptr, nullptr}};

int Sort(lua_State* state) {
  CheckWritable(state, 1);
  lua_settop(state, 2);
  Charge(state, Length(state, 1));
  // A comparison written in Lua takes steps by itself and is passed on as it is. A missing or a
  // native one is wrapped.
  const bool takes_steps = lua_isfunction(state, 2) && !lua_iscfunction(state, 2);
  if (!takes_steps) {
    if (!lua_isnil(state, 2)) luaL_checktype(state, 2, LUA_TFUNCTION);
    // Takes the comparison, or nil, off the stack as its upvalue and leaves the closure in its
    // place as argument 2.
    lua_pushcclosure(state, CompareOnTheClock, 1);
  }
  return CallWrapped(state);
}

// Repeats a text. Lua would run 2^31 turns over an empty one, inside one step.
int Repeat(lua_State* state) {
  std::size_t size = 0;
  luaL_checklstring(state, 1, &size);
  const double count = luaL_checknumber(state, 2);
  // The negated test also catches NaN.
  if (size == 0 || !(count >= 1)) {
    lua_pushliteral(state, "");
    return 1;
  }
  // Drops a third argument, which Lua's function would take as a separator.
  lua_settop(state, 1);
  // The cap keeps the count within an int.
  lua_pushnumber(state, std::min<double>(count, std::numeric_limits<int>::max()));
  return CallWrapped(state);
}

// Formats like Lua, and knows "%*", any value as text. Tables and functions show their type, never their address.
int SafeFormat(lua_State* state) {
  luaL_checkstring(state, 1);
  const std::string given = Text(state, 1);
  std::string format;
  std::size_t copied = 0;
  int argument = 1;
  // `start` is at a "%" and `end` at the letter that closes it. "%%" is passed over and stays in
  // the text, so "hp %* of %d%%" becomes "hp %s of %d%%".
  for (std::size_t start = given.find('%'), end = 0; start != given.npos; start = given.find('%', end + 1)) {
    end = given.find_first_not_of(" #+-.0123456789", start + 1);
    // A directive without a letter stays as it is, for Lua's function to judge.
    if (end == given.npos) break;
    if (given[end] == '%' || given[end] == '\0') continue;
    format.append(given, copied, start - copied);
    // The format is argument 1, so the first directive takes argument 2.
    format += Prepare(state, given.substr(start, end - start), given[end], ++argument);
    copied = end + 1;
  }
  ReplaceByText(state, 1, format.append(given, copied));
  return CallWrapped(state);
}

} // namespace engine::script

/*
 * Packs a seed and switch values into bits and spells them in letters, five bits to a letter, and
 * reads them back. EncodeCode writes the version, the seed, the switches that this version knows,
 * zeros up to a full byte, a check sum and zeros up to a full letter; ReadPayload must take them
 * in exactly that order. DecodeCode sorts out what was typed, gathers the letters' bits in a
 * BitWriter and changes the caller's settings only once everything has passed.
 */
#include "engine/randomizer/settings_code.h"

#include "base/bytes.h"
#include "base/text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <optional>

namespace engine::randomizer {
namespace {

using base::IsDigit;

// Letters and digits that are easily confused are left out.
constexpr std::string_view kAlphabet = "23456789ABCDEFGHJKLMNPQRSTUVWXYZ";
// The alphabet has 32 characters, so a letter's place in it is its five bits. Changing their order
// would change the meaning of existing codes.
constexpr int kCharacterBits = 5;
constexpr std::size_t kGroup = 4;
// Eight bits hold versions up to 255. These widths are part of the format.
constexpr int kVersionBits = 8, kSeedBits = 64, kCheckBits = 16;

// Writes numbers bit by bit, the highest bit first.
class BitWriter {
public:
  // Writes the lowest `count` bits of the value. A new byte starts as 0, so only ones have to be
  // set.
  void Put(std::uint64_t value, int count) {
    while (count-- > 0) {
      if (bits_ % 8 == 0) bytes_.push_back(0);
      if ((value >> count & 1) != 0) bytes_.back() |= static_cast<std::uint8_t>(0x80 >> bits_ % 8);
      ++bits_;
    }
  }
  // The skipped bits are already 0, since Put adds whole zero bytes.
  void FillByte() { bits_ = bytes_.size() * 8; }

  std::size_t bits() const { return bits_; }
  const base::Bytes& bytes() const { return bytes_; }

private:
  base::Bytes bytes_;
  std::size_t bits_ = 0;
};

// Reads a BitWriter's bits in the order they were put. It refers to the writer's bytes and notes
// their end once, so the writer has to outlive it and be complete before the reader is made.
class BitReader {
public:
  explicit BitReader(const BitWriter& bits) : bytes_(bits.bytes()), end_(bits.bits()) {}

  // Reads `count` bits; false when there are too few.
  bool Get(int count, std::uint64_t& out) {
    out = 0;
    // The position never passes the end, so the subtraction can't wrap. A failed read leaves the
    // position where it was.
    if (static_cast<std::size_t>(count) > end_ - position_) return false;
    for (; count > 0; --count, ++position_) {
      out = out << 1 | (bytes_[position_ / 8] >> (7 - position_ % 8) & 1);
    }
    return true;
  }
  // Moves on to the start of the next byte.
  void SkipFill() { position_ = std::min((position_ + 7) / 8 * 8, end_); }

  std::size_t position() const { return position_; }

private:
  const base::Bytes& bytes_;
  std::size_t end_;
  std::size_t position_ = 0;
};

int WidthOf(const SwitchDef& definition) {
  // The bits needed for the highest index: 2 choices take 1 bit, 3 take 2, and a single choice
  // takes none.
  return definition.choices.empty() ? 0 : static_cast<int>(std::bit_width(definition.choices.size() - 1));
}

// Gives the value as a code would carry it: missing values and values that aren't among the
// choices count as the default.
std::uint32_t ValueAt(const Schema& schema, const Settings& settings, std::size_t index) {
  if (index >= settings.values.size()) return 0;
  const std::uint32_t value = settings.values[index];
  return value < schema.switches[index].choices.size() ? value : 0;
}

// Sums up the settings, so that typing mistakes and codes of other games are noticed.
std::uint16_t CheckOf(const Schema& schema, base::ByteView payload) {
  std::uint32_t hash = 0x811C9DC5;
  const auto add = [&](std::uint8_t byte) { hash = (hash ^ byte) * 0x01000193; };
  // The prefix isn't among the payload's bits, so it is added here to tie the sum to one game.
  for (const char c : schema.prefix) add(static_cast<std::uint8_t>(c));
  for (const std::uint8_t byte : payload) add(byte);
  // Folds the upper half into the lower, so that all 32 bits affect the 16 that are kept.
  return static_cast<std::uint16_t>(hash ^ hash >> 16);
}

std::string Upper(std::string_view text) {
  std::string upper(text);
  for (char& c : upper) {
    if (c >= 'a' && c <= 'z') c = static_cast<char>(c - ('a' - 'A'));
  }
  return upper;
}

std::string Without(std::string_view text, std::string_view unwanted) {
  std::string rest(text);
  std::erase_if(rest, [&](char c) { return unwanted.find(c) != unwanted.npos; });
  return rest;
}

bool ReadSeed(const std::string& digits, std::uint64_t& seed, std::string& error) {
  // The highest 64-bit number has 20 digits. Leading zeros count too, so 21 zeros are too long,
  // not too big.
  constexpr std::size_t kMostDigits = 20;
  if (digits.size() > kMostDigits) {
    error = "the seed number is too long";
    return false;
  }
  if (std::from_chars(digits.data(), digits.data() + digits.size(), seed).ec != std::errc()) {
    error = "the seed number is too big";
    return false;
  }
  return true;
}

// Gives the digits between the prefix and the first "-". They are missing from codes that lost that "-".
std::string VersionDigits(const Schema& schema, std::string_view text) {
  constexpr std::size_t kMostDigits = 4;
  const std::string head = Without(text.substr(0, text.find('-')), "\t ");
  // Also catches a "-" within the prefix: "ZO-RVR1" has the head "ZO" and so no version digits.
  if (head.size() <= schema.prefix.size()) return "";
  const std::string rest = head.substr(schema.prefix.size(), kMostDigits);
  return rest.substr(0, static_cast<std::size_t>(std::find_if_not(rest.begin(), rest.end(), IsDigit) - rest.begin()));
}

std::optional<Settings> ReadPayload(const Schema& schema, std::uint32_t version, const BitWriter& payload) {
  BitReader in(payload);
  Settings settings;
  std::uint64_t written_version = 0, check = 0, tail = 0;
  // The version stands both in the readable part and in the bits, and the two must agree.
  if (!in.Get(kVersionBits, written_version) || written_version != version || !in.Get(kSeedBits, settings.seed)) {
    return std::nullopt;
  }
  for (const SwitchDef& definition : schema.switches) {
    std::uint64_t value = 0;
    // Three choices take two bits, which can also hold 3, so the range is tested as well as the
    // length.
    if (definition.since <= version && (!in.Get(WidthOf(definition), value) || value >= definition.choices.size())) {
      return std::nullopt;
    }
    // Switches newer than the code get 0, which keeps the values in step with the schema's
    // switches.
    settings.values.push_back(static_cast<std::uint32_t>(value));
  }
  in.SkipFill();
  // Covers whole bytes, so a changed fill bit also breaks the sum.
  const std::uint16_t expected = CheckOf(schema, base::ByteView(payload.bytes()).first(in.position() / 8));
  if (!in.Get(kCheckBits, check) || check != expected) return std::nullopt;
  const std::size_t left = payload.bits() - in.position();
  // What remains may only be the padding of the last letter. With 96 bits written, 20 letters
  // leave 4 zeros; one more letter would leave 9 bits.
  if (left >= kCharacterBits || !in.Get(static_cast<int>(left), tail) || tail != 0) return std::nullopt;
  return settings;
}

} // namespace

int Schema::Find(std::string_view key) const {
  const auto found =
      std::find_if(switches.begin(), switches.end(), [&](const SwitchDef& known) { return known.key == key; });
  return found == switches.end() ? -1 : static_cast<int>(found - switches.begin());
}

std::uint32_t Schema::CodeVersion(const Settings& settings) const {
  std::uint32_t needed = 1;
  for (std::size_t i = 0; i < switches.size(); ++i) {
    // Switches at their default don't raise the version. That is what keeps a code readable by
    // builds that don't know the newer switches.
    if (ValueAt(*this, settings, i) != 0) needed = std::max(needed, switches[i].since);
  }
  return std::min(needed, version);
}

std::uint32_t Settings::Get(const Schema& schema, std::string_view key) const {
  const int index = schema.Find(key);
  return index < 0 || static_cast<std::size_t>(index) >= values.size() ? 0 : values[static_cast<std::size_t>(index)];
}

void Settings::Set(const Schema& schema, std::string_view key, std::uint32_t value) {
  const int index = schema.Find(key);
  if (index < 0) return;
  const auto place = static_cast<std::size_t>(index);
  // Never shortens the list; places that are added hold 0.
  values.resize(std::max(values.size(), schema.switches.size()));
  values[place] = value < schema.switches[place].choices.size() ? value : 0;
}

std::string EncodeCode(const Schema& schema, const Settings& settings) {
  const std::uint32_t version = schema.CodeVersion(settings);
  BitWriter bits;
  bits.Put(version, kVersionBits);
  bits.Put(settings.seed, kSeedBits);
  for (std::size_t i = 0; i < schema.switches.size(); ++i) {
    if (schema.switches[i].since <= version) bits.Put(ValueAt(schema, settings, i), WidthOf(schema.switches[i]));
  }
  bits.FillByte();
  bits.Put(CheckOf(schema, bits.bytes()), kCheckBits);
  const std::size_t tail = bits.bits() % kCharacterBits;
  // Without the padding the loop below would stop before the last bits, as Get refuses to read
  // less than a whole letter.
  if (tail != 0) bits.Put(0, kCharacterBits - static_cast<int>(tail));

  std::string code = schema.prefix + std::to_string(version);
  BitReader in(bits);
  std::uint64_t letter = 0;
  for (std::size_t i = 0; in.Get(kCharacterBits, letter); ++i) {
    // Also puts a "-" before the first letter, which DecodeCode needs to tell the version from the
    // payload.
    if (i % kGroup == 0) code += '-';
    code += kAlphabet[static_cast<std::size_t>(letter)];
  }
  return code;
}

bool DecodeCode(const Schema& schema, std::string_view text, Settings& settings, bool& seed_only, std::string& error) {
  const auto refuse = [&](std::string why) {
    error = std::move(why);
    return false;
  };
  seed_only = false;
  const std::string cleaned = Upper(Without(text, "\t -"));
  if (cleaned.empty()) return refuse("the code is empty");
  // Tested before the prefix, because a bare seed has none. The switches keep their values.
  if (std::all_of(cleaned.begin(), cleaned.end(), IsDigit)) {
    std::uint64_t seed = 0;
    if (!ReadSeed(cleaned, seed, error)) return false;
    settings.seed = seed;
    settings.values.resize(std::max(settings.values.size(), schema.switches.size()));
    seed_only = true;
    return true;
  }
  if (!cleaned.starts_with(Upper(schema.prefix))) {
    return refuse("this is not a code of this game's randomizer (it should start with " + schema.prefix + ")");
  }

  const std::string digits = VersionDigits(schema, text);
  std::uint32_t version = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), version);
  // Without a "-" the version's digits would run into the payload's. With no digits the version
  // stays 0 and is refused here too.
  if (text.find('-') == text.npos || version == 0 || version > schema.version) {
    return refuse("the code was made by randomizer version " + std::to_string(version) +
                  "; this build knows versions 1 to " + std::to_string(schema.version));
  }
  BitWriter payload;
  // `cleaned` has lost its blanks and dashes, so the prefix and the version digits are exactly
  // what comes before the payload.
  for (const char c : std::string_view(cleaned).substr(schema.prefix.size() + digits.size())) {
    const std::size_t letter = kAlphabet.find(c);
    if (letter == kAlphabet.npos) return refuse(std::string("the code has a character that codes never use: ") + c);
    payload.Put(letter, kCharacterBits);
  }
  std::optional<Settings> decoded = ReadPayload(schema, version, payload);
  // "01" would read as version 1, so a leading zero is refused to leave one spelling for each
  // version.
  if (!decoded || digits.starts_with('0')) return refuse("the code is mistyped (its check doesn't match)");
  settings = std::move(*decoded);
  return true;
}

} // namespace engine::randomizer

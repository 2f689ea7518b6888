/*
 * Turns styles, seeds and typed text into settings codes, and answers questions about codes. A
 * style is one column of kStyles: ApplyStyle writes it into the settings by switch key, and
 * CodeFor adds the seed and encodes the whole. Typed text with a colon is split into style and
 * seed, while other text is decoded and encoded again. The queries decode their code afresh at
 * each call, so nothing is kept between calls.
 */
#include "games/zorv/randomizer/styles.h"

#include "base/text.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

namespace zorv::randomizer {
namespace {

using engine::randomizer::Settings;

// The order must be that of Style's values, because StyleFromName casts the position: "chaos" at 2
// becomes Style::Chaos.
constexpr std::array<std::string_view, 4> kStyleNames = {"light", "classic", "chaos", "custom"};

// The numbers are positions in the switch's list of choices. For "tm_moves", 0, 2 and 1 mean off
// in light, no one-hit-KO moves in classic and plain random in chaos.
struct StyleValue {
  const char* key;
  std::uint32_t light;
  std::uint32_t classic;
  std::uint32_t chaos;
};

// All other switches are 0.
constexpr StyleValue kStyles[] = {
    {"wild", 1, 1, 1},
    {"wild.similar", 1, 1, 0},
    {"shadow", 1, 1, 1},
    {"shadow.similar", 1, 1, 0},
    {"shadow.keep_aerolith", 1, 1, 1},
    {"items.ground", 2, 2, 1},
    {"items.named", 0, 0, 1},
    {"legendaries", 1, 1, 2},
    {"trainers", 0, 1, 1},
    {"trainers.similar", 0, 1, 0},
    {"trainers.moves", 0, 1, 1},
    {"trainers.no_dupes", 0, 1, 0},
    {"abilities", 0, 1, 1},
    {"abilities.family", 0, 1, 0},
    {"tm_compat", 0, 1, 1},
    {"tm_moves", 0, 2, 1},
};

Settings SettingsOf(Style style) {
  Settings settings;
  ApplyStyle(settings, style);
  return settings;
}

// A bare seed gets the classic switches.
std::optional<Settings> Decode(const std::string& code, bool& seed_only, std::string& error) {
  Settings settings = SettingsOf(Style::Classic);
  if (!engine::randomizer::DecodeCode(GetSchema(), code, settings, seed_only, error)) return std::nullopt;
  return settings;
}

// A code that can't be decoded counts as not including the switch, and its error is dropped.
bool Includes(const std::string& code, std::string_view key) {
  bool seed_only = false;
  std::string error;
  const auto settings = Decode(code, seed_only, error);
  return settings && settings->Get(GetSchema(), key) != 0;
}

// Turns "chaos:42" into a code.
std::optional<std::string> CodeOfStyleAndSeed(const std::string& text, std::size_t colon) {
  // Each number of 19 digits fits into 64 bits, while one of 20 may not, so longer seeds are
  // refused even if padded with zeros.
  constexpr std::size_t kMostDigits = 19;
  const std::string digits = text.substr(colon + 1);
  Style style = Style::Custom;
  std::uint64_t seed = 0;
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), seed);
  // Reading must end at the last digit, which refuses "42x"; an empty seed fails in from_chars
  // itself.
  const bool is_number = error == std::errc() && end == digits.data() + digits.size() && digits.size() <= kMostDigits;
  if (!StyleFromName(base::AsciiLower(text.substr(0, colon)), style) || style == Style::Custom || !is_number) {
    return std::nullopt;
  }
  return CodeFor(style, seed);
}

} // namespace

bool StyleFromName(const std::string& name, Style& style) {
  const auto found = std::find(kStyleNames.begin(), kStyleNames.end(), name);
  if (found == kStyleNames.end()) return false;
  style = static_cast<Style>(found - kStyleNames.begin());
  return true;
}

void ApplyStyle(Settings& settings, Style style) {
  // Clearing first makes the resize fill in zeros, so a switch without a row in kStyles ends up at
  // 0. Custom skips this and only has its list brought to the schema's length.
  if (style != Style::Custom) settings.values.clear();
  settings.values.resize(GetSchema().switches.size());
  if (style == Style::Custom) return;
  for (const StyleValue& value : kStyles) {
    settings.Set(GetSchema(), value.key,
                 style == Style::Light     ? value.light
                 : style == Style::Classic ? value.classic
                                           : value.chaos);
  }
}

Style StyleOf(const Settings& settings) {
  // Lists of different length never compare equal, so a short one is padded with zeros before the
  // comparison. The seed plays no part in it.
  Settings same_length = settings;
  ApplyStyle(same_length, Style::Custom);
  for (const Style style : {Style::Light, Style::Classic, Style::Chaos}) {
    if (SettingsOf(style).values == same_length.values) return style;
  }
  return Style::Custom;
}

std::string CodeFor(Style style, std::uint64_t seed) {
  Settings settings = SettingsOf(style);
  settings.seed = seed;
  return engine::randomizer::EncodeCode(GetSchema(), settings);
}

bool NormalizeCode(const std::string& text, std::string& code, std::string& error) {
  if (const std::size_t colon = text.find(':'); colon != text.npos) {
    const auto styled = CodeOfStyleAndSeed(text, colon);
    if (!styled) {
      error = "expected light|classic|chaos:<seed number> or a code";
      return false;
    }
    code = *styled;
    return true;
  }
  bool seed_only = false;
  const auto settings = Decode(text, seed_only, error);
  // Encoding again gives a bare seed a code that also carries the classic switches.
  if (settings) code = engine::randomizer::EncodeCode(GetSchema(), *settings);
  return settings.has_value();
}

std::uint32_t CodeVersionOf(const std::string& code) {
  bool seed_only = false;
  std::string error;
  const auto settings = Decode(code, seed_only, error);
  return settings && !seed_only ? GetSchema().CodeVersion(*settings) : GetSchema().version;
}

bool CodeIncludesGen4(const std::string& code) { return Includes(code, "gen4") || Includes(code, "gen57"); }
bool CodeIncludesGen57(const std::string& code) { return Includes(code, "gen57"); }

} // namespace zorv::randomizer

/*
 * Translates between game codes, folder names, target keys and the names shown to players, and
 * judges how well a mod serves the games it lists. ParseCode is the base: it turns a code, a game
 * word or a target into an id and a variant, and GameCodeMatches compares two such pairs. Since
 * the other lookups go through these two, a word in the alias table works in manifests, folder
 * names and targets alike. SupportOf adds what lies on disk, and SupportText puts its result into
 * words.
 */
#include "engine/mods/games.h"

#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/layout.h"

#include <algorithm>
#include <array>

namespace engine::mods {
namespace {

using i18n::TrLater;

constexpr std::string_view kMainGame = "zorv";

struct Alias {
  std::string_view word;
  std::string_view code;
  std::string_view variant;
};
// The main game and "tessiv" share the code GQV, so only the variant tells them apart.
constexpr std::array<Alias, 3> kAliases = {{
    {kMainGame, "GQV", ""},
    {"tessiv", "GQV", "tessiv"},
    {"brimhall", "GM4", ""},
}};

struct KnownGame {
  std::string_view code;
  std::string_view variant;
  std::string_view title;
  std::string_view short_name;
};
// The order matters twice: GameTag lists names in it, and GameNameOf takes the first row that
// fits, so the bare code "G" means ZORV.
constexpr std::array<KnownGame, 3> kKnown = {{
    {"GQV", "", "Vorling ZORV: Tide of Embers", "ZORV"},
    {"GQV", "tessiv", "Vorling Tessiv", "Tessiv"},
    {"GM4", "", "Vorling Brimhall", "Brimhall"},
}};

bool Contains(const std::vector<std::string>& texts, std::string_view text) {
  return std::find(texts.begin(), texts.end(), text) != texts.end();
}

// Tells whether the codes name a game in common: one may stand for more regions than the other.
bool Overlap(std::string_view a, std::string_view b) { return GameCodeMatches(a, b) || GameCodeMatches(b, a); }

std::vector<std::string> Overlapping(const std::vector<std::string>& codes, std::string_view code) {
  std::vector<std::string> overlapping;
  std::copy_if(codes.begin(), codes.end(), std::back_inserter(overlapping),
               [&](const std::string& other) { return Overlap(other, code); });
  return overlapping;
}

} // namespace

// Gives one key for each game: "GQVE01" with "" or "ZORV" stays "GQVE01", and with "Tessiv"
// becomes "GQVE01#tessiv".
std::string MakeTarget(std::string_view disc_id, std::string_view variant) {
  std::string target(disc_id);
  if (!variant.empty() && !base::SameIgnoringCase(variant, kMainGame)) target += "#" + base::AsciiLower(variant);
  return target;
}

// "GQVE01#Tessiv" gives "GQVE01" and "tessiv"; "brimhall" gives "GM4" and no variant. The id keeps
// its case, so callers must compare it ignoring case.
std::pair<std::string, std::string> ParseCode(std::string_view code) {
  // Turns "not found" into the full length, so a code without "#" is all id.
  const std::size_t hash = std::min(code.find('#'), code.size());
  const std::string_view id = code.substr(0, hash);
  for (const Alias& alias : kAliases) {
    // The alias decides the variant as well; whatever follows a "#" after a game word is ignored.
    if (base::SameIgnoringCase(id, alias.word)) return {std::string(alias.code), std::string(alias.variant)};
  }
  return {std::string(id), hash < code.size() ? base::AsciiLower(code.substr(hash + 1)) : std::string()};
}

// The order of arguments matters: the code must be the start of the target's id, so "GQV" matches
// "GQVE01" but not the other way round. Variants must be equal, so "GQV" doesn't match
// "GQVE01#tessiv". An empty id is refused because it would be the start of every target.
bool GameCodeMatches(std::string_view code, std::string_view target) {
  const auto [id, variant] = ParseCode(code);
  const auto [target_id, target_variant] = ParseCode(target);
  return !id.empty() && id.size() <= target_id.size() && variant == target_variant &&
         base::SameIgnoringCase(target_id.substr(0, id.size()), id);
}

bool ValidGameFolderName(std::string_view name) {
  const auto is_capital_or_digit = [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); };
  if (!std::all_of(name.begin(), name.end(), is_capital_or_digit)) return false;
  // ZORV and TESSIV already pass by their length, as does any other word of 3, 4 or 6 capitals;
  // BRIMHALL, with eight, needs the alias table.
  if (name.size() == 3 || name.size() == 4 || name.size() == 6) return true;
  return std::any_of(kAliases.begin(), kAliases.end(),
                     [&](const Alias& alias) { return base::SameIgnoringCase(alias.word, name); });
}

bool SupportsGame(const Manifest& manifest, std::string_view target) {
  // The empty target has to be caught here, since SupportsGameCodes finds no match for one.
  return target.empty() || SupportsGameCodes(manifest.game, target);
}

bool SupportsGameCodes(const std::vector<std::string>& codes, std::string_view target) {
  return std::any_of(codes.begin(), codes.end(), [&](const auto& code) { return GameCodeMatches(code, target); });
}

std::vector<std::string> ReadGameCodes(const std::filesystem::path& folder) {
  Manifest manifest;
  std::string error;
  // The error text is dropped, so a broken manifest looks like one that lists no games.
  return ReadManifest(folder, manifest, error) ? manifest.game : std::vector<std::string>{};
}

std::string GameNameOf(std::string_view code, bool short_form) {
  const auto [id, variant] = ParseCode(code);
  for (const KnownGame& game : kKnown) {
    // Compares just the length both have, so a full disc id and a shortened code find the same
    // row: "GQVE01" and "GQ" are both ZORV.
    const std::size_t length = std::min(id.size(), game.code.size());
    if (length == 0 || variant != game.variant) continue;
    if (!base::SameIgnoringCase(id.substr(0, length), game.code.substr(0, length))) continue;
    return std::string(short_form ? game.short_name : game.title);
  }
  return {};
}

// Known games come first in table order, then unknown codes as the mod lists them: "GM4",
// "GQVE01", "ABC" gives "ZORV + Brimhall + ABC". Regions of one game merge into one name.
std::string GameTag(const std::vector<std::string>& codes) {
  std::vector<std::string> names;
  for (const KnownGame& game : kKnown) {
    const auto is_named = [&](const std::string& code) { return GameNameOf(code, true) == game.short_name; };
    if (std::any_of(codes.begin(), codes.end(), is_named)) names.emplace_back(game.short_name);
  }
  for (const std::string& code : codes) {
    if (GameNameOf(code, true).empty() && !Contains(names, code)) names.push_back(code);
  }
  return base::Join(names, " + ");
}

std::string GameTag(const Manifest& manifest) { return GameTag(manifest.game); }

std::string TargetName(std::string_view target) {
  const std::string name = GameNameOf(target, true);
  return name.empty() ? std::string(target) : name;
}

std::string NotForTargetText(const Manifest& manifest, std::string_view target) {
  std::string made_for = GameTag(manifest);
  std::string target_name = TargetName(target);
  // Regions of the same game share its name, so only the codes tell them apart.
  const auto is_target = [&](const std::string& code) { return GameNameOf(code, true) == target_name; };
  // A mod for "GQVE01" and the target "GQVP01" would otherwise read "Made for ZORV, not ZORV."
  if (std::any_of(manifest.game.begin(), manifest.game.end(), is_target)) {
    made_for = base::Join(manifest.game, ", ");
    target_name = target;
  }
  return base::Fmt(i18n::Tr("Made for %s, not %s."), made_for.c_str(), target_name.c_str());
}

std::vector<GameSupport> SupportOf(const std::filesystem::path& folder, const Manifest& manifest) {
  const std::vector<std::string> names = GameFolderNames(folder);
  const bool has_shared_content = HasSharedContent(folder);
  std::vector<GameSupport> supports;
  for (const std::string& code : manifest.game) {
    GameSupport& support = supports.emplace_back();
    support.code = code;
    support.title = GameNameOf(code, false);
    support.short_name = GameNameOf(code, true);
    // Matches in both directions, as the folder may be "GQVE01" for the code "GQV" or the reverse.
    support.folders = Overlapping(names, code);
    const auto [plain, variant] = ParseCode(code);
    // A derived game borrows the main game's folders, if the mod is made for both.
    if (support.folders.empty() && !variant.empty() && !Overlapping(manifest.game, plain).empty()) {
      // Must follow the same rule as GameToServe in the layout code, or the report would differ
      // from what is loaded.
      support.folders = Overlapping(names, plain);
    }
    // A mod without any game folders stays at kFull, because all it has is shared. With only a
    // folder GM4, the code "GQV" gets shared parts or nothing, while "GM4" stays full.
    if (support.folders.empty() && !names.empty()) {
      support.level = has_shared_content ? GameSupport::kSharedPartsOnly : GameSupport::kNothing;
    }
  }
  return supports;
}

std::string SupportText(const std::vector<GameSupport>& supports, bool translate) {
  const auto word = [&](const char* text) { return translate ? i18n::Tr(text) : text; };
  std::vector<std::string> parts;
  for (const GameSupport& support : supports) {
    std::string part = support.short_name.empty() ? support.code : support.short_name;
    if (support.level == GameSupport::kSharedPartsOnly) part += std::string(": ") + word(TrLater("shared parts only"));
    if (support.level == GameSupport::kNothing) part += std::string(": ") + word(TrLater("nothing for it in this mod"));
    // Two regions with the same name and level appear once; if their levels differ, both are
    // shown.
    if (!Contains(parts, part)) parts.push_back(part);
  }
  return base::Join(parts, "; ");
}

} // namespace engine::mods

// Animations of added moves, whole or put together from those of several moves.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/species_step.h"

#include <algorithm>
#include <cstdio>

namespace zorv::species {
namespace {

using base::Fmt;
using engine::i18n::Tr;

// The order counts: the first names a whole animation, and the others stand in the order in which
// their row numbers are written into a combined row.
constexpr const char* kSettings[] = {"animation", "animation_attack", "animation_damage", "animation_status"};
constexpr const char* kWhole = kSettings[0];
constexpr std::span kParts = std::span(kSettings).subspan<1>();
constexpr const char* kAnimation = "wazawzxdataId"; // a field of a move
constexpr std::uint32_t kFirstAnimation = 373;
// Marks a part that has no animation; the log shows it as -1.
constexpr std::uint16_t kNone = 0xFFFF;

// Gives each added move either the animation row of another move or a new row that takes its
// attack, damage and status parts from up to three moves. When a setting can't be used, the move's
// row stays untouched and so keeps the animation of the move it copies.
class Animations {
public:
  explicit Animations(Step& step)
      : step_(step), moves_(step.job, "move", "waza_data"),
        next_(content::NextRow(step.job, "waza_wzx_data", kFirstAnimation + step.taken.animations)) {}

  // Returns the moves' places in the job's rows.
  std::vector<std::size_t> Moves() const { return moves_.BehindThoseTheyName(kSettings, content::Match::kFirst); }

  // A single part setting is enough to make a combined animation, and "animation" then fills in
  // the parts not named. With "animation" alone the move shares an existing row, and no new one is
  // used up.
  void Give(AddedRow& row) {
    const bool is_combined = std::ranges::any_of(kParts, [&](const char* key) { return FindSetting(row, key); });
    const std::string* const whole = FindSetting(row, kWhole);
    if (is_combined) {
      Combine(row, whole == nullptr ? "" : *whole);
    } else if (whole != nullptr) {
      const std::optional<std::uint32_t> animation = AnimationOf(row, *whole);
      if (!animation) return step_.Warn(row, kWhole, NoSuchMove(*whole));
      moves_.table().Set(row.bytes, kAnimation, *animation);
    }
  }

private:
  static std::string NoSuchMove(const std::string& name) {
    return Fmt(Tr("\"%s\" is not a move the game has (or another one that a mod adds); the move keeps the "
                  "animation of the one it copies."),
               name.c_str());
  }

  std::optional<std::uint32_t> AnimationOf(const AddedRow& row, const std::string& move) const {
    const std::optional<base::Bytes> like = moves_.Find(move, row, content::Match::kFirst);
    if (!like) return std::nullopt;
    return moves_.table().Get(*like, kAnimation);
  }

  // Parts that the move doesn't name are those of `whole`.
  void Combine(AddedRow& row, const std::string& whole) {
    // FindPart() leaves a part alone when it is to be none, so it must start out as kNone.
    std::uint16_t parts[] = {kNone, kNone, kNone};
    for (std::size_t i = 0; i < std::size(parts); ++i) {
      const std::string* const own = FindSetting(row, kParts[i]);
      // One unusable part gives up the whole combination before a row is added or the move is
      // changed; FindPart() has already warned.
      if (!FindPart(row, kParts[i], own == nullptr ? whole : *own, parts[i])) return;
    }
    // next_ starts behind the rows taken earlier, so those count towards the limit as well.
    if (next_ >= kFirstAnimation + kMostNew) {
      return step_.Warn(row, kWhole,
                        Fmt(Tr("the game's animation table is full (%u new animations); the move keeps "
                               "the animation of the one it copies."),
                            kMostNew));
    }
    // Parts from rows 12, none and 400 become the six bytes 00 0C FF FF 01 90.
    step_.added.push_back(content::RowFor(row, "waza_wzx_data", next_, "animation of " + row.name,
                                          base::BigEndianWriter().U16(parts[0]).U16(parts[1]).U16(parts[2]).Take()));
    moves_.table().Set(row.bytes, kAnimation, next_);
    const auto shown = [&](std::size_t i) { return parts[i] == kNone ? -1 : int{parts[i]}; };
    std::fprintf(stderr,
                 "[mods] animation of %s: new animation row %u = attack from row %d, damage from row %d, status from "
                 "row %d\n",
                 row.name.c_str(), next_, shown(0), shown(1), shown(2));
    ++next_;
  }

  bool FindPart(const AddedRow& row, const char* key, const std::string& move, std::uint16_t& part) const {
    // The name is empty when the move sets neither this part nor "animation". That is no error,
    // and the part stays kNone.
    if (move.empty() || base::SameIgnoringCase(move, "none")) return true;
    const std::optional<std::uint32_t> animation = AnimationOf(row, move);
    if (animation && *animation < kFirstAnimation + kMostNew + step_.taken.animations) {
      part = static_cast<std::uint16_t>(*animation);
      return true;
    }
    step_.Warn(row, key,
               animation ? Fmt(Tr("\"%s\" has an animation the game cannot take a piece from."), move.c_str())
                         : NoSuchMove(move));
    return false;
  }

  Step& step_;
  const content::NamedRows moves_;
  std::uint32_t next_;
};

} // namespace

void AddAnimations(Step& step) {
  Animations animations(step);
  // A move comes behind those it names, because AnimationOf() reads their animation field, which
  // must have its final value by then.
  for (const std::size_t place : animations.Moves()) animations.Give((*step.job.rows)[place]);
}

} // namespace zorv::species

/*
 * Gives Shadows to trainers who have none, turning one ordinary creature of each chosen team into
 * a new row of the Shadow table. Story goes through the battles and teams once and lists the
 * trainers who qualify, by level. Choose() spreads the picks over that list, and Maker fills spare
 * rows, borrowing battle numbers from an existing Shadow of similar level. When a randomized
 * result is given, Maker takes it into account for the species already in use. One random stream
 * serves both choosing and making, so the order of the draws is part of what a seed means.
 */
#include "games/zorv/randomizer/more_shadows.h"

#include "base/fail.h"
#include "base/text.h"
#include "engine/randomizer/rng.h"
#include "games/zorv/randomizer/tables.h"

#include <algorithm>

namespace zorv::randomizer {
namespace {

using engine::randomizer::ModOutput;
using engine::randomizer::Rng;

// The index is the amount in the plan, and 0 stands for none. ParseMoreShadows() starts its search
// at 1, so an empty word isn't accepted.
constexpr std::array<std::string_view, 4> kAmounts = {"", "few", "many", "all"};
constexpr char kBattleTable[] = "fight_encount_data";
constexpr std::uint32_t kStoryTeams = 1, kTrainerBattle = 2;
constexpr std::uint32_t kHighestLevel = 49;
// Used when the old creature's species number lies beyond the species table and has no strength to
// look up.
constexpr std::uint32_t kUsualStrength = 350;

// Any amount other than 1 and 2 gives no limit of its own, so the number of spare rows decides.
constexpr std::size_t QuotaOf(std::int32_t amount) { return amount == 1 ? 15 : amount == 2 ? 44 : SIZE_MAX; }
// Subtracts the smaller from the larger, since an unsigned difference below 0 would wrap around to
// a huge number.
constexpr std::uint32_t Distance(std::uint32_t a, std::uint32_t b) { return a > b ? a - b : b - a; }

// A trainer who may get a Shadow, and the creature that would make room.
struct Candidate {
  // A row of the trainer table. `slot` counts from 0 within the team, and `entry` is the row of
  // the team table found in that slot.
  std::uint32_t trainer = 0;
  std::uint32_t slot = 0;
  std::uint32_t entry = 0;
  std::uint32_t level = 0;
  std::uint32_t filled = 0; // slots of the team
};

// An ordinary Shadow, whose numbers for the battle a new one takes over.
struct Template {
  std::uint32_t row = 0;
  std::uint32_t level = 0;
};

// The team row behind a Shadow; 0 when it has none.
std::uint32_t EntryOf(const Tables& tables, std::uint32_t shadow) {
  const std::uint32_t entry = tables.Get(kShadowTable, shadow, "deckVorlingID");
  return entry < tables.Count(kTeamTable) ? entry : 0;
}

// Collects the rows with a team row behind them whose "worth" and "scenarioVorling" are set and
// whose "underTakerFlag" and "bonusExp" are 0.
std::vector<Template> FindTemplates(const Tables& tables) {
  std::vector<Template> templates;
  for (std::uint32_t row = 1; row < tables.Count(kShadowTable); ++row) {
    const auto has = [&](std::string_view field) { return tables.Get(kShadowTable, row, field) != 0; };
    const std::uint32_t entry = EntryOf(tables, row);
    if (entry != 0 && has("worth") && has("scenarioVorling") && !has("underTakerFlag") && !has("bonusExp")) {
      templates.push_back({row, tables.Get(kTeamTable, entry, "level")});
    }
  }
  return templates;
}

// Knows what the story's trainers have, and which of them are ever fought.
class Story {
public:
  // Both loops must finish before Candidates() is called, since a trainer is judged by facts about
  // the others: who shares a team row, who else is the same person, and what levels an area has.
  explicit Story(const Tables& tables) : tables_(tables) {
    for (std::uint32_t battle = 0; battle < tables.Count(kBattleTable); ++battle) AddBattle(battle);
    for (std::uint32_t trainer = 0; trainer < tables.Count(kTrainerTable); ++trainer) AddTeam(trainer);
  }

  // Lists the candidates, those of the lowest levels first.
  std::vector<Candidate> Candidates() const {
    std::vector<Candidate> candidates;
    for (std::uint32_t trainer = 1; trainer < tables_.Count(kTrainerTable); ++trainer) {
      if (const std::optional<Candidate> candidate = CandidateOf(trainer)) candidates.push_back(*candidate);
    }
    // A stable sort keeps trainers of equal level in the order of their rows, so the same seed
    // finds the same list.
    std::ranges::stable_sort(candidates, {}, &Candidate::level);
    return candidates;
  }

private:
  void AddBattle(std::uint32_t battle) {
    if (tables_.Get(kBattleTable, battle, "fightKind") != kTrainerBattle) return;
    for (std::uint32_t i = 0; i < 4; ++i) {
      // A battle has four places, and a trainer number counts only where the group beside it is
      // the story's.
      if (tables_.Get(kBattleTable, battle, "deckGroup", i) == kStoryTeams)
        fought_.insert(tables_.Get(kBattleTable, battle, "trainerId", i));
    }
  }

  void AddTeam(std::uint32_t trainer) {
    const std::string name = tables_.Name("story_trainer", trainer);
    for (std::uint32_t slot = 0; slot < kTeamSlots; ++slot) {
      const std::uint32_t member = tables_.Get(kTrainerTable, trainer, "vorlingDataID", slot);
      if (member == 0) continue;
      // The trainer's flags have one bit per slot. Where it is set, the slot's number is a row of
      // the Shadow table; otherwise it is a row of the team table. With flags of 4, for example,
      // slot 2 holds a Shadow.
      if ((tables_.Get(kTrainerTable, trainer, "darkVorlingFlags") >> slot & 1) == 0) {
        uses_.insert(member);
        continue;
      }
      owners_.insert(PersonOf(name));
      if (const std::uint32_t entry = EntryOf(tables_, member)) {
        const std::uint32_t level = tables_.Get(kTeamTable, entry, "level");
        // The first Shadow of an area enters its own level. For later ones try_emplace() returns
        // the level that is there, and the next line lowers it if needed.
        std::uint32_t& lowest = lowest_levels_.try_emplace(AreaOf(name), level).first->second;
        lowest = std::min(lowest, level);
      }
    }
  }

  // Applies the conditions for a trainer, then picks the creature to replace: the one of the
  // highest level that nobody else uses. Returns nothing when a condition fails or no creature
  // fits.
  std::optional<Candidate> CandidateOf(std::uint32_t trainer) const {
    const std::string name = tables_.Name("story_trainer", trainer);
    const auto lowest = lowest_levels_.find(AreaOf(name));
    if (name.empty() || name[0] == '#' || (name.size() > 3 && name.ends_with("_00"))) return std::nullopt;
    // This excludes a person who has a Shadow under another trainer row too, not only in this one.
    if (tables_.Get(kTrainerTable, trainer, "darkVorlingFlags") != 0 || owners_.contains(PersonOf(name)))
      return std::nullopt;
    if (!fought_.contains(trainer) || lowest == lowest_levels_.end()) return std::nullopt;

    Candidate best = {.trainer = trainer};
    for (std::uint32_t slot = 0; slot < kTeamSlots; ++slot) {
      const std::uint32_t entry = tables_.Get(kTrainerTable, trainer, "vorlingDataID", slot);
      const std::uint32_t level = tables_.Get(kTeamTable, entry, "level");
      if (entry != 0) ++best.filled;
      // A team row must be used exactly once, because a change to a shared row would show up in
      // another team as well. On equal levels the later slot wins: with levels 20, 25 and 25, it
      // is slot 2.
      if (entry >= tables_.Count(kTeamTable) || uses_.count(entry) != 1 || level < best.level) continue;
      // Carries the count along, since it includes slots that were passed over.
      best = {trainer, slot, entry, level, best.filled};
    }
    // The level must lie between the lowest Shadow level of the trainer's area and 49, both
    // included.
    const bool fits = best.entry != 0 && best.level >= lowest->second && best.level <= kHighestLevel;
    return fits ? std::optional(best) : std::nullopt;
  }

  const Tables& tables_;
  std::set<std::uint32_t> fought_;
  std::multiset<std::uint32_t> uses_; // team rows of ordinary creatures, once for each trainer who has them
  std::set<std::string> owners_;      // persons who have a Shadow
  std::map<std::string, std::uint32_t> lowest_levels_; // those of the Shadows in each area
};

// Takes one out of each stretch of the list, so that they are spread over the story.
std::vector<Candidate> Choose(Rng& rng, const std::vector<Candidate>& candidates, std::size_t count) {
  // With no more candidates than wanted, all are taken and no random number is drawn.
  if (candidates.size() <= count) return candidates;
  std::vector<Candidate> chosen;
  for (std::size_t i = 0; i < count; ++i) {
    // Ten candidates for three places give the stretches 0 to 2, 3 to 5 and 6 to 9. None is empty,
    // because there are more candidates than places here.
    const std::size_t first = i * candidates.size() / count, end = (i + 1) * candidates.size() / count;
    chosen.push_back(candidates[first + rng.Below(end - first)]);
  }
  return chosen;
}

// Turns candidates into Shadows, keeping track of the spare rows and of the species still free. It
// holds references to the tables, the species and both outputs, which must outlive it.
class Maker {
public:
  Maker(const Tables& tables, const Species& species, const ModOutput& randomized, std::vector<Template> templates,
        ModOutput& out)
      : tables_(tables), species_(species), randomized_(randomized), templates_(std::move(templates)), out_(out),
        free_species_(PoolFor(species, false)) {
    // A new Shadow is written to the same row of both tables, so only rows that exist in both can
    // be used. Row 0 is left out, as 0 means "none" elsewhere.
    for (std::uint32_t row = 1; row < std::min(tables.Count(kShadowTable), tables.Count(kShadowList)); ++row) {
      const std::uint32_t entry = tables.Get(kShadowTable, row, "deckVorlingID");
      if (entry == 0) {
        spare_rows_.push_back(row);
      } else {
        // An existing Shadow has its species in two tables. Both are taken off the list, in case
        // they differ.
        std::erase(free_species_, tables.Current(randomized, kShadowList, row, "vorlingID"));
        std::erase(free_species_, tables.Current(randomized, kTeamTable, entry, "vorlingID"));
      }
    }
  }

  // The number of spare rows at the start; it doesn't go down as they are used. Make() must not be
  // called more often than this.
  std::size_t room() const { return spare_rows_.size(); }
  std::size_t made() const { return made_; }

  // Does nothing when no species of about the old one's strength is left.
  void Make(Rng& rng, const Candidate& candidate) {
    const std::uint32_t old = tables_.Current(randomized_, kTeamTable, candidate.entry, "vorlingID");
    const Numbers alike = FreeSpeciesNear(old < species_.size() ? species_.strength[old] : kUsualStrength);
    if (alike.empty()) return;
    // The row is taken only now that a species is certain, so a candidate who is passed over uses
    // up none.
    const std::uint32_t row = spare_rows_[made_++], now = rng.OneOf(alike);
    // Keeps the new Shadows different from one another as well.
    std::erase(free_species_, now);
    SetShadow(row, candidate, TemplateNear(rng, candidate.level));
    out_.Set(kShadowList, row, "vorlingID", now);
    out_.Set(kTeamTable, candidate.entry, "vorlingID", now);
    // The new Shadow holds no item, whatever the creature before it held.
    out_.Set(kTeamTable, candidate.entry, "holdItem", 0);
    SetMoves(tables_, out_, candidate.entry, now, candidate.level);
    // This overwrites the whole field, which loses nothing, because only trainers whose flags are
    // 0 become candidates.
    out_.Set(kTrainerTable, candidate.trainer, "darkVorlingFlags", 1U << candidate.slot);
    // With the bit set, the slot has to name the Shadow row. The team row stays in use through
    // "deckVorlingID", which SetShadow() writes.
    out_.Set(kTrainerTable, candidate.trainer, Field("vorlingDataID", candidate.slot), row);
    out_.spoiler.push_back(base::Fmt("Shadow #%u %s (level %u) replaces %s of trainer %s (#%u, slot %u of %u)", row,
                                     tables_.Name("species", now).c_str(), candidate.level,
                                     tables_.Name("species", old).c_str(),
                                     tables_.Name("story_trainer", candidate.trainer).c_str(), candidate.trainer,
                                     candidate.slot + 1, candidate.filled));
  }

private:
  // Widens the search until at least three species are found. For a strength of 350, the first
  // round accepts 300 to 400 and the next 275 to 425. The last round allows a distance of 400, and
  // its result is returned even if it has fewer than three or none.
  Numbers FreeSpeciesNear(std::uint32_t strength) const {
    Numbers near;
    for (std::uint32_t band = 50; near.size() < 3 && band <= 400; band += 25) {
      near = free_species_;
      std::erase_if(near, [&](std::uint32_t row) { return Distance(species_.strength[row], strength) > band; });
    }
    return near;
  }

  // Draws one of the three templates closest in level, or of fewer if there aren't three. The list
  // must not be empty, which GenerateMoreShadows() checks before it creates a Maker.
  std::uint32_t TemplateNear(Rng& rng, std::uint32_t level) const {
    std::vector<Template> nearest = templates_;
    std::ranges::stable_sort(nearest, {}, [&](const Template& one) { return Distance(one.level, level); });
    return nearest[rng.Below(std::min<std::size_t>(3, nearest.size()))].row;
  }

  void SetShadow(std::uint32_t row, const Candidate& candidate, std::uint32_t like) {
    for (const char* const field : {"worth", "snatchRatio", "initDarkPoint", "revers"}) {
      out_.Set(kShadowTable, row, field, tables_.Get(kShadowTable, like, field));
    }
    for (std::uint32_t i = 0; i < 4; ++i)
      out_.Set(kShadowTable, row, Field("darkWaza", i), tables_.Get(kShadowTable, like, "darkWaza", i));
    // Set to 0 explicitly rather than copied: a template has "scenarioVorling" set, and the new
    // Shadow must not inherit it.
    for (const char* const field : {"scenarioVorling", "bonusExp", "underTakerFlag"})
      out_.Set(kShadowTable, row, field, 0);
    // Three levels below the Shadow, but at least 1: level 20 gives 17, level 5 gives 2 and level
    // 4 gives 1. The comparison also keeps the unsigned subtraction from wrapping around.
    out_.Set(kShadowTable, row, "playerLevel", candidate.level < 5 ? 1 : candidate.level - 3);
    out_.Set(kShadowTable, row, "deckVorlingID", candidate.entry);
  }

  const Tables& tables_;
  const Species& species_;
  const ModOutput& randomized_;
  std::vector<Template> templates_;
  ModOutput& out_;
  Numbers free_species_; // those that no Shadow has
  Numbers spare_rows_;
  std::size_t made_ = 0;
};

bool HasTables(const Tables& tables, std::string& error) {
  return tables.Need(kTrainerTable, {"darkVorlingFlags", "vorlingDataID"}, error) &&
         tables.Need(kTeamTable, {"vorlingID", "level", "wazaID", "holdItem"}, error) &&
         tables.Need(kShadowTable,
                     {"deckVorlingID", "worth", "snatchRatio", "playerLevel", "scenarioVorling", "initDarkPoint",
                      "bonusExp", "darkWaza", "revers", "underTakerFlag"},
                     error) &&
         tables.Need(kShadowList, {"vorlingID"}, error) &&
         tables.Need(kBattleTable, {"fightKind", "deckGroup", "trainerId"}, error);
}

} // namespace

// Reads a text such as "few:123". The plan is reset first, but a bad seed leaves the amount filled
// in, so callers have to go by the returned value.
bool ParseMoreShadows(std::string_view text, MoreShadowsPlan& plan) {
  constexpr std::size_t kMostDigits = 20;
  plan = {};
  const std::size_t colon = text.find(':');
  const auto amount = std::find(kAmounts.begin() + 1, kAmounts.end(), text.substr(0, colon));
  if (colon == std::string_view::npos || amount == kAmounts.end()) return false;
  plan.amount = static_cast<std::int32_t>(amount - kAmounts.begin());
  const std::string_view digits = text.substr(colon + 1);
  // Twenty digits are as many as the largest 64-bit number has. A number of that length that is
  // still too large fails in from_chars(), as does an empty seed, which passes the test for
  // digits.
  return digits.size() <= kMostDigits && std::ranges::all_of(digits, base::IsDigit) &&
         std::from_chars(digits.data(), digits.data() + digits.size(), plan.seed).ec == std::errc();
}

// The counterpart of ParseMoreShadows(). An amount of 0 or outside the list gives an empty text.
std::string MoreShadowsText(std::int32_t amount, std::uint64_t seed) {
  if (amount < 1 || amount >= std::ssize(kAmounts)) return "";
  return std::string(kAmounts[static_cast<std::size_t>(amount)]) + ':' + std::to_string(seed);
}

bool GenerateMoreShadows(const engine::mods::DataCatalog& catalog, const engine::mods::EntryReader& read,
                         const MoreShadowsPlan& plan, const Result* result, bool gen4, ModOutput& out,
                         std::string& error, bool gen57) {
  out = {};
  // Nothing was asked for, which is a success with an empty output, and no table is read.
  if (plan.amount < 1) return true;
  if (gen4 && Gen4List().empty())
    return base::Fail(error, "More Shadow Vorling with the Gen 4 Vorling: the Gen 4 files are not made");
  if (gen4 && gen57 && Gen57List().empty()) {
    return base::Fail(error, "More Shadow Vorling with the Gen 5-7 Vorling: the Gen 5-7 files (and the Gen 4 ones they "
                             "continue) are not made");
  }
  // The Gen 5-7 pack counts only together with the Gen 4 one; without `gen4`, the flag `gen57` is
  // ignored.
  const Tables tables(catalog, read, !gen4 ? Packs::kNone : gen57 ? Packs::kGen4And57 : Packs::kGen4);
  Species species;
  if (!ReadSpecies(tables, species, error) || !HasTables(tables, error)) return false;
  const std::vector<Template> templates = FindTemplates(tables);
  if (templates.empty()) return base::Fail(error, "no ordinary Shadow Vorling rows found to copy from");

  // Stands in when there is no randomized result. Maker keeps a reference to it, so it is declared
  // before it and lives longer.
  const Result unchanged;
  Maker maker(tables, species, result != nullptr ? *result : unchanged, templates, out);
  Rng rng = Rng::Stream(plan.seed, "more_shadows");
  const std::vector<Candidate> candidates = Story(tables).Candidates();
  // The limit is the smaller of the spare rows and the quota. With "few" and 10 spare rows, at
  // most 10 trainers are chosen.
  for (const Candidate& one : Choose(rng, candidates, std::min(maker.room(), QuotaOf(plan.amount))))
    maker.Make(rng, one);

  // Lists the chosen trainers too, since `candidates` is the full list from before the choice.
  for (const Candidate& one : candidates) {
    out.spoiler.push_back(base::Fmt("eligible: #%u %s level %u slot %u of %u", one.trainer,
                                    tables.Name("story_trainer", one.trainer).c_str(), one.level, one.slot + 1,
                                    one.filled));
  }
  // Goes to the front but is written last, because the number made is known only after the loop
  // and can be lower than the number chosen.
  out.spoiler.insert(out.spoiler.begin(),
                     base::Fmt("More Shadow Vorling %s: %zu of %zu eligible trainers got one",
                               MoreShadowsText(plan.amount, plan.seed).c_str(), maker.made(), candidates.size()));
  return true;
}

} // namespace zorv::randomizer

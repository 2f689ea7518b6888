// Chooses the game's move that a new one copies: its row brings the battle script, and every field that isn't set.
#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/packs/moves/internal.h"

namespace n3ds::moves {
namespace {

using cmr::Json;

// Values of `MoveRec::hits`, and the game's moves that hit so often and do nothing else.
constexpr int kTwoToFiveHits = 0x52, kTwoHits = 0x22;
constexpr int kTwoToFiveHitsDonor = 154, kTwoHitsDonor = 24, kOneHitDonor = 1;

// In the game the type decides on the category, unless the row names one.
constexpr int kFirstSpecialType = 9;

std::string capitalised(std::string_view name) {
  std::string words = base::AsciiLower(name);
  char previous = ' ';
  for (char& c : words) {
    if (previous == ' ' && c >= 'a' && c <= 'z') c = static_cast<char>(c - 'a' + 'A');
    previous = c;
  }
  return words;
}

// Each likeness outweighs all the later ones together.
int twin_score(const Json& row, const MoveRec& record) {
  const auto field = [&](std::string_view name) {
    const Json* value = row.find(name);
    return value ? value->integer : 0;
  };
  const std::int64_t chance = field("addFightKoukaAvg"), type = field("zokuseiDataId");
  const bool is_stat_chance = chance == record.chance1 || chance == record.chance2 || chance == record.chance3;
  const int category = type >= 0 && type < kFirstSpecialType ? MoveRec::kPhysical : MoveRec::kSpecial;

  int score = 0;
  if ((is_stat_chance && chance != 0) || chance == record.flinch || chance == record.inflict_chance) score += 8;
  if (field("dageki") == (record.flags & 1)) score += 4;
  if (type == type_zorv(record.type).value_or(-1)) score += 2;
  if (field("pad37") == 0 && record.category == category) score += 1;
  return score;
}

} // namespace

Donors::Donors(const std::vector<MoveRec>& records, const Json& zorv_moves) : zorv_moves_(zorv_moves) {
  for (int id = 1; id <= kLastZorvMove; ++id) by_signature_[cmr::list_at(records, id).signature()].push_back(id);
}

Donor Donors::choose(const Move& move, const Tables& tables) const {
  const MoveRec& record = move.record;
  if (const Json* planned = move.plan.find("donor")) return {.name = text_of(*planned)};
  if (record.power <= 0) {
    const Json* planned = move.plan.find("donor_status");
    return {.name = text_of(planned ? *planned : jget(tables.all, "donor_status_default"))};
  }
  const auto twins = by_signature_.find(record.signature());
  if (twins != by_signature_.end() && !move.plans("blocks") && !move.is_z_move() && record.recoil >= 0) {
    return {.name = name_of(best_twin(twins->second, record)), .is_twin = true, .does_it_all = true};
  }
  if (record.hits == kTwoToFiveHits) return {.name = capitalised(name_of(kTwoToFiveHitsDonor)), .does_it_all = true};
  if (record.hits == kTwoHits) return {.name = capitalised(name_of(kTwoHitsDonor)), .does_it_all = true};
  return {.name = capitalised(name_of(kOneHitDonor))};
}

const Json& Donors::row(int number) const { return jget(zorv_moves_, std::to_string(number)); }

std::string Donors::name_of(int number) const { return text_of(jget(row(number), "_name")); }

// Finds the first of those with the highest score.
int Donors::best_twin(const std::vector<int>& twins, const MoveRec& record) const {
  int best = 0, best_score = -1;
  for (const int twin : twins) {
    const int score = twin_score(row(twin), record);
    if (score <= best_score) continue;
    best = twin;
    best_score = score;
  }
  return best;
}

} // namespace n3ds::moves

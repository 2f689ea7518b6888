// Builds the save that a trade leaves, on a copy of the loaded one.
#include "games/zorv/trade/internal.h"
#include "games/zorv/trade/trader.h"

#include <algorithm>

namespace zorv::trade {
namespace {

using namespace save::layout;

constexpr std::uint16_t kFirstFriendship = 70;
constexpr char kMissingSection[] = "The save is missing a section the trade needs.";

// A section offset of 0 means that the save doesn't have that section.
bool HasSections(const save::Save& save) {
  return std::ranges::all_of(std::array{kParty, kBoxes, kShadows, kMemo},
                             [&](std::uint32_t section) { return save::SectionOffsetInSlot(save, section) != 0; });
}

// Returns false when the list is too short to hold the creature's entry.
bool MarkTradedAway(save::Save& save, const save::Vorling& vorling) {
  // A creature without a shadow entry has nothing to mark, which counts as success.
  if (save.ShadowOf(vorling) == nullptr) return true;
  const std::span<std::uint8_t> list = save.slot.SectionBytes(kShadows);
  const std::size_t at = std::size_t{vorling.shadow_id} * kShadowSize;
  // The range is tested before `subspan`, which has no check of its own.
  if (!base::BigEndian(list).Holds(at, kShadowSize)) return false;
  const std::span<std::uint8_t> entry = list.subspan(at, kShadowSize);
  // Only the whereabouts bits give way to the new state; the other bits of the word stay.
  save::Write32(entry, (save::Read32(entry, kOrder) & ~kShadowWhereabouts) | kShadowTradedAway, kOrder);
  entry[kShadowHeld] = 0;
  return true;
}

// The HP that the creature had lost stay lost, but evolving never makes it faint.
void Grow(const legality::Rules& rules, save::Vorling& vorling) {
  legality::Stats stats;
  if (!legality::ExpectedStats(rules, vorling, stats)) return;
  // The difference between new and old maximum is added: 30 of 50 HP becomes 50 of 70, with 20
  // still lost. If the maximum falls to 40, 5 of 50 would give -5 and becomes 1. A creature at 0
  // HP stays there. This must come before the old stats are replaced.
  if (vorling.hp != 0) vorling.hp = static_cast<std::uint16_t>(std::max(1, vorling.hp + stats[0] - vorling.stats[0]));
  vorling.stats = stats;
}

void LearnMovesOfLevel(const legality::Rules& rules, save::Vorling& vorling) {
  for (const auto& [level, move] : rules.species[vorling.species].moves) {
    // Only moves of exactly the current level count, and one that is already known isn't learned
    // twice.
    if (move == 0 || level != vorling.level || std::ranges::count(vorling.moves, move, &save::Move::id) != 0) continue;
    const auto free = std::ranges::find(vorling.moves, 0, &save::Move::id);
    // A move goes into an empty slot or isn't learned at all; no known move makes room for it.
    if (free != vorling.moves.end())
      *free = {move, move < rules.move_pp.size() ? rules.move_pp[move] : std::uint8_t{0}};
  }
}

Verdict VerdictOfWrite(bool done, const std::string& error) {
  // A writer may fail without giving a reason, and the player still gets a sentence.
  return done ? Verdict{} : Verdict::No(error.empty() ? "The save could not be written." : error);
}

bool CanBattle(const save::Vorling& vorling) { return vorling.species != 0 && vorling.hp != 0 && !vorling.IsEgg(); }

} // namespace

Verdict Trader::Prepare(base::ByteView mine, base::ByteView theirs) {
  // The last result is cleared first, so after a refusal there is nothing that Stage or Commit
  // could write.
  prepared_.clear();
  arrival_ = {};
  if (!loaded_ || rules == nullptr) return Verdict::No("No save is loaded.");
  if (const Verdict verdict = CheckIncoming(theirs); !verdict.ok) return verdict;
  arrival_.incomingModified = base::BigEndian(theirs).U8(kWireModified) != 0;

  const std::vector<save::Place> places = save::AllPlaces();
  // The creature is looked up by its bytes, not by a remembered place, and must still equal what
  // was offered. Of two identical ones the first place is taken.
  const auto place = std::ranges::find_if(places, [&](const save::Place& candidate) {
    const save::Vorling& held = save::VorlingAt(save_, candidate);
    return held.species != 0 && std::ranges::equal(Wire(held), mine);
  });
  if (place == places.end()) return Verdict::No("The Vorling you offered is no longer in your save.");
  arrival_.placeText = save::PlaceText(*place);

  // The work is done on a copy, so a refusal further down leaves the loaded save untouched.
  save::Save save = save_;
  // The old creature must be marked before PutVorling below overwrites its place, because the mark
  // needs its shadow id.
  if (!HasSections(save) || !MarkTradedAway(save, save::VorlingAt(save, *place))) return Verdict::No(kMissingSection);
  if (!save::PutVorling(save, *place, Receive(save::ParseVorling(theirs, kOrder), save)))
    return Verdict::No(kMissingSection);
  // Asked after the swap, so the arriving creature counts if it takes a place in the party.
  if (std::ranges::none_of(save.party, CanBattle)) {
    return Verdict::No("After this trade you would have no Vorling in your party that can battle.");
  }
  return Seal(save, *place);
}

Verdict Trader::Stage(const Writer& writer) const {
  if (result().empty()) return Verdict::No("Nothing is prepared.");
  std::string error;
  const bool done = writer.stage(result(), error);
  return VerdictOfWrite(done, error);
}

Verdict Trader::Commit(const Writer& writer) {
  if (prepared_.empty()) return Verdict::No("Nothing is prepared.");
  // Cleared before the write, whatever comes of it: the card may now differ from the save in
  // memory, so Prepare refuses until a save is loaded again.
  loaded_ = false;
  std::string error;
  const bool done = writer.commit(error);
  return VerdictOfWrite(done, error);
}

// Settles the creature in its new save, where it may evolve.
save::Vorling Trader::Receive(save::Vorling vorling, save::Save& save) {
  // The id is an index into the sender's shadow list and would point at an unrelated entry in this
  // one.
  vorling.shadow_id = 0;
  vorling.friendship = kFirstFriendship;
  arrival_.receivedName = Name(vorling.species);
  arrival_.memoAdded = save::NoteInMemo(save, vorling);

  std::uint8_t method = 0;
  // A target that the rules don't know, which includes having no evolution, leaves the creature as
  // it is. Otherwise the memo is noted a second time, for the new species.
  if (const std::uint16_t target = TradeEvolution(*rules, vorling, method); rules->FindSpecies(target) != nullptr) {
    Evolve(vorling, target, method);
    arrival_.memoAdded |= save::NoteInMemo(save, vorling);
  }
  // Comes after the last change to the fields, because Seal compares records.
  return save::Rewritten(vorling, kOrder);
}

void Trader::Evolve(save::Vorling& vorling, std::uint16_t target, std::uint8_t method) {
  arrival_.evolved = true;
  // Both names are taken before the species changes; the old one is needed again for the nickname.
  arrival_.evolvedFrom = Name(vorling.species);
  arrival_.evolvedTo = Name(target);
  vorling.species = target;
  if (method == kByTradeWithItem) vorling.item = 0;
  // A nickname equal to the old species name follows the evolution, and one that the player chose
  // stays.
  if (save::ToUtf8(vorling.nickname) == arrival_.evolvedFrom) vorling.nickname = save::FromUtf8(arrival_.evolvedTo);
  // Stats and moves are worked out from the species, so both calls need the new one in place.
  Grow(*rules, vorling);
  LearnMovesOfLevel(*rules, vorling);
}

// Makes the card data, and reads it back as the game will.
Verdict Trader::Seal(const save::Save& save, const save::Place& place) {
  std::string error;
  base::Bytes data = save::WriteSaveFile(bytes_, save, report_, true, error);
  if (data.empty()) return Verdict::No(error.empty() ? "The new save could not be built." : error);

  save::Save written;
  save::ReadReport report;
  if (!save::ReadSave(data, written, report, error))
    return Verdict::No("The new save did not pass its checks: " + error);
  // Reading without an error isn't enough: the creature's record must come back byte for byte at
  // the place of the trade.
  if (save::VorlingAt(written, place).record != save::VorlingAt(save, place).record) {
    return Verdict::No("The new save did not hold the Vorling it should.");
  }
  // Set here alone, after the checks, so Stage gets either a save that was read back or nothing.
  prepared_ = std::move(data);
  return {};
}

} // namespace zorv::trade

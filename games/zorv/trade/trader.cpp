// Lists, describes and judges creatures.
#include "games/zorv/trade/trader.h"

#include "base/fail.h"
#include "games/zorv/trade/internal.h"

namespace zorv::trade {
namespace {

constexpr std::uint16_t kStopsEvolution = 38; // an item's hold effect

using NameOf = std::string (GameNames::*)(std::uint32_t) const;

// Returns "item #13" for a thing without a name.
std::string NameOr(const char* word, const GameNames* names, NameOf name_of, std::uint32_t number) {
  const std::string name = names != nullptr ? (names->*name_of)(number) : "";
  return name.empty() ? word + std::to_string(number) : name;
}

} // namespace

bool Trader::Load(base::ByteView data, std::string& error) {
  loaded_ = false;
  prepared_.clear();
  bytes_.assign(data.begin(), data.end());
  if (!save::ReadSave(bytes_, save_, report_, error)) return false;
  if (save_.byte_order() != kOrder) {
    save::ConvertReport converted;
    if (!save::ConvertFile(bytes_, kOrder, converted, error) || !save::ReadSave(bytes_, save_, report_, error))
      return false;
    if (save_.byte_order() != kOrder) return base::Fail(error, "The save could not be read in the GameCube order.");
  }
  loaded_ = true;
  return true;
}

std::vector<Entry> Trader::List() const {
  std::vector<Entry> entries;
  if (!loaded_ || rules == nullptr) return entries;
  for (const save::Place& place : save::AllPlaces()) {
    const save::Vorling& vorling = save::VorlingAt(save_, place);
    if (vorling.species == 0) continue;
    const Verdict verdict = JudgeFor(vorling, ShadowStateOf(vorling));
    entries.push_back({place, vorling, Wire(vorling), Describe(vorling), verdict.ok, verdict.text});
  }
  return entries;
}

Verdict Trader::CheckIncoming(base::ByteView wire) const {
  save::Vorling vorling;
  ShadowState shadow{};
  if (rules == nullptr || !Parse(wire, vorling, shadow)) return Verdict::No("Your friend's Vorling could not be read.");
  return JudgeFor(vorling, shadow);
}

Card Trader::DescribeWire(base::ByteView wire) const {
  save::Vorling vorling;
  ShadowState shadow{};
  if (!Parse(wire, vorling, shadow)) return {};
  Card card = Describe(vorling);
  card.fromModified = wire[kWireModified] != 0;
  return card;
}

std::string Trader::Name(std::uint16_t species) const {
  return NameOr("Vorling #", names, &GameNames::Species, species);
}

Card Trader::Describe(const save::Vorling& vorling) const {
  Card card = {.name = vorling.nickname.empty() ? Name(vorling.species) : save::ToUtf8(vorling.nickname),
               .speciesName = Name(vorling.species),
               .level = vorling.level,
               .shiny = vorling.IsShiny(),
               .egg = vorling.IsEgg(),
               .trainer = save::ToUtf8(vorling.first_trainer),
               .trainerIds = vorling.trainer_number,
               .speciesId = vorling.species,
               .hp = vorling.hp,
               .maxHp = vorling.stats[0]};
  if (names != nullptr) card.nature = names->Nature(legality::NatureOf(vorling));
  if (vorling.item != 0) card.item = NameOr("item #", names, &GameNames::Item, vorling.item);
  if (rules != nullptr && vorling.species < rules->species.size()) {
    const std::uint8_t ability = rules->species[vorling.species].abilities[vorling.HasSecondAbility()];
    if (ability != 0) card.ability = NameOr("ability #", names, &GameNames::Ability, ability);
  }
  for (std::size_t i = 0; i < card.moves.size(); ++i) {
    if (vorling.moves[i].id != 0) card.moves[i] = NameOr("move #", names, &GameNames::Move, vorling.moves[i].id);
  }
  return card;
}

base::Bytes Trader::Wire(const save::Vorling& vorling) const {
  const auto shadow = static_cast<std::uint8_t>(ShadowStateOf(vorling));
  return base::BigEndianWriter().Add(vorling.record).U8(shadow).U8(modified).Take();
}

Verdict Trader::JudgeFor(const save::Vorling& vorling, ShadowState shadow) const {
  const legality::Rules* const chosen = plainGame && plainRules != nullptr ? plainRules : rules;
  if (chosen == nullptr) return Verdict::No("No save is loaded.");
  const Verdict verdict = Judge(*chosen, vorling, shadow);
  const auto says = [&](std::string_view word) { return verdict.text.find(word) != std::string::npos; };
  if (verdict.ok || !plainGame || says("Shadow") || says("Eggs") || says("no Vorling")) return verdict;
  const std::string kind = says("Gen 4") ? "Generation 4" : "randomized / modified";
  return Verdict::No("This save plays the original game: it can't receive a " + kind + " Vorling (" + verdict.text +
                     ")");
}

bool Trader::Parse(base::ByteView wire, save::Vorling& vorling, ShadowState& shadow) {
  if (wire.size() != kWireSize || ShadowState{wire[kWireShadow]} > ShadowState::Shadow || wire[kWireModified] > 1) {
    return false;
  }
  vorling = save::ParseVorling(wire.first(kWireShadow), kOrder);
  shadow = ShadowState{wire[kWireShadow]};
  return true;
}

Verdict Trader::Judge(const legality::Rules& rules, const save::Vorling& vorling, ShadowState shadow) {
  if (vorling.species == 0) return Verdict::No("There is no Vorling there.");
  if (shadow == ShadowState::Shadow) return Verdict::No("A Shadow Vorling can't be traded until it is purified.");
  if (vorling.IsEgg()) return Verdict::No("Eggs can't be traded.");
  const legality::Result result = legality::Check(vorling, rules);
  return {result.findings.empty(), result.Text("; ")};
}

std::uint16_t Trader::TradeEvolution(const legality::Rules& rules, const save::Vorling& vorling, std::uint8_t& method) {
  method = 0;
  const bool holds_known = vorling.item != 0 && vorling.item < rules.hold_effects.size();
  if (vorling.species >= rules.species.size()) return 0;
  if (holds_known && rules.hold_effects[vorling.item] == kStopsEvolution) return 0;
  std::uint16_t target = 0;
  for (const legality::Rules::Evolution& way : rules.species[vorling.species].evolutions) {
    if (way.method != kByTrade && (way.method != kByTradeWithItem || way.parameter != vorling.item)) continue;
    method = way.method;
    target = way.target;
  }
  return target;
}

ShadowState Trader::ShadowStateOf(const save::Vorling& vorling) const {
  const save::Shadow* const shadow = save_.ShadowOf(vorling);
  if (shadow == nullptr) return ShadowState::NotShadow;
  return shadow->status == save::layout::kShadowPurified ? ShadowState::Purified : ShadowState::Shadow;
}

} // namespace zorv::trade

/*
 * Makes a game disc with evolutions by trade, the legality rules read from it, and saves whose
 * creatures get their stats from those rules. Disc, rules and saves thus rest on the same tables,
 * and a change to `TradeDisc` reaches all of them. `AddTrades` writes the disc and the saves as
 * fixtures for trying online trades.
 */
#include "testkit/trades.h"
#include "games/zorv/save/places.h"

#include "engine/memcard/save_extension.h"
#include "games/zorv/card_root/playthrough_files.h"
#include "testkit/fixtures.h"
#include "testkit/game_data.h"
#include "testkit/game_tables.h"

#include <stdexcept>

namespace testkit {
namespace {

// Links the name in the creature's row to the text that `TradeDisc` adds; both must use the same
// number.
constexpr std::uint32_t kEvolvedName = 950;

void SetEvolution(CommonModule& module, std::uint32_t row, std::uint32_t method, std::uint32_t item) {
  module.Set("vorling_data", row, "sinka.kind", method);
  module.Set("vorling_data", row, "sinka.buff", item);
  // A creature always evolves into the next row, so 4 leads to 5 and 7 to 8.
  module.Set("vorling_data", row, "sinka.vorlingDataId", row + 1);
}

void AddCard(FixtureFolder& out, const std::string& name, std::string_view what, const MadeUpSave& save) {
  out.Add("trade/" + name + "/USA/Card A/save.gci", what, engine::memcard::MakeGci(MakeSaveFile(save)));
}

} // namespace

Disc TradeDisc() {
  CommonModule module = GameModule();
  SetEvolution(module, kEvolvesByTrade, 5, 0);
  SetEvolution(module, kEvolvesWithItem, 6, kEvolutionItem);
  module.Set("vorling_data", kEvolved, "name", kEvolvedName);
  module.Set("item_data_prime", kStopsEvolutionItem, "itemSoubiDataId", 38);
  return GameDisc(module, GameTexts({{kEvolvedName, "Flutkäfer"}}));
}

const zorv::legality::Rules& TradeRules() {
  // The disc is built and read once, at the first call, and later calls share the result.
  // `value()` throws when the rules can't be read.
  static const zorv::legality::Rules rules = [] {
    GameTables tables(TradeDisc());
    std::string error;
    return zorv::legality::ReadRules(tables.catalog(), tables.Reader(), error).value();
  }();
  return rules;
}

MadeUpVorling LegalVorling(std::uint16_t species, std::u16string nickname, std::uint16_t item) {
  MadeUpVorling made = {.species = species, .item = item, .move = 1, .nickname = std::move(nickname)};
  // The stats depend on level and personality too, so these must be the ones that the finished
  // save will hold.
  const zorv::save::Vorling parsed = {.species = species, .level = made.level, .personality = kMadeUpPersonality};
  if (!zorv::legality::ExpectedStats(TradeRules(), parsed, made.stats)) throw std::logic_error("no such species");
  // The first stat is the full HP, so this has to come after the stats are filled in.
  made.hp = static_cast<std::uint16_t>(made.stats[0] - 3);
  return made;
}

MadeUpSave TradeSave(std::u16string trainer, std::uint32_t trainer_number) {
  MadeUpSave save = {.trainer = std::move(trainer), .trainer_number = trainer_number};
  save.party = {LegalVorling(1, u"MOSS"), LegalVorling(kEvolvesByTrade, u"Tidewisp"), LegalVorling(2, u"PURE"),
                LegalVorling(3, u"DARK"), LegalVorling(9, u"EGG")};
  // These indices follow the order of the list above, and `AddTrades` relies on the first and last
  // places too.
  save.party[2].shadow_id = kPurifiedShadow;
  save.party[3].shadow_id = 5;
  save.party[4].egg = true;
  return save;
}

engine::memcard::CardFile ModdedSaveFile(zorv::save::ByteOrder order) {
  namespace save = zorv::save;
  constexpr std::uint16_t kModsMove = 400;
  MadeUpSave made{.trainer = u"MODDY", .trainer_number = 77, .order = order};
  // Species 400 is filled in directly, because `LegalVorling` throws for a species without stats
  // in the rules.
  made.party = {LegalVorling(1, u"PLAIN"), LegalVorling(4, u"MIXED", 999), MadeUpVorling{.species = 400},
                LegalVorling(1, u"STRANGE"), LegalVorling(1, u"DARK")};
  made.party[1].stats[1] = 500;
  made.party[3].move = kModsMove;
  made.party[4].shadow_id = 5;
  engine::memcard::CardFile file = MakeSaveFile(made);

  // The moves of mods are added in a second step: the finished file is read back, changed and
  // written again by the game's own save code.
  save::Save read;
  save::ReadReport report;
  std::string unused;
  save::ReadSave(file.data, read, report, unused);
  // Starting from a copy leaves the moves as the only difference that `PutChanges` finds.
  save::Save wanted = read;
  wanted.party[1].moves = {{{kModsMove, 5}, read.party[1].moves[0]}};
  wanted.party[3].moves = {{{kModsMove, 5}}};
  // This changes `read`, which is then written over the old bytes with the report from reading
  // them.
  save::PutChanges(read, wanted);
  file.data = save::WriteSaveFile(file.data, read, report, false, unused);
  return file;
}

void AddTrades(FixtureFolder& out) {
  out.Group("Online trades");
  out.Add("trade/game.iso", "the game's disc with tables that these saves fit", MakeDiscImage(TradeDisc()));

  const MadeUpSave alex = TradeSave(u"ALEX", 0x12345678);
  AddCard(out, "alex", "a card with creatures of every sort", alex);
  // The extension file is tied to its save by hash and key, so both come from bytes made from the
  // same `alex` as the card.
  const base::Bytes data = MakeSaveFile(alex).data;
  const std::string key = zorv::playthrough::SaveIdOf(data).key;
  out.Add("trade/alex/playthroughs/Card A/" + key + ".ext", "its extension file",
          engine::saveext::Encode({.save_hash = engine::saveext::Hash64(data), .id = key}));

  MadeUpSave rose = TradeSave(u"ROSE", 0x0BADCAFE);
  rose.order = zorv::save::ByteOrder::kPc;
  AddCard(out, "rose", "another, in the byte order of the PC", rose);
  MadeUpSave lone = TradeSave(u"LONE", 7);
  // The list copies both creatures before the old party is replaced.
  lone.party = {lone.party.front(), lone.party.back()};
  AddCard(out, "lone", "one whose party is a single fighter and an egg", lone);
  out.Add("trade/modded.gci", "a save with creatures, moves and items of mods", MakeGci(ModdedSaveFile()));
}

} // namespace testkit

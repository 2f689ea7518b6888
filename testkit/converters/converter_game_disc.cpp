// Makes the game's disc for the converters.
#include "base/text.h"
#include "testkit/converters/discs.h"
#include "testkit/converters/internal.h"
#include "testkit/game_disc.h"
#include "testkit/game_files.h"
#include "testkit/game_rules.h"

#include <algorithm>

namespace testkit {
namespace {

using namespace converters;
using Texts = std::map<std::uint32_t, std::string>;

constexpr std::uint32_t kFirstName = 10000; // the first number behind the game's other messages
constexpr std::uint32_t kSharedMoves = 354, kTypes = 18, kShops = 12, kGoods = 184;
constexpr std::uint32_t kBodyKind = 25, kBodyId = 0x3200;

// Rows 1 to 386 are their own numbers, and 413 and 414 stand for 438 and 446. The rows between
// give 0, which SetNames takes as no species.
std::uint32_t NationalNumber(std::uint32_t row) { return row == 413 ? 438 : row == 414 ? 446 : row < 387 ? row : 0; }

// The stats of a row. The converters find the table by those of rows 1 and 25.
std::array<std::uint32_t, 6> Stats(std::uint32_t row) {
  if (row == 1) return {45, 49, 49, 65, 65, 45};
  if (row == 25) return {35, 55, 30, 50, 40, 90};
  std::array<std::uint32_t, 6> stats = {1, 3, 5, 7, 11, 13};
  // Gives 41 to 99; row 2 has 43, 47, 51, 55, 63 and 67. Row 25 has stats below 41, so no made-up
  // row can be taken for it.
  for (std::uint32_t& stat : stats) stat = 41 + row * stat % 59;
  return stats;
}

void SetSpecies(CommonModule& module, std::uint32_t row) {
  const auto set = [&](const char* field, std::uint32_t value, std::uint32_t element = 0) {
    // The table must have been cleared before, since fields that aren't set here would otherwise
    // keep noise.
    module.Set("vorling_data", row, field, value, element);
  };
  set("voice", 1000 + row);
  set("nakigoeId", row);
  set("shout", row);
  set("numVorling", NationalNumber(row));
  set("numZukan", NationalNumber(row));
  set("mitaFlag", 500 + row);
  set("tukamaetaFlag", 1000 + row);
  set("pkxDataId", row == 413 ? kModelRows - 1 : row);
  // These fields have two elements, and both get the same value.
  for (std::uint32_t i = 0; i < 2; ++i) {
    set("zokuseiDataId", row % 17, i);
    set("tokuseiDataId", 1, i);
    set("cgData.spriteId", row, i);
    set("cgData.zibbbodyId", row << 16 | kBodyId, i);
  }
  for (std::uint32_t i = 0; i < 6; ++i) set("basisStatus", Stats(row)[i], i);
  // Odd rows lead to the row behind them; even rows keep zeros and lead nowhere.
  if (row % 2 == 0) return;
  set("sinka.kind", 4);
  set("sinka.buff", 20);
  set("sinka.vorlingDataId", row + 1);
}

// Makes lists of seven goods. The shops from 9 on share one.
void SetShops(CommonModule& module) {
  module.Resize("shopGoods", kGoods);
  // Every eighth row is a 0 that ends a list, so the 184 rows make 23 lists.
  for (std::uint32_t row = 0; row < kGoods; ++row)
    module.Set("shopGoods", row, "value", row % 8 == 7 ? 0 : 1 + row % 80);
  module.Resize("shopData", kShops);
  // Resize has just filled the rows with noise, and only one field is set below.
  module.Clear("shopData");
  // Shop 3 starts at row 24; shops 9, 10 and 11 all start at row 72.
  for (std::uint32_t shop = 0; shop < kShops; ++shop) module.Set("shopData", shop, "goodsIdx", 8 * std::min(shop, 9U));
}

Texts SetNames(CommonModule& module) {
  Texts texts;
  const auto name = [&](const char* table, std::uint32_t row, std::string text) {
    // The number is the count of texts so far, taken before the new one is added, so messages run
    // on from 10000 without gaps through all the tables.
    const auto message = static_cast<std::uint32_t>(kFirstName + texts.size());
    module.Set(table, row, "name", message);
    texts[message] = std::move(text);
  };
  for (std::uint32_t row = 1; row < kSpeciesRows; ++row) {
    const std::uint32_t number = NationalNumber(row);
    // A row without a number gets no name and uses up no message.
    if (number != 0) name("vorling_data", row, number == 25 ? "Voltapi" : base::Fmt("Mon%04u", number));
  }
  for (std::uint32_t row = 1; row <= kSharedMoves; ++row) name("waza_data", row, base::Fmt("Move%04u", row));
  for (std::uint32_t row = 1; row < kItemRows; ++row) {
    name("item_data_prime", row, row == kFirstMachineItem ? "TM01" : base::Fmt("Item%04u", row));
  }
  for (std::uint32_t row = 0; row < kTypes; ++row) name("zokusei_data", row, base::Fmt("Type%02u", row));
  return texts;
}

// Adds the pictures from which the new ones take their form.
void AddTemplates(Disc& disc) {
  base::BigEndianWriter body;
  // The picture starts at byte 160, behind the padded name. Its colours run from 1 to 192 down the
  // rows, so they fit in a byte.
  body.Text("DANCE").PadTo(160).Add(PalettePicture(64, 192, [](int, int y) { return 1 + y; }));
  const base::Bytes face = PalettePicture(42, 84, [](int x, int y) { return 1 + x + y; });
  for (DiscFile& archive : PictureArchives({
           {"zibb_face.fsys", {.id = 25 << 16 | kPictureId, .type = kPictureKind, .name = "face025", .stored = face}},
           {"zibb_dance.fsys",
            {.id = 9 << 16 | kBodyId, .type = kBodyKind, .name = "unknown_a", .stored = body.Take()}},
       })) {
    *std::ranges::find(disc.files, archive.path, &DiscFile::path) = std::move(archive);
  }
}

} // namespace

Disc ConverterGameDisc(const std::vector<DiscModel>& models) {
  CommonModule module = GameModule();
  // Comes before SetSpecies, which leaves out fields and relies on their being 0.
  module.Clear("vorling_data");
  for (std::uint32_t row = 1; row < kSpeciesRows; ++row) SetSpecies(module, row);
  SetShops(module);
  // Must come before SetNames, because Resize would wipe the names of the types.
  module.Resize("zokusei_data", kTypes);
  const Texts names = SetNames(module);

  // The module is finished here, so changes to its tables have to be made above.
  Disc disc = GameDisc(module, GameTexts(names));
  disc.gaps_between_files = false;
  AddTemplates(disc);
  for (const DiscModel& model : models) {
    if (!model.game) continue;
    // A model in both games has the battle model's name in both archives; one that only this game
    // has is named by its number, such as "own007".
    const std::string name = model.battle ? model.battle->name : base::Fmt("own%03d", model.number);
    disc.files.push_back(ModelArchive(model.number, name, model.game->Make()));
  }
  return disc;
}

} // namespace testkit

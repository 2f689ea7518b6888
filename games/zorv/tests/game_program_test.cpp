/*
 * Walks through the calls that a run of the game makes, in one long test: settings, disc, mods, a
 * new playthrough, a team check and a trade. The fixture first writes a made-up disc image, a save
 * and some mods into a scratch folder and points the card folder there. The order matters, because
 * later steps use what earlier ones loaded: the tables come from the open disc, the setup takes
 * the rows added by the mods, and the trade reads rules and names from the catalog of the loaded
 * mods. Steps that the rest depends on are asserted, so a failure there ends the test.
 */
#include "games/zorv/game_program.h"

#include "testkit/game_disc.h"
#include "testkit/mods.h"
#include "testkit/saves.h"
#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

namespace zorv::game_program {
namespace {

using testing::IsEmpty;

// The page names functions and classes. These members are the game's alone, too.
[[maybe_unused]] const std::tuple kMembers{
    // scripts
    &mods::Host::Budget, &mods::Host::CallFunction, &mods::Host::CallInt, &mods::Host::Digest, &mods::Host::HasFunction,
    &mods::Host::HasHandlers, &mods::Host::LiveMods, &mods::Host::SetApi, &mods::Host::SetConstants,
    &mods::Host::SetFrameClock, &mods::Host::SetLongestCall, &mods::Host::SetPrelude, &mods::Host::TakeFailures,
    // files and saves
    &mods::OverlayReader::Read, &mods::OverlayReader::Seek, &saves::File::Find, &saves::File::RequiredNames,
    &saves::File::Set, &engine::mods::LoadResult::HasWarnings, &engine::mods::LoadResult::Report,
    &engine::mods::RemapPlan::Map, &mods::BaseLabels::SlugOf, &engine::rulesets::Choice::Canonical,
    &engine::playthrough::Setup::Failed,
    // settings
    &engine::settings::Registry::ClearOverrides, &engine::settings::Registry::Enum,
    // trades
    &trade::OnlineTrade::Answer, &trade::OnlineTrade::Leave, &trade::OnlineTrade::Offer, &trade::OnlineTrade::Ready,
    &trade::OnlineTrade::StartHost, &trade::OnlineTrade::StartJoin, &trade::OnlineTrade::Update,
    &trade::OnlineTrade::Withdraw, &trade::OnlineTrade::connectionText, &trade::OnlineTrade::friendCard,
    // tools
    &tools::Report::ExitCode};

// A player's folder with mods, a save and the disc.
class GameProgram : public testing::Test {
protected:
  GameProgram() {
    for (const testkit::PlayerFile& file : testkit::ContentMods()) folder_.Write(file.name, file.content);
    folder_.Write("USA/Card A/alex.gci", engine::memcard::MakeGci(testkit::MakeSaveFile()));
    // Write returns something that is false on success. EXPECT is used because the ASSERT macros
    // return from the function, which a constructor can't do with them.
    EXPECT_FALSE(testkit::MakeDiscImage(testkit::GameDisc()).Write(folder_ / "game.iso"));
  }
  // Runs even when an ASSERT has ended the test early. The members are destroyed after this body,
  // so the disc is closed while the scratch folder still exists.
  ~GameProgram() override { at_the_end::PortDisc_Close(); }

  engine::mods::LoadResult LoadMods() const {
    engine::mods::LoadOptions options = mods::GameLoadOptions();
    options.mods_folder = folder_ / "mods";
    options.list_file = folder_ / "mods.ini";
    return mods::Load(options);
  }

  testkit::ScratchFolder folder_;
  // Declared after folder_, because its path is needed here. It sends the search for the card to
  // the scratch folder for the length of the test.
  testkit::Variable card_{"ZORV_CARD_DIR", folder_.path()};
  char reason_[512] = "";
  std::string error_;
};

TEST_F(GameProgram, StartsBeginsAPlaythroughBattlesAndTrades) {
  at_the_start::Register(at_the_start::Global());
  // The getter answers null for each name, as when no variable is set, so nothing may be changed
  // or logged.
  EXPECT_THAT(at_the_start::ApplyEnvironment(at_the_start::Global(), [](const char*) { return nullptr; }), IsEmpty());
  ASSERT_NE(at_the_start::EngineSettings_IntSlot("gameplay.text_speed"), nullptr);

  ASSERT_TRUE(disc::PortDisc_Open((folder_ / "game.iso").c_str(), reason_, sizeof reason_)) << reason_;
  std::size_t size = 0;
  const std::uint8_t* const program = disc::PortDisc_Dol(&size);
  ASSERT_TRUE(disc::PortZORV_LoadDolTables(program, size, reason_, sizeof reason_)) << reason_;
  EXPECT_EQ(disc::PortZORV_SaveChoiceProblem(), nullptr);

  const engine::mods::LoadResult loaded = LoadMods();
  EXPECT_EQ(loaded.active.size(), 2U);
  ASSERT_TRUE(mods::InstallOverlay(loaded));
  std::vector<ZORVAddedRow> rows;
  std::vector<engine::playthrough::AddedRowRef> rows_of_save;
  for (const engine::mods::AddedRow& row : loaded.added_rows) {
    rows_of_save.push_back({row.mod, row.table, row.name, row.id, row.label});
    // The save has to know each added row, so rows_of_save gets them all; the rows outside the
    // common tables are left out of the list for the table loader.
    if (row.outside_common_rel) continue;
    // Holds bare pointers into loaded, not copies, so loaded must stay alive and unchanged while
    // the rows are in use.
    rows.push_back({row.table.c_str(), row.id, row.row, row.copy_of, row.bytes.data(), row.bytes.size()});
  }
  mods::PortZORV_SetAddedRows(rows.data(), rows.size());
  // Static, so that the address given to PortZORV_SetLiveCommonTables below stays valid after the
  // test body has ended.
  static ZORVCommonTables tables, original;
  ASSERT_TRUE(mods::PortZORV_LoadCommonRel(&tables, reason_, sizeof reason_)) << reason_;
  ASSERT_TRUE(mods::PortZORV_LoadCommonRelOriginal(&original, reason_, sizeof reason_)) << reason_;
  // The mods add at least one species, so the merged table must be longer than the one loaded as
  // original.
  EXPECT_GT(tables.species_count, original.species_count);
  mods::PortZORV_SetLiveCommonTables(&tables);

  engine::playthrough::Setup setup;
  setup.engine = new_game::DefaultEngine(at_the_start::Global());
  setup.added_rows = rows_of_save;
  new_game::Apply(setup, new_game::LauncherDefaults(true));
  const playthrough::SaveId id = saves::SaveIdOnCard();
  ASSERT_TRUE(engine::playthrough::WriteFile(saves::SetupFileFor(id), setup));
  // Reads the file back into the same object, so the check after it judges what was stored and not
  // just what was built in memory.
  ASSERT_TRUE(saves::ReadFile(saves::SetupFileFor(id), setup, error_)) << error_;
  EXPECT_THAT(saves::BoundProblems(setup, rows_of_save), IsEmpty());

  const engine::rulesets::Format* const format = battle::FindFormat("anything_goes");
  ASSERT_NE(format, nullptr);
  EXPECT_THAT(battle::CheckTeam(*format, {{.species = 25, .level = 12, .moves = {33}}}, battle::ClauseDataFor(),
                                setup.rule_set.gens, battle::GenerationOfNational),
              IsEmpty());

  zorv::trade::CardSave card;
  ASSERT_TRUE(trade::LoadCardSave(disc::PortZORV_CardRootUtf8(), card, error_)) << error_;
  EXPECT_EQ(trade::NewsOfLastTrade(card), "");
  disc::DiscEntries entries;
  const auto rules = trade::ReadRules(*loaded.catalog, entries.Reader(), error_);
  ASSERT_TRUE(rules) << error_;
  const GameNames names = trade::NamesIn(*loaded.catalog);
  trade::Trader trader;
  // The trader gets pointers to the rules and names. Both are declared before it, so they are
  // destroyed after it.
  trader.rules = &*rules;
  trader.names = &names;
  ASSERT_TRUE(trader.Load(card.data, error_)) << error_;
  EXPECT_EQ(trader.List().front().card.name, "MOSS");
}

} // namespace
} // namespace zorv::game_program

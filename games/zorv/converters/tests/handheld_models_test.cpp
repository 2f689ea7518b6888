// The models mod of the handheld game, from the made-up dump to the game's loader.
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/n3ds/full/full_run.h"
#include "engine/formats/n3ds/plan/zorv_side.h"
#include "engine/mods/load.h"
#include "platform/disc/disc_lease.h"
#include "testkit/converters/discs.h"
#include "testkit/handheld/whole_game.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace n3ds {
namespace {

using namespace testing;

// Runs the converter over a made-up dump and disc, gives its output folder to the mod loader as an
// extra layer, and reads back which archive members the loader would replace.
TEST(HandheldModels, TakeTheirPlacesOnTheDiscAsABuiltInLayer) {
  // Declared first and so destroyed last, after the open disc and the scratch folder.
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  const testkit::ScratchFolder folder;
  testkit::WholeGame(testkit::WholeGameModels::kFew).Write(folder.path());
  ASSERT_FALSE(testkit::MakeDiscImage(testkit::ConverterGameDisc()).Write(folder / "game.iso"));
  run_full(
      {.rom = folder / "NUVO.3ds", .zorv_disc = folder / "game.iso", .out = folder / "nuvo", .data = folder / "lists"});

  const std::unique_ptr<cmr::DiscSource> disc = open_iso(folder / "game.iso");
  const ZorvSide side(*disc);
  engine::mods::LoadOptions options = {.mods_folder = folder / "mods",
                                       .list_file = folder / "mods.ini",
                                       .disc = engine::mods::OpenDiscView(),
                                       .read_only = true};
  options.extra_layers = {{.name = "nuvo", .title = "Models", .folder = folder / "nuvo"}};
  const engine::mods::LoadResult result = engine::mods::Load(options);

  std::vector<std::pair<std::string, int>> places;
  for (const engine::mods::Replacement& archive : result.replacements) {
    for (const auto& [member, file] : archive.entry_files) places.emplace_back(archive.name, member);
  }
  // at() throws when the side has no model 1 or 25, so a changed test disc ends the test here and
  // not with a wrong place below.
  const ZorvModel &first = side.models.at(1), &second = side.models.at(25);
  // ElementsAre checks number and order too: two places and no third, with the one for model 1 in
  // front.
  EXPECT_THAT(places, ElementsAre(Pair(first.archive, first.member), Pair(second.archive, second.member)));
  EXPECT_FALSE(result.HasWarnings());
  std::vector<std::string> notes;
  for (const engine::mods::Message& message : result.messages) {
    // The made-up disc's own models are tiny.
    if (message.text.find("is bigger than the original") == std::string::npos) notes.push_back(message.text);
  }
  // The archives without a place on the disc share a single message with their count and one
  // example, so exactly one note may be left.
  EXPECT_THAT(notes, ElementsAre(HasSubstr("has files for 2 archive(s) the game doesn't have (for example pkx_g4_")));
}

} // namespace
} // namespace n3ds

/*
 * Runs the made-up mods through the whole way to the game: a disc image is written and opened, the
 * mods are loaded from a folder, and the result is laid over the disc. The messages and
 * replacements are compared as one text, then files are read back through the disc calls. The open
 * disc and the overlay are shared state, so the order of the steps counts. The last steps check
 * that a failed overlay leaves nothing behind, and close the disc.
 */
#include "testkit/mods.h"

#include "engine/formats/fsys_entry.h"
#include "engine/mods/load.h"
#include "games/zorv/data/catalog.h"
#include "platform/disc/disc.h"
#include "platform/disc/overlay.h"
#include "testkit/game_disc.h"
#include "testkit/noise.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace testkit {
namespace {

using engine::mods::LoadResult;

std::string Show(const LoadResult& result) {
  // The line break at the start matches the one that follows the opening of the raw string in the
  // test, so the expected text can begin on a line of its own.
  std::string text = "\n";
  for (const auto& message : result.messages) text += std::to_string(message.level) + " " + message.text + "\n";
  for (const auto& made : result.replacements) text += made.name + " by " + made.mods + "\n";
  return text;
}

// Reads a file of the disc like the game.
base::Bytes ReadDisc(const char* path) {
  std::size_t size = 0;
  const void* const content = PortDisc_ReadFile(path, &size);
  const auto* const bytes = static_cast<const std::uint8_t*>(content);
  const base::Bytes copy(bytes, bytes + size);
  // The content belongs to the disc code and is given back here, so the bytes are copied first.
  PortDisc_Free(content);
  return copy;
}

base::Bytes ReadEntry(const base::Bytes& archive_bytes, std::uint32_t number) {
  FsysArchive archive;
  // An archive that doesn't open and an entry that can't be read both give empty bytes. The
  // comparison in the test then fails, and the test goes on.
  if (!Fsys_Open(archive_bytes.data(), archive_bytes.size(), &archive)) return {};
  return engine::formats::ReadFsysEntry(archive, number).value_or(base::Bytes{});
}

TEST(PlayerMods, AreWhatTheGameReads) {
  const ScratchFolder disc;
  ASSERT_FALSE(MakeDiscImage(GameDisc()).Write(disc / "game.iso"));
  ASSERT_TRUE(PortDisc_Open((disc / "game.iso").c_str(), nullptr, 0));
  const ScratchFolder home;
  for (const PlayerFile& file : PlayerMods()) home.Write(file.name, base::ByteView(file.content));
  // Taken before the load, to show later that loading changes no file of the player, not even a
  // mods.ini with a bad line.
  const auto files = home.Files();

  engine::mods::LoadOptions options;
  options.mods_folder = home / "mods";
  options.list_file = home / "mods.ini";
  // The view is opened without naming a disc, so PortDisc_Open has to come first.
  options.disc = engine::mods::OpenDiscView();
  options.build_catalog = zorv::data::BuildDataCatalog;
  options.check_entry = zorv::data::CheckModEntry;
  const LoadResult result = Load(options);
  // The expected text below takes the new row's number from the result, so there must be one row
  // before `at(0)` is used.
  ASSERT_EQ(result.added_rows.size(), 1U);
  EXPECT_EQ(Show(result), R"(
2 The mod in "broken" can't be used: its mod.json is not valid JSON (line 1: a text in quotes doesn't end).
1 "packed.zip" in the mods folder is a packed file: unpack it into its own folder there (the folder with mod.json in it).
2 The folders "twice-a" and "twice-b" both hold a mod with the id "twice"; only "twice-a" is used. Remove one of them.
1 mods.ini line 16: expected "<mod id> = on" or "= off"
2 The mod "For Brimhall" is not used: Made for Brimhall, not ZORV.
1 mods.ini turns on "gone", but there is no such mod in the mods folder.
0 The mod "Patch" is a compatibility patch for "unused", which is not on. It is not used.
2 The mod "Needs Newer" needs the mod "New Banner" in version >= 2, but the one in the mods folder is version 1.5. "Needs Newer" is not used.
2 The mod "Needs Gone" needs the mod "gone", which is not in the mods folder. "Needs Gone" is not used.
2 The mods "New Banner" and "Rival" can't be used together (Rival says so). "Rival", further down the list, is not used.
0 The mod "New Banner" adds extra/new.bin, which the disc doesn't have.
2 The mod "By Name": several entries of common.fsys are called twin; name the one meant by its full name or number (#2, twin_two.bin); ignored.
1 Conflict: the mods "By Number" and "By Name" both replace twin_two.bin inside common.fsys. "By Name" (further down the list) is used.
0 Data mods: 2 number(s) set in 1 table(s), 2 archive entries changed, 1 message text(s) rewritten
0 Data mods add 1 row(s): Big Moss (vorling_data #)" +
                              std::to_string(result.added_rows.at(0).row) + R"()
0 By Name: empty in common.fsys is bigger than the original (20 bytes, was 0). If the game runs out of memory there, this may be why.
0 Mods on: banner 1.5, by-number, by-name, tables, species, people, scripted, twice (4 disc file(s) replaced or added)
common.fsys by by-name, species, tables
empty.bin by twice
extra/new.bin by banner
opening.bnr by banner
)");
  EXPECT_EQ(home.Files(), files);

  // Until here only the result was checked; from now on the disc calls return the mods' files.
  ASSERT_TRUE(InstallOverlay(result));
  EXPECT_EQ(ReadDisc("opening.bnr"), Noise(300, 11));
  EXPECT_EQ(ReadDisc("extra/new.bin"), Noise(100, 12));
  const base::Bytes common = ReadDisc("common.fsys");
  EXPECT_EQ(ReadEntry(common, 2), Noise(100, 1)); // this is the disc's own entry
  EXPECT_EQ(ReadEntry(common, 3), Noise(160, 14));
  // These are the 20 bytes that a message above calls bigger than the original.
  EXPECT_EQ(ReadEntry(common, 4), Noise(20, 15));
  const engine::mods::DataTable& moves = *result.catalog->FindTable("moves");
  const base::Bytes module = ReadEntry(common, 0);
  // One row size past the table's start is row 1, and the value is its second byte. The entry is
  // still in the game's big-endian order.
  EXPECT_EQ(base::BigEndian(module).U8(moves.places.at(0).offset + moves.row_size + 1), 40);

  // The next load starts from the disc, not from what lies over it.
  EXPECT_EQ(Show(Load(options)), Show(result));

  LoadResult unsound = result;
  // The last replacement is opening.bnr; its file now points to a path where nothing was written.
  unsound.replacements.back().file = home / "gone";
  EXPECT_FALSE(InstallOverlay(unsound));
  // The overlay installed before is gone too: a failed call doesn't leave the old one or a part of
  // the new one.
  EXPECT_EQ(PortDisc_OverlayCount(), 0U);
  PortDisc_Close();
}

} // namespace
} // namespace testkit

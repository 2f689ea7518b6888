/*
 * Fills the fixture folder with made-up saves in several forms: single files, card images, an
 * emulator's folder and a save folder with slots. AddSaves runs the helpers, which build the bytes
 * in memory and hand them to the folder with a path and a description. The slot list and the
 * backups are the exception: the engine's own functions write them straight to disk below the same
 * path. File names that contain kKey tie a record, an extension file and a picture to one
 * playthrough.
 */
#include "testkit/fixtures.h"

#include "engine/memcard/backups.h"
#include "engine/memcard/save_extension.h"
#include "engine/playthrough/record.h"
#include "engine/saveslots/slots.h"
#include "testkit/cards.h"
#include "testkit/landscape.h"
#include "testkit/saves.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace testkit {
namespace {

using engine::memcard::CardFile;
using engine::memcard::kBlockSize;
using engine::memcard::MakeGci;
using zorv::save::ByteOrder;
using zorv::save::Edition;

constexpr const char* kKey = "pt_12345678_aa87f4c5"; // the key of ALEX's playthrough
constexpr const char* kRoseKey = "pt_12345678_4d944d06";

MadeUpSave SaveOf(std::u16string trainer) {
  MadeUpSave save;
  save.trainer = std::move(trainer);
  return save;
}

// Makes a card on which the save's blocks run backwards, around another game's file.
base::Bytes MakeCard(std::string_view game_code = "GQVE") {
  // Filling from the back gives the blocks 52 down to 10. The swap then exchanges 45 and 32, so
  // that a reader can't just count down but has to follow the chain. The other game's file sits in
  // block 60, clear of them all.
  std::vector<std::uint16_t> blocks(43);
  std::iota(blocks.rbegin(), blocks.rend(), std::uint16_t{10});
  std::swap(blocks[7], blocks[20]);
  return MakeCardImage({{MakeCardFile("GXXE", "other_game", {}), {60}}, {MakeSaveFile({}, game_code), blocks}});
}

// Puts the header of another save tool before a `.gci` file.
base::Bytes Wrapped(std::string_view magic, std::size_t header_size) {
  const base::Bytes gci = MakeGci(MakeSaveFile());
  base::Bytes bytes(magic.begin(), magic.end());
  // Fills up the header with zeros after the magic: 6 letters and 266 zeros for GCSAVE. The header
  // size must not be below the length of the magic, or the magic would be cut.
  bytes.resize(header_size);
  bytes.insert(bytes.end(), gci.begin(), gci.end());
  return bytes;
}

void AddSaveFiles(FixtureFolder& out) {
  out.Add("saves/alex.gci", "a save of the USA game", MakeGci(MakeSaveFile()));
  out.Add("saves/rose.gci", "another trainer's", MakeGci(MakeSaveFile(SaveOf(u"ROSE"))));
  out.Add("saves/europe.gci", "from the European game", MakeGci(MakeSaveFile({}, "GQVP")));
  MadeUpSave save = SaveOf(u"サトシ");
  save.japanese = true;
  out.Add("saves/japan.gci", "from the Japanese game", MakeGci(MakeSaveFile(save, "GQVJ")));
  // Starts again from the defaults, here and before the cases below, so that the change for one
  // file doesn't carry over into the next.
  save = {};
  save.order = ByteOrder::kPc;
  out.Add("saves/pc.gci", "in the byte order of the PC", MakeGci(MakeSaveFile(save)));
  save = {};
  save.edition = Edition::kTessiv;
  out.Add("saves/tessiv.gci", "of the game Tessiv", MakeGci(MakeSaveFile(save)));
  save = {};
  save.party[0].species = 999;
  out.Add("saves/unknown_species.gci", "with a species that the game doesn't have", MakeGci(MakeSaveFile(save)));
  CardFile damaged = MakeSaveFile();
  // Flipping a bit changes the byte whatever its value is, while writing a fixed value might leave
  // it as it was.
  for (const std::size_t at : {0x10000, 0x40000}) damaged.data[at] ^= 1;
  out.Add("saves/damaged.gci", "with both save slots damaged", MakeGci(damaged));
  out.Add("saves/alex.gcs", "the first save for a GameShark", Wrapped("GCSAVE", 272));
  base::Bytes datel = Wrapped("DATELGC_SAVE", 128);
  // Swaps the bytes of two 16-bit fields in the .gci header, which begins after the 128 bytes of
  // the wrapper: 182 with 183, and 184 with 185.
  for (const std::size_t at : {0x36, 0x38}) std::swap(datel[128 + at], datel[128 + at + 1]);
  out.Add("saves/alex.sav", "the first save for an Action Replay", datel);
}

// The damage adds up on one image, so each state has to be added before the next byte is flipped.
// The directories lie in blocks 1 and 2, and one flipped bit in each is enough.
void AddCards(FixtureFolder& out) {
  base::Bytes card = MakeCard();
  out.Add("saves/card.raw", "a memory card with the save in scattered blocks", card);
  card[kBlockSize] ^= 1;
  out.Add("saves/card_one_directory.raw", "its first directory damaged", card);
  card[2 * kBlockSize] ^= 1;
  out.Add("saves/card_no_directory.raw", "both directories damaged", card);
}

void AddEmulator(FixtureFolder& out) {
  out.Add("emulator/GC/USA/Card A/alex.gci", "an emulator's folder with the save", MakeGci(MakeSaveFile()));
  out.Add("emulator/GC/Card.USA.raw", "its American card", MakeCard());
  out.Add("emulator/GC/Card.EUR.raw", "its European card", MakeCard("GQVP"));
  // The settings name the card by its absolute path, so this file's content depends on where the
  // fixture folder lies. The path has to stay the same as that of the American card above.
  const std::string card = std::filesystem::absolute(out.path() / "emulator/GC/Card.USA.raw").string();
  out.Add("emulator/Config/Dolphin.ini", "its settings", std::string_view("[Core]\r\nMemcardAPath = " + card + "\r\n"));
}

// Fills in mods, randomizer, challenges, cheats and rule set together, so that the record written
// from it has content in each of these parts.
engine::playthrough::Setup FullRecord() {
  engine::playthrough::Setup setup;
  setup.engine = engine::playthrough::Engine::enhanced;
  setup.mods = {{"made.up", "Made up", "1.2", engine::mods::Applies::NewPlaythrough}};
  setup.randomizer = {"Randomizer", "1", "abc"};
  setup.challenges = {"no_items_in_battle"};
  setup.started = "2025-03-07 18:05";
  setup.port_version = "0.7.3";
  setup.cheats_used = {"2025-03-08 10:00: walked through walls"};
  setup.rule_set.chosen = true;
  setup.rule_set.rule_set = "classic";
  setup.rule_set.gens = {3};
  // The numbers are the lower and upper halves of the 12345678 in kKey, so a change to one needs
  // the same change in the other.
  setup.save = {"ALEX", 0x5678, 0x1234};
  return setup;
}

void AddSaveFolder(FixtureFolder& out) {
  namespace slots = engine::memcard::slots;
  const std::filesystem::path folder = out.path() / "save_folder";
  // The record, the extension file and the picture differ only in what is appended to this path,
  // so they stay together under one key.
  const std::string slot = "save_folder/saves/s2/", setups = slot + "playthroughs/Card A/" + kKey;
  const CardFile save = MakeSaveFile();
  out.Add("save_folder/USA/Card A/rose.gci", "the first slot's save", MakeGci(MakeSaveFile(SaveOf(u"ROSE"))));
  out.Add(std::string("save_folder/playthroughs/Card A/") + kRoseKey + ".png", "its picture",
          MakePng(Draw(256, 192, kMorning)));
  out.Add(slot + "USA/Card A/alex.gci", "the active slot's save", MakeGci(save));
  out.Add(setups + ".json", "its playthrough record", std::string_view(engine::playthrough::ToJson(FullRecord())));
  engine::saveext::File extension;
  extension.id = kKey;
  // The hash has to come from the very data that went into alex.gci above, which is why both use
  // the same save. With a save made separately, a later change to one would leave the extension
  // file pointing at other data.
  extension.save_hash = engine::saveext::Hash64(save.data);
  out.Add(setups + ".ext", "its extension file", engine::saveext::Encode(extension));
  out.Add(setups + ".png", "its picture", MakePng(Draw(256, 192, kEvening)));
  out.Add("save_folder/saves/s5/USA/Card A/newer.gci", "a slot whose record is from a newer version",
          MakeGci(MakeSaveFile()));
  out.Add("save_folder/saves/s5/playthroughs/Card A/" + std::string(kKey) + ".json", "that record",
          std::string_view("{\"format\": 2, \"engine\": \"faithful\"}\n"));
  // The empty file is there to bring the folder s9 into being. The list saved below names only the
  // main slot, s2 and s5.
  out.Add("save_folder/saves/s9/notes", "a slot folder that the list doesn't have", std::string_view());
  MadeUpSave tessiv;
  tessiv.edition = Edition::kTessiv;
  out.Add("save_folder/tessiv/USA/Card A/alex.gci", "a save of the game Tessiv", MakeGci(MakeSaveFile(tessiv)));

  std::string unused;
  // Makes s2 the active slot. The names s2 and s5 have to match the folders filled above.
  slots::Save(folder, {"s2", {slots::kMain, {"s2", "Trip"}, {"s5", "Later"}}}, unused);
  MadeUpSave older;
  // Makes ten backups for slot s2, one second apart. Each save has another count of times saved,
  // from 0 to 9, so no two backups have the same content.
  for (std::uint32_t i = 0; i < 10; ++i) {
    older.times_saved = i;
    engine::memcard::backups::Add(engine::memcard::backups::FolderFor(slots::RootOf(folder, "s2")), "Card A",
                                  "alex.gci", MakeGci(MakeSaveFile(older)), 1714571110 + i, 10, nullptr);
  }
}

} // namespace

// Each group is opened before the files that belong to it are added, so a new helper has to be
// called after the right heading.
void AddSaves(FixtureFolder& out) {
  out.Group("Saves and memory cards");
  AddSaveFiles(out);
  AddCards(out);
  AddEmulator(out);
  out.Group("A save folder with slots and backups");
  AddSaveFolder(out);
}

} // namespace testkit

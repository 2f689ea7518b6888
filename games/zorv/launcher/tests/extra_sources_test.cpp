// The player's dumps of a handheld game, and the packs that are made of them.
#include "games/zorv/launcher/extra_sources.h"
#include "games/zorv/launcher/handheld_dump.h"
#include "games/zorv/launcher/pack_match.h"
#include "testkit/handheld_dump.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace zorv {
namespace {

using base::Bytes;
using testing::HasSubstr;
using testing::Not;
using testkit::DownloadDump;
using testkit::MakeCartridgeDump;
using testkit::MakeDownloadDump;

class DumpTest : public testing::Test {
protected:
  // Returns "code title", or why the file can't be used.
  std::string Identify(const Bytes& dump) { return Identify(folder_.Write("dump", dump).string()); }
  static std::string Identify(const std::string& path) {
    std::string code;
    std::string title;
    launcher::Text message;
    return IdentifyN3dsDump(path, code, title, message) ? code + " " + title : message.Words();
  }

  testkit::ScratchFolder folder_;
};

TEST_F(DumpTest, NamesTheGame) {
  EXPECT_EQ(Identify(MakeCartridgeDump()), "CTR-P-H5T Vorling Nuvo Solenne");
  EXPECT_EQ(Identify(MakeDownloadDump({.game = {.product_code = "CTR-P-H5V"}})), "CTR-P-H5V Vorling Nuvo Lunette");
  EXPECT_EQ(Identify(MakeCartridgeDump({.product_code = "CTR-P-ZZZE"})), "CTR-P-ZZZ ");
  // The game may come after other contents, of which some aren't in the file.
  EXPECT_EQ(Identify(MakeDownloadDump({.contents = {{.index = 9}, {.index = 3, .present = false}, {}}})),
            "CTR-P-H5T Vorling Nuvo Solenne");
}

TEST_F(DumpTest, SaysWhyAFileCantBeUsed) {
  Bytes empty = MakeCartridgeDump();
  empty[0x121] = 0;
  empty[0x120] = 0;
  Bytes short_header = MakeCartridgeDump();
  short_header.resize(300);
  Bytes cut = MakeCartridgeDump();
  cut.resize(0x1000);
  Bytes cut_in_a_file = MakeCartridgeDump();
  cut_in_a_file.pop_back();
  const std::pair<Bytes, const char*> cases[] = {
      {{}, "not a 3DS game file"},
      {Bytes(4, 0x20), "not a 3DS game file"},
      {Bytes(5000), "not a 3DS game file"},
      {short_header, "not a 3DS game file"},
      {empty, "has no game in it"},
      {cut, "cut short or damaged"},
      {cut_in_a_file, "cut short or damaged"},
      {MakeCartridgeDump({.encrypted = true}), "decrypted copy of your own cartridge"},
      {MakeCartridgeDump({.product_code = "CTR-P-H5"}), "no readable game code"},
      {MakeDownloadDump({.game = {.encrypted = true}}), ".cia is encrypted"},
      {MakeDownloadDump({.contents = {{.encrypted = true}}}), ".cia is encrypted"},
      {MakeDownloadDump({.title_kind = 0x4000E}), "the game's update"},
      {MakeDownloadDump({.title_kind = 0x4008C}), "extra content (DLC)"},
      {MakeDownloadDump({.title_kind = 0x40010}), "is not a game"},
      {MakeDownloadDump({.contents = {}}), "cut short or damaged"},
      {MakeDownloadDump({.contents = {{.index = 1}}}), "cut short or damaged"},
      // Together these sizes lead back into the file.
      {MakeDownloadDump({.contents = {{.index = 1, .size = 1ULL << 63}, {.index = 2, .size = 1ULL << 63}, {}}}),
       "cut short or damaged"},
  };
  for (const auto& [dump, message] : cases) EXPECT_THAT(Identify(dump), HasSubstr(message));
  EXPECT_THAT(Identify(folder_.path().string()), HasSubstr("That is a folder."));
  EXPECT_EQ(Identify((folder_ / "missing").string()), "That file can't be opened.");

  const Bytes whole = MakeDownloadDump();
  for (std::size_t size = 0; size < whole.size(); size += 61) {
    EXPECT_THAT(Identify(Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(size))), HasSubstr("That "));
  }
}

TEST(ExtraSourcesTest, AreOfferedWhenSomethingCanBeMadeOfThemOrIsThere) {
  const testkit::ScratchFolder folder;
  const auto offered = [&] {
    std::string ids;
    for (const auto& source : OfferedSources(folder / "game", folder.path())) ids += source.id + " ";
    return ids;
  };
  const auto nuvo = [&] { return OfferedSources(folder / "game", folder.path()).back(); };
  EXPECT_EQ(offered(), "cmr nuvo ");
  EXPECT_THAT(nuvo().title.English() + nuvo().make_label.English() + nuvo().products.back().title.English(),
              Not(HasSubstr("Gen 5-7")));
  EXPECT_THAT(nuvo().arguments, Not(testing::Contains("{out3}")));

  folder.Write("extra_assets/brimhall/mod.json", std::string(R"({"id": "brimhall-characters", "game": "GQVE01"})"));
  EXPECT_EQ(offered(), "cmr brimhall nuvo ");
  folder.Write("game/zorv_languages/zorv_languages", std::string());
  EXPECT_EQ(offered(), "cmr brimhall languages languages_jp nuvo ");
  folder.Write("game/nuvo_models/gen57_tables.json", std::string());
  EXPECT_EQ(nuvo().products.back().folder, "nuvo_gen57");
}

class PackTest : public testing::Test {
protected:
  void WriteGen4(const std::string& folder, int sound_rows, const std::string& archives = "archives") {
    std::string tables = " row snd_file 1\r\nwave 1\r\n";
    for (int i = 0; i < sound_rows; ++i) tables += "row snd_file 516\r\n";
    folder_.Write(folder + "/gen4.json", std::string("{}"));
    folder_.Write(folder + "/tables.txt", tables);
    folder_.Write(folder + "/files/Jnfsys.toc", archives);
  }
  void WriteGen57(const std::string& description, int first_sound_row) {
    folder_.Write("nuvo_gen57/gen57.json", "{" + description + "}");
    folder_.Write("nuvo_gen57/tables.txt", "# rows\nrow snd_file " + std::to_string(first_sound_row) + " 1\n");
  }
  packmatch::Match Check() { return packmatch::CheckGen57(folder_.path()); }

  testkit::ScratchFolder folder_;
};

TEST_F(PackTest, NeedsTheGen4PackThatItWasMadeWith) {
  WriteGen4("cmr_gen4", 107);
  EXPECT_EQ(Check(), packmatch::Match::kFits);
  WriteGen57("", 516 + 106);
  EXPECT_EQ(Check(), packmatch::Match::kGen4Gone);
  WriteGen4("nuvo_gen4", 106);
  EXPECT_EQ(Check(), packmatch::Match::kFitsOther);
  EXPECT_EQ(packmatch::Gen4Folder(folder_.path(), false), folder_ / "cmr_gen4");
  EXPECT_EQ(packmatch::Gen4Folder(folder_.path(), true), folder_ / "nuvo_gen4");
  std::filesystem::remove_all(folder_ / "cmr_gen4");
  EXPECT_EQ(Check(), packmatch::Match::kFits);
}

TEST_F(PackTest, MayHaveCriesOfItsOwn) {
  const std::string hash = packmatch::Fnv64Hex(Bytes{'a', 'b'});
  const std::string own = R"("cry_archive": "own", "gen4_toc": ")" + hash + "\"";
  WriteGen57(own, 0);
  WriteGen4("cmr_gen4", 106, "ab");
  EXPECT_EQ(Check(), packmatch::Match::kFits);
  WriteGen4("cmr_gen4", 107, "ab");
  EXPECT_EQ(Check(), packmatch::Match::kTooManySoundRows);
  WriteGen57(own + R"(, "cry_rows_reserved": 107)", 0);
  EXPECT_EQ(Check(), packmatch::Match::kFits);
  WriteGen4("cmr_gen4", 107, "ac");
  EXPECT_EQ(Check(), packmatch::Match::kGen4Changed);
  WriteGen4("nuvo_gen4", 107, "ab");
  EXPECT_EQ(Check(), packmatch::Match::kFitsOther);
  EXPECT_EQ(packmatch::Gen4Folder(folder_.path(), true), folder_ / "nuvo_gen4");
  std::filesystem::remove_all(folder_ / "nuvo_gen4");
  std::filesystem::rename(folder_ / "cmr_gen4/files/Jnfsys.toc", folder_ / "cmr_gen4/files/JNFSYS.TOC");
  EXPECT_EQ(Check(), packmatch::Match::kGen4Changed);
  EXPECT_EQ(packmatch::Fnv64Hex({}), "cbf29ce484222325");
}

TEST_F(PackTest, IsJudgedForTheLauncher) {
  WriteGen4("cmr_gen4", 107);
  WriteGen57("", 516 + 106);
  const auto check = ExtraSources().back().products.back().check_made;
  EXPECT_FALSE(check(folder_.path()).works);
  WriteGen4("nuvo_gen4", 106);
  EXPECT_TRUE(check(folder_.path()).works);
  EXPECT_FALSE(check(folder_.path()).note.empty());
  EXPECT_TRUE(check(folder_ / "nothing").note.empty());
}

} // namespace
} // namespace zorv

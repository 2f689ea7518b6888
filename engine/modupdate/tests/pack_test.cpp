#include "engine/modupdate/pack.h"

#include "engine/formats/fsys.h"
#include "engine/modcheck/archive.h"
#include "engine/modupdate/update_file.h"
#include "testkit/mod_shelf.h"
#include "testkit/picture.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

std::vector<std::string> Codes(const std::vector<Refusal>& refusals) {
  std::vector<std::string> codes;
  for (const Refusal& refusal : refusals) codes.push_back(refusal.code);
  return codes;
}

std::string CodesOf(const std::string& name, std::string_view start = "") {
  std::string codes;
  for (const Refusal& refusal : GameDataReasons(name, base::Bytes(start.begin(), start.end()))) {
    codes += (codes.empty() ? "" : " ") + refusal.code;
  }
  return codes;
}

TEST(GameDataReasons, KnowNamesAndContents) {
  const std::string disc = "GQVE01" + std::string(22, '\0') + "\xC2\x33\x9F\x3D" + std::string(32, '\0');
  struct {
    const char* name;
    std::string start;
    const char* codes;
  } const cases[] = {
      {"Saves/Slot1.GCI", "", "save game-data"},
      {"config/SETTINGS.INI", "", "save"},
      {"logs", "", ""},
      {"saves/logs/a.bin", "", "game-data"},
      {"report_2024/a.png", "", "game-data"},
      {"reports_old/a.png", "", ""},
      {"PLAY_20240131.TXT", "", "log"},
      {"play_2024013.txt", "", ""},
      {"a/dsp_rom.bin", "", "game-data"},
      {"a.bin", "FSYS", "game-archive"},
      {"a.bin", "RVZ\1", "game-archive"},
      {"a.bin", "RVZ\2", ""},
      {"game.iso", disc, "game-archive game-archive save"},
      {"a.bin", disc.substr(0, 63), "game-archive"},
      {"data/moves.json", "{}", ""},
  };
  for (const auto& test : cases) EXPECT_EQ(CodesOf(test.name, test.start), test.codes) << test.name;
}

TEST(MakeZip, StoresWhatDoesntShrink) {
  EXPECT_EQ(MakeZip({}).size(), 22U);
  const std::vector<PackedFile> files = {{"a/empty", {}}, {"a/é", {7}}, {"a/long", base::Bytes(5000, 'x')}};
  const base::Bytes zip = MakeZip(files);
  EXPECT_EQ(zip, MakeZip(files));
  std::vector<ZipEntry> entries;
  Report report;
  ASSERT_TRUE(ScanZip(zip, {}, report, &entries)) << report.Format();
  ASSERT_EQ(entries.size(), 3U);
  EXPECT_EQ(entries[1].method, 0);
  EXPECT_EQ(entries[2].method, 8);

  const testkit::ScratchFolder folder;
  std::string error;
  ASSERT_TRUE(ExtractZip(zip, folder.path() / "out", {}, error)) << error;
  EXPECT_EQ(folder.Files()["out/a/long"], std::string(5000, 'x'));
  EXPECT_EQ(folder.Files()["out/a/é"], "\x07");
}

class Pack : public testing::Test {
protected:
  Pack() {
    for (const testkit::ShelfFile& file : testkit::GoodMod("1.0")) folder_.Write("demo/" + file.path, file.content);
    options_.check.folder = folder_ / "demo";
    options_.out_folder = folder_ / "out";
  }

  testkit::ScratchFolder folder_;
  PackOptions options_;
};

TEST_F(Pack, MakesAZipAndASignedUpdateFile) {
  folder_.Write("demo/notes.txt~", std::string("x"));
  folder_.Write("demo/CHANGELOG.md", "First version" + std::string(3986, '!') + "\u00E9");
  std::string key, error;
  ASSERT_TRUE(MakeKeyFile(folder_ / "key.txt", key, error));
  options_.key_file = folder_ / "key.txt";
  options_.url_base = "https://mods.example/files";
  const PackResult result = PackMod(options_);
  ASSERT_TRUE(result.ok) << result.Format();
  EXPECT_EQ(result.zip, folder_ / "out/demo.good-1.0.zip");
  EXPECT_EQ(result.files[0], "mod.json");
  EXPECT_THAT(result.left_out, ElementsAre("notes.txt~"));

  UpdateFile file;
  ASSERT_TRUE(ParseUpdateFile(folder_.Files()["out/demo.good.update.json"], file, error)) << error;
  EXPECT_TRUE(file.signature_ok);
  EXPECT_EQ(file.public_key, key);
  EXPECT_EQ(file.url, "https://mods.example/files/demo.good-1.0.zip");
  EXPECT_EQ(file.size, std::filesystem::file_size(result.zip));
  EXPECT_EQ(file.sha256, result.sha256);
  EXPECT_EQ(file.notes, "First version" + std::string(3986, '!')); // without half of the last letter
  EXPECT_THAT(file.permissions, testing::Contains("scripts"));
}

TEST_F(Pack, TellsWhenLaunchersLookForAnUpdateFileOfAnotherName) {
  const auto told = Contains(HasSubstr("rename demo.good.update.json"));
  EXPECT_THAT(PackMod(options_).notes, Not(told));
  const std::string manifest = R"({"id": "demo.good", "game": "zorv", "updates": "https://a.example/my.update.json"})";
  folder_.Write("demo/mod.json", manifest);
  EXPECT_THAT(PackMod(options_).notes, told);
}

TEST_F(Pack, RefusesFilesThatNobodyMayShare) {
  std::string key, error;
  ASSERT_TRUE(MakeKeyFile(folder_ / "demo/docs/key.txt", key, error));
  const base::Bytes dump = testkit::MakePng(testkit::DrawFace(16, 8, {1, 2, 3, 255}));
  folder_.Write("demo/textures/TEX1_16x8_a.png", dump);
  folder_.Write("demo/textures/tex1_8x4_b.png", dump);
  folder_.Write("demo/files/Dir/Name.bin", std::string("the disc's own"));
  folder_.Write("demo/files/dir/own.bin", std::string("my own"));
  const engine::mods::DiscView disc = {.files = {"dir/name.bin", "dir/own.bin"},
                                       .read = [](const std::string&, base::Bytes& out) {
                                         constexpr std::string_view kText = "the disc's own";
                                         out.assign(kText.begin(), kText.end());
                                         return true;
                                       }};
  options_.disc = &disc;
  const PackResult result = PackMod(options_);
  EXPECT_FALSE(result.ok);
  EXPECT_THAT(Codes(result.refused), ElementsAre("private-key", "same-as-disc", "texture-dump")) << result.Format();
  EXPECT_THAT(result.Format(), HasSubstr("demo"));
  EXPECT_FALSE(std::filesystem::exists(folder_ / "out"));
}

TEST_F(Pack, TellsWhyNothingWasPacked) {
  std::string key, error;
  ASSERT_TRUE(MakeKeyFile(folder_ / "demo/key.txt", key, error));
  options_.key_file = folder_ / "demo/data/../key.txt";
  EXPECT_THAT(PackMod(options_).reason, HasSubstr("the private key must never travel with the mod"));
  std::filesystem::remove(folder_ / "demo/key.txt");

  options_.key_file.clear();
  folder_.Write("demo/data/bad.json", std::string("{"));
  EXPECT_THAT(PackMod(options_).reason, HasSubstr("the checker found 1 problem(s)"));
  std::filesystem::remove(folder_ / "demo/data/bad.json");

  const std::string name(227, 'x'); // too long for the zip, where the mod's id comes first
  folder_.Write("demo/files/" + name, std::string("x"));
  EXPECT_THAT(PackMod(options_).reason, AllOf(HasSubstr(name), HasSubstr("longer than 240 bytes")));
  std::filesystem::remove(folder_ / "demo/files" / name);

  options_.notes = std::string(70'000, 'x');
  EXPECT_THAT(PackMod(options_).reason, HasSubstr("the update file is too large"));
  options_.notes.clear();
  for (const std::string& notes : {std::string("Caf\xE9 moved"), std::string("N\0e\0w\0", 6)}) { // Latin-1, UTF-16
    folder_.Write("demo/CHANGES.md", notes);
    EXPECT_THAT(PackMod(options_).reason, HasSubstr("aren't UTF-8 text"));
  }
  std::filesystem::remove(folder_ / "demo/CHANGES.md");
  EXPECT_THAT(folder_.Files(), Not(Contains(testing::Key(HasSubstr("out/")))));

  options_.out_folder = folder_ / "demo/mod.json";
  EXPECT_THAT(PackMod(options_).reason, HasSubstr("could not write"));
  options_.check.folder = folder_ / "gone";
  EXPECT_THAT(PackMod(options_).reason, HasSubstr("there is no folder"));
}

TEST_F(Pack, DoesntTakeItsOwnZipForABomb) {
  folder_.Write("demo/files/silence.bin", base::Bytes(20 << 20));
  const PackResult result = PackMod(options_);
  EXPECT_TRUE(result.ok) << result.reason;
}

TEST_F(Pack, SaysWhenTheUpdateFileCouldntBeWritten) {
  std::filesystem::create_directories(folder_ / "out/demo.good.update.json/x");
  const PackResult result = PackMod(options_);
  EXPECT_TRUE(result.ok);
  EXPECT_EQ(result.update_file, "");
  EXPECT_THAT(result.notes.back(), HasSubstr("could not be written"));
}

} // namespace
} // namespace engine::modcheck

#include "engine/memcard/sources.h"

#include "testkit/cards.h"

#include <gmock/gmock.h>

#include <fstream>
#include <map>

namespace engine::memcard::sources {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;

class Emulator : public testing::Test {
protected:
  void SetUp() override {
    std::string name = testing::TempDir() + "sources_XXXXXX";
    home_ = mkdtemp(name.data());
    environment_.get = [this](const char* variable) { return variables_[variable]; };
    variables_["HOME"] = home_;
  }
  void TearDown() override { fs::remove_all(home_); }

  fs::path Make(const fs::path& file, std::string_view content = "x") {
    fs::create_directories((home_ / file).parent_path());
    std::ofstream(home_ / file) << content;
    return home_ / file;
  }

  fs::path home_;
  std::map<std::string, std::string> variables_;
  Environment environment_;
};

TEST_F(Emulator, FoldersComeInOrderAndOnce) {
  Make(".local/share/dolphin-emu/GC/x");
  Make(".dolphin-emu/notes"); // has neither cards nor settings
  Make("mine/Dolphin.ini");
  fs::create_directory_symlink(home_ / "mine", home_ / "link");
  const fs::path mine = home_ / "mine", found = home_ / ".local/share/dolphin-emu";
  variables_["ZORV_DOLPHIN_USER_DIR"] = mine.string() + "/;" + (home_ / "link").string() + ":/nowhere";
  EXPECT_THAT(DolphinUserFolders(environment_), ElementsAre(mine, found));

  environment_.platform = Platform::kWindows;
  variables_["ZORV_DOLPHIN_USER_DIR"] = mine.string() + ":" + mine.string();
  EXPECT_THAT(DolphinUserFolders(environment_), ElementsAre());
  EXPECT_THAT(DolphinUserFolders({}), ElementsAre());
}

TEST_F(Emulator, CardsOfARegionAreFoundOnce) {
  const fs::path gci = Make("d/GC/USA/Card A/alex.GCI"), usa = Make("d/GC/Card.USA.RAW"), any = Make("d/GC/a.mcd");
  const fs::path europe = Make("d/GC/Card.EUR.raw"), other = Make("cards/other.gci");
  Make("d/GC/notes.txt");
  Make("d/Config/Dolphin.ini", "[Core]\r\n MemcardAPath =  " + usa.string() + " \r\nMemcardBPath = " + europe.string() +
                                   "\r\nGCIFolderAPath=" + (home_ / "cards").string() + "\nGCIFolderBPath =\n");

  std::vector<std::string> found;
  for (const Found& f : FindDolphinCardFiles({home_ / "d"}, "USA")) {
    found.push_back(f.path.filename().string() + (f.card_image ? " image " : " ") + f.label);
  }
  EXPECT_THAT(found, ElementsAre("alex.GCI Dolphin: GCI folder, Card A", "Card.USA.RAW image Dolphin: memory card file",
                                 "a.mcd image Dolphin: memory card file",
                                 "Card.EUR.raw image Dolphin: memory card file chosen in Dolphin",
                                 "other.gci Dolphin: GCI folder chosen in Dolphin"));
  EXPECT_THAT(FindDolphinCardFiles({home_ / "d", home_ / "e"}, "USA")[0].label, HasSubstr("/d): GCI folder, Card A"));
}

class AnyCardFile : public testing::Test {
protected:
  bool Read(const base::Bytes& bytes) { return ReadAnyCardFile(bytes, files_, container_, error_); }

  base::Bytes Wrapped(std::string_view magic, std::size_t header_size, bool swapped) {
    base::Bytes bytes(magic.begin(), magic.end());
    bytes.resize(header_size);
    bytes.insert(bytes.end(), gci_.begin(), gci_.end());
    if (swapped) std::swap(bytes[header_size + 0x36], bytes[header_size + 0x37]);
    if (swapped) std::swap(bytes[header_size + 0x38], bytes[header_size + 0x39]);
    return bytes;
  }

  base::Bytes gci_ = MakeGci(testkit::MakeCardFile("GQVE", "VorlingZORV", base::Bytes(3 * kBlockSize, 7)));
  std::vector<CardFile> files_;
  Container container_ = Container::kUnknown;
  std::string error_;
};

TEST_F(AnyCardFile, IsUnwrapped) {
  for (const auto& [bytes, container] :
       {std::pair(gci_, Container::kGci), std::pair(Wrapped("DATELGC_SAVE", 128, false), Container::kSav),
        std::pair(Wrapped("DATELGC_SAVE", 128, true), Container::kSav),
        std::pair(Wrapped("GCSAVE", 272, false), Container::kGcs)}) {
    ASSERT_TRUE(Read(bytes)) << error_;
    EXPECT_EQ(container_, container);
    EXPECT_EQ(MakeGci(files_.at(0)), gci_);
  }
  EXPECT_FALSE(Read(Wrapped("GCSAVE", 272, true)));
  EXPECT_THAT(error_, HasSubstr("GameShark .gcs file, but its contents don't add up"));
  EXPECT_EQ(container_, Container::kUnknown);
}

TEST_F(AnyCardFile, IsRefusedWithASentence) {
  const std::pair<std::size_t, const char*> cases[] = {
      {0, "The file is empty."},
      {512, "Game Boy Advance save (0.5 KB)"},
      {65536, "Game Boy Advance save (64 KB)"},
      {64, "This is not a GameCube save file (.gci): too small for a .gci file (64 bytes)."},
      {3, "whole memory card image (not a card image (size 3 isn't a number of 8 KB blocks))."}};
  for (const auto& [size, sentence] : cases) {
    EXPECT_FALSE(Read(base::Bytes(size)));
    EXPECT_THAT(error_, HasSubstr(sentence));
  }
}

} // namespace
} // namespace engine::memcard::sources

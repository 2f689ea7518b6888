#include "engine/memcard/save_extension.h"

#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

#include <zlib.h>

namespace engine::saveext {
namespace {

using testing::ElementsAre;

base::Bytes Data(std::string_view text) { return {text.begin(), text.end()}; }

File MakeFile(std::string_view save_data, std::string_view content) {
  File file;
  file.save_hash = Hash64(Data(save_data));
  file.id = "pt_1";
  file.Set({"records", 2, true, Data(content)});
  return file;
}

// Makes the checksum right again.
base::Bytes Sealed(base::Bytes bytes) {
  bytes.resize(bytes.size() - 4);
  const auto sum = static_cast<std::uint32_t>(crc32_z(0, bytes.data(), bytes.size()));
  base::LittleEndianWriter out;
  return out.Add(bytes).U32(sum).Take();
}

TEST(Extension, ComesBackAsItWasWritten) {
  File file = MakeFile("save", "abc"), back;
  file.Set({"empty", 1, true, {}});
  file.Set({"records", 3, true, Data("new")});
  EXPECT_THAT(file.RequiredNames(), ElementsAre("records"));
  ASSERT_EQ(Decode(Encode(file), back), Decoded::Ok);
  EXPECT_EQ(back.sections, file.sections);
  EXPECT_EQ(back.Find("records")->version, 3);
  EXPECT_EQ(back.save_hash, file.save_hash);
  EXPECT_EQ(back.id, "pt_1");

  EXPECT_EQ(Encode({}).size(), 26U);
  EXPECT_EQ(Hash64({}), 0x14650FB0739D0383U);
  EXPECT_EQ(Hash64(Data("abc")), 0xE16801510DB89EFDU);
  EXPECT_EQ(FileFor("f", "a b/\xC3\xA9"), "f/a_b___.ext");

  file.Set({std::string(65536, 'x'), 1, false, {}});
  EXPECT_TRUE(Encode(file).empty());
}

TEST(Extension, IsRefusedForWhatIsWrongWithIt) {
  const base::Bytes good = Encode(MakeFile("save", "abc"));
  base::Bytes flipped = good, longer = good, sections = good, newer = {'Z', 'V', 'E', 'X', 2, 0, 0, 0};
  flipped[20] ^= 1;
  longer.push_back(0);
  sections[22] = 1, sections[23] = 0x10; // 4097 sections
  const std::pair<base::Bytes, Decoded> cases[] = {{{'Z', 'V', 'E'}, Decoded::NotExtensionFile},
                                                   {{'Z', 'V', 'E', 'X'}, Decoded::CutShort},
                                                   {newer, Decoded::Newer},
                                                   {{'Z', 'V', 'E', 'X', 1, 0, 0, 0, 1, 2, 3}, Decoded::CutShort},
                                                   {flipped, Decoded::BadChecksum},
                                                   {Sealed(longer), Decoded::CutShort},
                                                   {Sealed(sections), Decoded::CutShort},
                                                   {good, Decoded::Ok}};
  for (const auto& [bytes, expected] : cases) {
    File file;
    EXPECT_STREQ(DecodedText(Decode(bytes, file)), DecodedText(expected));
  }
}

TEST(Extension, FollowsItsSaveThroughAnInterruption) {
  const testkit::ScratchFolder folder;
  const auto load = [&](std::string_view save) { return Load(folder.path(), "pt", Hash64(Data(save))); };
  EXPECT_EQ(load("old").state, State::Missing);

  // The save wasn't replaced yet, so the staged file goes.
  folder.Write("pt.ext", Encode(MakeFile("old", "o")));
  ASSERT_TRUE(Stage(folder.path(), "pt", MakeFile("new", "n")));
  Loaded loaded = load("old");
  EXPECT_EQ(loaded.state, State::Paired);
  EXPECT_FALSE(loaded.promoted);
  EXPECT_EQ(folder.Files().size(), 1U);

  // The save was replaced, so the staged file takes the place of the old one.
  ASSERT_TRUE(Stage(folder.path(), "pt", MakeFile("new", "n")));
  loaded = load("new");
  EXPECT_EQ(loaded.state, State::Paired);
  EXPECT_TRUE(loaded.promoted);
  EXPECT_EQ(load("old").state, State::Stale);

  // A staged file from a newer version stays for that version.
  folder.Write("pt.ext.new", base::Bytes{'Z', 'V', 'E', 'X', 2, 0, 0, 0, 0, 0, 0, 0, 0});
  EXPECT_EQ(load("new").state, State::Paired);
  EXPECT_EQ(folder.Files().size(), 2U);
}

TEST(Extension, StaysBehindALink) {
  const testkit::ScratchFolder folder;
  const testkit::Variable in_memory("TMPDIR", "/dev/shm");
  const testkit::ScratchFolder other_disk;
  const std::filesystem::path link = folder / "pt.ext";
  for (const std::filesystem::path& target : {folder / "stick/pt.ext", other_disk / "pt.ext"}) {
    std::filesystem::create_directories(target.parent_path());
    std::filesystem::remove(link);
    std::filesystem::create_symlink(target, link);
    for (const std::string_view save : {"old", "new"}) {
      ASSERT_TRUE(Stage(folder.path(), "pt", MakeFile(save, "o")));
      EXPECT_EQ(Load(folder.path(), "pt", Hash64(Data(save))).state, State::Paired);
      EXPECT_TRUE(std::filesystem::is_symlink(link));
      EXPECT_FALSE(std::filesystem::exists(StagedFor(folder.path(), "pt")));
    }
  }
  std::filesystem::remove_all(other_disk.path()); // the stick was pulled out
  ASSERT_TRUE(Stage(folder.path(), "pt", MakeFile("newer", "o")));
  EXPECT_EQ(Load(folder.path(), "pt", Hash64(Data("newer"))).state, State::Paired);
  std::filesystem::create_directory(other_disk.path());
}

TEST(Extension, IsTiedToDataThatChangedInPlace) {
  const testkit::ScratchFolder folder;
  folder.Write("pt.ext", Encode(MakeFile("old", "o")));
  EXPECT_FALSE(Repair(folder.path(), "pt", Data("other"), Data("new")));
  EXPECT_TRUE(Repair(folder.path(), "pt", Data("old"), Data("new")));
  EXPECT_EQ(Load(folder.path(), "pt", Hash64(Data("new"))).file.Find("records")->data, Data("o"));

  const base::Bytes extension = Encode(MakeFile("x", "")), gci = Data(std::string(64, '.') + "x");
  EXPECT_TRUE(PairsWithGci(extension, gci));
  EXPECT_FALSE(PairsWithGci(extension, base::ByteView(gci).first(64)));
}

} // namespace
} // namespace engine::saveext

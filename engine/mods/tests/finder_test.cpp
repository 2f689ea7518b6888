/*
 * Fills a mods folder and a folder of texture packs with good and bad examples, and checks which
 * of them are listed as mods, in which order, and what is said about the rest. FindMods returns
 * the usable mods, and hands back messages for the log and a shorter list of folders with reasons.
 * Texture packs come in only after SetTexturePackSource, whose setting lasts beyond a test.
 */
#include "engine/mods/finder.h"

#include "engine/mods/tests/mods_folder.h"
#include "engine/mods/texture_packs.h"

namespace engine::mods {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> Ids(const std::vector<ModFolder>& mods) {
  std::vector<std::string> ids;
  for (const ModFolder& mod : mods) ids.push_back(mod.manifest.id);
  return ids;
}

class Finding : public ModsFolder {
protected:
  // Without this, the packs of one test would turn up in the next.
  void TearDown() override { SetTexturePackSource({}, "", {}); }
};

TEST_F(Finding, SaysWhatIsNotUsedAndWhy) {
  Write("mods/A-mod/mod.json", R"({"id": "twice", "game": "zorv"})");
  // Ids are compared without regard to case, and the folder that comes first by name keeps the id.
  Write("mods/b-mod/mod.json", R"({"id": "TWICE", "game": "zorv"})");
  Write("mods/broken/mod.json", R"({"id": "a")");
  Write("mods/mod.json", R"({"id": "loose", "game": "zorv"})");
  Write("mods/nested/inner/mod.json");
  // Here mod.json is a folder, which doesn't count as the file.
  Write("mods/no-file/mod.json/x");
  Write("mods/notepad/Mod.json.txt");
  Write("mods/Pack.ZIP");
  Write("mods/readme.txt");
  // A bare .zip and the readme.txt above get no message at all.
  Write("mods/.zip");
  // The ending alone doesn't make a packed file: this is a folder with a mod.json, so it is a mod.
  Write("mods/folder.zip/mod.json", R"({"id": "folder", "game": "zorv"})");

  std::vector<Message> messages;
  std::vector<BrokenFolder> broken;
  EXPECT_THAT(Ids(FindMods(root_ / "mods", messages, broken)), ElementsAre("twice", "folder"));

  std::string text;
  for (const Message& message : messages) text += std::to_string(message.level) + " " + message.text + "\n";
  EXPECT_EQ(
      text,
      R"(1 "Pack.ZIP" in the mods folder is a packed file: unpack it into its own folder there (the folder with mod.json in it).
2 The folders "A-mod" and "b-mod" both hold a mod with the id "TWICE"; only "A-mod" is used. Remove one of them.
2 The mod in "broken" can't be used: its mod.json is not valid JSON (line 1: expected ',' or '}' (a ',' missing at the end of the line before?)).
1 A mod was unpacked without a folder of its own: make a new folder in the mods folder, and move mod.json and the mod's other files into it.
1 The folder "nested" in the mods folder has no mod.json, so it isn't a mod; ignored. (If the mod is one folder further in, move that folder up.)
1 The folder "no-file" in the mods folder has no mod.json, so it isn't a mod; ignored. (If the mod is one folder further in, move that folder up.)
1 The folder "notepad" in the mods folder isn't used yet: rename the file "Mod.json.txt" in it to mod.json.
)");
  std::string reasons;
  // Only three of the seven messages have an entry here: the packed file, the second owner of an
  // id and the unreadable mod.json.
  for (const BrokenFolder& folder : broken) reasons += folder.folder_name + ": " + folder.reason + "\n";
  EXPECT_EQ(reasons, R"(Pack.ZIP: a packed file: unpack it into its own folder in the mods folder
b-mod: the same id "TWICE" as the mod in "A-mod", which is used instead
broken: mod.json is not valid JSON (line 1: expected ',' or '}' (a ',' missing at the end of the line before?))
)");
}

TEST_F(Finding, ListsTexturePacksAsMods) {
  const std::string picture = "/tex1_8x8_1_2.png";
  const std::string long_name(70, 'x');
  for (const std::string& pack : {std::string("GQVE01"), std::string("GQVE01/B"), std::string("GQVE01/A"),
                                  "GQVE01/" + long_name + "1", "GQVE01/" + long_name + "2"}) {
    Write("textures/" + pack + picture);
  }
  Write("textures/GQVE01/A/tex1_8x8_1_2_mip1.png");
  // This folder has no picture in it, so it must not show up as a pack.
  Write("textures/GQVE01/empty/readme.txt");
  for (const std::string pack : {"My Pack", "My_Pack", "my_pack"}) {
    Write("textures/" + pack + picture);
    Write("textures/" + pack + "/all.txt");
  }
  WriteMod("TEXPACK-b"); // such a mod would be on as soon as a pack is
  EXPECT_THAT(Ids(Find()), IsEmpty());

  SetTexturePackSource(root_ / "textures", "GQVE01", {"GQVE01#tessiv"});
  // The 70 letters are cut to 52, which makes an id of 60 characters. The two long names differ
  // only behind the cut, so the second gets -2.
  const std::string long_id = "texpack-" + std::string(52, 'x');
  const std::vector<ModFolder> mods = Find();
  // My Pack and My_Pack give the same id, and my_pack differs only in case, so they are numbered.
  // The mod TEXPACK-b stays out, and pack B needs no number because of it.
  EXPECT_THAT(Ids(mods), ElementsAre("texpack-GQVE01", "texpack-A", "texpack-B", long_id, long_id + "-2",
                                     "texpack-My_Pack", "texpack-My_Pack-2", "texpack-my_pack-3"));
  // The first one is the game's folder itself, for the picture that lies directly in it beside the
  // packs A and B.
  EXPECT_TRUE(mods[0].texture_pack && mods[0].loose_pictures && !mods[1].loose_pictures);
  EXPECT_EQ(mods[1].manifest.description,
            "HD texture pack (pictures only, made for Dolphin): 1 pictures, 1 mipmap files.");
  EXPECT_THAT(mods[1].manifest.game, ElementsAre("GQVE01", "GQVE01#tessiv"));
}

} // namespace
} // namespace engine::mods

/*
 * Checks how game codes and names are matched to a target, and which files of a mod count for that
 * target. A mod has shared files at its top and others under games/, in folders named by a game or
 * a code. ContentRoots puts those folders in order from general to specific, and LayoutFiles and
 * ResolveLayoutFile let the later ones win. A derived game, written with a # behind the main
 * game's code, can borrow the main game's folders.
 */
#include "engine/mods/games.h"
#include "engine/mods/layout.h"

#include "engine/mods/tests/mods_folder.h"

namespace engine::mods {
namespace {

using testing::ElementsAre;

constexpr char kZorv[] = "GQVE01";
constexpr char kTessiv[] = "GQVE01#tessiv";

TEST(GameCodes, CoverTargets) {
  EXPECT_EQ(MakeTarget(kZorv, ""), kZorv);
  EXPECT_EQ(MakeTarget(kZorv, "ZORV"), kZorv);
  EXPECT_EQ(MakeTarget(kZorv, "Tessiv"), kTessiv);
  // A code covers the targets that begin with it, in any case, but not a target shorter than
  // itself. The main game's code doesn't cover the derived game, nor the other way round.
  const struct {
    const char *code, *target;
    bool covers;
  } kCases[] = {
      {"gqv", kZorv, true},          {"zorv", "GQVP01", true},     {"zorv#x", kZorv, true}, {"tessiv", kTessiv, true},
      {"GQV#TESSIV", kTessiv, true}, {"brimhall", "GM4E01", true}, {kZorv, "GQVE", false},  {"GQV", kTessiv, false},
      {"tessiv", kZorv, false},      {"#tessiv", kTessiv, false},  {"", kZorv, false},
  };
  for (const auto& [code, target, covers] : kCases)
    EXPECT_EQ(GameCodeMatches(code, target), covers) << code << " " << target;
  for (const char* name : {"GQV", "GQVE", "GQVE01", "ZORV", "BRIMHALL"}) EXPECT_TRUE(ValidGameFolderName(name)) << name;
  // A code has 3, 4 or 6 characters here, so the five of GQVE0 are refused. Lower case is refused
  // too, although a folder gqve01 is found on the disk below.
  for (const char* name : {"", "GQVE0", "gqv", "GQ#", "ZORVZORV"}) EXPECT_FALSE(ValidGameFolderName(name)) << name;
}

TEST(GameCodes, HaveNames) {
  EXPECT_EQ(GameNameOf("GQVP01", false), "Vorling ZORV: Tide of Embers");
  EXPECT_EQ(GameNameOf("brimhall", true), "Brimhall");
  EXPECT_EQ(TargetName("RWNE01"), "RWNE01");
  // Codes of one game share one name, so GQV adds nothing, and a code without a known name stands
  // as it is.
  EXPECT_EQ(GameTag(std::vector<std::string>{kTessiv, kZorv, "RWNE01", "GQV"}), "ZORV + Tessiv + RWNE01");
  Manifest mod;
  mod.game = {"GM4"};
  EXPECT_EQ(NotForTargetText(mod, kZorv), "Made for Brimhall, not ZORV.");
  mod.game = {"GQVP01", "GQVJ01"};
  // By name this would read as made for ZORV, not ZORV, so the codes are written out instead.
  EXPECT_EQ(NotForTargetText(mod, kZorv), "Made for GQVP01, GQVJ01, not GQVE01.");
  EXPECT_TRUE(SupportsGame(mod, ""));
  EXPECT_FALSE(SupportsGameCodes(mod.game, ""));
}

class Layout : public ModsFolder {
protected:
  std::vector<std::string> Roots(std::string_view target) {
    std::vector<std::string> names;
    for (const auto& root : ContentRoots(root_.path(), target))
      names.push_back(root == root_.path() ? "top" : root.filename().string());
    return names;
  }
};

TEST_F(Layout, TheMostSpecificFolderWins) {
  for (const char* folder : {"GQV", "GQVE", "gqve01", "GQVP01", "zorv", "GQVE0"})
    Write("games/" + std::string(folder) + "/data/a.json");
  // This is a file, not a folder, and must not be taken for a game's folder.
  Write("games/GQVE02");
  Write("data/A.json");
  Write("data/b.json");
  Write("data/deep/c.json");
  EXPECT_THAT(Roots(kZorv), ElementsAre("top", "GQV", "zorv", "GQVE", "gqve01"));
  // Without a target the folders of all games count, GQVP01 too, but GQVE0 is still no valid name.
  EXPECT_THAT(Roots(""), ElementsAre("top", "GQV", "GQVE", "gqve01", "GQVP01", "zorv"));

  const auto names = [&](bool recursive) {
    std::vector<std::string> found;
    for (const LayoutFile& file : LayoutFiles(root_.path(), kZorv, "data", recursive))
      found.push_back(file.game + ":" + file.name);
    return found;
  };
  // The game's a.json takes the place of the shared A.json, as case doesn't matter. Shared files
  // have an empty game, and the folder gqve01 is reported in capitals.
  EXPECT_THAT(names(false), ElementsAre(":b.json", "GQVE01:a.json"));
  EXPECT_THAT(names(true), ElementsAre(":b.json", ":deep/c.json", "GQVE01:a.json"));

  std::filesystem::path file;
  EXPECT_TRUE(ResolveLayoutFile(root_.path(), kZorv, "data/a.json", file));
  EXPECT_EQ(file, root_ / "games/gqve01/data/a.json");
  const std::string absolute = (root_ / "data/b.json").string();
  // Refused are an empty name, an absolute path, a path with .. in it even if it leads back
  // inside, and a folder.
  for (const std::string& name : {std::string(), absolute, std::string("data/../data/b.json"), std::string("data")}) {
    EXPECT_FALSE(ResolveLayoutFile(root_.path(), kZorv, name, file)) << name;
  }
}

TEST_F(Layout, ADerivedGameBorrowsTheMainGamesFolders) {
  Write("games/zorv/data/a.json");
  const auto support = [&](const std::string& games) {
    // ContentRoots is given only the folder and the target, so the mod.json written here decides
    // what the next Roots call returns.
    Write("mod.json", R"({"id": "a", "game": )" + games + "}");
    Manifest mod;
    std::string error;
    EXPECT_TRUE(ReadManifest(root_.path(), mod, error)) << error;
    return SupportText(SupportOf(root_.path(), mod), false);
  };
  EXPECT_EQ(support(R"(["zorv", "tessiv"])"), "ZORV; Tessiv");
  EXPECT_THAT(Roots(kTessiv), ElementsAre("top", "zorv"));
  // Once the mod no longer names zorv, games/zorv is not borrowed for Tessiv, and nothing is left
  // for it.
  EXPECT_EQ(support(R"("tessiv")"), "Tessiv: nothing for it in this mod");
  EXPECT_THAT(Roots(kTessiv), ElementsAre("top"));
  Write("docs/manual.txt");
  std::filesystem::create_directories(root_ / "empty" / "folder");
  // Neither the manual in docs nor folders without files count as content that games share.
  EXPECT_FALSE(HasSharedContent(root_.path()));
  Write("scripts/a.lua");
  EXPECT_EQ(support(R"(["GQVE01", "tessiv", "GM4"])"), "ZORV; Tessiv; Brimhall: shared parts only");
}

TEST(LayoutPaths, AreSplitAtTheGameFolder) {
  std::string game, rest;
  EXPECT_TRUE(SplitGameFolder("GAMES/gqve01/data/a.json", game, rest));
  EXPECT_EQ(game + " " + rest, "GQVE01 data/a.json");
  EXPECT_FALSE(SplitGameFolder("games/", game, rest));
  // The first part has to be the whole word games, not just begin with it.
  EXPECT_FALSE(SplitGameFolder("gamesaves/a", game, rest));
  EXPECT_EQ(StripGameFolder("games/gqv/a"), "a");
  // With nothing behind the game's folder there is no path left to return, so the text stays as it
  // was.
  EXPECT_EQ(StripGameFolder("games/gqv"), "games/gqv");
}

} // namespace
} // namespace engine::mods

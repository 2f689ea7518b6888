// The Extra assets page: what its buttons do, and what they refuse.
#include "launcher/app.h"
#include "launcher/tests/scripted_launcher.h"

#include <gmock/gmock.h>

#include <thread>

namespace launcher {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

class ExtraTest : public ScriptedLauncher {
protected:
  ExtraTest() {
    // Other games' discs are files that hold their id.
    info_.extra.identify_disc = [](const std::string& file, std::string& id, std::string&, Text& error) {
      std::error_code unreadable;
      id = base::ReadTextFile(file, 100, unreadable).value_or("");
      error = unreadable.message();
      return !unreadable;
    };
    GameInfo::ExtraSource& source = info_.extra.sources.emplace_back();
    source.id = source.program = "clash";
    source.disc_title = source.title = Text("Clash");
    source.disc_ids = {"RWNE01", "RWNP01"};
    source.disc_setting = "system.extra_disc.cmr";
    source.mod_id = "clash-models";
    source.needs_plain_disc = true;
    source.arguments = {"{out}"};
    folder_.Write("right", std::string("rwne01"));
    folder_.Write("wrong", std::string("GM4E01"));
  }

  void MakeConverter() {
    folder_.Write("clash",
                  std::string("#!/bin/sh\n[ $1 = --version ] && exit\nmkdir $1 && echo "
                              "'{\"id\": \"clash-models\", \"game\": \"GQVE01\"}' > $1/mod.json\necho done 1 0 9\n"));
    std::filesystem::permissions(folder_ / "clash", std::filesystem::perms::owner_all);
  }
  std::string Path(const char* name) { return (folder_ / name).string(); }
};

TEST_F(ExtraTest, SaysWhatIsMissing) {
  const std::string make = "|wait:extradisc|extramake|wait:extra";
  EXPECT_THAT(Run("wait:extra|extramake|quit"), HasSubstr("extra: Can't start: the converter isn't next to the game."));
  MakeConverter();
  const std::string log =
      Run("wait:extra|extramake|disc:plain.iso|wait:disc|extramake:CLASH|extradisc:clash=" + Path("wrong") + make +
          "|extradisc:clash=" + Path("right") + "|set:system.extra_disc.cmr=" + Path("wrong") + make +
          "|disc:tessiv.iso|wait:disc|extramake|extramake:none|quit");
  EXPECT_THAT(log, testing::ContainsRegex("Can't start: choose your own game disc on the Disc page first\\.(.|\n)*"
                                          "Can't start: choose the Clash disc first\\.(.|\n)*"
                                          "Can't start: that disc isn't the right game (.|\n)*"
                                          "Can't start: that disc isn't the right game (.|\n)*"
                                          "no such extra source: none"));
  EXPECT_THAT(log, Not(HasSubstr("started")));
  info_.player_files_read_only = true;
  EXPECT_THAT(Run("disc:plain.iso|wait:disc|extradisc:" + Path("right") + make + "|extraremove|quit"),
              AllOf(HasSubstr("Can't start: this is a test run on the player's own files"), Not(HasSubstr("removed"))));
}

TEST_F(ExtraTest, RemovesWhatWasMade) {
  MakeConverter();
  for (const char* file : {"clash.converter-run.old/x", "clash.converter-run.work/x", "y", "z/clash.work"}) {
    folder_.Write(std::string("data/extra_assets/") + file, std::string());
  }
  EXPECT_THAT(Run("disc:plain.iso|wait:disc|extradisc:" + Path("right") +
                  "|wait:extradisc|wait:extra|extramake|wait:extra|extraremove|wait:extra|quit"),
              testing::ContainsRegex("clash: Ready: 0 models(.|\n)*clash: removed (.|\n)*clash: Not set up"));
  for (const auto& [file, content] : folder_.Files()) EXPECT_THAT(file, Not(HasSubstr("extra_assets/clash")));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "data/extra_assets/y"));

  // The names beside this folder are longer than the system takes.
  info_.extra.sources[0].id = std::string(252, 'a');
  App app(info_);
  app.ExtraStart();
  app.ExtraRemove(0);
  EXPECT_THAT(app.extra_jobs[0]->make_message.Words(), HasSubstr("Not everything could be removed ("));
}

TEST_F(ExtraTest, LeavesTheFolderInWhichSavesLie) {
  folder_.Write("data/extra_assets/clash/card/save.gci", std::string("save"));
  SetVariable("ZORV_CARD_DIR", Path("data/extra_assets/clash/card"));
  EXPECT_THAT(Run("wait:extra|extraremove|quit"), HasSubstr("your own saves or settings lie in "));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "data/extra_assets/clash/card/save.gci"));
}

TEST_F(ExtraTest, LeavesTheFolderInWhichAChosenDiscLies) {
  const std::string disc = folder_.Write("data/extra_assets/clash/disc.iso", std::string("rwne01"));
  for (const char* setting : {"system.disc_path", "system.extra_disc.cmr"}) {
    EXPECT_THAT(Run(std::string("set:") + setting + "=" + disc + "|wait:extra|extraremove|set:" + setting + "=|quit"),
                HasSubstr("Not everything could be removed (" + disc + " would be removed too: move it first)"));
  }
  EXPECT_TRUE(std::filesystem::exists(disc));
}

TEST_F(ExtraTest, LeavesWhatNoConverterHasMadeBehindALink) {
  folder_.Write("data/mods/mine/mod.json", std::string(R"({"id": "mine", "game": "GQVE01"})"));
  std::filesystem::create_directories(folder_ / "data/extra_assets");
  std::filesystem::create_directory_symlink("../mods/mine", folder_ / "data/extra_assets/clash");
  EXPECT_THAT(Run("wait:extra|extraremove|quit"), HasSubstr("extra_assets/clash leads to other files"));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "data/mods/mine/mod.json"));

  folder_.Write("disk/clash/mine", std::string());
  std::filesystem::remove_all(folder_ / "data/extra_assets");
  std::filesystem::create_directory_symlink("../disk", folder_ / "data/extra_assets");
  EXPECT_THAT(Run("wait:extra|extraremove|quit"), HasSubstr("extra_assets/clash would be removed too"));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "disk/clash/mine"));
}

// The source's first button is far below its texts.
TEST_F(ExtraTest, IsWithinReachOfControllers) {
  info_.extra.sources[0].tab = "models";
  info_.extra.sources[0].description = std::string(20, '\n');
  std::string script = "size:1280x1000|page:extra|pad:b|wait:none|pad:right|wait:none";
  for (int i = 0; i < 9; ++i) script += "|pad:down|padwhere";
  EXPECT_THAT(Run(script + "|quit"),
              testing::ContainsRegex("##launcher/##page_\\w*\"(.|\n)*##extrascroll_(.|\n)*##launcher/##bottom_"));
}

TEST_F(ExtraTest, TakesOverWhatWasAModBefore) {
  folder_.Write("data/mods/clash-models/mod.json", std::string(R"({"id": "clash-models", "game": "GQVE01"})"));
  folder_.Write("data/mods.ini", std::string("[default]\nClash-Models = on\nother = on\n"));
  EXPECT_THAT(Run("wait:extra|quit"), HasSubstr("clash: moved the old mod folder"));
  EXPECT_TRUE(std::filesystem::exists(folder_ / "data/extra_assets/clash/mod.json"));
  std::error_code error;
  EXPECT_THAT(base::ReadTextFile(folder_ / "data/mods.ini", 1000, error).value_or(""),
              AllOf(HasSubstr("other"), Not(HasSubstr("lash"))));
}

} // namespace
} // namespace launcher

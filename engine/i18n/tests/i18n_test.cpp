#include "engine/i18n/i18n.h"

#include "base/files.h"
#include "engine/i18n/text.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <thread>

namespace engine::i18n {
namespace {

using testing::StrEq;

TEST(Translations, FollowTheCatalogueAndFallBackToEnglish) {
  EXPECT_EQ(ParseForTest("# comment\r\n= Play\r\n\r\n> Spielen\r\n= Two\\nlines\n>Zwei\\nZeilen\n"
                         "= Empty\n> \n> ignored\n= Open##disc\n> Öffnen\n"),
            3U);
  EXPECT_THAT(Tr("Play"), StrEq("Spielen"));
  EXPECT_THAT(Tr("Two\nlines"), StrEq("Zwei\nZeilen"));
  EXPECT_THAT(Tr("Empty"), StrEq("Empty"));
  EXPECT_THAT(Tr("Open##disc"), StrEq("Öffnen"));
  EXPECT_THAT(Tr("Open##save"), StrEq("Open"));
  EXPECT_EQ(Tr("Open##save"), Tr("Open##save"));
  EXPECT_THAT(Tr("##only"), StrEq(""));
  EXPECT_THAT(Tr(static_cast<const char*>(nullptr)), StrEq(""));
  EXPECT_EQ(Tr(std::string("Open##save")), "Open");
}

TEST(Texts, ArePutIntoTheWordsOfTheMomentWithWhatTheyName) {
  ParseForTest("= %d %s on %s\n> auf %3$s: %1$d %2$s\n= files##kind\n> Dateien\n= Disk\n> Platte\n");
  const std::string name = "Disk";
  const Text text("%d %s on %s", 3, Text("files##kind"), name);
  EXPECT_EQ(text.Words(), "auf Disk: 3 Dateien");
  EXPECT_EQ(text.English(), "3 files on Disk");
  EXPECT_EQ(Text(name).Words(), "Disk"); // plain words aren't translated
  EXPECT_EQ(Text("Disk").Words(), "Platte");
  EXPECT_EQ(Text("100% sure").Words(), "100% sure");
  EXPECT_TRUE(Text().empty() && Text(std::string()).empty());
  ParseForTest("");
  EXPECT_EQ(text.Words(), "3 files on Disk");
}

TEST(Translations, ThatWouldReadOtherArgumentsAreDropped) {
  ParseForTest("= %d of %s\n> %s von %d\n"
               "= %u files\n> %u Dateien, 100 % sicher\n"
               "= %.1f MB\n> %5.2f MByte\n"
               "= 100%% of it\n> alles: %s\n"
               "= Speedrun 100% checklist\n> 100%-Liste\n");
  EXPECT_THAT(Tr("%d of %s"), StrEq("%d of %s"));
  EXPECT_THAT(Tr("%u files"), StrEq("%u files"));
  EXPECT_THAT(Tr("%.1f MB"), StrEq("%5.2f MByte"));
  EXPECT_THAT(Tr("100%% of it"), StrEq("100%% of it"));
  const char* const no_format = "Speedrun 100% checklist";
  EXPECT_THAT(Tr(no_format), StrEq("100%-Liste"));
}

TEST(Translations, MayNumberTheirDirectives) {
  const std::pair<std::string, bool> cases[] = {
      {"%2$s: %1$02zu", true}, {"%1$zu %% %2$s", true},  {"%2$zu %1$s", false},      {"%2$s %1$u", false},
      {"%2$s %zu", false},     {"%2$s", false},          {"%1$zu %1$zu", false},     {"%1$zu %2$s %2$s", false},
      {"%1$zu %3$s", false},   {"%1$*2$zu %2$s", false}, {"%1$zu %2$s %3$n", false}, {"%0$zu %1$s", false},
  };
  for (const auto& [translation, taken] : cases) {
    EXPECT_EQ(ParseForTest("= %zu of %s\n> " + translation + "\n"), taken ? 1 : 0) << translation;
  }
}

TEST(Translations, ThatWouldStallOrMisleadPrintfAreDropped) {
  using namespace std::string_literals;
  for (const std::string& translation :
       {"%f %300000000s"s, "%.300000000f %s"s, "%2$s\0%1$f"s, "%f %s" + std::string(100'000, 'a')}) {
    EXPECT_EQ(ParseForTest("= %f of %s\n> " + translation + "\n"), 0U) << translation.substr(0, 20);
  }
}

TEST(Translations, ComeFromTheTranslatorsFolderFirst) {
  std::string folder = testing::TempDir() + "locale_XXXXXX";
  ASSERT_NE(mkdtemp(folder.data()), nullptr);
  ASSERT_FALSE(base::ReplaceFile(folder + "/de.txt", "= Play\n> Los\n"));
  setenv("ZORV_LOCALE_DIR", folder.c_str(), 1);
  EXPECT_TRUE(SetLanguage("ge"));
  EXPECT_THAT(Language(), StrEq("de"));
  EXPECT_THAT(Tr("Play"), StrEq("Los"));
  unsetenv("ZORV_LOCALE_DIR");
  std::filesystem::remove_all(folder);

  for (const char* english : {"en", "EN", "xx"}) {
    EXPECT_FALSE(SetLanguage(english));
    EXPECT_THAT(Language(), StrEq("en"));
  }
  EXPECT_THAT(Tr("Play"), StrEq("Play"));
}

TEST(Translations, StayValidWhileTheLanguageChanges) {
  ParseForTest("= Play\n> Spielen\n");
  const char* const text = Tr("Play");
  std::thread worker([] {
    for (int i = 0; i < 2000; ++i) EXPECT_THAT(Tr("Play##x"), StrEq("Play"));
  });
  for (int i = 0; i < 200; ++i) ParseForTest("= Play\n> Jouer\n");
  worker.join();
  EXPECT_THAT(text, StrEq("Spielen"));
}

} // namespace
} // namespace engine::i18n

/*
 * Checks reports, play sessions, name hiding and exports on small files in a scratch folder and on
 * text in memory. The fixture sets the time zone to UTC and can date the files it writes, because
 * stamps in names are read as local time and a session ends when its files were last changed.
 * Sessions are listed from the folder, and the list then goes to the bundle and the export.
 * Several tests make a file unreadable or a target unusable, to see that a failure is told and
 * does no harm.
 */
#include "launcher/reports/reports.h"

#include "engine/i18n/i18n.h"
#include "launcher/reports/internal.h"
#include "testkit/scratch.h"
#include "testkit/variable.h"

#include <gmock/gmock.h>

#include <chrono>

namespace launcher::reports {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* kReport = "reports/report_2024-01-31_12-36-00";
constexpr const char* kLog = "logs/play_2024-01-31_12-34-56_p4711.log";
// Begins 14 seconds after the log and has its process id, so the two make one session.
constexpr const char* kRecording = "recordings/play_2024-01-31_12-35-10_p4711.txt";
// The stamp of kLog, 2024-01-31 12:34:56, in seconds since 1970. The times given to Write count
// from here.
constexpr std::int64_t kLogStart = 1706704496; // in UTC

class Reports : public testing::Test {
protected:
  Reports() {
    // mktime reads the stamps as local time; without this, kLogStart would be off from them by the
    // zone of the computer.
    setenv("TZ", "UTC", 1);
    tzset();
  }

  // Written so long after the log of `kLog` was begun.
  void Write(const std::string& file, const std::string& text, std::int64_t seconds = 100) {
    folder_.Write(file, text);
    const std::chrono::sys_seconds time{std::chrono::seconds(kLogStart + seconds)};
    // Has to follow the write, which sets the time to now. ListSessions takes a session's end from
    // it.
    fs::last_write_time(folder_ / file, std::chrono::file_clock::from_sys(time));
  }

  std::vector<Session> Sessions() {
    return ListSessions(folder_ / "logs", folder_ / "recordings", folder_ / "reports");
  }

  testkit::ScratchFolder folder_;
};

TEST_F(Reports, AreToldByTheirFolders) {
  const std::string start = "reports/report_2024-01-31_12-34-5";
  // An unknown ending such as "_other" counts as F10, but "6x", with no underscore after the
  // stamp, is no report.
  for (const char* name : {"6", "6_crash", "7_stopped", "8_stuck", "9_other", "6x"}) {
    folder_.Write(start + name + "/info.txt", std::string());
  }
  // These three aren't reports either: a capital letter, a letter among the digits of the month,
  // and a file where a folder is needed.
  folder_.Write("reports/Report_2024-01-31_12-34-56/info.txt", std::string());
  folder_.Write("reports/report_2024-1a-31_12-34-56/info.txt", std::string());
  folder_.Write("reports/report_2025-01-31_12-34-56", std::string("a file"));

  std::vector<std::pair<std::string, Report::Kind>> found;
  for (const Report& report : List(folder_ / "reports")) found.emplace_back(report.when.substr(17), report.kind);
  using Found = std::pair<std::string, Report::Kind>;
  EXPECT_THAT(found, ElementsAre(Found("59", Report::F10), Found("58", Report::Stuck), Found("57", Report::Stopped),
                                 Found("56", Report::Crash), Found("56", Report::F10)));
  EXPECT_EQ(ExportName({.name = "report_2024-01-31_12-34-56_crash"}), "report_2024-01-31_12-34-56.zip");
  EXPECT_THAT(List(folder_ / "gone"), IsEmpty());
}

TEST_F(Reports, ListTheirFilesAndTellWhereItHappened) {
  for (const char* file : {"Log.TXT", "crash.DMP", "zz.txt", "log.txt.1"}) {
    folder_.Write(std::string(kReport) + "/" + file, std::string("12"));
  }
  for (const char* file : {"core.4711", "more.png"}) {
    folder_.Write(std::string(kReport) + "/" + file, std::string("1\0", 2));
  }
  // Neither "game frame abc" nor "map Harbour" gets into `where`; the frame comes from the last
  // line instead.
  folder_.Write(std::string(kReport) + "/info.txt",
                std::string("game frame abc\r\nmap 0x1A\r\nmap Harbour\r\nwhat happened: hung at game frame 4711\r\n"));
  Report report;
  ASSERT_TRUE(Read(folder_ / kReport, report));
  std::string names;
  for (const File& file : report.files) {
    names += file.name + (file.text ? " text, " : file.crash_dump ? " dump, " : ", ");
  }
  EXPECT_EQ(names,
            "info.txt text, Log.TXT text, log.txt.1 text, more.png, zz.txt text, core.4711 dump, crash.DMP dump, ");
  EXPECT_EQ(report.where, "map 0x1A, game frame 4711");
  EXPECT_EQ(report.what, "hung at game frame 4711");
  EXPECT_EQ(report.bytes, 12 + report.info.size());

  engine::i18n::Text error;
  folder_.Write(std::string(kReport) + ".zip", std::string("x"));
  EXPECT_TRUE(Delete(report, error)) << error.Words();
  EXPECT_THAT(folder_.Files(), IsEmpty());
}

TEST_F(Reports, HideTheNameWhereItMeansThePlayer) {
  // A home of "/" must have no effect, or the slashes in the paths below would be replaced. The
  // one for Ann counts despite the slash at its end.
  const Identity ann = {.user = "Ann", .homes = {"/Users/Ann/", "/", "ab/"}};
  const struct {
    const char* text;
    const char* scrubbed;
  } cases[] = {
      {"/Users/ann/Library/x.log", "%USERPROFILE%/Library/x.log"},
      {"/Users/Anna/x", "/Users/Anna/x"},
      {"D:\\Users\\Ann\\Desktop", "D:%USERPROFILE%\\Desktop"},
      {"D:\\\\Users\\\\Ann\\\\Desktop", "D:%USERPROFILE%\\\\Desktop"},
      {"/Volumes/Ann/x", "/Volumes/%USERNAME%/x"},
      {"Ann/x xAnn/ Ann1", "%USERNAME%/x xAnn/ Ann1"},
      {"owner=Ann\nowner: Ann, admin\nAnn = Joann Ann.B",
       "owner=%USERNAME%\nowner: %USERNAME%, admin\n%USERNAME% = Joann %USERNAME%.B"},
      {"Ann\u00E9 \u00E9Ann \u201EAnn\u201C", "Ann\u00E9 \u00E9Ann \u201E%USERNAME%\u201C"},
      {"in /home/ann. Not in /Users/Ann.\r\n/tmp/ann.log, /tmp/ann_cache",
       "in /home/%USERNAME%. Not in %USERPROFILE%.\r\n/tmp/%USERNAME%.log, /tmp/%USERNAME%_cache"},
      {"/tmp/runtime-ann-1000, username \"ann\", ann@laptop = 1, /x-annex, user Anna",
       "/tmp/runtime-%USERNAME%-1000, username \"%USERNAME%\", %USERNAME%@laptop = 1, /x-annex, user Anna"},
      {"", ""},
  };
  for (const auto& [text, scrubbed] : cases) EXPECT_EQ(Scrub(text, ann), scrubbed);

  // The same must work in UTF-16 of both byte orders, where each of these letters has a zero byte
  // beside it.
  for (const bool big_endian : {false, true}) {
    const auto wide = [&](std::string_view text) {
      std::string out;
      for (const char c : text) out += big_endian ? std::string{'\0', c} : std::string{c, '\0'};
      return out;
    };
    EXPECT_EQ(Scrub(wide("/Users/Ann/x ann Joann Anna"), ann), wide("%USERPROFILE%/x %USERNAME% Joann Anna"));
  }
  EXPECT_EQ(Scrub("a = a /home/a/x", {.user = "a", .homes = {"/home/a"}}), "a = a %USERPROFILE%/x");

  const Identity johnny = {.user = "Johnny Smith"};
  // Windows can give long names a short form of up to six characters, a tilde and a number, so
  // JOHNNY~1 can mean Johnny Smith. Without a number, as in the next check, the text is left
  // alone.
  EXPECT_EQ(Scrub("C:/Users/JOHNNY~1/AppData c:\\users\\johnny~12", johnny),
            "C:/Users/%USERNAME%/AppData c:\\users\\%USERNAME%");
  EXPECT_EQ(Scrub("C:/Users/JOHNNY~/x", johnny), "C:/Users/JOHNNY~/x");
  EXPECT_EQ(Scrub("x=Ann /home/ann", {.homes = {"/home/ann"}}), "x=Ann %USERPROFILE%");
}

TEST_F(Reports, KeepTheirOwnWordsWhenThePlayerIsCalledSo) {
  // The name is also a word that the program itself writes. It stays in the text, and only the
  // path is hidden.
  const Identity game = {.user = "Game", .homes = {"/home/game"}};
  EXPECT_EQ(Scrub("gfx: game frame 3 of the game, /home/game/x", game),
            "gfx: game frame 3 of the game, %USERPROFILE%/x");

  const Identity ed = {.user = "ed", .homes = {"/home/ed"}};
  // The name stands here as data, even after a slash and an equals sign, where other texts have it
  // replaced. Changing it would alter the recorded presses, so only the line that begins with "#"
  // is scrubbed.
  const std::string presses = "frame 1 ed 00 7f/ed\nkeys=ed\n";
  for (const char* recording : {"recording.txt", "report_1/Recording.TXT", "play_1.txt"}) {
    EXPECT_EQ(ScrubFile(recording, "# /home/ed/x\n" + presses, ed), "# %USERPROFILE%/x\n" + presses);
  }
  EXPECT_EQ(ScrubFile("log.txt", "hello ed", ed), "hello %USERNAME%");
}

TEST_F(Reports, HideTheHomeFolderBehindALinkToo) {
  fs::create_directory(folder_ / "ann.smith");
  fs::create_directory_symlink("ann.smith", folder_ / "ann");
  // HOME names the link, while a text may also hold the path that it leads to. Both must be
  // hidden.
  const testkit::Variable home("HOME", (folder_ / "ann").string()), user("USER", "ann");
  const std::string text = (folder_ / "ann/x").string() + " " + (folder_ / "ann.smith/x").string();
  EXPECT_EQ(Scrub(text, CurrentIdentity()), "%USERPROFILE%/x %USERPROFILE%/x");
}

TEST_F(Reports, KeepAnEarlierExportWhenOneFails) {
  folder_.Write(std::string(kReport) + "/log.txt", std::string("fine"));
  // On Linux this file opens, but reading its start fails, as nothing is mapped at address 0. That
  // gives a file that is found but can't be read.
  fs::create_symlink("/proc/self/mem", folder_ / kReport / "settings.ini");
  Report report;
  ASSERT_TRUE(Read(folder_ / kReport, report));
  const fs::path target = folder_.Write("r.zip", std::string("the last export"));
  engine::i18n::Text error;
  EXPECT_FALSE(Export(report, target, {}, {}, error));
  EXPECT_EQ(error.Words(), "Could not read settings.ini in the report.");

  fs::remove(folder_ / kReport / "settings.ini");
  // Reads the folder again, because `report` still lists the removed file.
  ASSERT_TRUE(Read(folder_ / kReport, report));
  EXPECT_FALSE(Export(report, folder_ / kReport / "r.zip", {}, {}, error));
  EXPECT_EQ(error.Words(), "Please save the export somewhere outside the report's own folder.");
  EXPECT_FALSE(Export(report, folder_ / "no folder/r.zip", {}, {}, error));
  EXPECT_EQ(folder_.Files().at("r.zip"), "the last export");
  EXPECT_TRUE(Export(report, target, {}, {}, error));
  EXPECT_TRUE(folder_.Files().at("r.zip").starts_with("PK"));
}

TEST_F(Reports, BelongToPlaySessions) {
  Write(kLog, "log", 90);
  // "keyframe 9000" must not count as a frame, so the highest is 2400. The lines end in both ways,
  // and "\r" must not get into the fields.
  Write(kRecording, "# port commit 12ab\r\n# decomp snapshot 3\nkeyframe 9000\nframe 100\nEND frame 2400\n", 100);
  Write("recordings/play_2024-01-31_12-35-10_p4711.cards/start-card/a.gci", "card");
  // Has the time of kRecording but another process id, so it becomes a session of its own, and the
  // newest, as it began after kLog.
  Write("recordings/play_2024-01-31_12-35-10_p12.txt", "another process's");
  Write("logs/play_2024-01-31_12-00-00_p.log", "no process");
  Write("logs/play_2024-01-31_12-00-00_p1x.log", "no process");
  // Written at 12:18:16 on the 31st, which is still after its start the day before. The tail
  // "_more" and the extension in capitals are allowed.
  Write("logs/play_2024-01-30_12-00-00_p4711_more.LOG", "older", -1000);
  Write("reports/report_2024-01-31_12-38-36/info.txt", "");       // 120 seconds after the last end
  Write("reports/report_2024-01-31_12-38-37_stuck/info.txt", ""); // too late

  const std::vector<Session> sessions = Sessions();
  ASSERT_EQ(sessions.size(), 3U);
  EXPECT_EQ(sessions[0].name, "2024-01-31_12-35-10_p12");
  EXPECT_TRUE(sessions[0].very_short);
  // The last session that had begun gets the report, here the one of process 12. It ended at
  // 12:36:36, and 120 seconds later is just in time.
  EXPECT_THAT(sessions[0].reports, ElementsAre(folder_ / "reports/report_2024-01-31_12-38-36"));
  const Session& session = sessions[1];
  EXPECT_EQ(session.started, "2024-01-31 12:34:56");
  EXPECT_EQ(session.recording, folder_ / kRecording);
  EXPECT_EQ(std::tie(session.seconds, session.last_frame, session.card_files, session.cards_bytes),
            std::tuple(100, 2400, 1, 4));
  EXPECT_TRUE(session.ended_normally);
  EXPECT_FALSE(session.very_short);
  EXPECT_EQ(session.port_commit + ", " + session.decomp_snapshot, "port commit 12ab, decomp snapshot 3");
  EXPECT_TRUE(sessions[2].recording.empty());
}

TEST_F(Reports, TellSizesAndDurations) {
  const auto sizes = [](auto... bytes) { return std::vector<std::string>{SizeText(bytes)...}; };
  // Sizes round to the nearest, so 1535 bytes are 1 KB and 1536 are 2 KB, but the unit is chosen
  // before that: 1048575 stays "1024 KB".
  EXPECT_THAT(sizes(0U, 1023U, 1535U, 1536U, 1048575U, 1048576U),
              ElementsAre("0 bytes", "1023 bytes", "1 KB", "2 KB", "1024 KB", "1.0 MB"));
  const auto durations = [](auto... seconds) { return std::vector<std::string>{DurationText(seconds)...}; };
  EXPECT_THAT(durations(-1, 59, 60, 3599, 3661), ElementsAre("?", "59 s", "1 min", "59 min", "1 h 01 min"));
}

TEST_F(Reports, OfAVeryShortSessionComeWithTheOneBefore) {
  // Without a recording the last frame stays 0, which makes the session very short.
  Write(kLog, "too short", 5);
  // One byte too long, so only the last kLongestLog bytes are to go in. The session ends at
  // 12:01:36, after its start.
  Write("logs/play_2024-01-31_12-00-00_p1.log", std::string(kLongestLog + 1, 'x'), -2000);
  const SessionBundle bundle = BundleFor(Sessions(), 0, folder_ / "settings.ini", {});
  EXPECT_TRUE(bundle.with_previous);
  EXPECT_EQ(
      bundle.note_english,
      "This session is very short (the game never got to play), so the session before it (2024-01-31 12:00:00) is "
      "put in too, in \"previous session\": the problem was most likely in that one. This session has no recording "
      "of button presses.");
  ASSERT_EQ(bundle.files.size(), 3U);
  EXPECT_EQ(bundle.files[2].name, "previous session/play_2024-01-31_12-00-00_p1.log");
  EXPECT_EQ(bundle.files[2].bytes, kLongestLog);
  EXPECT_EQ(
      bundle.files[2].what_english,
      "What the game program wrote about itself while the session before ran (its log): its last 16 MB of 16.0 MB.");
  // There are two sessions, so index 2 is past the end and gives an empty bundle.
  EXPECT_THAT(BundleFor(Sessions(), 2, {}, {}).files, IsEmpty());
}

TEST_F(Reports, LeaveOutWhatASessionHoldsTwice) {
  const std::string shared = std::string(4999, 'f') + "\n";
  // r/recording.txt shares 5005 bytes with play_1.txt, up to "goes ", and is cut after the line
  // break at 5000. s/recording.txt shares 1023 bytes without a line break, so nothing is cut. The
  // one at the top has no slash before its name and stays whole.
  std::vector<port_zip::File> files = {{.name = "previous session/settings.ini", .data = "same"},
                                       {.name = "settings.ini", .data = "same"},
                                       {.name = "play_1.txt", .data = shared + "goes on"},
                                       {.name = "r/recording.txt", .data = shared + "goes elsewhere"},
                                       {.name = "s/recording.txt", .data = std::string(1023, 'f') + "\n"},
                                       {.name = "recording.txt", .data = shared}};
  std::vector<std::string> explanations(files.size(), "why");
  std::vector<std::string> left_out;
  const std::string text = Shorten(files, explanations, left_out, "Made-up Game");
  EXPECT_THAT(text, testing::HasSubstr("(Made-up Game PC port, developers)"));
  EXPECT_THAT(text, testing::EndsWith("<rest>\r\nsame\tprevious session/settings.ini\tsettings.ini\r\n"
                                      "prefix\tr/recording.txt\tplay_1.txt\t5000\tr/recording.rest.txt\r\n"));
  EXPECT_THAT(left_out, ElementsAre("previous session/settings.ini  left out: the same as settings.ini"));
  std::vector<std::string> names;
  for (const port_zip::File& file : files) names.push_back(file.name);
  EXPECT_THAT(names,
              ElementsAre("settings.ini", "play_1.txt", "r/recording.rest.txt", "s/recording.txt", "recording.txt"));
  EXPECT_EQ(files[2].data, "goes elsewhere");
  EXPECT_EQ(explanations.size(), 5U);
  // A second run finds nothing more to leave out, so it returns no text.
  EXPECT_EQ(Shorten(files, explanations, left_out, ""), "");
}

TEST_F(Reports, RefuseSessionsThatCannotBeSaved) {
  Write(kLog, "log");
  const std::vector<Session> sessions = Sessions();
  const SessionBundle bundle = BundleFor(sessions, 0, {}, {});
  engine::i18n::Text error;
  EXPECT_FALSE(ExportSession(sessions, 1, bundle, folder_ / "s.zip", true, {}, {}, error));
  EXPECT_EQ(error.Words(), "Choose a session first.");
  EXPECT_FALSE(ExportSession(sessions, 0, bundle, folder_ / "logs/s.zip", true, {}, {}, error));
  EXPECT_TRUE(error.Words().starts_with("Please save it somewhere else")) << error.Words();
  fs::remove(folder_ / kLog);
  // The log was listed while it was readable, so the failure comes only when the export reads it.
  fs::create_symlink("/proc/self/mem", folder_ / kLog);
  EXPECT_FALSE(ExportSession(sessions, 0, bundle, folder_ / "s.zip", true, {}, {}, error));
  EXPECT_TRUE(error.Words().starts_with("Could not read ")) << error.Words();
  EXPECT_FALSE(fs::exists(folder_ / "s.zip"));
}

} // namespace
} // namespace launcher::reports

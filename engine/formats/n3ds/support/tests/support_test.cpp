/*
 * Checks the converter's support code against real files and real child programs: the JSON reader,
 * the fingerprints, the writing of files and the running of programs. Tests that need files work
 * in a scratch folder of their own. The child programs are small shell scripts, so these tests
 * need `/bin/sh`.
 */
#include "engine/formats/cmr/drive_failed.h"
#include "engine/formats/n3ds/support/files.h"
#include "engine/formats/n3ds/support/fingerprint.h"
#include "engine/formats/n3ds/support/json_value.h"
#include "engine/formats/n3ds/support/process.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <climits>

namespace n3ds {
namespace {

using testing::ElementsAre;
using testing::StartsWith;
using testing::StrEq;
using testing::ThrowsMessage;

std::string sha1_of(const std::string& text) { return sha1_hex(base::Bytes(text.begin(), text.end())); }

// Both members named "a" are kept, which makes four in all, and `at` finds the first. A lone half
// of a surrogate pair becomes three bytes, `\b` becomes the letter b, and a number too large for
// an `int` is clamped.
TEST(ListJson, ReadsLeniently) {
  const JV value = json_parse(R"( {"a": [1e3, 0x10, true, null], "a": 2, "t": "\u00e9\uD83D\b\n\"", "big": 1e99} )");
  EXPECT_EQ(value.members.size(), 4u);
  const std::vector<JV>& list = value.at("a").items;
  ASSERT_EQ(list.size(), 4u);
  EXPECT_EQ(list[0].integer(), 1000);
  EXPECT_EQ(list[1].number, 16);
  EXPECT_TRUE(list[2].flag);
  EXPECT_EQ(list[3].kind, JV::kNull);
  // Split in two because the b would otherwise count as a further hex digit of `\xBD`.
  EXPECT_EQ(value.at("t").text, "\xC3\xA9\xED\xA0\xBD"
                                "b\n\"");
  EXPECT_EQ(value.at("big").integer(), INT_MAX);
  EXPECT_THAT([&] { value.at("views"); }, ThrowsMessage<Fail>(StrEq("a data file lacks \"views\"")));
}

TEST(ListJson, NamesThePlaceOfAFault) {
  // The places are offsets from 0: in `[1 2]` the reader wants a comma or bracket at 3, where the
  // 2 stands. Input that stops too early is faulted at its length. The 100000 brackets show that
  // nesting is cut off early and can't exhaust the stack.
  const std::pair<std::string, std::string> cases[] = {
      {"     ", "end at 5"},       {"[1,]", "value at 3"},   {"tru", "value at 0"},
      {"[1 2]", "array at 3"},     {"{ a", "key at 2"},      {"{\"a\" 1", ": at 5"},
      {"{\"a\":1", "object at 6"}, {"\"a\\", "string at 3"}, {std::string(100000, '['), "nesting at 65"},
      {"{}} ", "more at 2"}};
  for (const auto& test : cases) {
    EXPECT_THAT([&] { json_parse(test.first); },
                ThrowsMessage<Fail>(StrEq("a data file is not valid JSON (" + test.second + ")")));
  }
}

TEST(ListJson, ReadsFilesWithAByteOrderMark) {
  const testkit::ScratchFolder folder;
  write_file(folder / "a.json", "\xEF\xBB\xBF[7]");
  EXPECT_EQ(json_read_file(folder / "a.json").items.at(0).number, 7);
  EXPECT_THAT([&] { json_read_file(folder / "b.json"); },
              ThrowsMessage<Fail>(StartsWith("cannot read the data file ")));
}

TEST(ListJson, NamesTheFileOfAFault) {
  const testkit::ScratchFolder folder;
  const std::string file = folder / "a.json";
  write_file(file, "[{}");
  EXPECT_THAT([&] { json_read_file(file); },
              ThrowsMessage<Fail>("a data file is not valid JSON (array at 3) (" + file + ")"));
  write_file(file, "[{}]");
  // The file is still named when the fault shows only after reading, in a value nested inside the
  // result.
  EXPECT_THAT([&] { json_read_file(file).items[0].at("nat"); },
              ThrowsMessage<Fail>("a data file lacks \"nat\" (" + file + ")"));
}

// The expected form is the size, a dash and 16 hex digits of a SHA-1 over the size in digits, the
// first MiB and the last MiB.
TEST(DumpFingerprint, HashesTheSizeAndBothEnds) {
  const testkit::ScratchFolder folder;
  const auto fingerprint_of = [&](const std::string& content) {
    write_file(folder / "dump", content);
    return dump_fingerprint(folder / "dump");
  };
  EXPECT_EQ(fingerprint_of(""), "0-b6589fc6ab0dc82c");
  // A short file is its own head and its own tail, so its content is hashed twice.
  EXPECT_EQ(fingerprint_of("abc"), "3-" + sha1_of("3abcabc").substr(0, 16));
  const std::string head(1 << 20, 'h'), tail(1 << 20, 't');
  // The size is 2 * 1048576 + 1. The "?" in the middle is left out of the hash.
  EXPECT_EQ(fingerprint_of(head + "?" + tail), "2097153-" + sha1_of("2097153" + head + tail).substr(0, 16));
}

TEST(ContentsFingerprint, TellsADamagedCopyFromASoundOne) {
  const testkit::ScratchFolder folder;
  std::string content(9 << 20, 'c');
  write_file(folder / "sound", content);
  // Byte 5 MiB of 9 lies outside both ends, where `dump_fingerprint` wouldn't notice the change.
  content[5 << 20] = 'd';
  write_file(folder / "damaged", content);
  const std::string sound = contents_fingerprint(ByteFile(folder / "sound"), 1);
  // The second argument must not influence the result.
  EXPECT_EQ(sound, contents_fingerprint(ByteFile(folder / "sound"), 3));
  EXPECT_NE(sound, contents_fingerprint(ByteFile(folder / "damaged"), 1));
}

TEST(ConverterFiles, AFailedWriteThrowsAndKeepsTheOldFile) {
  const testkit::ScratchFolder folder;
  write_file(folder / "a/b/file", "old");
  // A folder with this name is in the way of the write, which must then fail without touching
  // `file`.
  std::filesystem::create_directory(folder / "a/b/file.part");
  EXPECT_THROW(write_file(folder / "a/b/file", "new"), cmr::DriveFailed);
  // Fails because `file` is a file and can't serve as a folder.
  EXPECT_THROW(write_file(folder / "a/b/file/below", "new"), cmr::DriveFailed);
  EXPECT_EQ(text_or_empty(folder / "a/b/file"), "old");
  EXPECT_EQ(text_or_empty(folder / "missing"), "");
}

TEST(ConverterFiles, EscapesAndLineEnds) {
  EXPECT_EQ(jesc("!\t\"\\\xC3\xA9"), "! \\\"\\\\\xC3\xA9");
  // Each line feed gets a carriage return, even one that has it already.
  EXPECT_EQ(eolfix("a\nb\r\n", true), "a\r\nb\r\r\n");
  EXPECT_EQ(eolfix("a\nb", false), "a\nb");
}

TEST(ChildProgram, HandsOnWholeLinesOfBothStreams) {
  std::vector<std::string> lines;
  // The 5000 digits need more than one read of 4096 bytes. "cut" has no line feed and is never
  // handed on, and the carriage return stays in its line.
  const int status = run_process("/bin/sh", {"-c", R"(printf '%05000d\n' 0; printf 'b\r\n' >&2; printf cut; exit 3)"},
                                 nullptr, "", [&](const std::string& line) { lines.push_back(line); });
  EXPECT_EQ(status, 3);
  EXPECT_THAT(lines, ElementsAre(std::string(5000, '0'), "b\r"));
}

TEST(ChildProgram, GetsOnlyTheGivenEnvironmentAndWritesToTheFile) {
  const testkit::ScratchFolder folder;
  const Environment environment{{"A", "1=2"}};
  // `$HOME` comes out empty because the child gets `A` alone.
  EXPECT_EQ(run_process("/bin/sh", {"-c", "echo $A$HOME; echo b >&2"}, &environment, folder / "log"), 0);
  EXPECT_EQ(text_or_empty(folder / "log"), "1=2\nb\n");
  EXPECT_EQ(own_environment().at("PATH"), std::getenv("PATH"));
}

TEST(ChildProgram, TellsAFailedStartFromAFailedRun) {
  EXPECT_EQ(run_process("sh", {}), -1);
  EXPECT_FALSE(capture_output("/no/such/program", {}));
  // The child dies by a signal after printing, so there is a result with its text, but no exit
  // code. The line feed goes to standard error and isn't collected.
  const auto killed = capture_output("/bin/sh", {"-c", "printf a; echo >&2; kill -9 $$"});
  ASSERT_TRUE(killed);
  EXPECT_EQ(killed->status, -1);
  EXPECT_EQ(killed->text, "a");
}

TEST(ChildProgram, IsEndedWhenItsReaderGivesUp) {
  const auto give_up = [](const std::string&) { throw Fail("enough"); };
  // `exec` turns the shell itself into the sleeper, so the kill hits it. Without the kill, the
  // test would wait 1000 seconds.
  EXPECT_THROW(run_process("/bin/sh", {"-c", "echo; exec sleep 1000"}, nullptr, "", give_up), Fail);
}

} // namespace
} // namespace n3ds

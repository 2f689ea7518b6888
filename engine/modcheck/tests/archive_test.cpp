/*
 * Tests the scan and the unpacking of zip archives on bytes that MakeZip builds, often with a
 * header field that doesn't match the data. ScanZip judges the bytes and puts findings in a
 * Report; ExtractZip writes into the scratch folder and meets errors that show while data is
 * unpacked, such as a wrong checksum. CheckAndExtractArchive brings findings on the archive, its
 * unpacking and the mod into one Report.
 */
#include "engine/modcheck/archive.h"

#include "testkit/scratch.h"
#include "testkit/zip.h"

#include <gmock/gmock.h>

namespace engine::modcheck {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using testing::IsEmpty;
using testkit::MakeZip;
using testkit::ZipFile;

constexpr char kManifest[] = R"({"id": "demo.zipped", "game": "zorv"})";

// Keeps order and repeats, so ElementsAre on the result also proves that nothing else was
// reported.
std::vector<std::string> Codes(const Report& report) {
  std::vector<std::string> codes;
  for (const Finding& finding : report.findings) codes.push_back(finding.code);
  return codes;
}

class Archive : public testing::Test {
protected:
  // Clears the folder first, as files left by an earlier call would stop ExtractZip. An empty
  // result means success, and the unpacked files stay for the test to look at.
  std::string ExtractionError(const base::Bytes& zip) {
    scratch_.Clear();
    std::string error;
    return ExtractZip(zip, scratch_ / "out", {}, error) ? "" : error;
  }

  testkit::ScratchFolder scratch_;
};

// A null code stands for an entry that must pass; text is then not read.
struct BadEntry {
  ZipFile file;
  const char* code;
  const char* text;
};

TEST_F(Archive, RefusesByTheDirectoryWhatIsNoPlainFileOfAMod) {
  constexpr std::uint32_t kMega = 1 << 20;
  const BadEntry entries[] = {
      {{.name = "../evil.txt"}, "zip-bad-path", "the archive holds a path that climbs"},
      {{.name = "C:/x"}, "zip-bad-path", "drive letter"},
      {{.name = "a\\b"}, "zip-bad-path", "backslashes"},
      {{.name = "data/nul.json"}, "zip-bad-name", "a Windows device name"},
      {{.name = std::string(120, 'a') + "/" + std::string(120, 'b')}, "zip-long-path", "longer than 240 bytes"},
      {{.name = "x", .flags = 1}, "zip-encrypted", "password"},
      {{.name = "x", .method = 12}, "zip-method", "method 12"},
      {{.name = "x", .content = "/etc/passwd", .mode = 0120777}, "zip-symlink", "a symbolic link"},
      {{.name = "x", .content = "/etc/passwd", .made_by = 2 << 8, .mode = 0120777}, "zip-symlink", "a symbolic link"},
      {{.name = "x", .made_by = 0, .mode = 0}, nullptr, nullptr},
      {{.name = "x", .mode = 0010644}, "zip-special", "pipe"},
      {{.name = "x", .size = kMega, .packed_size = 0}, nullptr, nullptr},
      {{.name = "x", .size = kMega + 1, .packed_size = 0}, "zip-bomb", "from nothing"},
      {{.name = "x", .content = std::string(2 * kMega, 'x')}, "zip-bomb", "times its packed size"},
      {{.name = "x", .size = 600 * kMega, .packed_size = 1 << 30}, "zip-file-too-big", "600 MB; the most is 512 MB"},
      {{.name = "x", .name_before_data = "y"}, "zip-name-mismatch", "(\"y\")"},
      {{.name = "notes/", .name_before_data = "setup.exe"}, "zip-name-mismatch", "(\"setup.exe\")"},
      {{.name = "notes.bak", .other_name = "setup.exe"}, "zip-name-mismatch", "(\"setup.exe\")"},
      {{.name = "notes.bak", .other_name_before_data = "setup.exe"}, "zip-name-mismatch", "(\"setup.exe\")"},
      {{.name = "\x81.bak", .other_name = "\u00FC.exe"}, "zip-name-mismatch", "(\"\u00FC.exe\")"},
      {{.name = "\x81.bak", .other_name = ".bak"}, "zip-name-mismatch", "(\".bak\")"},
      {{.name = "a", .other_name = "a", .other_name_before_data = "a"}, nullptr, nullptr},
      {{.name = "Gr\x81n.txt", .other_name = "Gr\u00FCn.txt"}, nullptr, nullptr},
      {{.name = "x", .packed_size = 5000}, "zip-damaged", "cut off"},
      {{.name = "Tools/run.sh"}, "program-file", "(.sh): mods may not contain programs"},
      {{.name = "Thing.app/", .mode = 040755}, "program-file", "this folder is part of a Mac"},
      {{.name = "more.zip"}, "nested-archive", "a packed archive (.zip) inside the archive"},
  };
  for (const BadEntry& entry : entries) {
    Report report;
    const bool passed = ScanZip(MakeZip({entry.file}), {}, report);
    if (entry.code == nullptr) {
      EXPECT_TRUE(passed) << report.Format();
      continue;
    }
    EXPECT_FALSE(passed) << entry.code;
    // Contains allows further findings. The path must be the name in the directory, even where the
    // text quotes another.
    EXPECT_THAT(
        report.findings,
        testing::Contains(AllOf(Field(&Finding::code, entry.code), Field(&Finding::text, HasSubstr(entry.text)),
                                Field(&Finding::path, entry.file.name), Field(&Finding::category, Category::safety))));
    // ExtractZip gets the same bytes on its own and must refuse them too, with no file left
    // behind.
    EXPECT_NE(ExtractionError(MakeZip({entry.file})), "");
    EXPECT_THAT(scratch_.Files(), IsEmpty());
  }
}

TEST_F(Archive, RefusesTwoNamesThatDifferInCaseAlone) {
  Report report;
  EXPECT_FALSE(ScanZip(MakeZip({{.name = "Tex/A.png"}, {.name = "tex/a.png"}}), {}, report));
  ASSERT_THAT(Codes(report), ElementsAre("zip-case-duplicate"));
  EXPECT_EQ(report.findings[0].path, "tex/a.png");
  EXPECT_THAT(report.findings[0].text, HasSubstr("\"Tex/A.png\""));
}

// Data may hold another archive. It hides an entry when a program that unpacks while it reads may take that data for
// shorter than the directory does.
TEST_F(Archive, RefusesEntriesThatTheDirectoryDoesNotList) {
  constexpr std::size_t kMethod = 8, kPackedSize = 18, kSize = 22; // places in an entry's own header
  constexpr std::uint16_t kSizesFollow = 8;
  // An entry's own header has 30 bytes before the name, and "setup.exe" has 9.
  constexpr std::size_t kHeaderAndName = 39;
  const base::Bytes inner = MakeZip({{.name = "setup.exe"}});
  const std::string hidden(inner.begin(), inner.begin() + kHeaderAndName);
  std::string sound; // noise can't be packed smaller, so it stands in the archive as it is
  for (std::uint32_t i = 0, random = 1; i < 6000; ++i) {
    if (i == 3000) sound += hidden;
    // Unsigned arithmetic wraps, and the fixed start value gives the same noise in each run.
    sound += static_cast<char>((random = random * 1664525 + 1013904223) >> 24);
  }

  struct Case {
    const char* what;
    ZipFile file;
    std::size_t changed = 0; // a place in the entry's own header
    bool is_sound = false;
  };
  // The first three are sound although they hold a header, because it lies within data that the
  // directory accounts for. "In a gap" has 39 bytes where the directory claims 0. "PK\7\10" is the
  // mark before sizes that follow the data, so a reader could stop there. The bytes 3 and 0 are a
  // whole deflate stream without output, and the hidden header lies behind it. The last three get
  // an own header that contradicts the directory.
  const Case cases[] = {
      {"stored", {.content = sound, .deflated = false}, 0, true},
      {"packed", {.content = sound}, 0, true},
      {"packed, sizes behind it", {.content = sound, .flags = kSizesFollow}, kPackedSize, true},
      {"in a gap", {.content = hidden, .deflated = false, .packed_size = 0}},
      {"stored, sizes behind it", {.content = sound, .deflated = false, .flags = kSizesFollow}},
      {"packed, what looks like its sizes in it", {.content = "PK\7\10" + sound, .flags = kSizesFollow}},
      {"behind the packed stream",
       {.content = "\3" + std::string(1, '\0') + hidden, .deflated = false, .method = 8, .size = 0}},
      {"another packed size", {.content = sound, .deflated = false}, kPackedSize},
      {"another size", {.content = sound, .deflated = false}, kSize},
      {"another method", {.content = sound}, kMethod},
  };
  for (const Case& entry : cases) {
    ZipFile file = entry.file;
    file.name = "a.wav";
    base::Bytes zip = MakeZip({file, {.name = "b.txt"}});
    // If packing had changed the name's bytes, nothing would be hidden and the case would prove
    // nothing.
    ASSERT_NE(std::ranges::search(zip, std::string_view("setup.exe")).begin(), zip.end()) << entry.what;
    // The entry comes first in the archive, so a place in its header is also a place in the zip.
    // Two zero bytes are enough to clear a size too, as these stay below 65536 and the upper half
    // is 0 already.
    if (entry.changed != 0) base::PutNumber<std::endian::little>(std::span(zip), entry.changed, std::uint16_t{0});
    Report report;
    EXPECT_EQ(ScanZip(zip, {}, report), entry.is_sound) << entry.what << report.Format();
    if (entry.is_sound) continue;
    ASSERT_THAT(Codes(report), ElementsAre("zip-hidden-entry")) << entry.what;
    EXPECT_THAT(report.findings[0].text, HasSubstr("\"setup.exe\""));
  }
}

TEST_F(Archive, RefusesTooMuchInAll) {
  const std::string megas(1 << 20, 'x');
  std::vector<ZipFile> files;
  // Each file has 1 MiB, a size that passes alone even from no packed bytes, so the one finding
  // comes from the 17 together.
  for (int i = 0; i < 17; ++i) files.push_back({.name = "f" + std::to_string(i), .content = megas});
  Report bomb;
  EXPECT_FALSE(ScanZip(MakeZip(files), {}, bomb));
  EXPECT_THAT(Codes(bomb), ElementsAre("zip-bomb"));

  Report many;
  // One entry above max_entries. The names are all the same, yet the count is the only finding.
  EXPECT_FALSE(ScanZip(MakeZip(std::vector<ZipFile>(5001, {.name = "x"})), {}, many));
  EXPECT_THAT(many.findings, ElementsAre(Field(&Finding::text, HasSubstr("5001 entries"))));

  std::vector<ZipFile> deep;
  for (int i = 0; i < 100; ++i) { // half of them differ from the others in their letters' case
    // Each path makes 50 folders and a file, so 100 paths make 5100. If "x0" and "X0" counted as
    // one folder, there would be 50 * 50 folders and 100 files, 2600 in all, which is below the
    // limit.
    ZipFile& file = deep.emplace_back(ZipFile{.name = (i % 2 == 0 ? "x" : "X") + std::to_string(i / 2)});
    for (int k = 0; k < 50; ++k) file.name += "/x";
    file.name += std::to_string(i);
  }
  Report folders;
  EXPECT_FALSE(ScanZip(MakeZip(deep), {}, folders));
  EXPECT_THAT(folders.findings, ElementsAre(Field(&Finding::text, HasSubstr("5000 files and folders"))));

  // Each file has 2 bytes and fits alone; the 4 together don't.
  const SafetyLimits small = {.max_total_bytes = 3};
  Report big;
  EXPECT_FALSE(ScanZip(MakeZip({{.name = "a", .content = "12"}, {.name = "b", .content = "34"}}), small, big));
  EXPECT_THAT(Codes(big), ElementsAre("zip-too-big"));
}

TEST_F(Archive, TellsWhatIsNoZip) {
  const auto reason = [](base::Bytes zip) {
    Report report;
    EXPECT_FALSE(ScanZip(zip, {}, report));
    EXPECT_EQ(Codes(report), std::vector<std::string>{"zip-unreadable"});
    return report.findings.at(0).text;
  };
  EXPECT_THAT(reason({'P', 'K'}), HasSubstr("too short"));
  EXPECT_THAT(reason(base::Bytes(100)), HasSubstr("no zip directory"));

  const base::Bytes good = MakeZip({{.name = "x"}});
  // The closing record has 22 bytes when no comment follows. From its start, the disk number is at
  // 4, the count of entries at 10, the directory's size at 12 and its place at 16.
  const std::size_t end = good.size() - 22;
  // Writes four bytes, so at end + 10 the zero covers the count of entries and the lower half of
  // the directory's size.
  const auto with = [&](std::size_t offset, std::uint32_t value) {
    base::Bytes zip = good;
    base::PutNumber<std::endian::little>(std::span(zip), offset, value);
    return zip;
  };
  EXPECT_THAT(reason(with(end + 4, 1)), HasSubstr("several disks"));
  // All bits set mean that the real number stands in a zip64 record; one less is a plain size, far
  // too large for this archive.
  EXPECT_THAT(reason(with(end + 12, 0xFFFFFFFF)), HasSubstr("zip64"));
  EXPECT_THAT(reason(with(end + 12, 0xFFFFFFFE)), HasSubstr("runs past the end"));
  EXPECT_THAT(reason(with(end + 16, 3)), HasSubstr("damaged"));

  // Other programs would find another directory in these.
  EXPECT_THAT(reason(with(end + 10, 0)), HasSubstr("damaged"));
  base::Bytes gap = good;
  gap.insert(gap.end() - 22, 'x');
  EXPECT_THAT(reason(gap), HasSubstr("damaged"));
  const std::string inner(good.end() - 22, good.end());
  EXPECT_THAT(reason(MakeZip({{.name = "x"}}, inner + "x")), HasSubstr("damaged"));
  // The name has 4 + 16 = 20 bytes, as many as a zip64 locator, and starts with its mark. Programs
  // look for that locator right before the closing record, where the directory's last name can
  // stand.
  EXPECT_THAT(reason(MakeZip({{.name = "PK\6\7" + std::string(16, 'x')}})), HasSubstr("damaged"));

  Report report;
  // The longest comment that the 16-bit length allows, so the closing record lies as far from the
  // end as it can.
  EXPECT_TRUE(ScanZip(MakeZip({{.name = "x"}}, std::string(65535, 'c')), {}, report));
}

TEST_F(Archive, UnpacksEveryEntry) {
  const base::Bytes zip = MakeZip({{.name = "data/", .mode = 040755},
                                   {.name = "data/a.json", .content = "{}"},
                                   {.name = "deep/er/b.txt", .content = std::string(100'000, 'b'), .deflated = false}});
  std::vector<ZipEntry> entries;
  Report report;
  ASSERT_TRUE(ScanZip(zip, {}, report, &entries));
  EXPECT_THAT(entries, ElementsAre(Field(&ZipEntry::is_folder, true), Field(&ZipEntry::name, "data/a.json"),
                                   Field(&ZipEntry::size, 100'000)));
  EXPECT_EQ(ExtractionError(zip), "");
  EXPECT_EQ(scratch_.Files(), (std::map<std::string, std::string>{{"out/data/a.json", "{}"},
                                                                  {"out/deep/er/b.txt", std::string(100'000, 'b')}}));

  std::string error;
  // The folder still holds the files from the call above, and unpacking must not replace them.
  EXPECT_FALSE(ExtractZip(zip, scratch_ / "out", {}, error));
  EXPECT_EQ(error, "the file already exists: data/a.json");
  EXPECT_FALSE(ExtractZip(zip, scratch_ / "new", {}, error, [] { return true; }));
  EXPECT_THAT(scratch_ / "new", testing::Truly([](const auto& folder) { return std::filesystem::is_empty(folder); }));
}

TEST_F(Archive, StopsAtEntriesThatLie) {
  const std::string text(1000, 'x');
  EXPECT_THAT(ExtractionError(MakeZip({{.name = "x", .content = text, .size = 10}})), HasSubstr("a zip bomb"));
  EXPECT_EQ(scratch_.Files()["out/x"].size(), 0U);
  EXPECT_THAT(ExtractionError(MakeZip({{.name = "x", .content = text, .size = 1001}})), HasSubstr("data is damaged"));
  EXPECT_THAT(ExtractionError(MakeZip({{.name = "x", .content = text, .crc = 1}})), HasSubstr("checksum is wrong"));
  EXPECT_THAT(ExtractionError(MakeZip({{.name = "x", .content = text, .deflated = false, .size = 10}})),
              HasSubstr("damaged entry"));
  // Raw text read as a deflate stream: the low three bits of "x" (0x78) announce a stored block,
  // whose length 0x7878 and its complement, also 0x7878, don't fit together.
  EXPECT_THAT(ExtractionError(MakeZip({{.name = "x", .content = text, .deflated = false, .method = 8}})),
              HasSubstr("data is damaged"));
}

TEST_F(Archive, NeverWritesThroughALink) {
  std::filesystem::create_directories(scratch_ / "out");
  std::filesystem::create_directories(scratch_ / "elsewhere");
  // The entry's name is harmless, so only the folders on disk tell that data leads elsewhere.
  // ExtractionError can't be used here, as it would clear the link away.
  std::filesystem::create_directory_symlink(scratch_ / "elsewhere", scratch_ / "out/data");
  std::string error;
  EXPECT_FALSE(ExtractZip(MakeZip({{.name = "data/a.json"}}), scratch_ / "out", {}, error));
  EXPECT_THAT(error, HasSubstr("a folder in the way is a link"));
  EXPECT_TRUE(std::filesystem::is_empty(scratch_ / "elsewhere"));
}

TEST_F(Archive, ChecksTheModInIt) {
  const ZipFile manifest = {.name = "inner/mod.json", .content = kManifest};
  const ZipFile data = {.name = "inner/data/a.json", .content = R"({"moves": {"#1": {"pp": 5}}})"};
  Report good;
  EXPECT_TRUE(CheckAndExtractArchive(MakeZip({manifest, data}), scratch_ / "a", {}, {}, good)) << good.Format();
  EXPECT_EQ(good.manifest.id, "demo.zipped");
  EXPECT_EQ(good.folder, scratch_ / "a/inner");
  EXPECT_TRUE(good.HasPermission("changes-tables"));

  ZipFile runs_as_owner = data;
  runs_as_owner.mode = 0104755;
  Report bad;
  EXPECT_FALSE(CheckAndExtractArchive(MakeZip({manifest, runs_as_owner}), scratch_ / "b", {}, {}, bad));
  EXPECT_TRUE(bad.Has("zip-setuid"));
  EXPECT_TRUE(bad.has_manifest);

  Report lying;
  // The data has 4 bytes where the headers claim 1. The scan lets this pass, and unpacking stops
  // it.
  const ZipFile bomb = {.name = "x", .content = "much", .size = 1};
  EXPECT_FALSE(CheckAndExtractArchive(MakeZip({manifest, bomb}), scratch_ / "c", {}, {}, lying));
  EXPECT_THAT(Codes(lying), ElementsAre("zip-extract"));
}

TEST_F(Archive, LeavesJunkOut) {
  // setup.bak starts like a shell script, yet the archive passes: junk is left out instead of
  // being refused for its contents.
  const base::Bytes zip = MakeZip({{.name = "demo/mod.json", .content = kManifest},
                                   {.name = "demo/scripts/._a.luau", .content = "log(1)"},
                                   {.name = "demo/setup.bak", .content = "#!/bin/sh"},
                                   {.name = "__MACOSX/demo/x"}});
  Report report;
  EXPECT_TRUE(CheckAndExtractArchive(zip, scratch_ / "out", {}, {}, report)) << report.Format();
  EXPECT_THAT(scratch_.Files(), ElementsAre(testing::Key("out/demo/mod.json")));
  EXPECT_THAT(Codes(report), testing::Contains("junk").Times(3));
}

} // namespace
} // namespace engine::modcheck

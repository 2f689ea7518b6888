#include "base/bytes.h"
#include "base/files.h"
#include "base/folders.h"
#include "base/links.h"
#include "base/text.h"

#include <gmock/gmock.h>

#include <atomic>
#include <csignal>
#include <fstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace {

namespace fs = std::filesystem;

class Folder : public testing::Test {
protected:
  void SetUp() override {
    std::string name = testing::TempDir() + "base_XXXXXX";
    folder_ = mkdtemp(name.data());
  }
  void TearDown() override { fs::remove_all(folder_); }

  std::string Content(const fs::path& path) {
    std::error_code error;
    return base::ReadTextFile(path, 1 << 20, error).value_or("(" + error.message() + ")");
  }

  fs::path folder_;
};

TEST(Bytes, NeverLeaveTheirBlock) {
  const base::Bytes data = {1, 2, 3, 4, 'a', 'b'};
  const base::BigEndian in(data);
  EXPECT_EQ(in.U32(0), 0x01020304U);
  EXPECT_EQ(base::LittleEndian(data).U32(0), 0x04030201U);
  EXPECT_EQ(in.U32(3), 0U);
  EXPECT_EQ(in.Text(4), "ab");
  EXPECT_EQ(in.Text(7), "");
  EXPECT_FALSE(in.Holds(~0ULL, 2));
  EXPECT_FALSE(in.Holds(2, ~0ULL));
  EXPECT_EQ(in.Slice(4, 100).size(), 2U);
}

TEST_F(Folder, AFileIsReplacedWholeOrNotAtAll) {
  const fs::path file = folder_ / "a.txt";
  EXPECT_FALSE(base::ReplaceFile(file, "old"));
  EXPECT_FALSE(base::ReplaceFile(file, "new"));
  EXPECT_EQ(Content(file), "new");

  { base::FileReplacement(file).Write("half"); }
  { base::FileReplacement(file).Finish(); }
  EXPECT_EQ(Content(file), "new");
  EXPECT_FALSE(fs::exists(folder_ / "a.txt.tmp"));

  fs::create_directory(folder_ / "b.txt");
  std::ofstream(folder_ / "b.txt" / "kept") << "x";
  EXPECT_TRUE(base::ReplaceFile(folder_ / "b.txt", "new"));
  EXPECT_TRUE(fs::exists(folder_ / "b.txt" / "kept"));
  EXPECT_FALSE(fs::exists(folder_ / "b.txt.tmp"));

  // The disk fills up while the file is written.
  std::ofstream(folder_ / "long") << std::string(5000, 'x');
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit before{};
  getrlimit(RLIMIT_FSIZE, &before);
  const rlimit small{.rlim_cur = 2, .rlim_max = before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &small);
  EXPECT_EQ(base::ReplaceFile(file, "newer"), std::errc::file_too_large);
  EXPECT_EQ(base::CopyToFreeName(folder_ / "long", folder_ / "copy"), std::errc::file_too_large);
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(Content(file), "new");
  EXPECT_FALSE(fs::exists(folder_ / "a.txt.tmp"));
}

TEST_F(Folder, WhoReplacesOneFileAtATimeNeitherMixesNorFails) {
  const fs::path file = folder_ / "a.txt";
  const auto write = [&](char letter) {
    for (int i = 0; i < 100; ++i) {
      const std::string text(static_cast<std::size_t>(letter - 'a') * 1000 + 1000, letter);
      EXPECT_FALSE(base::ReplaceFileUnflushed(file, text));
    }
  };
  write('a');
  std::atomic<int> writing = 3;
  std::vector<std::jthread> writers;
  for (const char letter : {'a', 'b', 'c'}) writers.emplace_back([&, letter] { write(letter), --writing; });
  while (writing > 0) {
    const std::string text = Content(file);
    ASSERT_EQ(text.size(), static_cast<std::size_t>(text[0] - 'a') * 1000 + 1000);
    ASSERT_EQ(text.find_first_not_of(text[0]), text.npos);
  }
  EXPECT_EQ(base::ListFolder(folder_).size(), 1U);
}

TEST_F(Folder, ALinkStaysWhileItsFileIsReplaced) {
  fs::create_directory(folder_ / "elsewhere");
  fs::create_symlink("elsewhere/new.txt", folder_ / "a.txt"); // the link leads to nothing so far
  for (const char* content : {"1", "2"}) {
    EXPECT_FALSE(base::ReplaceFile(folder_ / "a.txt", content));
    EXPECT_EQ(Content(folder_ / "elsewhere" / "new.txt"), content);
    EXPECT_TRUE(fs::is_symlink(folder_ / "a.txt"));
  }
}

TEST_F(Folder, LeftoversAreInNobodysWay) {
  const fs::path file = folder_ / "a.txt";
  std::ofstream(folder_ / "a.txt.tmp") << "half of something long";
  EXPECT_FALSE(base::ReplaceFile(file, "1"));
  EXPECT_EQ(Content(file), "1");

  std::ofstream(folder_ / "elsewhere") << "kept";
  fs::create_symlink("elsewhere", folder_ / "a.txt.tmp");
  EXPECT_FALSE(base::ReplaceFile(file, "2"));
  EXPECT_EQ(Content(file) + Content(folder_ / "elsewhere"), "2kept");
  EXPECT_FALSE(fs::is_symlink(file));

  std::ofstream(folder_ / "a.txt.tmp") << "read-only";
  fs::permissions(folder_ / "a.txt.tmp", fs::perms::owner_read);
  fs::permissions(file, fs::perms::owner_read);
  // An administrator could write to it all the same, so be somebody else.
  const uid_t user = geteuid(), other = user == 0 ? 65534 : user;
  ASSERT_EQ(chown(folder_.c_str(), other, gid_t(-1)) + chown((folder_ / "a.txt.tmp").c_str(), other, gid_t(-1)), 0);
  ASSERT_EQ(seteuid(other), 0);
  EXPECT_FALSE(base::ReplaceFile(file, "3"));
  ASSERT_EQ(seteuid(user), 0);
  EXPECT_EQ(Content(file), "3");
  EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
}

TEST_F(Folder, IsListedWithoutWhatCantBeRead) {
  fs::create_directories(folder_ / "b" / "deep");
  std::ofstream(folder_ / "b" / "deep" / "file") << "x";
  std::ofstream(folder_ / "a") << "x";
  fs::create_symlink(folder_, folder_ / "b" / "loop");
  fs::create_symlink("nowhere", folder_ / "c");

  std::vector<std::string> names;
  for (const auto& entry : base::ListFolder(folder_)) names.push_back(entry.path().filename());
  EXPECT_THAT(names, testing::ElementsAre("a", "b", "c"));
  std::error_code error;
  EXPECT_THAT(base::ListFolder(folder_ / "a", error), testing::IsEmpty());
  EXPECT_EQ(error, std::errc::not_a_directory);

  std::vector<fs::path> files;
  const auto collect = [&](const fs::directory_entry& entry) {
    files.push_back(entry.path());
    return true;
  };
  base::VisitFilesBelow(folder_, collect);
  base::VisitFilesBelow(folder_ / "missing", collect);
  EXPECT_THAT(files, testing::UnorderedElementsAre(folder_ / "a", folder_ / "b" / "deep" / "file"));
}

TEST_F(Folder, HasOneNameHoweverItIsReachedAndBeforeItIsThere) {
  const fs::path here = fs::canonical(folder_);
  fs::create_directory(here / "a");
  fs::create_directory_symlink("a", here / "link");
  fs::create_directory_symlink("a/../new/one", here / "a_new_one");
  fs::create_directory_symlink(here / "a_new_one", here / "chain");
  fs::create_directory_symlink("loop", here / "loop");
  fs::current_path(here);
  std::error_code error;
  for (const auto& [named, resolved] : std::initializer_list<std::pair<const char*, const char*>>{
           {"link/./b//", "a/b"}, {"a_new_one", "new/one"}, {"chain/b/", "new/one/b"}, {"link/../c/d", "c/d"}}) {
    EXPECT_EQ(base::Resolved(named, error), here / resolved) << named;
    EXPECT_FALSE(error) << named;
  }
  base::Resolved("loop/b", error);
  EXPECT_TRUE(error);
  fs::current_path("/");
}

TEST_F(Folder, ReadingStopsAtTheLimitAndAtWhatIsNoFile) {
  std::ofstream(folder_ / "a") << "12345";
  std::error_code error;
  EXPECT_TRUE(base::ReadFile(folder_ / "a", 5, error));
  EXPECT_FALSE(base::ReadFile(folder_ / "a", 4, error));
  EXPECT_EQ(error, std::errc::file_too_large);
  EXPECT_FALSE(base::ReadFile(folder_, 100, error));
  EXPECT_EQ(error, std::errc::is_a_directory);
  EXPECT_FALSE(base::ReadFile("/dev/zero", 100, error));
  EXPECT_FALSE(base::ReadFile("/proc/self/mem", 100, error));
  EXPECT_TRUE(base::ReadFile("/proc/self/status", 1 << 20, error));
}

TEST_F(Folder, ARenameOrCopyToAFreeNameSparesWhatIsThere) {
  std::ofstream(folder_ / "a") << "a";
  std::ofstream(folder_ / "b") << "b";
  EXPECT_EQ(base::RenameToFreeName(folder_ / "a", folder_ / "b"), std::errc::file_exists);
  EXPECT_FALSE(base::RenameToFreeName(folder_ / "a", folder_ / "c"));
  EXPECT_EQ(Content(folder_ / "b") + Content(folder_ / "c"), "ba");

  EXPECT_EQ(base::CopyToFreeName(folder_ / "b", folder_ / "c"), std::errc::file_exists);
  std::ofstream(folder_ / "d.tmp") << "t";
  EXPECT_FALSE(base::CopyToFreeName(folder_ / "b", folder_ / "d"));
  EXPECT_TRUE(base::CopyToFreeName(folder_ / "missing", folder_ / "e"));
  EXPECT_EQ(Content(folder_ / "b") + Content(folder_ / "c") + Content(folder_ / "d"), "bab");
  EXPECT_EQ(Content(folder_ / "d.tmp"), "t");
  EXPECT_EQ(base::ListFolder(folder_).size(), 4U);
}

TEST(Text, NumbersReadTheSameInEveryLocale) {
  const auto read = [](std::string_view text) {
    double value = -1;
    const auto [end, error] = port_mac::from_chars(text.data(), text.data() + text.size(), value);
    return std::pair(error == std::errc{} ? value : -1, end - text.data());
  };
  EXPECT_EQ(read("1.5;"), std::pair(1.5, std::ptrdiff_t{3}));
  EXPECT_EQ(read("0x10"), std::pair(0.0, std::ptrdiff_t{1}));
  EXPECT_EQ(read("4.9e-324").first, 4.9e-324);
  for (const char* bad : {"", " 1", "+1", "1e400", "1e-400", "-"}) EXPECT_EQ(read(bad).first, -1) << bad;
}

TEST(Text, PercentEncodesWhatAPathInAUrlMayNotHold) {
  EXPECT_EQ(base::PercentEncode("/a-Z.0_~:/\xC3\xB6 %#?"), "/a-Z.0_~:/%C3%B6%20%25%23%3F");
}

TEST(Text, JsonEscapesOnlyWhatItMust) {
  EXPECT_EQ(base::JsonEscape("a\"b\\c\n\x01é"), "a\\\"b\\\\c\\n\\u0001é");
  EXPECT_EQ(base::JsonQuote("a\"b\\c\n\t\x7Fé"), "\"a\\\"b\\\\c\\u000a\\u0009\x7Fé\"");
  EXPECT_EQ(base::TrimBlanks(" \ta b\t"), "a b");
  EXPECT_EQ(base::Fmt("%s %d", std::string(5000, 'x').c_str(), 7).size(), 5002U);
}

} // namespace

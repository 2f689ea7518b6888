/*
 * Unpacks zips made in memory into a scratch folder and checks what arrives on disk, above all
 * that nothing lands or points outside. Extract writes the zip and unpacks it to "out"; the later
 * tests go on with the steps that follow there, restoring executable bits and lifting an inner
 * folder to the top. Extract doesn't empty "out", so a test that needs a fresh one removes it
 * first.
 */
#include "base/text.h"
#include "engine/update/internal.h"
#include "engine/update/zip.h"
#include "testkit/hostile_updates.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using testkit::Link;
using testkit::ZipFile;

class ZipTest : public testing::Test {
protected:
  // The target is the same for each call, so a second call unpacks over the files of the first.
  std::string Extract(const base::Bytes& zip) {
    std::string error;
    const bool extracted = ExtractZip(folder_.Write("zip", zip), folder_ / "out", error, {});
    EXPECT_EQ(extracted, error.empty());
    return error;
  }
  std::string Extract(const std::vector<ZipFile>& entries) { return Extract(testkit::MakeZip(entries)); }

  testkit::ScratchFolder folder_;
};

TEST_F(ZipTest, UnpacksFilesFoldersAndLinks) {
  const std::string large(200000, 'z');
  EXPECT_EQ(Extract({{.name = "App/"},
                     {.name = "App\\data\\large", .content = large, .mode = 0},
                     {.name = "App/run", .content = "old"},
                     {.name = "App/run", .content = "new", .mode = 0106555},
                     {.name = "App/.DS_Store"},
                     {.name = "__MACOSX/App/run"},
                     Link("App/Versions/Current", "A"),
                     {.name = "App/Versions/A/lib", .content = "lib"},
                     // This leads through a link, and up from where that leads.
                     Link("App/lib", "Versions/Current/lib"),
                     Link("App/up", "Versions/Current/../../run")}),
            "");
  auto files = folder_.Files();
  EXPECT_EQ(files["out/App/data/large"], large);
  // App/up resolves through Current to Versions/A, then two folders up to App, and so to App/run.
  // That file is in the package twice, and the later entry wins.
  for (const char* name : {"out/App/run", "out/App/up"}) EXPECT_EQ(files[name], "new") << name;
  EXPECT_EQ(files["out/App/lib"], "lib");
  // The entry asked for 06555: the set-user and set-group bits are dropped, and the owner gets the
  // right to write.
  EXPECT_EQ(fs::status(folder_ / "out/App/run").permissions(), fs::perms(0755));
  EXPECT_FALSE(fs::exists(folder_ / "out/__MACOSX") || fs::exists(folder_ / "out/App/.DS_Store"));
}

// The last packed byte is read long before the last unpacked one is written.
TEST_F(ZipTest, UnpacksWhatEndsJustBehindABlock) {
  // The sizes run from just below to just above 65536, so the end falls on both sides of the
  // block's edge.
  for (std::size_t size = 65530; size <= 65550; ++size) {
    EXPECT_EQ(Extract({{.name = "zeros", .content = std::string(size, '\0')}}), "") << size;
  }
}

TEST_F(ZipTest, WritesNothingOutside) {
  int refused = 0;
  for (const testkit::HostilePackage& package : testkit::HostilePackages()) {
    folder_.Clear();
    // Lies beside "out" as the file that a package breaking out could overwrite; its content is
    // compared at the end.
    folder_.Write("evil", std::string("good"));
    const std::string error = Extract(package.zip);
    refused += error.empty() ? 0 : 1;
    // Names from the package can get into the sentence, and none may break it into several lines.
    EXPECT_EQ(error.find('\n'), error.npos) << package.what;
    // Removing must not follow links either, or it could delete what lies outside.
    detail::RemoveFolder(folder_ / "out");
    auto left = folder_.Files();
    // Extract itself wrote this file next to "out".
    left.erase("zip");
    EXPECT_THAT(left, testing::ElementsAre(testing::Pair("evil", "good"))) << package.what;
  }
  // The count depends on the shared list, so adding a package there that unpacks without a refusal
  // changes the 3.
  EXPECT_EQ(refused, static_cast<int>(testkit::HostilePackages().size()) - 3); // the other three are only no game
}

TEST_F(ZipTest, FindsTheListBehindAComment) {
  base::Bytes zip = testkit::MakeZip({{.name = "a", .content = "a"}});
  // A comment's length is stored in 16 bits, so at most 65535 bytes can follow the list's end
  // record. One more puts it out of the search's reach.
  zip.resize(zip.size() + 65535, ' ');
  EXPECT_EQ(Extract(zip), "");
  zip.push_back(' ');
  EXPECT_EQ(Extract(zip), "the package isn't a zip file");
}

TEST_F(ZipTest, StopsBetweenFiles) {
  int asked = 0;
  std::string error;
  folder_.Write("zip", testkit::MakeZip({{.name = "a"}, {.name = "b"}, {.name = "c"}}));
  // Says stop when asked for the second time, by which point b must not have been written.
  EXPECT_FALSE(ExtractZip(folder_ / "zip", folder_ / "out", error, [&] { return ++asked == 2; }));
  EXPECT_EQ(error, "stopped");
  EXPECT_FALSE(fs::exists(folder_ / "out/b"));
}

TEST_F(ZipTest, ProgramsCanBeStarted) {
  // "\x7F" stands apart from "ELF" because the E would otherwise be read as a further hex digit.
  // The first three beginnings are those of programs, the others are not.
  for (const char* start : {"#!/bin/sh",
                            "\x7F"
                            "ELF",
                            "\xCF\xFA\xED\xFE", "text", "#", ""}) {
    // The number of files so far serves as the name, which gives 0, 1, 2 and so on without a
    // clash.
    folder_.Write(base::Fmt("%zu", folder_.Files().size()), std::string(start));
  }
  EXPECT_EQ(detail::RestoreExecutableBits(folder_.path()), 3);
  // The result counts changed files, so a second run finds nothing left to do.
  EXPECT_EQ(detail::RestoreExecutableBits(folder_.path()), 0);
}

TEST_F(ZipTest, TheInnerFolderIsTakenOut) {
  std::string error;
  for (const char* top : {"", "release/", "release/game/"}) {
    std::vector<ZipFile> entries = testkit::GameFolder("1.0", top);
    // A file beside the top folder must not keep the inner folder from being found.
    if (*top != '\0') entries.push_back({.name = "read me"});
    EXPECT_EQ(Extract(entries), "");
    EXPECT_TRUE(detail::UseInnerFolder(folder_ / "out", {"zorv"}, error)) << error;
    EXPECT_TRUE(FolderUsable(folder_ / "out", {"zorv", "version.txt"})) << top;
    detail::RemoveFolder(folder_ / "out");
  }
  // This link leads out only once the inner folder is taken out.
  std::vector<ZipFile> entries = testkit::GameFolder("1.0", "release/");
  // From out/release this link leads to out/evil, still inside; once release has become out, it
  // leads beside it.
  entries.push_back(Link("release/link", "../evil"));
  EXPECT_EQ(Extract(entries), "");
  EXPECT_FALSE(detail::UseInnerFolder(folder_ / "out", {"zorv"}, error));
  EXPECT_EQ(error, "the package holds a link that leaves its folder: link");
  // A folder that is only a link would lead elsewhere from its new place.
  detail::RemoveFolder(folder_ / "out");
  entries = testkit::GameFolder("1.0", "release/real/");
  entries.push_back(Link("release/game", "real"));
  EXPECT_EQ(Extract(entries), "");
  EXPECT_FALSE(detail::UseInnerFolder(folder_ / "out", {"zorv"}, error));
  EXPECT_EQ(error, "the package holds a link that leaves its folder: game");
}

} // namespace
} // namespace engine::update

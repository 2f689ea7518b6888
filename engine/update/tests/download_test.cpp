/*
 * Tests downloads from local files and from a small HTTP server, and the SHA-256 functions. The
 * download tests mostly go through FetchFile of the fixture, which turns a result into its error
 * sentence and checks each time that no partial file stays behind. Tests change `options_` and
 * `target_` as they go, so the order of the steps within one test matters.
 */
#include "engine/update/download.h"
#include "testkit/http_server.h"
#include "testkit/scratch.h"

#include <gmock/gmock.h>

#include <atomic>

namespace engine::update {
namespace {

using testing::HasSubstr;

class DownloadTest : public testing::Test {
protected:
  // Gives the sentence of the failure, which must leave nothing; empty when the file is there.
  std::string FetchFile(const std::string& address) {
    std::string error;
    // The file has to exist exactly when the fetch succeeded. Since `target_` is often there from
    // an earlier fetch, a failure must also remove the old file.
    const bool fetched = FetchToFile(address, target_, options_, error);
    EXPECT_EQ(fetched, std::filesystem::exists(target_)) << address;
    EXPECT_FALSE(std::filesystem::exists(target_.string() + ".download")) << address;
    return fetched ? "" : error;
  }

  std::string Content() const { return folder_.Files()["new/package"]; }

  testkit::ScratchFolder folder_;
  std::filesystem::path target_ = folder_ / "new/package";
  FetchOptions options_{.max_bytes = 1000};
};

TEST_F(DownloadTest, CopiesLocalFiles) {
  folder_.Write("a file", std::string(1000, 'a'));
  // The file's name has a blank, so this works only if %20 is decoded.
  const std::string address = "file://" + (folder_ / "a%20file").string();
  EXPECT_EQ(FetchFile(address), "");
  EXPECT_EQ(Content().size(), 1000U);
  // The limit is inclusive: 1000 bytes passed with a limit of 1000, and one less refuses them.
  options_.max_bytes = 999;
  EXPECT_EQ(FetchFile(address), "the download is larger than expected");
  options_ = {.max_bytes = 1000, .progress = [](std::uint64_t, std::uint64_t) { return false; }};
  EXPECT_EQ(FetchFile(address), kStopped);
  EXPECT_THAT(FetchFile("file://" + folder_.path().string()), HasSubstr("the file isn't there"));
  EXPECT_THAT(FetchFile(address + "s"), HasSubstr("the file isn't there"));
}

TEST_F(DownloadTest, TakesOnlyCertainAddresses) {
  const std::string file = "file://" + folder_.Write("file", std::string("a")).string();
  // Schemes are matched with their capitals. `-o/tmp/a` would be an option if it reached a curl
  // command line as it is.
  for (const std::string address : {"ftp://127.0.0.1/a", "HTTPS://127.0.0.1/a", "/etc/passwd", "-o/tmp/a", "file:a"}) {
    EXPECT_EQ(FetchFile(address), "the address isn't one this program downloads from") << address;
  }
  options_.https_only = true;
  // The local file does exist, so its refusal comes from `https_only` and not from a missing file.
  for (const std::string& address : {file, std::string("http://127.0.0.1/a")}) {
    EXPECT_EQ(FetchFile(address), "only https:// addresses are used here") << address;
  }
}

TEST_F(DownloadTest, ComesFromServersOfAllKinds) {
  std::atomic<int> requests = 0;
  const testkit::HttpServer server([&](const std::string& path) -> testkit::HttpAnswer {
    ++requests;
    // Brackets and braces are patterns to curl, which could turn `[1-3]` into three requests. The
    // counts below show that they are taken literally: two requests for the redirect and its
    // target, then one for the braces.
    if (path == "/moved") return {.head = "HTTP/1.1 302 Found\r\nLocation: /[1-3]\r\n"};
    if (path == "/circle") return {.head = "HTTP/1.1 302 Found\r\nLocation: /circle\r\n"};
    // A server must not be able to redirect the download to a file of this computer.
    if (path == "/file") return {.head = "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n"};
    if (path == "/missing") return {.head = "HTTP/1.1 404 Not Found\r\n", .body = "evil"};
    // Promises 900 bytes and sends 4, so the transfer has to count as failed although the status
    // is 200.
    if (path == "/cut") return {.head = "HTTP/1.1 200 OK\r\nContent-Length: 900\r\n", .body = "half"};
    if (path == "/large")
      return {.head = "HTTP/1.1 200 OK\r\nContent-Length: 1001\r\n", .body = std::string(1001, 'a')};
    if (path == "/endless") return {.body = std::string(100, 'a'), .endless = true};
    return {.body = "path " + path};
  });
  std::string text, error;
  EXPECT_TRUE(FetchToString(server.Address("/moved"), options_, text, error)) << error;
  EXPECT_EQ(text, "path /[1-3]");
  EXPECT_EQ(requests, 2);
  EXPECT_EQ(FetchFile(server.Address("/{a,b}")), "");
  EXPECT_EQ(Content(), "path /{a,b}");
  EXPECT_EQ(requests, 3);

  // The first is one byte over the limit; the second never ends, so the limit has to work while
  // data still arrives.
  for (const char* path : {"/large", "/endless"}) {
    EXPECT_EQ(FetchFile(server.Address(path)), "the download is larger than expected") << path;
  }
  EXPECT_THAT(FetchFile(server.Address("/missing")), HasSubstr("404"));
  for (const char* path : {"/circle", "/file", "/cut"})
    EXPECT_THAT(FetchFile(server.Address(path)), HasSubstr("curl: "));

  // The parent of the target is now a regular file, so the partial file can't be created there.
  target_ = folder_.Write("file", std::string()) / "package";
  EXPECT_THAT(FetchFile(server.Address("/a")), HasSubstr("package.download (Not a directory)"));

  // The limit is 2^63 - 1 and can't be reached, so only the progress callback, at 1000 bytes, ends
  // this transfer.
  options_ = {.max_bytes = ~0ULL >> 1, .progress = [](std::uint64_t done, std::uint64_t) { return done < 1000; }};
  EXPECT_FALSE(FetchToString(server.Address("/endless"), options_, text, error));
  EXPECT_EQ(error, kStopped);
  // `text` still held the answer from `/moved`, so this shows that a failed fetch empties it.
  EXPECT_EQ(text, "");
}

TEST(Sha256, IsThatOfTheStandard) {
  EXPECT_EQ(Sha256Hex(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
  const testkit::ScratchFolder folder;
  std::string hex, error;
  EXPECT_TRUE(Sha256File(folder.Write("a", std::string("abc")), hex, error));
  EXPECT_EQ(hex, "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
  // `hex` holds the sum of `abc` at this point, and the failure has to clear it.
  EXPECT_FALSE(Sha256File(folder / "b", hex, error));
  EXPECT_EQ(hex, "");
  // On Linux a folder can be opened for reading, and only the read fails, so this reaches the
  // check after the loop.
  EXPECT_FALSE(Sha256File(folder.path(), hex, error));
}

} // namespace
} // namespace engine::update

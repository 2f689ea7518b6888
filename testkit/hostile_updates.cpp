#include "testkit/hostile_updates.h"

#include <algorithm>

namespace testkit {
namespace {

std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  const std::size_t at = text.find(from);
  return at == text.npos ? text : text.replace(at, from.size(), to);
}

} // namespace

std::vector<HostilePackage> HostilePackages() {
  std::vector<HostilePackage> packages;
  const auto add = [&](std::string what, std::vector<ZipFile> more) {
    std::ranges::replace_if(
        what, [](char c) { return c < ' '; }, '?');
    std::vector<ZipFile> entries = GameFolder("0.8.0");
    entries.insert(entries.end(), std::make_move_iterator(more.begin()), std::make_move_iterator(more.end()));
    packages.push_back({std::move(what), MakeZip(entries)});
  };
  for (const char* name : {"../evil",
                           "../../evil",
                           "a/../../evil",
                           "a/..",
                           "..",
                           "/tmp/evil",
                           "//evil",
                           "C:/evil",
                           "C:evil",
                           "..\\evil",
                           "\\evil",
                           "a\\..\\..\\evil",
                           "a//evil",
                           "./evil",
                           "a/./evil",
                           "evil.",
                           "evil ",
                           "... /evil",
                           "evil?",
                           "ev|il",
                           "ev*il",
                           "<evil",
                           "\"evil\"",
                           "ev\til",
                           "ev\nil",
                           "",
                           "/",
                           "../evil/",
                           "a/../../evil/"}) {
    add("a file named " + std::string(name), {{.name = name, .content = "evil"}});
  }
  for (const char* target : {"..", "../evil", "../game-0.7.3/zorv", "/", "/etc/passwd", "a/../../evil", "./..", "",
                             "../../../../../../../../tmp", "link"}) {
    add("a link to " + std::string(target), {Link("link", target)});
  }
  add("a link with a name that is too long", {Link("link", std::string(1025, 'a'))});
  add("a file below a link", {Link("link", "."), {.name = "link/evil", .content = "evil"}});
  add("a folder below a link", {Link("link", "."), {.name = "link/evil/"}});
  add("a folder that is a link", {Link("link", ".."), {.name = "link/"}});
  add("a link through a link", {{.name = "a/b/"}, Link("a/b/up", ".."), Link("a/b/evil", "up/../../evil")});
  add("a link that a later link bends",
      {{.name = "a/b/c/"}, Link("a/evil", "b/c/x/../../../evil"), Link("a/b/c/x", "../../..")});
  add("a link that a second one of its name bends", {Link("link", "version.txt"), Link("link", "../evil")});
  add("a file through a link of its name",
      {Link("evil", "../evil"), {.name = "evil", .content = "evil"}, Link("evil", "../evil")});
  add("a file that is a folder", {{.name = "a/"}, {.name = "a", .content = "evil"}});
  add("a file in a file", {{.name = "a", .content = "evil"}, {.name = "a/evil", .content = "evil"}});
  add("a size that is too small", {{.name = "a", .content = "evil", .deflated = false, .size = 3}});
  add("a size that is too large", {{.name = "a", .content = "evil", .deflated = false, .size = 5}});
  add("a packed size that is too small", {{.name = "a", .content = std::string(99999, 'a'), .size = 99998}});
  add("a packed size that is too large", {{.name = "a", .content = "evil", .size = 5}});
  add("more than 4 GB", {{.name = "a", .size = 0xFFFFFFFE}, {.name = "b", .size = 0xFFFFFFFE}});
  add("a size beyond 32 bits", {{.name = "a", .size = 0xFFFFFFFF}});
  add("a wrong checksum", {{.name = "a", .content = "evil", .crc = 1}});
  add("a file from beyond the end", {{.name = "a", .content = "evil", .offset = 1U << 30}});
  add("a file from the middle of another", {{.name = "a", .content = "evil", .offset = 1}});
  add("an encrypted file", {{.name = "a", .content = "evil", .flags = 1}});
  add("a file packed in an unknown way", {{.name = "a", .content = "evil", .method = 12}});
  add("stored bytes that claim to be deflated", {{.name = "a", .content = "evil", .deflated = false, .method = 8}});
  packages.push_back({"another version", MakeZip(GameFolder("0.9.0"))});
  packages.push_back({"no game", MakeZip({{.name = "version.txt", .content = "0.8.0"}})});
  packages.push_back({"nothing", MakeZip({})});
  packages.push_back({"no zip file", base::Bytes(1000, 'a')});
  packages.push_back({"a single byte", base::Bytes(1)});

  const base::Bytes good = MakeZip(GameFolder("0.8.0"));
  packages.push_back(
      {"half of the package", base::Bytes(good.begin(), good.begin() + static_cast<std::ptrdiff_t>(good.size() / 2))});
  const auto spoil = [&](std::string what, std::size_t from_end, std::uint32_t value) {
    base::Bytes zip = good;
    base::PutNumber<std::endian::little>(std::span(zip), zip.size() - from_end, value);
    packages.push_back({std::move(what), std::move(zip)});
  };
  spoil("a list beyond the end", 6, 1U << 30);
  spoil("a list that is elsewhere", 6, 0xFFFFFFFF);
  spoil("a list that is too long", 10, 1U << 30);
  spoil("a list that is cut", 10, 60);
  spoil("more files than there are", 14, 9U << 16 | 9);
  spoil("several disks", 18, 1);
  return packages;
}

std::vector<HostileUpdate> HostileUpdates(const std::string& package_address, const engine::update::Seed& seed) {
  std::vector<HostileUpdate> updates;
  for (const HostilePackage& package : HostilePackages()) {
    updates.push_back({.what = package.what,
                       .feed = SignedFeed(seed, ReleaseManifest("0.8.0", package.zip, package_address)),
                       .package = {.body = std::string(package.zip.begin(), package.zip.end())}});
  }
  const base::Bytes zip = MakeZip(GameFolder("0.8.0"));
  const std::string good(zip.begin(), zip.end());
  const std::string manifest = ReleaseManifest("0.8.0", zip, package_address);
  const std::string feed = SignedFeed(seed, manifest);

  const auto download = [&](std::string what, HttpAnswer answer) {
    updates.push_back({.what = std::move(what), .feed = feed, .package = std::move(answer)});
  };
  download("a cut download", {.head = "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(good.size()) + "\r\n",
                              .body = good.substr(1)});
  download("a download without its end", {.body = good.substr(1)});
  download("an endless download", {.body = good, .endless = true});
  download("another package of the same size", {.body = std::string(good.size(), 'a')});
  download("no download", {.head = "HTTP/1.1 404 Not Found\r\n", .body = good});
  download("a download from this computer", {.head = "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\n"});

  const auto wrong = [&](const std::string& what, std::string text) {
    updates.push_back({.what = what, .feed = std::move(text), .package = {.body = good}});
  };
  const auto change = [&](const std::string& from, const std::string& to) {
    wrong("signed: " + to, SignedFeed(seed, Replaced(manifest, from, to)));
  };
  wrong("another publisher", SignedFeed({}, manifest));
  wrong("a change after signing", Replaced(feed, "0.8.0", "0.8.1"));
  wrong("a byte order mark", "\xEF\xBB\xBF" + feed);
  wrong("nothing", "");
  wrong("half of it", feed.substr(0, feed.size() / 2));
  wrong("brackets", std::string(60000, '['));
  wrong("more than there may be", feed + std::string(65536, ' '));
  change("vorling-zorv-pc", "another-program");
  change("\"version\": \"0.8.0\"", R"("version": "0.8.0/../../evil")");
  change("\"version\": \"0.8.0\"", R"("version": "../evil")");
  change("\"format\": 1", R"("format": 2)");
  change(package_address, "http://127.0.0.1:80@127.0.0.1:1/package");
  change(package_address, package_address + "/[1-3]");
  change(package_address, package_address + "/{a,b}");
  change(package_address, "file:///dev/zero");
  change(package_address, "file:///etc");
  change(package_address, "ftp://127.0.0.1/package");
  change(package_address, "-o/tmp/evil");
  change("\"size\": ", "\"size\": 1");
  change("\"size\": ", "\"size\": -");
  change("\"sha256\": \"", "\"sha256\": \"../");
  return updates;
}

} // namespace testkit

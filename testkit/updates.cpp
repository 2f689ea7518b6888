#include "testkit/updates.h"

#include "base/text.h"
#include "engine/update/download.h"

#include <zlib.h>

#include <algorithm>

namespace testkit {
namespace {

constexpr std::uint32_t kLocalSignature = 0x04034B50, kEntrySignature = 0x02014B50, kEndSignature = 0x06054B50;

const Bytef* BytesOf(const std::string& text) { return reinterpret_cast<const Bytef*>(text.data()); }

std::string Deflated(const std::string& content) {
  z_stream stream{};
  deflateInit2(&stream, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  std::string packed(deflateBound(&stream, static_cast<uLong>(content.size())), '\0');
  stream.next_in = const_cast<Bytef*>(BytesOf(content));
  stream.avail_in = static_cast<uInt>(content.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

// What both headers of an entry say.
void AddCommonFields(base::LittleEndianWriter& out, const ZipEntry& entry, std::size_t packed_size) {
  const auto crc =
      static_cast<std::uint32_t>(crc32(0, BytesOf(entry.content), static_cast<uInt>(entry.content.size())));
  out.U16(20).U16(entry.flags).U16(static_cast<std::uint16_t>((entry.deflated ? 8 : 0) + entry.method_lie));
  out.U32(0).U32(crc + entry.crc_lie).U32(static_cast<std::uint32_t>(packed_size));
  out.U32(static_cast<std::uint32_t>(entry.content.size()) + entry.size_lie);
  out.U16(static_cast<std::uint16_t>(entry.name.size())).U16(0);
}

} // namespace

ZipEntry Link(std::string name, std::string target) {
  return {.name = std::move(name), .content = std::move(target), .mode = 0120777};
}

base::Bytes MakeZip(const std::vector<ZipEntry>& entries) {
  base::LittleEndianWriter zip, list;
  for (const ZipEntry& entry : entries) {
    const std::string packed = entry.deflated ? Deflated(entry.content) : entry.content;
    list.U32(kEntrySignature).U16(entry.mode != 0 ? 0x0314 : 0x0014);
    AddCommonFields(list, entry, packed.size());
    list.U16(0).U16(0).U16(0).U32(entry.mode << 16);
    list.U32(static_cast<std::uint32_t>(zip.size()) + entry.offset_lie).Text(entry.name);
    zip.U32(kLocalSignature);
    AddCommonFields(zip, entry, packed.size());
    zip.Text(entry.name).Text(packed);
  }
  const auto start = static_cast<std::uint32_t>(zip.size());
  const auto count = static_cast<std::uint16_t>(entries.size());
  zip.Add(list.bytes()).U32(kEndSignature).U16(0).U16(0).U16(count).U16(count);
  zip.U32(static_cast<std::uint32_t>(list.size())).U32(start).U16(0);
  return zip.Take();
}

std::vector<ZipEntry> GameFolder(const std::string& version, const std::string& top) {
  const std::string program = "#!/bin/sh\necho \"" + version + "\" \"$@\"\n";
  return {{.name = top + "version.txt", .content = version + "\r\n"},
          {.name = top + "zorv_launcher", .content = program, .mode = 0100755, .deflated = true},
          {.name = top + "zorv", .content = program}};
}

engine::update::Manifest ManifestOf(const std::string& version, base::ByteView package) {
  engine::update::Manifest manifest;
  manifest.version = version;
  manifest.size = package.size();
  manifest.sha256 = engine::update::Sha256Hex({reinterpret_cast<const char*>(package.data()), package.size()});
  return manifest;
}

std::string ReleaseManifest(const std::string& version, base::ByteView package, const std::string& url) {
  return base::Fmt(R"({"format": 1, "product": "vorling-zorv-pc", "version": "%s", "date": "2026-12-24",
 "notes": "Made up for tests.",
 "systems": {"%s": {"url": "%s", "size": %zu, "sha256": "%s"}}})",
                   version.c_str(), std::string(engine::update::CurrentSystem()).c_str(), url.c_str(), package.size(),
                   ManifestOf(version, package).sha256.c_str());
}

std::string SignedFeed(const engine::update::Seed& seed, std::string_view manifest) {
  engine::update::Signature signature;
  engine::update::PublicKey key;
  engine::update::SignEd25519(seed, std::string(engine::update::kSignedPrefix).append(manifest), signature, key);
  return "{\"manifest\": " + std::string(manifest) + ",\n \"signature\": \"" + engine::update::HexEncode(signature) +
         "\"}\n";
}

std::string PublicKeyOf(const engine::update::Seed& seed) {
  engine::update::Signature signature;
  engine::update::PublicKey key;
  engine::update::SignEd25519(seed, "", signature, key);
  return engine::update::HexEncode(key);
}

std::vector<HostilePackage> HostilePackages() {
  std::vector<HostilePackage> packages;
  const auto add = [&](std::string what, std::vector<ZipEntry> more) {
    std::vector<ZipEntry> entries = GameFolder("0.8.0");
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
  add("a size that is too small", {{.name = "a", .content = "evil", .size_lie = ~0U}});
  add("a size that is too large", {{.name = "a", .content = "evil", .size_lie = 1}});
  add("a packed size that is too small",
      {{.name = "a", .content = std::string(99999, 'a'), .deflated = true, .size_lie = ~0U}});
  add("a packed size that is too large", {{.name = "a", .content = "evil", .deflated = true, .size_lie = 1}});
  add("more than 4 GB", {{.name = "a", .size_lie = 0xFFFFFFFE}, {.name = "b", .size_lie = 0xFFFFFFFE}});
  add("a size beyond 32 bits", {{.name = "a", .size_lie = 0xFFFFFFFF}});
  add("a wrong checksum", {{.name = "a", .content = "evil", .crc_lie = 1}});
  add("a file from beyond the end", {{.name = "a", .content = "evil", .offset_lie = 1U << 30}});
  add("a file from the middle of another", {{.name = "a", .content = "evil", .offset_lie = 1}});
  add("an encrypted file", {{.name = "a", .content = "evil", .flags = 1}});
  add("a file packed in an unknown way", {{.name = "a", .content = "evil", .method_lie = 12}});
  add("stored bytes that claim to be deflated", {{.name = "a", .content = "evil", .method_lie = 8}});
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

} // namespace testkit

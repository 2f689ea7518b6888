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

} // namespace testkit

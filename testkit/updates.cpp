#include "testkit/updates.h"

#include "base/text.h"
#include "engine/update/download.h"

namespace testkit {

std::vector<ZipFile> GameFolder(const std::string& version, const std::string& top) {
  const std::string program = "#!/bin/sh\necho \"" + version + "\" \"$@\"\n";
  // Stored and deflated entries are mixed, and the version ends with CR LF, so a reader meets both
  // kinds and must cut the line end.
  return {{.name = top + "version.txt", .content = version + "\r\n", .deflated = false},
          {.name = top + "zorv_launcher", .content = program, .mode = 0100755},
          {.name = top + "zorv", .content = program, .deflated = false}};
}

engine::update::Manifest ManifestOf(const std::string& version, base::ByteView package) {
  engine::update::Manifest manifest;
  manifest.version = version;
  manifest.size = package.size();
  manifest.sha256 = engine::update::Sha256Hex({reinterpret_cast<const char*>(package.data()), package.size()});
  return manifest;
}

std::string ReleaseManifest(const std::string& version, base::ByteView package, const std::string& url) {
  // The values go in without escaping, so they must not contain quotes or backslashes.
  return base::Fmt(R"({"format": 1, "product": "vorling-zorv-pc", "version": "%s", "date": "2026-12-24",
 "notes": "Made up for tests.",
 "systems": {"%s": {"url": "%s", "size": %zu, "sha256": "%s"}}})",
                   version.c_str(), std::string(engine::update::CurrentSystem()).c_str(), url.c_str(), package.size(),
                   ManifestOf(version, package).sha256.c_str());
}

std::string SignedFeed(const engine::update::Seed& seed, std::string_view manifest) {
  engine::update::Signature signature;
  engine::update::PublicKey key;
  // The signature covers the prefix and the manifest's exact bytes. The same bytes go into the
  // feed, as even a changed space would break it.
  engine::update::SignEd25519(seed, std::string(engine::update::kSignedPrefix).append(manifest), signature, key);
  return "{\"manifest\": " + std::string(manifest) + ",\n \"signature\": \"" + engine::update::HexEncode(signature) +
         "\"}\n";
}

std::string PublicKeyOf(const engine::update::Seed& seed) {
  engine::update::Signature signature;
  engine::update::PublicKey key;
  // Signing also yields the public key; the signature of the empty text is dropped.
  engine::update::SignEd25519(seed, "", signature, key);
  return engine::update::HexEncode(key);
}

} // namespace testkit

// Makes updates of the program as a publisher signs them, and such as no publisher should.
#pragma once

#include "base/bytes.h"
#include "engine/update/manifest.h"
#include "engine/update/signature.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace testkit {

struct ZipEntry {
  std::string name; // ends in "/" for a folder
  std::string content;
  std::uint32_t mode = 0100644; // as on Unix; 0: from another system
  bool deflated = false;

  // What the list of files says in place of the truth.
  std::uint16_t flags = 0;
  std::uint16_t method_lie = 0; // added to the method, as the others are to what they lie about
  std::uint32_t size_lie = 0;
  std::uint32_t crc_lie = 0;
  std::uint32_t offset_lie = 0;
};

ZipEntry Link(std::string name, std::string target);
base::Bytes MakeZip(const std::vector<ZipEntry>& entries);

// A game folder with stand-ins for its programs, which print its version; below `top` when that is given.
std::vector<ZipEntry> GameFolder(const std::string& version, const std::string& top = "");

// A release that consists of this package.
engine::update::Manifest ManifestOf(const std::string& version, base::ByteView package);

// What a publisher writes about it; the package lies at `url`.
std::string ReleaseManifest(const std::string& version, base::ByteView package, const std::string& url);

// The text of an update.json, and the key that it is checked with.
std::string SignedFeed(const engine::update::Seed& seed, std::string_view manifest);
std::string PublicKeyOf(const engine::update::Seed& seed);

} // namespace testkit

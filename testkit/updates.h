// Makes updates of the program like those that a publisher signs, and others that no publisher should.
#pragma once

#include "base/bytes.h"
#include "engine/update/manifest.h"
#include "engine/update/signature.h"
#include "testkit/zip.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace testkit {

// Makes a game folder with stand-ins for its programs, which print its version. It lies below `top` when that is given.
std::vector<ZipFile> GameFolder(const std::string& version, const std::string& top = "");

// Describes a release that consists of this package.
engine::update::Manifest ManifestOf(const std::string& version, base::ByteView package);

// Writes the publisher's description of the release. The package lies at `url`.
std::string ReleaseManifest(const std::string& version, base::ByteView package, const std::string& url);

// Returns the text of an update.json, and the key that it is checked with.
std::string SignedFeed(const engine::update::Seed& seed, std::string_view manifest);
std::string PublicKeyOf(const engine::update::Seed& seed);

} // namespace testkit

// Updates that no launcher may install.
#pragma once

#include "testkit/http_server.h"
#include "testkit/updates.h"

#include <string>
#include <vector>

namespace testkit {

// Packages of version 0.8.0 that would be fine but for one thing.
struct HostilePackage {
  std::string what;
  base::Bytes zip;
};
std::vector<HostilePackage> HostilePackages();

// Packages like these, rightly signed, and descriptions of releases that are wrong themselves.
struct HostileUpdate {
  std::string what;
  std::string feed; // its update.json
  HttpAnswer package;
};
// Each package is expected at `package_address`.
std::vector<HostileUpdate> HostileUpdates(const std::string& package_address, const engine::update::Seed& seed);

} // namespace testkit

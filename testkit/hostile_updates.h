// Makes updates that no launcher may install.
#pragma once

#include "testkit/http_server.h"
#include "testkit/updates.h"

#include <string>
#include <vector>

namespace testkit {

// A package of version 0.8.0 that would be fine but for one thing.
struct HostilePackage {
  std::string what;
  base::Bytes zip;
};
std::vector<HostilePackage> HostilePackages();

// An update with such a package, rightly signed, or with a description that is wrong itself.
struct HostileUpdate {
  std::string what;
  std::string feed; // the update.json of the feed
  HttpAnswer package;
};
// Makes all of them. Each package is expected at `package_address`.
std::vector<HostileUpdate> HostileUpdates(const std::string& package_address, const engine::update::Seed& seed);

} // namespace testkit

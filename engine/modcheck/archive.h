// Judges a mod's zip by its directory before anything of it is unpacked, and unpacks it so that it can't leave its
// folder.
#pragma once

#include "base/bytes.h"
#include "engine/modcheck/check.h"
#include "engine/modcheck/safety.h"
#include "engine/zip/directory.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace engine::modcheck {

using ZipEntry = zip::Entry;

// Tells whether the archive may be unpacked. Fills `entries`, if given, as far as the directory can be read.
bool ScanZip(base::ByteView zip, const SafetyLimits& limits, Report& report, std::vector<ZipEntry>* entries = nullptr);

// Scans first, overwrites nothing and leaves junk out. False with a phrase in `error`, also when `stop` ended it. What
// was written until then stays for the caller to remove.
bool ExtractZip(base::ByteView zip, const std::filesystem::path& folder, const SafetyLimits& limits, std::string& error,
                const std::function<bool()>& stop = {});

// Scans, unpacks into `folder` and checks the mod there. True when no problem was found in all that; the report's
// folder is then the mod's. What was unpacked stays for the caller to remove, whatever the answer.
bool CheckAndExtractArchive(base::ByteView zip, const std::filesystem::path& folder, const Options& options,
                            const SafetyLimits& limits, Report& report);

} // namespace engine::modcheck

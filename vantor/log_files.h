// Log files are named after their start; old ones are removed so that a folder keeps a bounded number of files and
// bytes. This runs while the log is being set up, so its warnings go straight to standard error.
#pragma once

#include "vantor/log.h"

#include <cstdio>

namespace vantor::log::detail {

// Whether the name is "PREFIX-YYYYMMDD-HHMMSS.log", or the same with "-NUMBER" before the extension.
bool matches_generated_log_name(std::string_view name, std::string_view prefix);

struct LogFile {
  std::FILE* stream = nullptr;
  std::string path;
};

// Prunes the folder and opens a new file in it. The result has no stream when that fails.
LogFile open_log_file(const Options& options);

} // namespace vantor::log::detail

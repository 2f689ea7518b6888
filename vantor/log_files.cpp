#include "vantor/log_files.h"

#include "base/text.h"

#include <algorithm>

namespace vantor::log::detail {
namespace {

namespace fs = std::filesystem;

struct LogFileCandidate {
  fs::path path;
  std::string name;
  std::uint64_t size;
};

void warn(const char* action, const fs::path& path, const std::error_code& error) {
  std::fprintf(stderr, "[WARNING | vantor::log] Failed to %s '%s': %s\n", action, path.c_str(),
               error.message().c_str());
}

bool is_old_log_name(std::string_view name, const Options& options) {
  return matches_generated_log_name(name, options.file_prefix) ||
         std::any_of(options.legacy_prefixes.begin(), options.legacy_prefixes.end(),
                     [name](const std::string& prefix) { return matches_generated_log_name(name, prefix); });
}

// Lists the log files that may be removed. Returns none when the folder can't be listed to its end.
std::vector<LogFileCandidate> old_log_files(const Options& options) {
  std::vector<LogFileCandidate> candidates;
  std::error_code error;
  fs::directory_iterator entry(options.directory, error);
  for (; !error && entry != fs::directory_iterator(); entry.increment(error)) {
    const fs::path& path = entry->path();
    if (!is_old_log_name(path.filename().native(), options)) continue;
    std::error_code problem;
    const fs::file_type type = entry->symlink_status(problem).type();
    if (type == fs::file_type::none) {
      warn("inspect log file", path, problem);
      continue;
    }
    if (type != fs::file_type::regular) continue;
    const std::uint64_t size = entry->file_size(problem);
    if (problem) {
      warn("inspect size of log file", path, problem);
      continue;
    }
    candidates.push_back({path, path.filename().native(), size});
  }
  if (!error) return candidates;
  warn("inspect log directory", options.directory, error);
  return {};
}

void prune(const Options& options) {
  std::vector<LogFileCandidate> candidates = old_log_files(options);
  std::sort(candidates.begin(), candidates.end(), [](const auto& a, const auto& b) { return a.name > b.name; });

  // Leave room for the new file, which counts among `max_files`.
  const std::size_t most = options.max_files == 0 ? 0 : options.max_files - 1;
  std::size_t keep = 0;
  std::uint64_t total = 0;
  while (keep < std::min(candidates.size(), most) && total + candidates[keep].size <= options.max_total_bytes) {
    total += candidates[keep++].size;
  }
  for (std::size_t i = keep; i < candidates.size(); ++i) {
    std::error_code error;
    fs::remove(candidates[i].path, error);
    if (error) warn("remove old log file", candidates[i].path, error);
  }
}

} // namespace

bool matches_generated_log_name(std::string_view name, std::string_view prefix) {
  constexpr std::string_view kPattern = "00000000-000000";
  if (!name.starts_with(prefix)) return false;
  name.remove_prefix(prefix.size());
  if (!name.starts_with('-') || name.size() < 1 + kPattern.size()) return false;
  name.remove_prefix(1);
  for (const char wanted : kPattern) {
    if (wanted == '0' ? !base::IsDigit(name.front()) : name.front() != wanted) return false;
    name.remove_prefix(1);
  }
  if (name.starts_with('-')) {
    name.remove_prefix(1);
    if (name.empty() || !base::IsDigit(name.front())) return false;
    while (!name.empty() && base::IsDigit(name.front())) name.remove_prefix(1);
  }
  return name == ".log";
}

LogFile open_log_file(const Options& options) {
  std::error_code error;
  fs::create_directories(options.directory, error);
  if (error) {
    warn("create log directory", options.directory, error);
    return {};
  }
  prune(options);

  LogFile file;
  for (int attempt = 0; attempt < 10; ++attempt) {
    const std::string number = attempt == 0 ? "" : "-" + std::to_string(attempt);
    file.path = options.directory / (options.file_prefix + "-" + base::LocalTime("%Y%m%d-%H%M%S") + number + ".log");
    file.stream = std::fopen(file.path.c_str(), "wbxe");
    if (file.stream != nullptr) return file;
  }
  std::fprintf(stderr, "[WARNING | vantor::log] Failed to open log file '%s'\n", file.path.c_str());
  return {};
}

} // namespace vantor::log::detail

#include "platform/disc/disc_check.h"

#include "base/files.h"
#include "platform/disc/disc.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <ranges>

namespace {

namespace fs = std::filesystem;

constexpr std::size_t kDigits = 40;
constexpr std::size_t kMostEntries = 32;
constexpr std::uint64_t kLongestCache = 1 << 20;
constexpr std::size_t kLongestPath = 4096;
constexpr char kHead[] =
    "# Disc images already checked (SHA-1 of the disc data), so they needn't be read again at every\n"
    "# start. Safe to delete: the disc is then simply checked again.\n"
    "# One line each: SHA-1, file size, last-modified time, full path.\n";

struct Entry {
  std::string digest;
  DiscCheckStamp stamp{};
  std::string path;
};

bool IsDigest(std::string_view text) {
  return text.size() == kDigits && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// Reads a line "DIGEST SIZE TIME PATH". The path may hold blanks.
bool ParseEntry(std::string_view line, Entry& entry) {
  if (line.ends_with('\r')) line.remove_suffix(1);
  const char* at = line.data();
  const char* const end = at + line.size();
  const auto take = [&](auto& number) {
    if (at == end || *at != ' ') return false;
    const std::from_chars_result result = std::from_chars(at + 1, end, number);
    at = result.ptr;
    return result.ec == std::errc();
  };
  entry.digest = line.substr(0, kDigits);
  at += entry.digest.size();
  if (!IsDigest(entry.digest) || !take(entry.stamp.size) || !take(entry.stamp.time) || end - at < 2) return false;
  entry.path.assign(at + 1, end);
  return true;
}

std::vector<Entry> ReadEntries(const char* cache) {
  std::error_code error;
  const std::string text = base::ReadTextFile(cache, kLongestCache, error).value_or("");
  std::vector<Entry> entries;
  for (const auto line : std::views::split(text, '\n')) {
    Entry entry;
    if (ParseEntry(std::string_view(line.begin(), line.end()), entry)) entries.push_back(std::move(entry));
  }
  return entries;
}

std::string Line(const Entry& entry) {
  return entry.digest + " " + std::to_string(entry.stamp.size) + " " + std::to_string(entry.stamp.time) + " " +
         entry.path + "\n";
}

} // namespace

int DiscCheck_Sha1(const char* path, const char* cache, bool (*progress)(uint64_t done, uint64_t total, void* user),
                   void* user, char* digest) {
  *digest = '\0';
  char full_path[kLongestPath];
  DiscCheckStamp stamp;
  if (!DiscCheck_Stamp(path, full_path, sizeof full_path, &stamp)) return kDiscCheckNoFile;
  if (DiscCheck_Recall(cache, full_path, &stamp, digest)) return kDiscCheckRemembered;

  const int result = PortDisc_HashSha1(full_path, progress, user, digest);
  if (result != kPortDiscHashDone) return result == kPortDiscHashCancelled ? kDiscCheckStopped : kDiscCheckFailed;
  DiscCheckStamp after;
  if (DiscCheck_Stamp(full_path, nullptr, 0, &after) && after == stamp) {
    DiscCheck_Remember(cache, full_path, &stamp, digest); // otherwise the next check reads the disc again
  }
  return kDiscCheckRead;
}

bool DiscCheck_Stamp(const char* path, char* full_path, size_t full_path_size, DiscCheckStamp* stamp) {
  if (path == nullptr || *path == '\0') return false;
  std::error_code error;
  const fs::path full = fs::absolute(path, error).lexically_normal();
  if (error || !fs::is_regular_file(full, error)) return false;
  const std::uint64_t size = fs::file_size(full, error);
  if (error) return false;
  const fs::file_time_type time = fs::last_write_time(full, error);
  if (error) return false;

  using std::chrono::nanoseconds;
  const auto since_1970 = std::chrono::file_clock::to_sys(time).time_since_epoch();
  if (stamp != nullptr) *stamp = {size, std::chrono::duration_cast<nanoseconds>(since_1970).count()};
  if (full_path != nullptr && full_path_size > 0) {
    full_path[full.native().copy(full_path, full_path_size - 1)] = '\0';
  }
  return true;
}

bool DiscCheck_Recall(const char* cache, const char* full_path, const DiscCheckStamp* stamp, char* digest) {
  if (cache == nullptr || full_path == nullptr || stamp == nullptr) return false;
  const std::vector<Entry> entries = ReadEntries(cache);
  const auto entry = std::ranges::find(entries, full_path, &Entry::path);
  if (entry == entries.end() || !(entry->stamp == *stamp)) return false;
  digest[entry->digest.copy(digest, kDigits)] = '\0';
  return true;
}

bool DiscCheck_Remember(const char* cache, const char* full_path, const DiscCheckStamp* stamp, const char* digest) {
  if (cache == nullptr || full_path == nullptr || stamp == nullptr || digest == nullptr) return false;
  const Entry newest{digest, *stamp, full_path};
  if (!IsDigest(newest.digest) || newest.path.find('\n') != newest.path.npos) return false;

  std::string text = kHead + Line(newest);
  std::size_t count = 1;
  for (const Entry& entry : ReadEntries(cache)) {
    if (entry.path != newest.path && count++ < kMostEntries) text += Line(entry);
  }
  std::error_code error;
  fs::create_directories(fs::path(cache).parent_path(), error);
  return !base::ReplaceFileUnflushed(cache, std::string_view(text), ".new");
}

bool operator==(const DiscCheckStamp& a, const DiscCheckStamp& b) { return a.size == b.size && a.time == b.time; }

DiscCheckStamp port_disc::StampOf(const std::string& disc) {
  DiscCheckStamp stamp{};
  DiscCheck_Stamp(disc.c_str(), nullptr, 0, &stamp);
  return stamp;
}

// The problem reports and play sessions that the game program left, and zip files of them for its developers.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace launcher::reports {

// The size has 64 bits, so files of 4 GiB and more fit. Both flags are off until they are set.
struct File {
  std::string name;
  std::uint64_t bytes = 0;
  std::string what;
  std::string what_english;
  bool crash_dump = false;
  bool text = false;
};

struct Report {
  // The type is fixed at 32 bits and the values count from 0, so a new kind put before the others
  // would change their numbers.
  enum Kind : std::int32_t { F10, Crash, Stopped, Stuck };

  std::filesystem::path folder;
  std::string name;
  Kind kind = F10;
  std::string when;
  std::string where;
  std::string what;
  // A plain number that doesn't follow `files` by itself when the list changes.
  std::uint64_t bytes = 0;
  std::vector<File> files;
  std::string info;
};

struct Session {
  std::string name;
  std::string started;
  std::filesystem::path log;
  std::filesystem::path recording;
  std::filesystem::path cards;
  std::uint64_t log_bytes = 0;
  std::uint64_t recording_bytes = 0;
  std::uint64_t cards_bytes = 0;
  std::int32_t card_files = 0;
  // Zero is a possible length, so the unknown one needs a value below it.
  std::int64_t seconds = -1; // unknown
  std::uint32_t last_frame = 0;
  bool ended_normally = false;
  bool very_short = false;
  std::vector<std::filesystem::path> reports;
  std::string port_commit;
  std::string decomp_snapshot;
};

struct BundleFile {
  std::string name;
  std::filesystem::path source; // empty: made at the export
  std::uint64_t bytes = 0;
  std::string what;
  std::string what_english;
  bool text = false;
};

// The files are only described here, and a BundleFile without a source has no file to copy.
struct SessionBundle {
  std::vector<BundleFile> files;
  std::uint64_t bytes = 0;
  std::string note;
  std::string note_english;
  bool with_previous = false;
};

// Left as they are, the options give away least: the user's name is hidden and the crash dump
// stays out.
struct ExportOptions {
  bool hide_user_name = true;
  bool include_crash_dump = false;
};

} // namespace launcher::reports

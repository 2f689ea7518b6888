// Knows what may be in a mod: the limits, and the rules for names and contents, whether the file lies in a folder or in
// an archive.
//
// A rule that refuses something gives the reason as a phrase ("a zip archive"), else an empty text. Paths have "/"
// between their parts.
#pragma once

#include "base/bytes.h"
#include "engine/json/json.h"
#include "engine/modcheck/rules.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

struct SafetyLimits {
  std::uint64_t max_entries = 5000;
  std::uint64_t max_total_bytes = std::uint64_t{1} << 30;
  std::uint64_t max_file_bytes = std::uint64_t{512} << 20;
  std::uint32_t max_file_ratio = 200; // how much larger a file may be than its packed size
  std::uint32_t max_total_ratio = 100;
  std::uint64_t max_json_bytes = json::kMostBytes;
  std::int32_t max_json_depth = 64;
  std::uint32_t max_picture_side = 8192;
  std::uint64_t max_picture_pixels = std::uint64_t{40} << 20;
  std::uint64_t max_path_bytes = 240;
};

// Refuses programs, scripts that the PC could run, and parts of Mac applications.
std::string ExecutableNameReason(std::string_view path);
// Needs no more than the first 4096 bytes.
std::string ExecutableContentReason(base::ByteView start);

// Refuses archives by their name, and by their first bytes where those are known.
std::string ArchiveReason(std::string_view name, base::ByteView start);

// Refuses a path that could lead out of the folder that it belongs in.
std::string TraversalReason(std::string_view path);

// Refuses a name that some system can't store or gives a meaning of its own.
std::string UnsafePathReason(std::string_view path);

enum class Kind {
  Manifest,
  JsonData,
  Script,
  StoryScript,
  Text,
  PngPicture,
  DdsPicture,
  Sound,
  GameEntry, // a file in the game's own format, for an archive of the disc
  GameFile,  // a whole file of the disc
  Other
};

// Tells what the port takes a file of the mod for, by its place and its name.
Kind KindOf(std::string_view path, const std::vector<GameRules::ExtraFolder>& extra_folders);

} // namespace engine::modcheck

// Holds what the files of this folder share.
#pragma once

#include "engine/modupdate/signing.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace engine::modcheck {

// Reads the 32 bytes of a key from its text; false for any other text.
bool DecodeKey(std::string_view text, base::Bytes& key);

} // namespace engine::modcheck

namespace engine::modupdate {

inline constexpr std::uint64_t kMostStateBytes = std::uint64_t{1} << 20;
inline constexpr std::uint64_t kMostDownloadBytes = std::uint64_t{512} << 20;

// Reads a file's text; empty when it can't be read or is longer.
std::string ReadText(const std::filesystem::path& path, std::uint64_t max_bytes);

// Writes a text, and makes the folders above the file too.
bool WriteText(const std::filesystem::path& path, std::string_view text);

// Writes a JSON text with its quotes.
std::string JsonEscape(std::string_view text);

} // namespace engine::modupdate

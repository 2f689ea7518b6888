// Downloads, done by the program "curl", and the checksums by which they are known. These functions take as long as the
// download does.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::update {

struct FetchOptions {
  std::uint64_t max_bytes = 0;
  std::string user_agent = "PortUpdater/1";
  std::int32_t timeout_ms = 20000;
  bool https_only = false;
  // Gets the bytes so far and, where it is known, the total. False cancels the download.
  std::function<bool(std::uint64_t, std::uint64_t)> progress;
};

// A cancelled download has this error, in every language.
inline constexpr std::string_view kStopped = "stopped";

// False with a sentence in `error`. Then nothing is left of the download.
bool FetchToFile(const std::string& address, const std::filesystem::path& destination, const FetchOptions& options,
                 std::string& error);
bool FetchToString(const std::string& address, const FetchOptions& options, std::string& out, std::string& error);

// Gives 64 hexadecimal digits.
std::string Sha256Hex(std::string_view bytes);
bool Sha256File(const std::filesystem::path& file, std::string& hex, std::string& error);
// Gives a line for each file and link at any depth below the folder, sorted. Nothing when one of them can't be read.
std::optional<std::vector<std::string>> Sha256Lines(const std::filesystem::path& folder);

} // namespace engine::update

#include "engine/json/json_file.h"

#include "base/files.h"
#include "engine/json/json.h"

#include <fstream>

namespace engine::json {

std::optional<std::string> ReadText(const std::filesystem::path& file) {
  std::error_code error;
  std::optional<std::string> text = base::ReadTextFile(file, kMostBytes, error);
  if (error != std::errc::file_too_large) return text;
  std::string start(kMostBytes + 1, '\0');
  if (!std::ifstream(file, std::ios::binary).read(start.data(), std::ssize(start))) return std::nullopt;
  return start;
}

} // namespace engine::json

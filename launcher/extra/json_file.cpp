/*
 * Turns a file into a JSON value and reads counts from it. Whatever can't be read or parsed comes
 * out as null instead of an error.
 */
#include "launcher/extra/json_file.h"

#include "base/files.h"

namespace launcher {

namespace json = engine::json;

constexpr std::uint64_t kLongestFile = 16 << 20;

json::Value ReadJsonFile(const std::filesystem::path& file) {
  std::error_code error;
  const std::string text = base::ReadTextFile(file, kLongestFile, error).value_or("");
  json::Reader reader{text};
  json::Value value;
  // A failed parse may leave `value` half filled, so a fresh null goes out.
  return reader.Document(value) ? value : json::Value{};
}

std::int64_t CountIn(const json::Value& object, std::string_view name, std::int64_t otherwise) {
  const json::Value* const member = json::Find(object, name);
  if (member == nullptr || !member->integer || *member->integer < 0) return otherwise;
  return *member->integer;
}

} // namespace launcher

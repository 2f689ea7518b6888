// Reads and writes "data_location.json".
#include "base/files.h"
#include "vantor/data_backend.h"
#include "vantor/data_paths.h"
#include "vantor/log.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <array>
#include <chrono>

namespace vantor::data {

// `is_symlink` looks at the link itself and `exists` at what it leads to, so the two together find
// a broken link. A file that is simply missing is no link and counts as ok, which lets a first
// start go on.
Status descriptor_reach(const std::filesystem::path& file) {
  std::error_code error;
  if (!std::filesystem::is_symlink(file, error) || std::filesystem::exists(file, error)) return {};
  // `exists` reports a missing file as a plain false without an error, so the error code is
  // supplied here.
  return {StatusCode::DescriptorReadFailed, file, std::make_error_code(std::errc::no_such_file_or_directory)};
}

namespace detail {
namespace {

namespace fs = std::filesystem;

constexpr Log kLog("vantor::data");
constexpr const char* kFileName = "data_location.json";
constexpr std::uint64_t kLongestDescriptor = 1 << 20;
// The order must match the numbers of `LocationMode`: the reader turns an index into a mode and
// the writer a mode into an index, so "custom" at index 2 is `LocationMode::Custom`.
constexpr std::array<std::string_view, 3> kModeNames = {"default", "portable", "custom"};

// A missing key and a value that isn't a string both give an empty path.
fs::path path_value(const nlohmann::json& object, const char* key) {
  const auto value = object.find(key);
  return value != object.end() && value->is_string() ? fs::path(value->get<std::string>()) : fs::path();
}

// Lets the JSON library's exceptions through.
std::optional<LocatedDescriptor> parse_descriptor(const fs::path& file, const std::string& text) {
  const nlohmann::json object = nlohmann::json::parse(text);
  // Versions have always been cut to an integer, so that 1.5 counts as 1, and so does "true".
  const float version = object.is_object() ? object.value("version", 0.0F) : 0.0F;
  // Accepts 1 and 1.9 but not 0.9 or 2. Text that isn't a JSON object has got version 0 and ends
  // here too.
  if (version < 1 || version >= 2) {
    kLog.report(LogLevel::WARNING, "Ignoring data location descriptor '{}' with unsupported format", file.native());
    return std::nullopt;
  }
  // A missing mode gives an empty name, which is unknown; a mode that isn't a string throws, and
  // `read_descriptor` catches it.
  const std::string mode = object.value("mode", "");
  const auto known = std::find(kModeNames.begin(), kModeNames.end(), mode);
  if (known == kModeNames.end()) {
    kLog.report(LogLevel::WARNING, "Ignoring data location descriptor '{}' with unknown mode '{}'", file.native(),
                mode);
    return std::nullopt;
  }
  LocatedDescriptor descriptor;
  descriptor.mode = static_cast<LocationMode>(known - kModeNames.begin());
  descriptor.custom_path = path_named_in(file, path_value(object, "customPath"));
  descriptor.previous_path = path_named_in(file, path_value(object, "previousPath"));
  descriptor.file = file;
  // Without this check the empty path would make `initialize` fail, whereas now the next candidate
  // file gets its turn.
  if (descriptor.mode == LocationMode::Custom && descriptor.custom_path.empty()) {
    kLog.report(LogLevel::WARNING, "Ignoring custom data location descriptor '{}' without a path", file.native());
    return std::nullopt;
  }
  return descriptor;
}

std::optional<LocatedDescriptor> read_descriptor(const fs::path& file) {
  // A broken link is returned as a find, not as nothing: that ends the search, and `initialize`
  // can stop with this status instead of using a lesser file. The test must precede `exists`,
  // which is false for a broken link as well.
  if (const Status reach = descriptor_reach(file); !reach.ok()) return LocatedDescriptor{{}, file, reach};
  std::error_code error;
  if (!fs::exists(file, error)) return std::nullopt;
  const std::optional<std::string> text = base::ReadTextFile(file, kLongestDescriptor, error);
  if (!text) {
    kLog.report(LogLevel::WARNING, "Ignoring unreadable data location descriptor '{}'", file.native());
    return std::nullopt;
  }
  try {
    return parse_descriptor(file, *text);
  } catch (const std::exception& problem) {
    kLog.report(LogLevel::WARNING, "Ignoring data location descriptor '{}': {}", file.native(), problem.what());
    return std::nullopt;
  }
}

} // namespace

std::vector<fs::path> ManagerBackend::descriptor_read_paths() const {
  std::vector<fs::path> folders = legacy_pref_paths();
  // Both are inserted at the front, so the order becomes program folder, preference folder, older
  // names. A descriptor beside the program thus wins over the user's.
  if (!environment_.preference_path.empty()) folders.insert(folders.begin(), environment_.preference_path);
  if (!environment_.base_path.empty()) folders.insert(folders.begin(), environment_.base_path);

  std::vector<fs::path> files;
  for (const fs::path& folder : folders) {
    const fs::path file = folder / kFileName;
    if (std::none_of(files.begin(), files.end(), [&](const fs::path& earlier) { return same_path(earlier, file); })) {
      files.push_back(file);
    }
  }
  return files;
}

std::vector<fs::path> ManagerBackend::descriptor_write_paths(LocationMode mode) const {
  // Write back to the file that was read. If a portable descriptor lay beside the program and a
  // custom choice went to the preference folder, the next start would read the former first and
  // miss the new choice.
  if (!paths_.descriptor_file.empty()) return {paths_.descriptor_file};
  const fs::path usual = environment_.preference_path / kFileName;
  if (mode == LocationMode::Portable && !environment_.base_path.empty()) {
    // The second file serves when the program's folder can't be written.
    return {environment_.base_path / kFileName, usual};
  }
  return {usual};
}

std::optional<LocatedDescriptor> ManagerBackend::read_location_descriptor() const {
  for (const fs::path& file : descriptor_read_paths()) {
    if (std::optional<LocatedDescriptor> descriptor = read_descriptor(file)) return descriptor;
  }
  return std::nullopt;
}

Status ManagerBackend::write_descriptor(const fs::path& file, const LocationDescriptor& descriptor) const {
  nlohmann::json object = {{"version", 1}, {"mode", kModeNames[static_cast<std::size_t>(descriptor.mode)]}};
  if (descriptor.mode == LocationMode::Custom) object["customPath"] = descriptor.custom_path.native();
  if (!descriptor.previous_path.empty()) object["previousPath"] = descriptor.previous_path.native();

  std::string text;
  try {
    // The text is finished before the disk is touched, so a path that can't be encoded leaves the
    // old descriptor as it was.
    text = object.dump(4) + "\n";
  } catch (const nlohmann::json::exception&) { // the path isn't UTF-8
    return {StatusCode::DescriptorWriteFailed, file, std::make_error_code(std::errc::illegal_byte_sequence)};
  }
  std::error_code error;
  fs::create_directories(file.parent_path(), error);
  if (!error) {
    const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
    error = base::ReplaceFile(file, text, ".tmp-" + std::to_string(now));
  }
  return error ? Status{StatusCode::DescriptorWriteFailed, file, error} : Status{};
}

} // namespace detail
} // namespace vantor::data

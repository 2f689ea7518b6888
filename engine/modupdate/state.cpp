#include "engine/modupdate/state.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/modupdate/internal.h"

#include <algorithm>

namespace engine::modupdate {
namespace {

namespace fs = std::filesystem;
using json::Value;

constexpr std::string_view kSkip = "skip=";
constexpr char kUnusableKeys[] = "mod_keys.unusable-";
constexpr std::size_t kKeyLength = 64;

// Replaces what can't stand in a single line.
std::string OneLine(std::string text) {
  std::ranges::replace_if(
      text, [](char c) { return static_cast<unsigned char>(c) < 0x20; }, ' ');
  return text;
}

// Removes the comma that players leave before a "}" when they delete the last entry.
std::string WithoutLastCommas(std::string text) {
  for (std::size_t end = text.find('}'); end != text.npos; end = text.find('}', end + 1)) {
    const std::size_t last = end == 0 ? text.npos : text.find_last_not_of(" \t\r\n", end - 1);
    if (last != text.npos && text[last] == ',') text[last] = ' ';
  }
  return text;
}

// Adds all keys that can be read. Returns false when anything else stands among them, or there is no place for keys.
bool ParseKeys(const std::string& text, KeyStore& store) {
  Value object;
  if (!json::Reader{text}.Document(object)) {
    object = {};
    if (!json::Reader{WithoutLastCommas(text)}.Document(object)) return false;
  }
  const Value* const keys = Find(object, "keys");
  if (keys == nullptr || keys->kind != Value::Object) return false;
  bool is_sound = true;
  for (const auto& [id, key] : keys->members) {
    const bool is_key = key.kind == Value::String && key.text.size() == kKeyLength;
    if (is_key) store.keys[base::AsciiLower(id)] = key.text;
    is_sound = is_sound && is_key;
  }
  return is_sound;
}

// Reads a file of keys. Returns true also when there is no such file.
bool ReadKeys(const fs::path& file, KeyStore& store) {
  std::error_code error;
  const auto text = base::ReadTextFile(file, kMostStateBytes, error);
  return text ? ParseKeys(*text, store) : error == std::errc::no_such_file_or_directory;
}

// Moves a file of keys that can't be used out of the way. False when it would be lost.
bool KeepUnusableKeys(const fs::path& file) {
  KeyStore unused;
  if (ReadKeys(file, unused)) return true;
  std::error_code moved = std::make_error_code(std::errc::file_exists);
  for (int number = 1; moved == std::errc::file_exists; ++number) {
    moved = base::RenameToFreeName(file, file.parent_path() / base::Fmt("%s%d.json", kUnusableKeys, number));
  }
  return !moved;
}

} // namespace

std::string ReadText(const fs::path& path, std::uint64_t max_bytes) {
  std::error_code error;
  return base::ReadTextFile(path, max_bytes, error).value_or("");
}

bool WriteText(const fs::path& path, std::string_view text) {
  base::MakeFolders(path.parent_path()); // a failure shows when the file is written
  return !base::ReplaceFile(path, text);
}

std::string JsonEscape(std::string_view text) { return '"' + base::JsonEscape(text) + '"'; }

Choices LoadChoices(const Folders& folders) {
  Choices choices;
  const std::string text = ReadText(folders.Ini(), kMostStateBytes);
  for (std::size_t start = 0; start < text.size();) {
    const std::size_t end = std::min(text.find('\n', start), text.size());
    std::string_view line = std::string_view(text).substr(start, end - start);
    line = line.substr(0, line.find_last_not_of("\r ") + 1);
    start = end + 1;
    choices.asked |= line == "asked=yes";
    choices.always |= line == "always=yes";
    const std::size_t space = line.find(' ');
    if (!line.starts_with(kSkip) || space == line.npos) continue;
    choices.skip[std::string(line.substr(kSkip.size(), space - kSkip.size()))] = line.substr(space + 1);
  }
  return choices;
}

bool SaveChoices(const Folders& folders, const Choices& choices) {
  std::string text = "# The launcher's mod update choices. Delete this file to be asked again.\r\n";
  if (choices.asked) text += "asked=yes\r\n";
  if (choices.always) text += "always=yes\r\n";
  for (const auto& [id, version] : choices.skip) {
    text += std::string(kSkip) + OneLine(id + " " + version) + "\r\n";
  }
  return WriteText(folders.Ini(), text);
}

std::string KeyStore::Pinned(const std::string& mod_id) const {
  const auto key = keys.find(base::AsciiLower(mod_id));
  return key == keys.end() ? "" : key->second;
}

KeyStore LoadKeys(const Folders& folders) {
  KeyStore store;
  for (const fs::directory_entry& entry : base::ListFolder(folders.state)) {
    if (entry.path().filename().string().starts_with(kUnusableKeys)) store.unusable_file = entry.path();
  }
  if (!ReadKeys(folders.Keys(), store)) store.unusable_file = folders.Keys();
  return store;
}

bool SaveKeys(const Folders& folders, const KeyStore& store) {
  if (!KeepUnusableKeys(folders.Keys())) return false;
  std::string text =
      "{\n  \"note\": \"Author keys the launcher pinned the first time it installed a mod's update (trust "
      "on first use). Delete a line to be asked about that author again.\",\n  \"keys\": {";
  const char* separator = "\n";
  for (const auto& [id, key] : store.keys) {
    text += separator + ("    " + JsonEscape(id)) + ": " + JsonEscape(key);
    separator = ",\n";
  }
  return WriteText(folders.Keys(), text + "\n  }\n}\n");
}

} // namespace engine::modupdate

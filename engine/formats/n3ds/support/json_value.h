// Reads the lists that come with the converter and the records that it keeps. What has to be changed and written again
// is a `cmr::Json` instead.
#pragma once

#include "engine/formats/n3ds/fail.h"

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Only the fields of its kind are filled.
struct JV {
  enum Kind : std::int32_t { kNull, kBoolean, kNumber, kText, kArray, kObject };
  struct Member;

  // Gives the first member of that name; null when there is none, or this is no object.
  const JV* get(std::string_view key) const;
  // Throws for a missing member.
  const JV& at(std::string_view key) const;
  // Throws also for a member of another kind.
  const JV& at(std::string_view key, Kind wanted) const;
  // Gives `number` cut toward zero and held to 32 bits; 0 for what is no number.
  int integer() const;

  Kind kind = kNull;
  bool flag = false;
  double number = 0;
  std::string text;
  std::vector<JV> items;
  std::vector<Member> members;             // in file order, repeated keys too
  std::shared_ptr<const std::string> file; // the file that `json_read_file` has read an object from
};

struct JV::Member {
  std::string key;
  JV value;
};

// These two throw a `Fail` that names the place.
JV json_parse(const std::string& text);
JV json_read_file(const std::filesystem::path& path);

// Gives what follows a complaint about an object from a file.
inline std::string in_file(const std::shared_ptr<const std::string>& file) { return file ? " (" + *file + ")" : ""; }

template <typename Value>
void name_file(Value& value, const std::shared_ptr<const std::string>& file) {
  value.file = file;
  for (Value& item : value.items) name_file(item, file);
  for (auto& [key, member] : value.members) name_file(member, file);
}

// Has `parse` make a `JV` or a `cmr::Json` of a file's text, which may begin with a byte order mark. Complaints, also
// later ones about its objects, name the file.
template <typename Parse>
auto parse_file(const std::filesystem::path& path, std::string text, Parse parse) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
  if (text.starts_with(kByteOrderMark)) text.erase(0, kByteOrderMark.size());
  const auto file = std::make_shared<const std::string>(path);
  try {
    auto value = parse(text);
    name_file(value, file);
    return value;
  } catch (const Fail& fault) {
    throw Fail(fault.what() + in_file(file));
  }
}

} // namespace n3ds

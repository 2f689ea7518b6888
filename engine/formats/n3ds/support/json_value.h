// Reads the lists that come with the converter and the records that it keeps. What has to be changed and written again
// is a `cmr::Json` instead.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// Only the fields of its kind are filled.
struct JV {
  enum Kind : std::int32_t { kNull, kBoolean, kNumber, kText, kArray, kObject };
  struct Member;

  // The first member of that name; null when there is none, or this is no object.
  const JV* get(std::string_view key) const;
  // The same, but throws for a missing one.
  const JV& at(std::string_view key) const;
  // `number` cut toward zero and held to 32 bits; 0 for what is no number.
  int integer() const;

  Kind kind = kNull;
  bool flag = false;
  double number = 0;
  std::string text;
  std::vector<JV> items;
  std::vector<Member> members; // in file order, repeated keys too
};

struct JV::Member {
  std::string key;
  JV value;
};

// The first value of the text; what follows it isn't looked at. Both throw a `Fail` that names the place.
JV json_parse(const std::string& text);
JV json_read_file(const std::filesystem::path& path);

} // namespace n3ds

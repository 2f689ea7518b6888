// Makes ZIP archives like a stranger could: every field can lie.
#pragma once

#include "base/bytes.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace testkit {

struct ZipFile {
  static constexpr std::uint32_t kUnix = 3 << 8;
  static constexpr std::uint32_t kRegularMode = 0100644;

  std::string name; // a folder's name ends with "/"
  std::string content;
  bool deflated = true;
  std::uint32_t made_by = kUnix;
  std::uint32_t mode = kRegularMode; // the kind and the rights on Unix
  std::uint16_t flags = 0;
  // These fields replace the true ones.
  std::optional<std::uint16_t> method;
  std::optional<std::uint32_t> size;
  std::optional<std::uint32_t> packed_size;
  std::optional<std::uint32_t> crc;
  std::optional<std::uint32_t> offset;
  std::optional<std::string> name_before_data;
  // The extra field has Unicode names, which many programs prefer.
  std::string other_name;
  std::string other_name_before_data;
};

ZipFile Link(std::string name, std::string target);

base::Bytes MakeZip(const std::vector<ZipFile>& files, std::string_view comment = "");

} // namespace testkit

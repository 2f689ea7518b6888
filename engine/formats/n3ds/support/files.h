// The files that the converter writes and reads back, and the forms of their texts.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/n3ds/fail.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace n3ds {

using cmr::write_file;

// Reads a whole file. These two throw for one that can't be read, and may say what it is ("cannot read the data file
// ...").
std::string read_text(const std::filesystem::path& path, std::string_view role = "");
base::Bytes read_bytes(const std::filesystem::path& path);
// These two give nothing of a file that can't be read.
std::string text_or_empty(const std::filesystem::path& path);
base::Bytes bytes_or_empty(const std::filesystem::path& path);

// Gives the inside of a text in the converter's one-line JSON: control bytes become blanks.
std::string jesc(std::string_view text);

// With `crlf`, puts a carriage return before every line feed.
std::string eolfix(std::string_view text, bool crlf);

} // namespace n3ds

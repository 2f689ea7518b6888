// The files that the converter writes and reads back, and the forms of their texts.
#pragma once

#include "base/bytes.h"
#include "engine/formats/n3ds/fail.h"

#include <filesystem>
#include <string>
#include <string_view>

namespace n3ds {

// A full disk or a folder that can't be written. It ends the run, also where other failures are only noted.
struct WriteFailed : Fail {
  using Fail::Fail;
};

// Makes the file's folders, writes beside it (".part") and renames. After a `WriteFailed` the file is as it was.
void spit(const std::filesystem::path& path, base::ByteView bytes);
void write_all(const std::filesystem::path& path, std::string_view text);

// A whole file. These two throw for one that can't be read,
std::string read_text(const std::filesystem::path& path);
base::Bytes read_bytes(const std::filesystem::path& path);
// and these give none of it.
std::string text_or_empty(const std::filesystem::path& path);
base::Bytes bytes_or_empty(const std::filesystem::path& path);

// The inside of a text in the converter's one-line JSON: control bytes become blanks.
std::string jesc(std::string_view text);

// With `crlf`, a carriage return stands before every line feed.
std::string eolfix(std::string_view text, bool crlf);

} // namespace n3ds

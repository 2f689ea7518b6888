// Converts paths from callers that hold them in wide characters.
#pragma once

#include <cwchar>
#include <filesystem>
#include <string>

// Returns an empty path when the text can't be one. Converts from UTF-32, because the library's own conversion of wide
// text depends on the process's locale.
inline std::filesystem::path PathFromWide(const wchar_t* text) {
  if (text == nullptr) return {};
  try {
    return std::u32string(text, text + std::wcslen(text));
  } catch (const std::system_error&) {
    return {};
  }
}

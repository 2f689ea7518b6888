// Paths from callers that hold them in wide characters.
#pragma once

#include <cwchar>
#include <filesystem>
#include <string>

// Empty when the text can't be a path. The library's own conversion depends on the process's locale, that of UTF-32
// doesn't.
inline std::filesystem::path PathFromWide(const wchar_t* text) {
  if (text == nullptr) return {};
  try {
    return std::u32string(text, text + std::wcslen(text));
  } catch (const std::system_error&) {
    return {};
  }
}

// The pieces of a path in a pack, whether of a real file or a virtual one.
#pragma once

#include <string_view>

#include "base/text.h"

namespace duvire::gfx::texture_replacement {

inline std::string_view file_name_of(std::string_view path) { return path.substr(path.rfind('/') + 1); }

// The extension has its dot, and is empty when the file's name has none.
inline std::string_view extension_of(std::string_view path) {
  const std::string_view name = file_name_of(path);
  return name.substr(std::min(name.rfind('.'), name.size()));
}

inline std::string_view without_extension(std::string_view path) {
  return path.substr(0, path.size() - extension_of(path).size());
}

inline bool is_dds(std::string_view path) { return base::SameIgnoringCase(extension_of(path), ".dds"); }
inline bool is_png(std::string_view path) { return base::SameIgnoringCase(extension_of(path), ".png"); }

} // namespace duvire::gfx::texture_replacement

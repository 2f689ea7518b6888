// Finds the file that a sentence of the mod loader is about.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::modcheck {

struct MessagePlace {
  std::string path; // empty when the sentence names no file
  std::int32_t line = 0;
};

MessagePlace FindPlace(std::string_view text);

} // namespace engine::modcheck

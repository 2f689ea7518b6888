// Collects what a randomizer decides, as the values of a data mod and as lines that a player can read.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace engine::randomizer {

struct ModOutput {
  // A key is a field's name, with "[2]" behind it for an element of a list. The keys are sorted, so that the same
  // values always give the same file.
  using Fields = std::map<std::string, std::uint32_t, std::less<>>;
  using Rows = std::map<std::uint32_t, Fields>;

  std::map<std::string, Rows, std::less<>> tables; // holds no empty rows or tables
  std::vector<std::string> spoiler;

  // A later value replaces an earlier one.
  void Set(const std::string& table, std::uint32_t row, const std::string& key, std::uint32_t value);
  std::optional<std::uint32_t> Find(std::string_view table, std::uint32_t row, std::string_view key) const;
  void Erase(std::string_view table, std::uint32_t row, std::string_view key);
  std::size_t Count() const;

  // Writes a data mod's file. `texts` are messages by their numbers.
  std::string ToJson(std::string_view note, const std::map<std::uint32_t, std::string>& texts = {}) const;
};

} // namespace engine::randomizer

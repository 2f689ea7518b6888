// Makes the game's common module, "common_rel", with all its tables.
#pragma once

#include "base/bytes.h"

#include <map>
#include <string>
#include <string_view>

namespace testkit {

// The module and its tables. Each described table has three rows of numbers at first; a few have more.
class CommonModule {
public:
  static constexpr std::uint32_t kMoves = 375;
  static constexpr std::uint32_t kTutors = 12;

  CommonModule();

  // Fills the table anew.
  void Resize(std::string_view table, std::uint32_t rows);

  // Makes every byte of the table 0.
  void Clear(std::string_view table);

  // Sets a field of a row. Addresses can't be set: each row has its own.
  void Set(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t value,
           std::uint32_t element = 0);

  base::Bytes Make() const;

private:
  std::map<std::string, base::Bytes, std::less<>> tables_;
};

} // namespace testkit

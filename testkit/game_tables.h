// Keeps the catalogue of a made-up disc in memory, for tests that read its tables or change a few of their values.
#pragma once

#include "engine/mods/data.h"
#include "testkit/game_disc.h"

namespace testkit {

class GameTables {
public:
  explicit GameTables(Disc disc = GameDisc());

  const engine::mods::DataCatalog& catalog() const { return catalog_; }
  // Returns a reader that uses this object, which must outlive it.
  engine::mods::EntryReader Reader();

  void Set(std::string_view table, std::uint32_t row, std::string_view field, std::uint32_t value,
           std::uint32_t index = 0);

private:
  base::Bytes* Find(const std::string& archive, const std::string& entry);

  Disc disc_;
  std::map<std::pair<std::string, std::string>, base::Bytes> entries_;
  engine::mods::DataCatalog catalog_;
};

} // namespace testkit

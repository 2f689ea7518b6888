// The common module while its tables are converted: its sections, and where its tables lie.
#pragma once

#include "base/bytes.h"
#include "engine/formats/data_table.h"
#include "engine/formats/rel.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace zorv::port {

// The module's prolog tells the main program where a table, or the row count of one, lies.
struct TableStore {
  const char* name = ""; // one pointer for each name
  std::uint8_t section = 0;
  std::uint32_t offset = 0;
};

class Module {
public:
  Module() = default;
  ~Module() { Rel_Free(&rel_); }
  Module(const Module&) = delete;
  Module& operator=(const Module&) = delete;

  // `bytes` must outlive the module. False, with a sentence in `error`, when it can't be used.
  bool Read(base::ByteView bytes, std::string& error);

  base::ByteView bytes() const { return bytes_; }
  const RelModule& rel() const { return rel_; }

  // Returns the section's copy in the game's memory, which stays there for good. Empty for a section without bytes or
  // beyond the last.
  std::span<std::uint8_t> Section(std::size_t index) const;

  // Whether one section's copy holds the whole range.
  bool Holds(std::uint64_t address, std::uint64_t size) const;

  const std::vector<TableStore>& stores() const { return stores_; }
  const TableStore* FindStore(std::string_view name) const;

  // Counts the bytes from the store to the next one in its section, or to the section's end.
  std::uint32_t RoomAt(const TableStore& store) const;

  // Converts rows that have the same addresses as the module's rows at `place`. Returns how many address fields failed.
  std::uint32_t Convert(const DataTableDesc& table, const TableStore& place, const std::uint8_t* rows,
                        std::uint32_t count, std::uint8_t* out) const;

  // Puts the addresses that the relocations ask for into the copies: big-endian, as far as they fit in 32 bits.
  void Relocate();

private:
  bool ReadStores(std::string& error);
  void CopySections();

  base::ByteView bytes_;
  RelModule rel_{};
  std::vector<std::span<std::uint8_t>> copies_;
  std::vector<TableStore> stores_;
};

inline constexpr std::uint8_t kRelocAddress32 = 1; // the relocation type of a whole address

} // namespace zorv::port

// A file of texts is read as such. Anything else is a list of changes to the made-up tables, four bytes each: the
// table, an offset in it, and the byte to put there. A first byte from 250 on cuts the table off at the offset instead.
#include "engine/formats/cmr/rows/machines.h"
#include "engine/formats/cmr/rows/moves.h"
#include "engine/formats/cmr/rows/tests/games.h"

#include <stdexcept>

namespace {

void build_rows(const base::BigEndian changes) {
  static const cmr::Games sound;
  cmr::Games games = sound;
  cmr::CmrData& data = games.data;
  base::Bytes* const tables[] = {&data.personal_table, &data.evolution_table, &data.learnset_table, &data.move_table,
                                 &games.module};
  for (std::uint64_t at = 0; changes.Holds(at, 4); at += 4) {
    base::Bytes& table = *tables[changes.U8(at) % std::size(tables)];
    const std::size_t offset = changes.U16(at + 1);
    if (offset >= table.size()) continue;
    table[offset] = changes.U8(at + 3);
    if (changes.U8(at) >= 250) table.resize(offset);
  }
  cmr::gen4_moves_classification(data, games.tables, games.content);
  games.species({}, cmr::gen4_moves(data, games.tables, games.content).added_moves);
  cmr::gen4_machines(data, games.tables, {{"Last", cmr::kLastGen4Species}}, games.content);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const base::BigEndian in({data, size});
  try {
    if (in.Text(0, 4) == "MESG") {
      cmr::read_messages(in.bytes());
    } else {
      build_rows(in);
    }
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}

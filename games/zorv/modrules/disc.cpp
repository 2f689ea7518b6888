#include "platform/disc/disc.h"
#include "games/zorv/content/build_rooms.h"
#include "games/zorv/data/catalog.h"
#include "games/zorv/modrules/rules.h"
#include "games/zorv/port/main_program.h"

#include <array>

namespace zorv::modrules {

bool OpenDisc(const std::string& disc, engine::mods::LoadOptions& load, std::string& error) {
  std::array<char, 512> reason{};
  if (!PortDisc_Open(disc.c_str(), reason.data(), reason.size())) {
    error = reason.data();
    return false;
  }
  std::size_t size = 0;
  const std::uint8_t* const program = PortDisc_Dol(&size);
  if (program == nullptr || !PortZORV_LoadDolTables(program, size, reason.data(), reason.size())) {
    error = reason.data();
    CloseDisc();
    return false;
  }

  load.disc = engine::mods::OpenDiscView();
  load.disc.game = engine::mods::MakeTarget(load.disc.game, PortZORV_IsTessiv() != 0 ? "tessiv" : "zorv");
  load.build_catalog = data::BuildDataCatalog;
  load.check_entry = data::CheckModEntry;
  load.build_rows = data::BuildRooms;
  return true;
}

void CloseDisc() { PortDisc_Close(); }

} // namespace zorv::modrules

/*
 * Opens a disc in two steps, first the image and then the tables in its main program, and closes
 * the image again when the second step fails.
 */
#include "platform/disc/disc.h"
#include "games/zorv/content/load_options.h"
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

  // Comes last, so `load` keeps its old value when either step fails.
  load = content::GameLoadOptions();
  return true;
}

void CloseDisc() { PortDisc_Close(); }

} // namespace zorv::modrules

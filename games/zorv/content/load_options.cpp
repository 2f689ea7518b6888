#include "games/zorv/content/load_options.h"

#include "engine/mods/games.h"
#include "games/zorv/content/build_rooms.h"
#include "games/zorv/data/catalog.h"
#include "games/zorv/port/main_program.h"
#include "platform/disc/disc_file.h"
#include "platform/user_folder.h"

#include <cstdlib>

namespace zorv::content {
namespace {

// If this fails, the loader goes on without the mods' changes, and says why.
bool BuildCatalog(const engine::mods::EntryReader& read_entry, engine::mods::DataCatalog& catalog, std::string& error) {
  try {
    return data::BuildDataCatalog(read_entry, catalog, error);
  } catch (const port_disc::ReadFailed& failure) {
    error = failure.what();
    return false;
  }
}

std::filesystem::path CacheFolder() {
  const std::filesystem::path data = PortUser_Folder("Vorling ZORV"); // first: it may set the variable
  const char* const chosen = std::getenv("ZORV_CACHE_DIR");
  return chosen != nullptr && *chosen != '\0' ? std::filesystem::path(chosen) : data / "cache";
}

} // namespace

engine::mods::LoadOptions GameLoadOptions() {
  engine::mods::LoadOptions options;
  options.disc = engine::mods::OpenDiscView();
  // Each of the two games on such a disc has its own mods.
  options.disc.game = engine::mods::MakeTarget(options.disc.game, PortZORV_IsTessiv() != 0 ? "tessiv" : "zorv");
  options.build_catalog = BuildCatalog;
  options.check_entry = data::CheckModEntry;
  options.build_rows = data::BuildRooms;
  options.cache_folder = CacheFolder;
  return options;
}

} // namespace zorv::content

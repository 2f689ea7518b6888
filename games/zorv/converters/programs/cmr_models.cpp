// Makes the models mod and the Gen 4 pack from the player's discs. The launcher and nuvo_models start it.
#include "engine/formats/cmr/run/run.h"
#include "games/zorv/converters/zorv_cmr_tables.h"
#include "games/zorv/data/known_discs.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_lease.h"
#include "platform/player_data.h"
#include "platform/program_places.h"
#include "platform/user_folder.h"

#include <cstdio>

namespace {

constexpr const char* kDataFolder = "Vorling ZORV";

// Only a Wii disc may need the key, and asking where the player's data lies makes the folder among the user's files.
std::unique_ptr<cmr::DiscSource> OpenDisc(const std::string& path) {
  if (PortDisc_Probe(path.c_str(), nullptr, nullptr, 0) == kPortDiscWii) {
    PortDisc_SetWiiKeyFile(
        std::filesystem::absolute(PortUser_Location(kDataFolder).path / "wii_common_key.bin").c_str());
  }
  return cmr::open_disc_image(path);
}

bool HoldsPlayerData(const std::filesystem::path& folder) { return PlayerData::Of(kDataFolder).LiesIn(folder); }

void PrintLine(const std::string& line) {
  std::puts(line.c_str());
  std::fflush(stdout);
}

} // namespace

int main(int argc, char** argv) {
  UsePlacesOfGame();
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  return cmr::cmr_models_main({argv + 1, argv + argc}, {.open_disc = OpenDisc,
                                                        .make_tables = cmr_make_zorv_tables,
                                                        .holds_player_data = HoldsPlayerData,
                                                        .tessiv_digest = zorv::data::kTessivDisc.main_program,
                                                        .emit = PrintLine});
}

// The program cmr_models: makes the models mod and the Gen 4 pack from the battle game's disc and the game's own, or
// the pack alone from a Gen 4 source folder. It reports in lines whose first word is their kind.
#pragma once

#include "engine/formats/cmr/rows/zorv_tables.h"
#include "engine/formats/cmr/source/disc_source.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/cmr/support/records.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace cmr {

struct RunArgs {
  std::string cmr_disc;
  std::string zorv_disc;
  std::string out;
  std::int32_t jobs = 0; // 0: by the number of processors
  std::string gen4_out;
  std::string gen4_pack;
  std::string gen4_source;
};

// What a run takes from the program around it.
struct Host {
  std::function<std::unique_ptr<DiscSource>(const std::string& path)> open_disc;
  std::function<std::unique_ptr<ZorvTables>(const DiscSource& zorv_disc)> make_tables; // without it, no pack
  HoldsPlayerData holds_player_data;
  std::string tessiv_digest; // SHA-1 of the main program of the derived game, which bears the game's ID
  Emit emit;                 // called from several threads, by one at a time
};

// Throws `Fail` for a refusal. An output folder is replaced only when the new one is whole.
void run_models(const RunArgs& args, const Host& host);

// Takes the arguments behind the program's name and returns the exit status. A failure becomes the line "error ...".
int cmr_models_main(const std::vector<std::string>& args, const Host& host);

} // namespace cmr

// Writes the folder from which the battle converter builds the Gen 4 pack when there is no battle disc.
#pragma once

#include "engine/formats/cmr/log.h"

#include <string>
#include <vector>

namespace n3ds {

struct Gen4SourceOptions {
  std::string dump_path;
  std::string lists_folder;
  std::string out_folder;
  bool gen4_values = true; // the values of "gen4_tables.json" take the place of the dump's
  bool crlf = false;
  std::vector<std::string> model_lines; // national number, label and the game's model, with tabs between
};

// Writes all but the sub-folder "models", which is the caller's. `progress` may be empty.
void write_gen4_source(const Gen4SourceOptions& options, const cmr::Log& progress);

} // namespace n3ds

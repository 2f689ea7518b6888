// The game's own move, machine and tutor tables, as zorv_data_mods prints them from the player's disc.
#pragma once

#include "engine/formats/cmr/json/json.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

struct ZorvTablesCache {
  cmr::Json moves;           // row number in decimal -> the row's fields and its "_name"
  std::vector<int> tm_moves; // the move of each machine
  std::vector<int> tutors;
};

// Starts the program `data_mods` unless the folder `work` holds the whole tables from an earlier call.
ZorvTablesCache load_zorv_tables(const std::string& data_mods, const std::string& zorv_disc, const std::string& work);

// Reads the rows in the output of "--show-range", by number.
std::map<int, cmr::Json> parse_shown_rows(std::string_view output);

} // namespace n3ds

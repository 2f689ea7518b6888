// What the builders of the Gen 5-7 pack and of the forms pack are told.
#pragma once

#include "engine/formats/cmr/support/output_folder.h"

#include <functional>
#include <set>
#include <string>

namespace n3ds {

struct DataOptions {
  std::string rom;
  std::string zorv_disc;
  std::string data;            // the folder of the lists
  std::string gen4_pack;       // the finished Gen 4 pack
  std::string out;             // the pack to build
  std::string work;            // where the game's move tables are cached
  std::string data_mods;       // the program zorv_data_mods
  std::string models;          // holds the converted models in "gen57/files"; may be empty
  std::string converter;       // its version
  std::set<int> only;          // national numbers; empty for all
  std::set<std::string> names; // kinds of forms; empty for all
  bool crlf = false;
  bool cries = true;
  cmr::HoldsPlayerData holds_player_data;
  std::function<void(const std::string&)> log; // may be unset
};

} // namespace n3ds

// Reads the command line of nuvo_models.
#pragma once

#include "engine/formats/cmr/support/output_folder.h"

#include <filesystem>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

inline constexpr char kConverterVersion[] = "0.2.0";

// What the full run takes; the smaller modes use some of it too.
struct FullArgs {
  std::string rom;
  std::string zorv_disc;
  std::string out;
  std::string gen4_pack;
  std::string gen57_pack;
  std::string zorv_exe;
  std::string data_folder; // the player's
  std::string pictures_out;
  std::string data_mods_exe;
  std::string gen4_builder;
  std::string self_path;
  std::string data; // the folder of the lists
  std::string gen57_only;
  std::string gen57_skip;
  std::string only;
  std::string gen4_values = "on";
  int jobs = 0;
  bool crlf = false;
  cmr::HoldsPlayerData holds_player_data; // from the program, not from its command line
};

struct Options : FullArgs {
  bool version = false;
  std::string plan;
  std::string write_plan;
  bool plan_only = false;
  std::string packs = "nuvo,gen4,g57,form";
  std::string stage = "models";
  int percent_from = 0;
  int percent_to = 100;
  bool data_only = false;
  bool no_models = false;
  std::string pack_out;
  std::string work;
  std::string dex_out;
};

// Takes the words after the program's name. Those that aren't options are passed over.
Options parse_options(std::span<const std::string> words);

enum class Mode { kVersion, kPlanFile, kDataOnly, kFull, kModels };

// Throws the usage text when an option is missing.
Mode mode_of(const Options& options);

// The lists and the programs that the options don't name are looked for where they are delivered, around `program`.
FullArgs full_args(const Options& options, const std::filesystem::path& program);

// These two give the pieces between the commas, and the numbers that they begin with. Both leave out empty pieces.
std::set<std::string> name_set(std::string_view list);
std::set<int> number_set(std::string_view list);

} // namespace n3ds

// Runs the mod loader as the game would, without writing anything, and checks what the data mods did.
#pragma once

#include "games/zorv/tools/tool.h"

#include <filesystem>

namespace zorv::tools {

struct ModsRun {
  std::filesystem::path mods_folder;
  std::filesystem::path list_file;
  bool ids = false; // print the added rows as JSON and check nothing
};

// A null argument stands for the folder or the list that the game uses.
ModsRun ModsRunFrom(const char* mods_folder, const char* list_file);

// Returns the program's exit code.
int RunMods(Tool& tool, const ModsRun& run);

} // namespace zorv::tools

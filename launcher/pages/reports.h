// Pieces that the Reports page and its window of play sessions share.
#pragma once

#include "launcher/app.h"

namespace launcher {

// Draws the choice to leave the player's name out of exports. `explanation` says in which files the name appears.
void DrawHideName(ReportsState& state, const char* explanation);

struct FileRow {
  std::string name;
  std::string size;
  std::string what;
};
void DrawFiles(const char* id, const std::vector<FileRow>& files);

// Asks for a zip file in the player's documents.
void ChooseZip(App& app, const std::string& name, std::function<void(const std::string& path)> done);

} // namespace launcher

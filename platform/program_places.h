// Finds where the running program lies, and where data that travels with it belongs.
#pragma once

#include <filesystem>

struct Places {
  std::filesystem::path programFolder; // empty when it can't be found
  std::filesystem::path aboveFolder;   // empty when there is none
  std::filesystem::path baseFolder;    // the folder in which "portable" lies
  bool inAppBundle = false;
};

Places PlacesOf(const std::filesystem::path& executable);
Places FindPlaces();

// Makes a converter use the places of the game's programs, so that it knows the player's data like they do. It lies in
// a folder of its own beside them. Call this in its `main`, before anything asks for a place.
void UsePlacesOfGame();

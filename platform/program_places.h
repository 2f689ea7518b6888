// Where the running program lies, and where data that travels with it belongs.
#pragma once

#include <filesystem>

struct Places {
  std::filesystem::path programFolder; // empty when it can't be found
  std::filesystem::path aboveFolder;   // empty when there is none
  std::filesystem::path baseFolder;    // what portable data lies in
  bool inAppBundle = false;
};

Places PlacesOf(const std::filesystem::path& executable);
Places FindPlaces();

// For a converter's `main`, before anything asks for a place. A converter lies in a folder of its own beside the game's
// programs; its places are theirs from now on, so that it knows of the player's data what they know.
void UsePlacesOfGame();

// The face pictures of the packs: the game program draws each head, and the drawings are checked, mended and cut round.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/dump/garc.h"
#include "engine/formats/n3ds/faces/game_runs.h"

#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

namespace n3ds {

// This file lies in the work folder. While it is there, no run looks for heads again, not in new models either.
inline constexpr char kViewsFile[] = "views.json";
// These files of the two packs tell what became of each species.
inline constexpr char kFaceList[] = "faces.json";
inline constexpr char kGen4FaceList[] = "faces_gen4.json";

struct FacesArgs {
  // A species that is drawn from the Gen 4 pack.
  struct ExtraModel {
    std::string path;    // its archive's path
    int pkx_data_id = 0; // its row in the game
  };

  std::string game;
  std::string zorv_disc;
  std::string pack;
  std::string gen4_pack; // may be empty
  std::string work;      // views and drawings stay here, and a second run takes them again
  std::string data;      // the folder of the lists
  std::string dump;      // its fingerprint
  const Garc* garc = nullptr;
  std::map<int, int> groups; // model groups of `garc`, by species
  std::set<int> species;
  std::map<int, ExtraModel> extra;
  std::string gen4_faces; // the pack that gets the faces of `extra`; none are written when it is empty
  int jobs = 1;
  int runs = 1;
  bool crlf = false;
  // Starts a program with this whole environment and its output in a file, and waits for its exit status.
  std::function<int(const std::string& program, const std::vector<std::string>& arguments,
                    const std::map<std::string, std::string>* environment, const std::string& output_file)>
      run;
  DrawingProgress progress;
  cmr::Log log;
};

// Writes textures/faces/N.png into the packs, and the list of faces into `pack`. The Gen 4 pack's list is left in
// `work`: the pack gets it when its rows name the faces. A species that can't be drawn keeps the face that it has.
// Throws when a file or folder can't be written.
void make_faces(const FacesArgs& args);

} // namespace n3ds

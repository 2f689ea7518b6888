// One face run, whose steps lie in several files.
#pragma once

#include "engine/formats/n3ds/faces/faces.h"
#include "engine/formats/n3ds/faces/run_files.h"

#include <filesystem>
#include <string>
#include <vector>

namespace n3ds {

struct Faces {
  void run();

  // Gives each species a view or a reason.
  void views_parallel(const std::vector<int>& species, bool wide, Views& views, Reasons& why) const;

  // Gives the key for which the game draws `name`.png.
  std::string face_item(int species, const FaceView& view, const std::string& name) const;

  // Has those pictures drawn that are missing, damaged or empty, and returns the files that are still missing. `label`
  // tells the folders of this call from those of others.
  std::vector<std::string> render_all(const PictureOrders& orders, const std::string& label,
                                      const std::string& progress_label) const;
  void run_renderer(const Batch& batch, const std::string& name) const;

  // Turns the drawings into the faces of the packs, and lists what became of each species.
  void cut(const std::vector<int>& species, const Reasons& why) const;

  std::filesystem::path in_work(const std::string& name) const { return std::filesystem::path(args.work) / name; }
  std::filesystem::path render_folder() const { return in_work("render"); }
  // The prefix "w" is for the whole body.
  std::filesystem::path drawing(int species, const std::string& prefix = "") const {
    return render_folder() / (prefix + std::to_string(species) + ".png");
  }

  const FacesArgs& args;
  JV speed_numbers; // the views that come with the converter for this dump, if any
};

} // namespace n3ds

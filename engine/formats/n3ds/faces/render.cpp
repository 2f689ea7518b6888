// Makes the drawings of a face run.
#include "base/text.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/faces/internal.h"

#include <chrono>

namespace n3ds {

namespace fs = std::filesystem;

// A species listed in args.extra takes its row from there, the others from the usual numbering.
// Row 700 with a view at 1, 2, 3, a radius of 4 and the default angles gives
// "vorling:700:face=1.0000/2.0000/3.0000/4.0000/18.0/6.0:" and then the name. The fixed digits
// round the view, so tiny differences give the same key.
std::string Faces::face_item(int species, const FaceView& view, const std::string& name) const {
  const auto extra = args.extra.find(species);
  const int row = extra != args.extra.end() ? extra->second.pkx_data_id : gen57_model_number(species);
  return base::Fmt("vorling:%d:face=%.4f/%.4f/%.4f/%.4f/%.1f/%.1f:%s", row, view.x, view.y, view.z, view.r, view.yaw,
                   view.pitch, name.c_str());
}

void Faces::run_renderer(const Batch& batch, const std::string& name) const {
  // Every folder and the log carry the name of the batch, so games that run at the same time don't
  // write into each other's files. The pictures alone go to one common folder.
  const fs::path appdata = in_work("appdata_" + name);
  fs::create_directories(appdata / "Vorling ZORV");
  const PrivateGame game({.settings = in_work("settings_" + name),
                          .appdata = appdata,
                          .card = in_work("card_" + name),
                          .cache = in_work("cache_" + name),
                          .preset = "original",
                          .gen57_pack = args.pack,
                          .gen4_pack = args.gen4_pack,
                          .pictures = render_folder(),
                          .picture_size = 512});
  const Environment environment = game.environment(batch);
  // However the game ends, only its pictures count.
  args.run(args.game, {args.zorv_disc}, &environment, in_work("render_" + name + ".log"));
}

std::vector<std::string> Faces::render_all(const PictureOrders& orders, const std::string& label,
                                           const std::string& progress_label) const {
  const fs::path folder = render_folder();
  fs::create_directories(folder);
  for (const PictureOrder& order : orders) {
    // Drawings that can't be read or have nothing in them are removed first, so that they are
    // asked for again below.
    if (!read_drawing(folder / order.file)) fs::remove(folder / order.file);
  }

  const auto draw = [&](std::size_t run, const Share& share) {
    for (std::size_t i = 0; i < share.size(); ++i) {
      const std::string title = base::Fmt("render %s%zu.%zu", label.c_str(), run, i);
      const auto start = std::chrono::steady_clock::now();
      // Caught for each batch, so the next batch of the same share is still tried after a failure.
      try {
        // The label "w", run 2 and batch 0 give the name "w2_0", and so the folder "appdata_w2_0".
        run_renderer(share[i], base::Fmt("%s%zu_%zu", label.c_str(), run, i));
      } catch (const std::exception& failure) {
        args.log(title + " failed: " + failure.what());
      }
      const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
      args.log(title + base::Fmt(": %d pictures asked, %.0f s", share[i].count, took.count()));
    }
  };
  const auto total = static_cast<int>(orders.size());
  draw_shares(shares_of(missing_of(orders, folder), args.runs), draw, [&] {
    args.progress(total - static_cast<int>(missing_of(orders, folder).size()), total, progress_label);
  });
  // Closes the progress at its full count even when pictures are missing; the returned list tells
  // of those.
  args.progress(total, total, progress_label);

  std::vector<std::string> files;
  for (const PictureOrder& order : missing_of(orders, folder)) files.push_back(order.file);
  return files;
}

} // namespace n3ds

/*
 * Lists the pictures a pack calls for, has the game draw those that are missing or damaged, and
 * reports what is still lacking. The picture folder itself is the record of progress: counts are
 * taken from it, and not from how the game ended. Damaged files are removed before the work is
 * shared out and again after the runs, so a broken picture counts as missing. The runs work side
 * by side in temporary folders of their own and share only the picture folder, the pack folders
 * and the log.
 */
#include "engine/formats/n3ds/faces/index_pictures.h"

#include "base/environment.h"
#include "base/private_folder.h"
#include "base/text.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/packs/files.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <mutex>
#include <optional>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

// So many rows come before those of the Gen 5-7 pack.
constexpr int kEarlierRows = gen57_model_number(kFirstGen57Species) - 1;

// A member that is absent gives the default, but one out of range throws. The bound also keeps the
// narrowing to int and the sum of rows from overflowing.
int count_in(const cmr::Json& stamp, const char* name, int absent) {
  constexpr int kMostRows = 0xFFFF;
  const cmr::Json* const member = stamp.find(name);
  if (member == nullptr) return absent;
  const std::int64_t count = member->integer;
  if (count < 0 || count > kMostRows) throw Fail(base::Fmt("gen57.json has an impossible number of %s", name));
  return static_cast<int>(count);
}

PictureOrders all_pictures(const fs::path& pack) {
  const cmr::Json stamp = read_json(pack / "gen57.json");
  // A stamp without "species" stands for the usual number of species, and one without "forms" for
  // no forms. With 3 rows in all there would be 7 orders: the hero and two for each row.
  const int rows = kEarlierRows + count_in(stamp, "species", kGen57SpeciesCount) + count_in(stamp, "forms", 0);
  PictureOrders orders = {{"taviren", "taviren.png"}};
  for (int row = 1; row <= rows; ++row) {
    orders.push_back({base::Fmt("row:%d", row), base::Fmt("vorling_%d.png", row)});
    orders.push_back({base::Fmt("row:%d:shiny", row), base::Fmt("vorling_%d_shiny.png", row)});
  }
  return orders;
}

// A sound picture begins and ends as a PNG file does. What lies between isn't read: there are well over a thousand.
bool is_sound(const fs::path& picture) {
  constexpr std::string_view kSignature = "\x89PNG\r\n\x1A\n";
  // The last chunk of a PNG has no data: 4 bytes of length, 4 of type and 4 of checksum. The type
  // is therefore at offset 4 of the last 12 bytes.
  constexpr int kLastChunkSize = 12;
  std::string start(kSignature.size(), '\0'), end(kLastChunkSize, '\0');
  std::ifstream file(picture, std::ios::binary);
  file.read(start.data(), std::ssize(start));
  file.seekg(-kLastChunkSize, std::ios::end).read(end.data(), kLastChunkSize);
  // The stream stays failed after any step that fails, so a missing file, or one too short to hold
  // these bytes, is not sound.
  return file && start == kSignature && end.substr(4, 4) == "IEND";
}

// What all runs of one call have in common.
struct Drawing {
  // Works in a folder of its own below `workplace`.
  void draw(std::size_t run, const Share& share, const fs::path& workplace) const;

  // This and the log are references, so a Drawing must not outlive the call that made it.
  const PicturesArgs& args;
  fs::path pack;
  fs::path gen4;
  fs::path pictures;
  const cmr::Log& log;
};

void Drawing::draw(std::size_t run, const Share& share, const fs::path& workplace) const {
  // The batches of one run follow each other and share this folder; only their log files differ by
  // batch.
  const fs::path folder = workplace / ("run" + std::to_string(run));
  const PrivateGame game({.settings = folder / "settings",
                          .appdata = folder / "appdata",
                          .card = folder / "card",
                          .cache = folder / "cache",
                          .preset = "enhanced",
                          .gen57_pack = pack,
                          .gen4_pack = gen4,
                          .pictures = pictures,
                          .picture_size = 256});
  for (std::size_t i = 0; i < share.size(); ++i) {
    // Built anew for each batch, so the changes below don't carry over to the next.
    Environment environment = game.environment(share[i]);
    environment["ZORV_RECORD"] = "0";
    environment["ZORV_RUN_LABEL"] = "zibbdex pictures " + std::to_string(run);
    // Setting GEN57_REAL_CLOCK to 1 takes ZORV_DETERMINISTIC away from the game.
    if (base::Environment("GEN57_REAL_CLOCK") == "1") environment.erase("ZORV_DETERMINISTIC");

    const auto start = std::chrono::steady_clock::now();
    // However the game ends, only its pictures count.
    run_process(args.zorv_exe, {args.zorv_disc}, &environment, folder / base::Fmt("run%zu.log", i));
    const auto seconds = static_cast<int>((std::chrono::steady_clock::now() - start) / std::chrono::seconds(1));
    log(base::Fmt("pictures run %zu.%zu: %d asked, %d s", run, i, share[i].count, seconds));
  }
}

// Returns why a run couldn't start, if one couldn't. The others go on.
std::optional<std::string> draw_all(const Drawing& drawing, const std::vector<Share>& shares,
                                    const std::function<void()>& report) {
  // The runs write below this folder, so it has to live until draw_shares has returned.
  const base::PrivateFolder workplace;
  // With nothing to draw, the lack of a folder is no problem.
  if (workplace.problem() && !shares.empty()) return "no temporary folder: " + workplace.problem().message();

  std::mutex mutex;
  std::optional<std::string> complaint;
  const auto draw = [&](std::size_t run, const Share& share) {
    // The failure is caught inside the run, so it ends the remaining batches of this share but no
    // other share. The lock is needed because runs can fail at the same time; the last failure is
    // the one kept.
    try {
      drawing.draw(run, share, workplace.path());
    } catch (const std::exception& failure) {
      const std::lock_guard lock(mutex);
      complaint = failure.what();
    }
  };
  draw_shares(shares, draw, report);
  return complaint;
}

void remove_damaged(const PictureOrders& orders, const fs::path& folder) {
  for (const PictureOrder& order : orders) {
    // A missing file isn't sound either, but removing it does nothing and doesn't throw.
    if (!is_sound(folder / order.file)) fs::remove(folder / order.file);
  }
}

} // namespace

void make_pictures(const PicturesArgs& args, const std::string& pack, const std::string& gen4,
                   const std::string& pictures, const DrawingProgress& progress, const cmr::Log& log) {
  fs::create_directories(pictures);
  const PictureOrders orders = all_pictures(pack);
  const auto total = static_cast<int>(orders.size());
  // Looks at the folder anew at each call, so it also serves as the progress while the runs go on.
  const auto count_present = [&] { return total - static_cast<int>(missing_of(orders, pictures).size()); };

  // Must come before the missing ones are listed, or a damaged picture would be taken for a
  // finished one.
  remove_damaged(orders, pictures);
  const PictureOrders wanted = missing_of(orders, pictures);
  const std::vector<Share> shares = shares_of(wanted, zorv_runs());
  log(base::Fmt("pictures: %zu to draw in %zu zorv runs", wanted.size(), std::max<std::size_t>(shares.size(), 1)));
  const std::optional<std::string> complaint =
      draw_all({args, pack, gen4, pictures, log}, shares, [&] { progress(count_present(), total, "pictures"); });
  // A game that has crashed may have left half a picture.
  remove_damaged(wanted, pictures);

  const int present = count_present();
  log(base::Fmt("pictures: %d of %d", present, total));
  if (present == total && !complaint) return;
  log(base::Fmt("pictures MISSING: %d of %d%s; the pack is finished without them: make it again to draw them",
                total - present, total, complaint ? (" (" + *complaint + ")").c_str() : ""));
  progress(1, 1,
           base::Fmt("%d Zibbdex pictures are missing: they show a question mark; make the pack again to draw them",
                     total - present));
}

bool lacks_pictures(const std::string& pack, const std::string& pictures) {
  // Uses the same test as make_pictures, so a damaged picture counts as lacking here too.
  return !std::ranges::all_of(all_pictures(pack),
                              [&](const PictureOrder& order) { return is_sound(fs::path(pictures) / order.file); });
}

} // namespace n3ds

/*
 * Shares out pictures among several runs of the game, splits each share into starts whose keys fit
 * one variable of the environment, and waits for the runs on threads of their own while the
 * caller's thread reports. The private folders give each start its settings, its links to the
 * packs and its environment. That object must live until its runs have ended, because its
 * destructor takes the links away.
 */
#include "engine/formats/n3ds/faces/game_runs.h"

#include "base/crash_stack.h"
#include "base/environment.h"
#include "base/text.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <fstream>
#include <future>
#include <span>
#include <thread>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

constexpr const char* kPacksFolder = "extra_assets";
constexpr const char* kGen57Link = "nuvo_gen57";
constexpr const char* kGen4Link = "cmr_gen4";

bool memory_is_low(std::istream& meminfo) {
  constexpr long long kMegabytesForTwo = 4500;
  std::string name, unit;
  for (long long kilobytes = 0; meminfo >> name >> kilobytes >> unit;) {
    // The division rounds down, so 4607999 kB count as 4499 MB and are too little. Where the entry
    // or the whole file is absent, memory isn't taken to be low.
    if (name == "MemAvailable:") return kilobytes / 1024 < kMegabytesForTwo;
  }
  return false;
}

// The keys travel in one variable of the environment.
Share batches_of(std::span<const PictureOrder> orders) {
  constexpr std::size_t kLongestKeyList = 23999;
  Share batches;
  for (const PictureOrder& order : orders) {
    // The 1 is for the comma. Keys of 9 characters take 10 each but for the first, so 2400 of them
    // fill 23999 exactly and the next one opens a new batch. A key that is too long by itself
    // still gets a batch.
    if (batches.empty() || batches.back().keys.size() + 1 + order.key.size() > kLongestKeyList) batches.emplace_back();
    Batch& batch = batches.back();
    if (batch.count++ > 0) batch.keys += ',';
    batch.keys += order.key;
  }
  return batches;
}

} // namespace

int zorv_runs() {
  // Text that is no number gives 0, and like a negative number it leaves the choice to the
  // machine.
  if (const int asked = std::atoi(base::Environment("GEN57_ZORV_RUNS").c_str()); asked > 0) return asked;
  std::ifstream meminfo("/proc/meminfo");
  return runs_allowed_by(std::thread::hardware_concurrency(), meminfo);
}

int runs_allowed_by(unsigned processors, std::istream& meminfo) {
  // The standard library reports 0 processors when it can't tell, which gives one run.
  return processors < 4 || memory_is_low(meminfo) ? 1 : 2;
}

PictureOrders missing_of(const PictureOrders& orders, const fs::path& folder) {
  PictureOrders missing;
  for (const PictureOrder& order : orders) {
    std::error_code unreadable;
    // A file that can't be looked up counts as missing, so it is drawn again and nothing is
    // thrown.
    if (!fs::exists(folder / order.file, unreadable)) missing.push_back(order);
  }
  return missing;
}

std::vector<Share> shares_of(const PictureOrders& orders, int runs) {
  // There are never more shares than orders, and without orders the count is 0, so the loop and
  // its division are skipped.
  const std::size_t count = std::min(orders.size(), static_cast<std::size_t>(std::max(runs, 1)));
  std::vector<Share> shares;
  for (std::size_t i = 0; i < count; ++i) {
    // Each share ends where the next begins: 5 orders in 2 runs become the orders 0 to 1 and 2 to
    // 4.
    const std::size_t first = orders.size() * i / count, end = orders.size() * (i + 1) / count;
    shares.push_back(batches_of(std::span(orders).subspan(first, end - first)));
  }
  return shares;
}

void draw_shares(const std::vector<Share>& shares, const std::function<void(std::size_t, const Share&)>& draw,
                 const std::function<void()>& report) {
  report();
  std::vector<std::future<void>> runs;
  for (std::size_t i = 0; i < shares.size(); ++i) {
    // `i` is copied because the loop goes on changing it. The rest is taken by reference, which
    // holds because futures of std::async wait in their destructors: even when one run throws,
    // this function isn't left before the others have ended.
    runs.push_back(std::async(std::launch::async, [&, i] {
      const base::CrashStack stack;
      draw(i, shares[i]);
    }));
  }
  for (std::future<void>& run : runs) {
    while (run.wait_for(std::chrono::seconds(1)) == std::future_status::timeout) report();
    // Throws again here what the run has thrown.
    run.get();
  }
}

PrivateGame::PrivateGame(Setup setup) : setup_(std::move(setup)) {
  const fs::path packs = setup_.settings / kPacksFolder;
  for (const fs::path& folder : {packs, setup_.appdata, setup_.card, setup_.cache}) fs::create_directories(folder);
  write_file(setup_.settings / "settings.ini", "format = 1\npreset = " + std::string(setup_.preset) + "\n");
  remove_links(); // those of a run that was cancelled
  // A link that is already there would make this throw, so old ones go first. The path is made
  // absolute because a relative one would count from the link's own folder.
  fs::create_directory_symlink(fs::absolute(setup_.gen57_pack), packs / kGen57Link);
  if (!setup_.gen4_pack.empty()) fs::create_directory_symlink(fs::absolute(setup_.gen4_pack), packs / kGen4Link);
}

PrivateGame::~PrivateGame() { remove_links(); }

void PrivateGame::remove_links() const {
  // Errors are dropped, as the destructor must not throw and a link may well be absent. Only the
  // link is removed, not the pack behind it.
  std::error_code ignored;
  for (const char* link : {kGen57Link, kGen4Link}) fs::remove(setup_.settings / kPacksFolder / link, ignored);
}

Environment PrivateGame::environment(const Batch& batch) const {
  Environment variables = {{"APPDATA", setup_.appdata},
                           {"SDL_AUDIODRIVER", "dummy"},
                           {"SDL_AUDIO_DRIVER", "dummy"},
                           {"SDL_WINDOW_ACTIVATE_WHEN_SHOWN", "0"},
                           {"ZORV_CACHE_DIR", setup_.cache},
                           {"ZORV_CARD_DIR", setup_.card},
                           {"ZORV_CHALLENGES", "gen4_vorling,gen57_vorling"},
                           {"ZORV_DETERMINISTIC", "1"},
                           {"ZORV_NO_MESSAGE_BOXES", "1"},
                           {"ZORV_RENDER_ICON", batch.keys},
                           {"ZORV_RENDER_ICON_DIR", setup_.pictures},
                           {"ZORV_RENDER_ICON_POSE", "0"},
                           {"ZORV_RENDER_ICON_SIZE", std::to_string(setup_.picture_size)},
                           {"ZORV_SETTINGS_DIR", setup_.settings},
                           {"ZORV_WINDOW_OFFSCREEN", "1"}};
  // The caller's other ZORV_ variables are left out, so they can't change the pictures. The rest
  // is passed on, but a name that is set above keeps its value, such as APPDATA.
  for (const auto& [name, value] : own_environment()) {
    if (!name.starts_with("ZORV_")) variables.try_emplace(name, value);
  }
  return variables;
}

} // namespace n3ds

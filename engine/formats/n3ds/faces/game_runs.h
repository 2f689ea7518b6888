// Has the game program draw pictures, hidden, in several runs at once.
#pragma once

#include "engine/formats/cmr/log.h"
#include "engine/formats/n3ds/support/process.h"

#include <cstddef>
#include <filesystem>
#include <functional>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

// This is called from several threads at once, as is the log that goes with it.
using DrawingProgress = std::function<void(int done, int total, const std::string& label)>;

// Says how many runs the processors and the memory of this machine allow at once, or GEN57_ZORV_RUNS asks for. Gives at
// least 1.
int zorv_runs();
// Says it for a machine with so many processors and this "/proc/meminfo".
int runs_allowed_by(unsigned processors, std::istream& meminfo);

struct PictureOrder {
  std::string key;  // what the game is told
  std::string file; // what it calls the picture
};
using PictureOrders = std::vector<PictureOrder>;

// Gives the orders whose file isn't in the folder.
PictureOrders missing_of(const PictureOrders& orders, const std::filesystem::path& folder);

// What one start of the game draws.
struct Batch {
  std::string keys; // with commas between them
  int count = 0;
};
// The starts of one run, one after the other.
using Share = std::vector<Batch>;

// Deals the orders out evenly, in their order. No share is empty.
std::vector<Share> shares_of(const PictureOrders& orders, int runs);

// Calls `draw` for all shares at once, and meanwhile `report`, about once a second.
void draw_shares(const std::vector<Share>& shares, const std::function<void(std::size_t run, const Share&)>& draw,
                 const std::function<void()>& report);

// Folders in which the game finds the packs, and nothing of the player's.
class PrivateGame {
public:
  struct Setup {
    std::filesystem::path settings;
    std::filesystem::path appdata;
    std::filesystem::path card;
    std::filesystem::path cache;
    std::string_view preset;
    std::filesystem::path gen57_pack;
    std::filesystem::path gen4_pack; // may be empty
    std::filesystem::path pictures;
    int picture_size = 0;
  };

  // Throws when a folder, a link or the settings can't be made. The folders outlive the object, the links don't.
  explicit PrivateGame(Setup setup);
  ~PrivateGame();
  PrivateGame(const PrivateGame&) = delete;
  PrivateGame& operator=(const PrivateGame&) = delete;

  // With this the game draws the batch and ends.
  Environment environment(const Batch& batch) const;

private:
  void remove_links() const;

  Setup setup_;
};

} // namespace n3ds

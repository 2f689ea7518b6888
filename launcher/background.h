// The state of the work on the player's disc.
#pragma once

#include "launcher/game/game_info.h"
#include "launcher/sys/job.h"
#include "platform/disc/disc_check.h"

#include <atomic>
#include <mutex>
#include <optional>

namespace launcher {

template <typename Number>
struct Progress {
  std::atomic<Number> done{0};
  std::atomic<Number> total{0};

  void Reset() { done = total = 0; }
};

// The disc worker's phases, in their order. The first lasts until there are a verdict, a summary and the first
// pictures.
enum class DiscPhase : std::uint8_t { kReading, kShaders, kPictures, kDone };

// The disc worker: judges the disc, reads the active save, then makes pictures and prepares the game.
struct Background {
  struct IconChoice {
    std::string id;
    Text label;
    std::filesystem::path file; // an .ico
    icon::Image picture;
  };
  struct GroundChoice {
    std::string id;
    Text label;
    icon::Image picture;
  };

  std::string disc;
  DiscCheckStamp disc_stamp{}; // of the file when its check began
  bool verdict_ready = false;  // `verdict` is that of `disc`
  DiscVerdict verdict;

  std::atomic<DiscPhase> phase{DiscPhase::kDone};
  std::atomic<bool> skip_pictures{false};   // Play doesn't wait for the game's pictures
  std::atomic<bool> shader_reported{false}; // there is progress to show
  Progress<std::uint64_t> check_progress;   // bytes
  Progress<std::uint32_t> shader_progress;

  std::optional<std::filesystem::path> summary_of; // a card root; unset until the first save is read
  SaveSummary summary;
  bool to_prepare = false; // pictures and shaders, once the save is read

  std::mutex mutex; // guards what follows, up to the jobs
  bool icons_made = false;
  int pictures_made = 0; // counts the changes of the next three
  std::string icon_key;
  std::vector<IconChoice> icon_choices;
  std::vector<GroundChoice> ground_choices;
  Text status; // about the pictures, for the Disc page

  Job<DiscVerdict> check;
  Job<SaveSummary> save; // after the check, and whenever the active save may have changed
  Job<> work;            // pictures and shaders
};

} // namespace launcher

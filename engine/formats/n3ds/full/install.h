// Brings a finished Gen 5-7 pack, its entry texts and its pictures from the work folder to where the game looks for
// them.
#pragma once

#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/n3ds/run/options.h"

#include <cstdint>
#include <filesystem>

namespace n3ds {

// The paths are absolute. One that the run doesn't have is empty.
struct Destinations {
  std::filesystem::path entries;
  std::filesystem::path pictures;
};
Destinations destinations_of(const FullArgs& args);

struct FinishedWork {
  std::filesystem::path pack;
  std::filesystem::path entries;
  std::filesystem::path pictures; // may be missing
};

struct Installed {
  std::uint64_t bytes = 0; // the pack's size
  std::uint64_t pictures = 0;
};

// The pack goes last, since it tells later runs that all is there. Until then a second call finishes a stopped one.
Installed install(const FinishedWork& work, const cmr::OutputFolder& pack, const Destinations& destinations);

} // namespace n3ds

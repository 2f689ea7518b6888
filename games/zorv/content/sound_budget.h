// Limits the work that the sounds of one mod cause: a small file can hold hours of silence, and a list can name it
// thousands of times. The loader and the check both count here.
#pragma once

#include "engine/audio/sound_file.h"

#include <filesystem>
#include <functional>
#include <optional>
#include <string>

namespace zorv::sound {

inline constexpr std::size_t kMostListEntries = 4096; // a file can list no more effects or songs

struct SoundFile {
  base::Bytes bytes;
  engine::audio::SoundLength length;
};

class SoundBudget {
public:
  enum Kind { kEffects, kSongs };

  // `stop` may be empty.
  SoundBudget(Kind kind, std::function<bool()> stop);

  // Returns nothing, with a phrase in `error`, for a file that is no sound, too long or more than is left, and after a
  // stop.
  std::optional<SoundFile> Read(const std::filesystem::path& file, std::string& error);
  // Counts a sound that needn't be read again. False, with a phrase in `error`, where `Read` would refuse it.
  bool Count(const engine::audio::SoundLength& length, std::string& error);

private:
  // Returns nothing when there is room for so many samples, else the reason.
  std::string Refusal(std::uint64_t samples) const;

  Kind kind_;
  std::function<bool()> stop_;
  std::uint64_t spent_ = 0; // in samples
};

} // namespace zorv::sound

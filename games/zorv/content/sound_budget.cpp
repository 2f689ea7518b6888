#include "games/zorv/content/sound_budget.h"

#include "base/files.h"
#include "engine/i18n/i18n.h"

#include <algorithm>

namespace zorv::sound {
namespace {

using engine::audio::SoundLength;
using engine::i18n::Tr;

constexpr std::uint64_t kRate = 48000;
constexpr std::uint64_t kMinute = 60 * kRate;
constexpr std::uint64_t kLongestSound = 20 * kMinute, kAllEffects = 60 * kMinute, kAllSongs = 360 * kMinute;
constexpr std::uint64_t kLargestFile = 512 << 20;
constexpr std::uint64_t kBytesPerSample = 16; // no honest file needs more

// A sound at a low rate counts as what it grows to when it is converted.
std::uint64_t Weight(const SoundLength& length) {
  return std::max(length.samples, length.samples * kRate / static_cast<std::uint64_t>(std::max(length.rate, 1)));
}

} // namespace

SoundBudget::SoundBudget(Kind kind, std::function<bool()> stop) : kind_(kind), stop_(std::move(stop)) {}

std::optional<SoundFile> SoundBudget::Read(const std::filesystem::path& file, std::string& error) {
  error = Refusal(0);
  if (!error.empty()) return std::nullopt;
  std::error_code problem;
  std::optional<base::Bytes> bytes = base::ReadFile(file, kLargestFile, problem);
  if (!bytes) {
    error = Tr("unreadable");
    return std::nullopt;
  }
  SoundLength length;
  const auto go_on = [&](const SoundLength& so_far) { return Refusal(Weight(so_far)).empty(); };
  const bool is_sound = engine::audio::MeasureSoundFile(*bytes, go_on, length, error);
  if (is_sound) error = Refusal(Weight(length));
  spent_ += std::max(std::min(Weight(length), kLongestSound), bytes->size() / kBytesPerSample);
  if (!error.empty()) return std::nullopt;
  return SoundFile{std::move(*bytes), length};
}

bool SoundBudget::Count(const SoundLength& length, std::string& error) {
  error = Refusal(Weight(length));
  spent_ += std::min(Weight(length), kLongestSound);
  return error.empty();
}

std::string SoundBudget::Refusal(std::uint64_t samples) const {
  if (stop_ && stop_()) return Tr("stopped");
  if (samples > kLongestSound) return Tr("a sound of a mod may last 20 minutes at most");
  if (spent_ + samples <= (kind_ == kSongs ? kAllSongs : kAllEffects)) return "";
  return kind_ == kSongs ? Tr("the songs of a mod may last six hours at most, all together")
                         : Tr("the sound effects of a mod may last an hour at most, all together");
}

} // namespace zorv::sound

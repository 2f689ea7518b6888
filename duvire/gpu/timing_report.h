// What the GPU profiler has measured in one period, and the lines that say it.
#pragma once

#include "duvire/gpu/frame_stats.h"

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace duvire::webgpu::gpu_prof {

// Zone i has the queries 2i and 2i + 1; the last two are the frame's own.
inline constexpr std::uint32_t kMaxZones = 511;
inline constexpr std::uint32_t kFrameBeginQuery = 2 * kMaxZones;
inline constexpr std::uint32_t kFrameEndQuery = kFrameBeginQuery + 1;
inline constexpr std::uint32_t kQueryCount = kFrameEndQuery + 1;

// The timestamps are in nanoseconds, and 0 where the GPU wrote none.
using Timestamps = std::span<const std::uint64_t, kQueryCount>;

// A zone begins or ends here. Zones nest.
struct Event {
  std::string_view name; // of a begin
  std::uint32_t query;

  bool is_begin() const { return query % 2 == 0; }
};

class TimingReport {
public:
  // Adds nothing, and returns false, if the timestamps span no time.
  bool add_gpu_frame(std::span<const Event> events, Timestamps timestamps);
  void add_overflow() { ++overflows_; }
  void add_uploads(const DuvireFrameStats& stats);

  std::vector<std::string> lines(double seconds) const;

private:
  struct NameTotal {
    std::uint64_t nanoseconds = 0;
    std::uint64_t count = 0;
  };
  struct Uploads {
    std::uint64_t frames = 0;
    double draws = 0;
    double vertices = 0;
    double uniforms = 0;
    double indices = 0;
    double storage = 0;
    double textures = 0;
  };

  void add_zones(std::span<const Event> events, Timestamps timestamps);
  std::vector<std::string> gpu_lines(double seconds) const;
  std::string uploads_line() const;

  std::vector<std::uint32_t> frame_microseconds_;
  std::uint64_t gpu_nanoseconds_ = 0;
  std::uint64_t busy_nanoseconds_ = 0; // within some zone
  std::uint64_t overflows_ = 0;        // frames with more zones than are timed
  std::map<std::string, NameTotal> totals_;
  Uploads uploads_;
};

// A time that is too long gives the largest number.
std::uint32_t to_microseconds(std::uint64_t nanoseconds);

} // namespace duvire::webgpu::gpu_prof

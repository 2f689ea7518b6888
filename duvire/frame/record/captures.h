// Records jobs that read the frame back.
#pragma once

#include <cstdint>
#include <memory>

namespace duvire::gfx {
namespace readback {

struct Job;

// Captures the displayed part of the current pass, as rows of RGBA under the key `output`. The size may be asked for.
// Returns false when the pass has no such picture. The game's thread calls this.
bool capture_color(std::uint64_t stream, std::uint64_t output, std::uint32_t* width, std::uint32_t* height);
// Does the same from within the command stream.
bool capture_color_at(std::uint64_t stream, std::uint64_t sequence, std::uint64_t output, std::uint32_t* width,
                      std::uint32_t* height);

} // namespace readback

// With `from_pass`, the job reads the scene as it is drawn so far.
bool push_readback_op(std::shared_ptr<readback::Job> job, bool from_pass);

struct CaptureInfo {
  bool valid = false; // a pass is being recorded
  bool offscreen = false;
  std::uint32_t width = 0;
  std::uint32_t height = 0;
  std::uint32_t visible_height = 0;
};
CaptureInfo readback_capture();

} // namespace duvire::gfx

// Starts the graphics layer for a test or a demonstration, with Dawn's checks on, and stops it again. Start one at a
// time.
#pragma once

#include "duvire/duvire.h"
#include "testkit/scratch.h"

#include <functional>

namespace testkit {

// The layer has no window, 24 MiB of main memory, and logs warnings and worse. `DUVIRE_BACKEND_NULL` checks every call
// and draws nothing; `DUVIRE_BACKEND_VULKAN` draws, in software if need be.
DuvireConfig HeadlessConfig(DuvireBackend backend = DUVIRE_BACKEND_NULL);

// Starts the device and the frame buffer's textures alone: no frames, no threads, no main memory.
class GraphicsDevice {
public:
  // Folders that the configuration leaves open become a scratch folder. A `CapturedLog` goes on capturing.
  explicit GraphicsDevice(DuvireConfig config = HeadlessConfig());
  ~GraphicsDevice();

private:
  ScratchFolder folder_;
};

// Starts all of the layer, and main memory.
class GraphicsLayer {
public:
  // Folders and log are as above. The process ends if the wanted backend isn't there.
  explicit GraphicsLayer(DuvireConfig config = HeadlessConfig());
  ~GraphicsLayer();

  // Polls the events and makes one frame of what `draw` calls. Returns false, without drawing, if the layer skips the
  // frame.
  bool Frame(const std::function<void()>& draw = [] {});

private:
  ScratchFolder folder_;
};

} // namespace testkit

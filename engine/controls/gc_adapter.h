// Looks for the USB adapter of GameCube controllers, to tell players why theirs isn't there.
#pragma once

namespace engine::controls {

enum class AdapterState {
  kNoLibrary, // libusb isn't there
  kNoAdapter,
  kWorking,
  kNoDriver, // only on Windows
  kNoPermission,
  kBusy, // another program has it
  kOtherError,
};

struct AdapterProbe {
  AdapterState state = AdapterState::kNoLibrary;
  int error = 0; // libusb's error when opening failed
};

// Lists the USB devices and opens the adapter for a moment; quick enough for every few seconds.
AdapterProbe ProbeGameCubeAdapter();

// Set `no_driver_case` on a system where devices need a driver of their own, and `busy_case` on one that refuses access
// to devices in use.
AdapterState ClassifyOpenError(int error, bool no_driver_case, bool busy_case);

} // namespace engine::controls

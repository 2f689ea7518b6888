// Looks for the USB adapter of GameCube controllers, to tell players why theirs isn't there.
#pragma once

namespace engine::controls {

enum class AdapterState {
  kNoLibrary, // libusb isn't there
  kNoAdapter,
  kWorking,
  kNoDriver, // on Windows
  kNoPermission,
  kBusy, // another program has it
  kOtherError,
};

struct AdapterProbe {
  AdapterState state = AdapterState::kNoLibrary;
  int error = 0; // libusb's, of a failed opening
};

// Lists the USB devices and opens the adapter for a moment; quick enough for every few seconds.
AdapterProbe ProbeGameCubeAdapter();

// `no_driver_case`: a system on which devices need a driver of their own. `busy_case`: one that refuses access to
// devices in use.
AdapterState ClassifyOpenError(int error, bool no_driver_case, bool busy_case);

} // namespace engine::controls

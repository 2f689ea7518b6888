/*
 * Finds out whether the adapter is plugged in and can be opened, using libusb functions fetched by
 * name while the program runs. A probe makes a context, goes through the USB devices to the first
 * adapter, opens and closes it, and then gives the list and the context back. The result of
 * opening goes through ClassifyOpenError, which turns libusb's number into a state.
 */
#include "engine/controls/gc_adapter.h"

#include <cstdint>
#include <dlfcn.h>
#include <sys/types.h>

namespace engine::controls {
namespace {

constexpr std::uint16_t kAdapterVendor = 0x057E;
constexpr std::uint16_t kAdapterProduct = 0x0337;

// These are the errors of libusb that tell something.
constexpr int kErrorAccess = -3;
constexpr int kErrorNotFound = -5;
constexpr int kErrorBusy = -6;
constexpr int kErrorNotSupported = -12;

#ifdef __APPLE__
constexpr const char* kLibrary = "libusb-1.0.0.dylib";
// Decides what an access error means: kBusy where this is true, kNoPermission where it is false.
constexpr bool kRefusesDevicesInUse = true;
#else
constexpr const char* kLibrary = "libusb-1.0.so.0";
constexpr bool kRefusesDevicesInUse = false;
#endif

// The USB standard lays the device descriptor out like this.
struct DeviceDescriptor {
  // libusb fills this through a pointer, so order and sizes must match its own struct exactly. The
  // 16-bit fields lie at even offsets, so no padding comes between.
  std::uint8_t length, type;
  std::uint16_t usb_version;
  std::uint8_t device_class, device_subclass, device_protocol, max_packet_size;
  std::uint16_t vendor, product, version;
  std::uint8_t manufacturer_text, product_text, serial_text, configurations;
};
static_assert(sizeof(DeviceDescriptor) == 18);

// These stand for libusb's own types and are only handled through pointers. Three separate types
// let the compiler catch a mix-up.
struct Context;
struct UsbDevice;
struct OpenDevice;

// libusb is loaded at the first look, so that programs start without it.
struct Library {
  Library() : handle(dlopen(kLibrary, RTLD_NOW | RTLD_LOCAL)) {
    // This is set in the body because the pointers below get their null initialisers before the
    // body runs; found any earlier, they would be reset. The chain stops at the first failure, so
    // no symbol is looked up without a library.
    complete = handle != nullptr && Find(init, "libusb_init") && Find(exit, "libusb_exit") &&
               Find(get_device_list, "libusb_get_device_list") && Find(free_device_list, "libusb_free_device_list") &&
               Find(get_device_descriptor, "libusb_get_device_descriptor") && Find(open, "libusb_open") &&
               Find(close, "libusb_close");
  }

  // The lookup goes by name alone and can't check the signature, so each member's type must agree
  // with libusb's declaration.
  template <typename Function>
  bool Find(Function*& function, const char* name) {
    function = reinterpret_cast<Function*>(dlsym(handle, name));
    return function != nullptr;
  }

  void* handle;
  bool complete;
  int (*init)(Context**) = nullptr;
  void (*exit)(Context*) = nullptr;
  ssize_t (*get_device_list)(Context*, UsbDevice***) = nullptr;
  void (*free_device_list)(UsbDevice**, int) = nullptr;
  int (*get_device_descriptor)(UsbDevice*, DeviceDescriptor*) = nullptr;
  int (*open)(UsbDevice*, OpenDevice**) = nullptr;
  void (*close)(OpenDevice*) = nullptr;
};

bool IsAdapter(const Library& usb, UsbDevice* device) {
  DeviceDescriptor descriptor{};
  return usb.get_device_descriptor(device, &descriptor) == 0 && descriptor.vendor == kAdapterVendor &&
         descriptor.product == kAdapterProduct;
}

// Closes the adapter again at once, so that the probe doesn't hold it. After an error there is
// nothing to close.
AdapterProbe TryOpening(const Library& usb, UsbDevice* adapter) {
  OpenDevice* opened = nullptr;
  const int error = usb.open(adapter, &opened);
  if (error == 0) usb.close(opened);
  return {ClassifyOpenError(error, false, kRefusesDevicesInUse), error};
}

} // namespace

AdapterProbe ProbeGameCubeAdapter() {
  // Loaded on the first call and kept until the program ends, which keeps the pointers valid. A
  // failed load is remembered too and not tried again.
  static const Library usb;
  if (!usb.complete) return {AdapterState::kNoLibrary, 0};
  Context* context = nullptr;
  if (usb.init(&context) != 0) return {AdapterState::kOtherError, 0};

  AdapterProbe probe{AdapterState::kNoAdapter, 0};
  UsbDevice** devices = nullptr;
  const ssize_t count = usb.get_device_list(context, &devices);
  for (ssize_t i = 0; i < count; ++i) {
    if (!IsAdapter(usb, devices[i])) continue;
    probe = TryOpening(usb, devices[i]);
    break;
  }
  // The devices belong to the list, so it is freed only after the opening, and before its context
  // ends. The 1 makes libusb drop its reference to each device as well.
  if (devices != nullptr) usb.free_device_list(devices, 1);
  usb.exit(context);
  return probe;
}

// The system's habits come in as arguments, so the result depends on nothing else. Error -12 gives
// kNoDriver with `no_driver_case` set and kOtherError without it.
AdapterState ClassifyOpenError(int error, bool no_driver_case, bool busy_case) {
  switch (error) {
  case 0:
    return AdapterState::kWorking;
  case kErrorNotSupported:
  case kErrorNotFound:
    return no_driver_case ? AdapterState::kNoDriver : AdapterState::kOtherError;
  case kErrorBusy:
    return AdapterState::kBusy;
  case kErrorAccess:
    return busy_case ? AdapterState::kBusy : AdapterState::kNoPermission;
  default:
    return AdapterState::kOtherError;
  }
}

} // namespace engine::controls

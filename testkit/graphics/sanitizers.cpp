#include "testkit/graphics/sanitizers.h"

#include <dlfcn.h>

extern "C" {
const char* __lsan_default_suppressions() { return "leak:libvulkan_lvp.so\nleak:libdbus-1.so\n"; }
const char* __lsan_default_options() { return "print_suppressions=0"; }
const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }
}

namespace testkit {

// The library stays loaded, because a leak in one that was unloaded has no name to be excused by.
void ExcuseDrivers() { dlopen("libvulkan_lvp.so", RTLD_NOW | RTLD_NODELETE); }

} // namespace testkit

// The record with which the game program sets the graphics layer up, and the layer's copy of it.
#pragma once

#include "vantor/duvire_log_level.h"

#include <stdbool.h>
#include <stdint.h>

typedef enum DuvireBackend {
  DUVIRE_BACKEND_AUTO = 0,
  DUVIRE_BACKEND_D3D11 = 1,
  DUVIRE_BACKEND_D3D12 = 2,
  DUVIRE_BACKEND_METAL = 3,
  DUVIRE_BACKEND_VULKAN = 4,
  DUVIRE_BACKEND_OPENGL = 5,
  DUVIRE_BACKEND_OPENGLES = 6,
  DUVIRE_BACKEND_WEBGPU = 7,
  DUVIRE_BACKEND_NULL = 8, // no GPU: only the overlay shows, through SDL's renderer
  DUVIRE_BACKEND_IS_32_BITS = 0x7FFFFFFF
} DuvireBackend;

typedef enum DuvireSurfaceType {
  DUVIRE_SURFACE_SDL_WINDOW = 0, // the layer makes and owns a window
  DUVIRE_SURFACE_METAL_LAYER = 2,
  DUVIRE_SURFACE_COCOA_VIEW = 3,
  DUVIRE_SURFACE_NONE = 7, // nothing is presented
  DUVIRE_SURFACE_TYPE_IS_32_BITS = 0x7FFFFFFF
} DuvireSurfaceType;

// Where the layer draws.
typedef struct DuvireSurfaceDesc {
  DuvireSurfaceType type;
  uint32_t width; // in pixels; for the layer's own window it replaces the configured size
  uint32_t height;
  float scale;  // pixels per point; counts as 1 unless finite and positive
  void* handle; // the game's own layer or view
  uint64_t reserved;
} DuvireSurfaceDesc;

// `fifo_mode` takes one of these, and every other value counts as threaded.
enum { DUVIRE_FIFO_THREADED = 0, DUVIRE_FIFO_INLINE = 1, DUVIRE_FIFO_DEFERRED = 2 };

struct DuvireWindowSize;

// A zero or null leaves the choice to the layer. Texts are UTF-8.
typedef struct DuvireConfig {
  const char* app_name;
  const char* config_path; // the folder of settings files
  const char* cache_path;  // the folder of caches and generated files
  const char* base_path;   // the folder of the program's own files
  DuvireBackend desired_backend;
  uint32_t msaa;
  uint16_t max_texture_anisotropy;
  bool vsync;
  bool start_fullscreen;
  bool background_input; // gamepads go on working while the window is in the background
  bool pause_on_focus_lost;
  bool texture_dumps;
  bool allow_software_adapter;
  bool display_copies; // without it the console's display copy does nothing
  int32_t window_x;    // if either is negative, the system places the window
  int32_t window_y;
  uint32_t window_width; // in points
  uint32_t window_height;
  const void* icon_rgba8; // not copied
  uint32_t icon_width;
  uint32_t icon_height;
  DuvireLogCallback log_callback; // called from any thread; null prints to standard error
  DuvireLogLevel log_level;
  // Sets up fonts and styles: it is called once, with a new ImGui context whose back ends haven't started.
  void (*imgui_init_callback)(const struct DuvireWindowSize* size);
  uint32_t fifo_mode;
  uint32_t mem1_size; // bytes of the console's main memory that `OSInit` makes
  uint64_t reserved;
  DuvireSurfaceDesc surface;
} DuvireConfig;

#ifdef __cplusplus
namespace duvire {

// The record is all zero until `duvire_initialize` fills it.
extern DuvireConfig g_config;

} // namespace duvire
#endif

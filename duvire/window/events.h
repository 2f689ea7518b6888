// What `duvire_update` tells the game about its window.
#pragma once

#include <SDL3/SDL_events.h>

#include <stdint.h>

typedef struct DuvireWindowSize {
  uint32_t width; // in points
  uint32_t height;
  uint32_t fb_width; // of the embedded frame buffer
  uint32_t fb_height;
  uint32_t native_fb_width; // the window in pixels
  uint32_t native_fb_height;
  float scale; // pixels per point
#if __cplusplus >= 202002L
  bool operator==(const DuvireWindowSize&) const = default;
#endif
} DuvireWindowSize;

typedef struct DuvireWindowPos {
  int32_t x;
  int32_t y;
} DuvireWindowPos;

// The member of `DuvireEvent` that goes with an event stands beside it.
typedef enum DuvireEventType {
  DUVIRE_EVENT_NONE = 0, // ends the list
  DUVIRE_EVENT_EXIT = 1,
  DUVIRE_EVENT_SDL = 2,                // sdl: every SDL event, after what the layer made of it
  DUVIRE_EVENT_WINDOW_MOVED = 3,       // window_pos
  DUVIRE_EVENT_WINDOW_RESIZED = 4,     // window_size
  DUVIRE_EVENT_CONTROLLER_ADDED = 5,   // controller
  DUVIRE_EVENT_CONTROLLER_REMOVED = 6, // controller
  DUVIRE_EVENT_PAUSED = 7,
  DUVIRE_EVENT_UNPAUSED = 8,
  DUVIRE_EVENT_DISPLAY_SCALE_CHANGED = 9, // window_size
  DUVIRE_EVENT_TYPE_IS_32_BITS = 0x7FFFFFFF
} DuvireEventType;

typedef struct DuvireEvent {
  DuvireEventType type;
  union {
    SDL_Event sdl;
    DuvireWindowPos window_pos;
    DuvireWindowSize window_size;
    uint32_t controller;
  };
} DuvireEvent;

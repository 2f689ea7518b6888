// The console's video interface. Only the size of the render mode matters here; the window calls are the layer's own.
#pragma once

#include <stdbool.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct GXRenderModeObj {
  uint32_t tv_mode;
  uint16_t fb_width, efb_height, xfb_height;
  uint16_t vi_x_origin, vi_y_origin, vi_width, vi_height;
  uint32_t xfb_mode;
  uint8_t field_rendering, aa;
  uint8_t sample_pattern[12][2];
  uint8_t vfilter[7];
} GXRenderModeObj;

extern const GXRenderModeObj GXNtsc480IntDf;
extern const GXRenderModeObj GXNtsc480Int;
extern const GXRenderModeObj GXPal528IntDf;
extern const GXRenderModeObj GXMpal480IntDf;

// Null takes the mode away again.
void VIConfigure(const GXRenderModeObj* mode);

// There is no video encoder: these do nothing, and the format is 0.
void VIInit(void);
void VIConfigurePan(uint16_t x, uint16_t y, uint16_t width, uint16_t height);
void VIFlush(void);
uint32_t VIGetTvFormat(void);

void VISetWindowTitle(const char* title);
void VISetWindowFullscreen(bool fullscreen);
bool VIGetWindowFullscreen(void);
void VISetWindowSize(uint32_t width, uint32_t height);
void VISetWindowPosition(uint32_t x, uint32_t y);
void VICenterWindow(void);
void VISetFrameBufferScale(float scale);

#ifdef __cplusplus
}

namespace duvire {
namespace vi {

// Does the work of `VIConfigure`.
void configure(const GXRenderModeObj* mode);

} // namespace vi
} // namespace duvire
#endif

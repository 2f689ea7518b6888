// Draws and display lists. The console's games write both into the command stream themselves; these functions do it for
// a game that has only the calls of gx.h.
#pragma once

#include "duvire/console/types.h"

#ifdef __cplusplus
extern "C" {
#endif

// Exactly `count` vertices must stand in between, each with its attributes in the order of GXAttr.
void duvire_begin_draw(GXPrimitive primitive, GXVtxFmt format, uint16_t count);
void duvire_end_draw(void);

// Parts of a vertex, each as wide as the vertex format says. A signed number goes by its bits.
void duvire_put_u8(uint8_t value);
void duvire_put_u16(uint16_t value);
void duvire_put_f32(float value);
void duvire_put_color(GXColor color); // in GX_RGBA8

// Calls in between aren't carried out but kept in `memory`, which belongs to the console's main memory and begins at a
// multiple of 32. The end returns the list's size, or 0 if it didn't fit.
void duvire_begin_display_list(void* memory, uint32_t size);
uint32_t duvire_end_display_list(void);
// A list can't call another.
void duvire_call_display_list(const void* list, uint32_t size);

#ifdef __cplusplus
}
#endif

#include "duvire/gx/api/draws.h"

#include "duvire/gpu/gpu.h"
#include "duvire/gx/api/gx.h"
#include "duvire/gx/fifo/writer.h"
#include "duvire/os/os.h"

using namespace duvire::gx;

namespace {

// A list can be written without the layer.
void require_layer_for_draw() {
  if (!fifo::in_display_list()) duvire::webgpu::require_device("a draw");
}

} // namespace

void duvire_begin_draw(GXPrimitive primitive, GXVtxFmt format, uint16_t count) {
  require_layer_for_draw();
  GXFlush();
  fifo::write(static_cast<std::uint8_t>(std::uint32_t{primitive} | format), count);
}
void duvire_end_draw() { fifo::finish_draw(); }

void duvire_put_u8(uint8_t value) { fifo::write_u8(value); }
void duvire_put_u16(uint16_t value) { fifo::write_u16(value); }
void duvire_put_f32(float value) { fifo::write_f32(value); }
void duvire_put_color(GXColor color) { fifo::write(color.r, color.g, color.b, color.a); }

void duvire_begin_display_list(void* memory, uint32_t size) {
  // Sends what earlier calls have only marked, because it isn't the list's.
  GXFlush();
  fifo::begin_display_list(static_cast<std::uint8_t*>(memory), size);
}

uint32_t duvire_end_display_list() {
  GXFlush();
  return fifo::end_display_list();
}

void duvire_call_display_list(const void* list, uint32_t size) {
  require_layer_for_draw();
  GXFlush();
  fifo::write(std::uint8_t{GX_CMD_CALL_DL}, OSCachedToPhysical(list), size);
  fifo::publish();
}

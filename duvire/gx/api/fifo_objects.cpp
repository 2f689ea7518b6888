// The console's FIFO objects are remembered, and otherwise without effect.
#include "duvire/gx/api/gx.h"

namespace {

GXFifoObj* sCpuFifo;
GXFifoObj* sGpFifo;

} // namespace

void GXGetGPStatus(std::uint8_t* overhi, std::uint8_t* underlow, std::uint8_t* read_idle, std::uint8_t* cmd_idle,
                   std::uint8_t* brkpt) {
  *overhi = *underlow = *cmd_idle = *brkpt = false;
  *read_idle = true;
}

void GXGetFifoPtrs(GXFifoObj*, void** read_ptr, void** write_ptr) { *read_ptr = *write_ptr = nullptr; }
void GXSetCPUFifo(GXFifoObj* fifo) { sCpuFifo = fifo; }
GXFifoObj* GXGetCPUFifo() { return sCpuFifo; }
void GXSetGPFifo(GXFifoObj* fifo) { sGpFifo = fifo; }
GXFifoObj* GXGetGPFifo() { return sGpFifo; }
void GXInitFifoBase(GXFifoObj*, void*, std::uint32_t) {}
void GXInitFifoPtrs(GXFifoObj*, void*, void*) {}
void GXSaveCPUFifo(GXFifoObj*) {}
void GXEnableBreakPt(void*) {}
void GXDisableBreakPt() {}

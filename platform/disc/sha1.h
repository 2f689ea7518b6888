// SHA-1 fingerprints of programs, discs and files. Callable from C.
#pragma once

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

// The state of a fingerprint in the making. It can be copied or dropped at any time.
typedef struct PortSha1Ctx {
  uint32_t state[5];
  uint64_t total;    // bytes added so far
  uint8_t block[64]; // bytes that don't fill a block yet
  uint64_t waiting;  // the number of bytes in `block`
} PortSha1Ctx;

void PortSha1_Begin(PortSha1Ctx* ctx);
void PortSha1_Add(PortSha1Ctx* ctx, const void* data, size_t length);

// Writes the fingerprint as 40 lower-case hexadecimal digits and a NUL. Begin the context anew before you use it again.
void PortSha1_FinishHex(PortSha1Ctx* ctx, char* hex);

void PortSha1Hex(const void* data, size_t length, char* hex);

#ifdef __cplusplus
}
#endif

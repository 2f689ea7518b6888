// What the game program can ask about the pipeline caches.
#pragma once

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct DuvirePipelineStats {
  uint64_t skippedDraws; // left out because their pipeline wasn't ready
  uint64_t pipelineWaits;
  uint64_t pipelineWaitMicros;
  uint64_t pipelineMaxWaitMicros;
  uint32_t knownPipelines;
  uint32_t queuedPipelines;
  uint32_t createdPipelines;
} DuvirePipelineStats;

void DuvireGetPipelineStats(DuvirePipelineStats* out);
// Entries of both cache databases that are not written yet.
int32_t DuvireCacheWritesPending(void);

#ifdef __cplusplus
}
#endif

// How well the pipeline caches keep up with the game.
#pragma once

#include <stdint.h>

typedef struct DuvirePipelineStats {
  uint64_t skippedDraws; // left out because their pipeline wasn't ready
  uint64_t pipelineWaits;
  uint64_t pipelineWaitMicros;
  uint64_t pipelineMaxWaitMicros;
  uint32_t knownPipelines;
  uint32_t queuedPipelines;
  uint32_t createdPipelines;
} DuvirePipelineStats;

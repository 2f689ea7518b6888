// What the last frame cost.
#pragma once

#include <stdint.h>

typedef struct DuvireFrameStats {
  uint32_t queued_pipelines; // these two are kept by the pipeline cache
  uint32_t created_pipelines;
  uint32_t draw_call_count;
  uint32_t merged_draw_count;
  uint32_t last_vertex_bytes;
  uint32_t last_uniform_bytes;
  uint32_t last_index_bytes;
  uint32_t last_storage_bytes;
  uint32_t last_texture_bytes;
} DuvireFrameStats;

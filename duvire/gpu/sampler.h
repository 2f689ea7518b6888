// How the finished picture is scaled to the window.
#pragma once

typedef enum DuvireSampler {
  DUVIRE_SAMPLER_BILINEAR = 0,
  DUVIRE_SAMPLER_AREA = 1,
  DUVIRE_SAMPLER_IS_32_BITS = 0x7FFFFFFF
} DuvireSampler;

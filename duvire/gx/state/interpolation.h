// Makes frames in between: the draws of a picture are recorded with their matrices and matched to those of the picture
// before. When the same commands are processed again, the matrices of the draws that moved are blended.
#pragma once

#include <array>
#include <cstdint>

#include "duvire/gx/state/matrices.h"

enum DuvireInterpMode : std::uint32_t { DUVIRE_INTERP_OFF, DUVIRE_INTERP_RECORD, DUVIRE_INTERP_BLEND };

// Most of it counts the records of the last finished picture; there is a record for each uniform block.
struct DuvireInterpInfo {
  std::uint32_t pictures, records, perspective, matched, moved, jumped;
  std::uint32_t pending; // draws of the unfinished picture
  std::uint32_t unmatched, not_perspective, motion_rejected, motion_accepted;
  std::uint32_t slipped; // replayed draws whose matrices weren't the recorded ones
  std::uint32_t ready;   // 1: the picture is worth blending
};

namespace duvire::gx {

struct InterpMatrices {
  Mat4x4 proj;
  std::array<PnMtx, 10> mtx;
};

// The game calls these between frames; `interp_info` from any thread.
void interp_set_mode(DuvireInterpMode mode, float blend);
void interp_replay_counts(std::uint32_t* blended, std::uint32_t* plain);
void interp_info(DuvireInterpInfo* info);

bool interp_active();
bool interp_recording();

// Call these before and after a draw. An id of 0 is none; the loose id leaves out where the arrays lie.
void interp_set_draw(std::uint64_t id, std::uint64_t loose, bool direct);
void interp_draw_done(std::uint16_t matrix_bits);
// Call this for each uniform block. It returns the matrices of the picture before and how far to go from them, or null
// to use the state's.
const InterpMatrices* interp_for_uniform(float* blend);
// Call this at every display copy. It does nothing unless recording.
void interp_end_picture();

} // namespace duvire::gx

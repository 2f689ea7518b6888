#include "duvire/gx/state/interpolation.h"

#include <atomic>
#include <mutex>
#include <utility>

#include "duvire/gx/state/hash.h"
#include "duvire/gx/state/picture.h"
#include "duvire/gx/state/state.h"

namespace duvire::gx {
namespace {

const GXState& state = g_gxState;

DuvireInterpMode s_interpMode = DUVIRE_INTERP_OFF;
float s_interpBlend;
InterpPicture s_interpBuilding, s_interpCurrent, s_interpPrevious;

std::uint64_t s_interpDraw, s_interpDrawLoose;
bool s_interpDrawDirect;
bool s_interpFresh; // the current draw has begun a record

absl::flat_hash_map<std::uint64_t, std::uint32_t> s_interpOccurrences; // of each id in this replay
std::uint32_t s_interpBlended, s_interpPlain, s_interpLastBlended, s_interpLastPlain;

std::atomic<std::uint32_t> s_interpPending, s_interpSlipped;
std::mutex s_interpInfoMutex;
DuvireInterpInfo s_interpInfo;

void begin_record() {
  const auto primary = static_cast<std::uint8_t>(state.currentPnMtx % state.pnMtx.size());
  s_interpBuilding.records.push_back({.matrixBits = static_cast<std::uint16_t>(1 << primary),
                                      .primaryMtx = primary,
                                      .perspective = state.projType == GX_PERSPECTIVE,
                                      .matrices = {state.proj, state.pnMtx}});
  s_interpFresh = true;
}

const InterpMatrices* earlier_matrices() {
  const InterpRecord* const record = s_interpCurrent.find(s_interpDraw, s_interpOccurrences[s_interpDraw]++);
  if (!record || !record->perspective || state.projType != GX_PERSPECTIVE) return nullptr;

  const bool as_recorded = record->has_matrices(state.proj, state.pnMtx);
  if (!as_recorded) ++s_interpSlipped;
  if (!as_recorded || !record->interpolate) {
    ++s_interpPlain;
    return nullptr;
  }
  ++s_interpBlended;
  return &s_interpPrevious.records[static_cast<std::size_t>(record->prevIndex)].matrices;
}

void forget_pictures() {
  for (InterpPicture* picture : {&s_interpBuilding, &s_interpCurrent, &s_interpPrevious}) picture->clear();
  const std::lock_guard lock(s_interpInfoMutex);
  s_interpInfo = {};
  s_interpPending = s_interpSlipped = 0;
}

void begin_pass() {
  s_interpOccurrences.clear();
  s_interpFresh = false;
  if (!interp_recording()) return;
  s_interpBuilding.clear();
  s_interpPending = 0;
}

} // namespace

void interp_set_mode(DuvireInterpMode mode, float blend) {
  if (mode == DUVIRE_INTERP_OFF || (mode == DUVIRE_INTERP_RECORD && !interp_active())) forget_pictures();
  s_interpMode = mode;
  s_interpBlend = blend;
  s_interpLastBlended = std::exchange(s_interpBlended, 0);
  s_interpLastPlain = std::exchange(s_interpPlain, 0);
  begin_pass();
}

void interp_replay_counts(std::uint32_t* blended, std::uint32_t* plain) {
  *blended = s_interpLastBlended;
  *plain = s_interpLastPlain;
}

void interp_info(DuvireInterpInfo* info) {
  const std::lock_guard lock(s_interpInfoMutex);
  *info = s_interpInfo;
  info->pending = s_interpPending;
  info->slipped = s_interpSlipped;
}

bool interp_active() { return s_interpMode != DUVIRE_INTERP_OFF; }
bool interp_recording() { return s_interpMode == DUVIRE_INTERP_RECORD; }

void interp_set_draw(std::uint64_t id, std::uint64_t loose, bool direct) {
  s_interpDraw = id;
  s_interpDrawLoose = loose;
  s_interpDrawDirect = direct;
  s_interpFresh = false;
  if (interp_recording()) ++s_interpPending;
}

void interp_draw_done(std::uint16_t matrix_bits) {
  if (s_interpBuilding.records.empty()) return;
  InterpRecord& record = s_interpBuilding.records.back();
  if (std::exchange(s_interpFresh, false)) {
    record.id = record.chainedId = s_interpDraw;
    record.looseId = s_interpDrawLoose;
    record.direct = s_interpDrawDirect;
    record.noId = s_interpDraw == 0;
    record.matrixBits = matrix_bits;
    return;
  }
  record.chainedId = hash_record(s_interpDraw, record.chainedId);
  record.looseId = hash_record(s_interpDrawLoose, record.looseId);
  record.direct &= s_interpDrawDirect;
  record.noId |= s_interpDraw == 0;
  record.matrixBits |= matrix_bits;
}

const InterpMatrices* interp_for_uniform(float* blend) {
  if (interp_recording()) begin_record();
  if (s_interpMode != DUVIRE_INTERP_BLEND || s_interpDraw == 0 || s_interpBlend >= 1) return nullptr;
  const InterpMatrices* const matrices = earlier_matrices();
  if (matrices) *blend = s_interpBlend;
  return matrices;
}

void interp_end_picture() {
  if (!interp_recording()) return;
  DuvireInterpInfo info = s_interpBuilding.finish(s_interpCurrent);
  std::swap(s_interpPrevious, s_interpCurrent);
  std::swap(s_interpCurrent, s_interpBuilding);
  begin_pass();

  const std::lock_guard lock(s_interpInfoMutex);
  info.pictures = s_interpInfo.pictures + 1;
  s_interpInfo = info;
}

} // namespace duvire::gx

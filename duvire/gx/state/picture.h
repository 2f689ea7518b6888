// The matrices of one picture's draws, and how they are matched to those of the picture before.
#pragma once

#include <cstdint>
#include <vector>

#include <absl/container/flat_hash_map.h>

#include "duvire/gx/state/interpolation.h"

namespace duvire::gx {

// There is one record for each uniform block, which several draws may share.
struct InterpRecord {
  std::uint64_t id = 0;        // of the first draw
  std::uint64_t chainedId = 0; // of all draws
  std::uint64_t looseId = 0;   // of all draws, without where their arrays lie
  std::uint64_t key = 0;       // `chainedId` with the number of its occurrence
  std::uint64_t looseKey = 0;
  std::uint16_t matrixBits = 0; // the position matrices in use
  std::uint8_t primaryMtx = 0;
  bool perspective = false;
  bool direct = false; // all draws had their positions in the stream
  bool noId = true;    // some draw had no id
  bool interpolate = false;
  bool primaryMatched = false;
  std::int32_t prevIndex = -1;
  Mat3x4 delta{}; // how the primary matrix has changed since the picture before
  InterpMatrices matrices;

  // Whether the projection and the position matrices in use are these, byte for byte.
  bool has_matrices(const Mat4x4& proj, const std::array<PnMtx, 10>& mtx) const;
};

struct InterpPicture {
  // The records that share an id.
  struct InterpKind {
    std::uint32_t count = 0;
    std::uint64_t firstHash = 0;
    bool allSame = true; // in their matrices
  };
  using Index = absl::flat_hash_map<std::uint64_t, std::int32_t>;
  using Kinds = absl::flat_hash_map<std::uint64_t, InterpKind>;

  std::vector<InterpRecord> records;
  Index by_id, by_chained_id, by_loose_id; // under `occurrence_key`
  Kinds chained_kinds, loose_kinds;

  void clear();
  // Indexes the records and decides which of them to blend. `pictures`, `pending` and `slipped` are left 0.
  DuvireInterpInfo finish(const InterpPicture& before);
  // Returns null if the picture has no such record.
  const InterpRecord* find(std::uint64_t id, std::uint32_t occurrence) const;
};

} // namespace duvire::gx

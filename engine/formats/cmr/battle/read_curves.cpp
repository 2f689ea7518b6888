// Reads the curves of a battle-game file, and the lists in which nodes and material layers keep them.
#include "base/text.h"
#include "engine/formats/cmr/battle/internal.h"

#include <algorithm>
#include <cmath>

namespace cmr::sdr {
namespace {

// Entries of both kinds lie back to back in the file, so these sizes are also the steps from one
// to the next.
constexpr std::uint64_t kCurveSize = 16;
constexpr std::uint64_t kKeySize = 12;

// These fields are in an entry of either list; only those of materials have a length.
constexpr std::uint64_t kCurveCount = 2, kCurves = 4, kLength = 8, kNextEntry = 12;

// How a curve stores its numbers. Kinds 1 to 4 and those above 8 have no reader here, and
// `read_curve` turns them away before `read_value` could take them for signed shorts.
enum NumberKind : std::uint8_t { kFloat = 0, kByte = 5, kSignedByte = 6, kShort = 7, kSignedShort = 8 };

// The block that a curve points to. Value and key counts are 16 bits wide, so neither list can
// exceed 65535 entries.
struct DataHeader {
  std::uint32_t values = 0;
  std::uint32_t tangents = 0;
  std::uint16_t value_count = 0;
  std::uint32_t keys = 0;
  std::uint16_t key_count = 0;
  std::uint8_t rate = 0;

  // The rate is the low byte of a 16-bit field, which is the byte at `at` + 23. A key offset of 0
  // means that the curve has no keys.
  static DataHeader read(const CheckedBigEndian& in, std::uint64_t at) {
    return {.values = in.u32(at),
            .tangents = in.u32(at + 4),
            .value_count = in.u16(at + 8),
            .keys = in.u32(at + 16),
            .key_count = in.u16(at + 20),
            .rate = static_cast<std::uint8_t>(in.u16(at + 22))};
  }
};

// Integers are fixed-point numbers: with a `unit` of 256, the short 384 becomes 1.5. Floats ignore
// `unit`. The last line takes whatever kind is left, so the caller must have checked the kind
// first.
double read_value(const CheckedBigEndian& in, std::uint64_t values, std::uint64_t i, std::uint8_t kind, double unit) {
  if (kind == kFloat) return in.f32(values + 4 * i);
  if (kind == kByte) return in.u8(values + i) / unit;
  if (kind == kSignedByte) return in.i8(values + i) / unit;
  if (kind == kShort) return in.u16(values + 2 * i) / unit;
  return in.i16(values + 2 * i) / unit;
}

// The tangents have no count of their own: the keys say how many there must be.
void read_keys(Reading& file, const DataHeader& header, Curve& curve) {
  const CheckedBigEndian& in = file.in;
  std::uint32_t last_tangent = 0;
  // Besides its own time, each key gets the latest time so far. Times of 0, 2, 1 give 0, 2, 2, so
  // `latest` doesn't fall even where the file's keys are out of order.
  for (std::uint64_t at = header.keys; curve.keys.size() < header.key_count; at += kKeySize) {
    const double time = in.f32(at + 8);
    const double latest = curve.keys.empty() ? time : std::max(curve.keys.back().latest, time);
    const Curve::Key& key =
        file.allowance.append(curve.keys, {in.u16(at), in.u16(at + 2), in.u16(at + 4), in.u16(at + 6), time, latest});
    // The tangent list must reach the highest index in use. Indices 0, 4 and 2 call for five
    // tangents, 0 to 4.
    last_tangent = std::max({last_tangent, key.in_tangent, key.out_tangent});
  }
  if (header.tangents == 0) return;
  for (std::uint64_t i = 0; i <= last_tangent; ++i)
    file.allowance.append(curve.tangents, in.f32(header.tangents + 4 * i));
}

Curve read_curve(Reading& file, std::uint64_t at) {
  Curve curve{.target = file.in.u8(at + 1), .component = file.in.u8(at + 2)};
  const std::uint8_t kind = file.in.u8(at + 6);
  const double unit = std::ldexp(1.0, file.in.u8(at + 7));
  const DataHeader header = DataHeader::read(file.in, file.in.u32(at + 8));
  // The target and component are already set, so an unreadable curve still keeps its place,
  // without values or keys.
  if (kind != kFloat && (kind < kByte || kind > kSignedShort)) {
    file.note(base::Fmt("curve number kind %d not read (taken as constant 0)", kind));
    return curve;
  }

  for (std::uint64_t i = 0; i < header.value_count; ++i) {
    file.allowance.append(curve.values, read_value(file.in, header.values, i, kind, unit));
  }
  // The two cases exclude each other: keys bring their own times, while values without keys are
  // evenly spaced and need a rate. A stored rate of 0 stands for 30.
  curve.has_keys = header.keys != 0;
  if (curve.has_keys) {
    read_keys(file, header, curve);
  } else {
    curve.rate = header.rate == 0 ? 30 : header.rate;
  }
  return curve;
}

// A later entry for the same action replaces an earlier one.
void read_entry(Reading& file, std::uint64_t entry, OrderedMap& anims) {
  // Drawn for each entry, even when its action is already in the map, so a list that leads back to
  // itself keeps using up the allowance.
  file.allowance.draw(sizeof(OrderedMap::value_type));
  const int action = file.in.u16(entry);
  const std::size_t count = file.in.u16(entry + kCurveCount);
  std::vector<Curve> curves;
  for (std::uint64_t at = file.in.u32(entry + kCurves); curves.size() < count; at += kCurveSize) {
    file.allowance.append(curves, read_curve(file, at));
  }
  anims[action] = std::move(curves);
}

// The field that names a layer's list also holds other things, so its entries must look right.
bool fits_an_action(const Reading& file, std::uint64_t entry) {
  constexpr int kMostCurves = 16;
  const std::size_t action = file.in.u16(entry);
  const int count = file.in.u16(entry + kCurveCount);
  const double length = file.in.f32(entry + kLength);
  const std::vector<Action>& actions = file.model.actions;
  // The length test is negated so that a NaN passes it. Otherwise 0.51 fits an action of 0.5
  // seconds and 0.53 doesn't. The index is checked first, as `actions[action]` needs it in range.
  return action < actions.size() && !(std::abs(length - actions[action].length) > 0.02) && count <= kMostCurves;
}

} // namespace

OrderedMap read_node_anims(Reading& file, std::uint64_t first_entry) {
  OrderedMap anims;
  for (std::uint64_t at = first_entry; at != 0; at = file.in.u32(at + kNextEntry)) read_entry(file, at, anims);
  return anims;
}

// Gives the curves only if the whole chain fits. The file's actions must have been read before,
// since `fits_an_action` compares against them.
OrderedMap read_layer_anims(Reading& file, std::uint64_t list, int material, int layer) {
  if (list == 0 || file.in.u8(list) != 0) return {};
  // The marker is read only once the file is known to hold both of its bytes.
  if (!file.in.holds(list + 2, 2) || file.in.u16(list + 2) != 0xFFFF) return {};

  OrderedMap anims;
  for (std::uint64_t at = list + 8; at != 0; at = file.in.u32(at + kNextEntry)) {
    if (fits_an_action(file, at)) {
      read_entry(file, at, anims);
      continue;
    }
    // One bad entry discards those read before it. A chain that fails at its first entry is taken
    // for something else and dropped without a note.
    if (!anims.empty()) {
      file.note(
          base::Fmt("material %d layer %d: animation blocks that do not fit the actions: not read", material, layer));
    }
    return {};
  }
  return anims;
}

} // namespace cmr::sdr

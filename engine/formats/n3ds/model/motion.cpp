/*
 * Reads a motion into keys for bones and texture coordinates and into on-off bits for each frame,
 * and gives a channel's value at a frame between keys. `parse_motion` takes the length from the
 * first section before it reads the others, because the width of key frames and the number of bits
 * depend on it. The other sections are reached by their offsets, so their order in the data is
 * free. `herp` later works on the finished keys alone.
 */
#include "engine/formats/n3ds/model/motion.h"

#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/model/reader.h"

#include <map>

namespace n3ds {
namespace {

enum SectionKind : std::uint32_t { kBones = 1, kTextureCoordinates = 3, kFrameBits = 6 };
// Another kind, such as 0, means a channel without keys, for which `herp` returns false.
enum KeyKind : std::uint32_t { kConstant = 3, kPacked = 4, kFloats = 5 };

struct Section {
  std::uint32_t kind;
  std::uint32_t length;
  std::uint32_t offset;
};

KqKeys read_keys(R& in, std::uint32_t kind, int frames) {
  if (kind == kConstant) return {{0, in.f32(), 0}};
  if (kind != kPacked && kind != kFloats) return {};
  const std::uint32_t count = in.u32();
  in.need(count);
  in.draw(count * sizeof(KqKey));
  KqKeys keys(count);
  // All frame numbers come first, in one byte each if the motion has fewer than 256 frames, and
  // the values follow from the next multiple of four. Reading frame and value in pairs would mix
  // them up.
  for (KqKey& key : keys) key.frame = frames < 256 ? in.u8() : in.u16();
  in.align(4);
  if (kind == kFloats) {
    for (KqKey& key : keys) key = {key.frame, in.f32(), in.f32()};
    return keys;
  }
  const auto [value_scale, value_offset, slope_scale, slope_offset] = in.floats<4>();
  for (KqKey& key : keys) {
    // The 16 bits span the range from offset to offset plus scale: with scale 2 and offset -1, 0
    // gives -1 and 65535 gives 1.
    key.value = in.u16() / 65535.0 * value_scale + value_offset;
    key.slope = in.u16() / 65535.0 * slope_scale + slope_offset;
  }
  return keys;
}

// Returns the flag word, which has three bits for each channel's kind of keys.
template <std::size_t kCount>
std::uint32_t read_channels(R& in, int frames, std::array<KqKeys, kCount>& channels) {
  in.draw(sizeof(channels));
  const std::uint32_t flags = in.u32();
  in.skip(4);
  // Channel 2 has bits 6 to 8, so flags of 0x100 give it kind 4, packed keys. Each channel is
  // assigned, so nothing stays of an earlier subject with the same name.
  for (std::size_t c = 0; c < kCount; ++c) channels[c] = read_keys(in, flags >> 3 * c & 7, frames);
  return flags;
}

struct Subject {
  std::string name;
  std::uint32_t units = 0;
};

// Gives the bones, materials or meshes that a section is about. Leaves the reader at the section's data.
std::vector<Subject> read_subjects(R& in, const Section& section) {
  in.position = section.offset;
  const auto count = static_cast<std::size_t>(std::max(in.i32(), 0));
  const std::uint32_t length = in.u32();
  in.need(count);
  in.draw(count * sizeof(Subject));
  std::vector<Subject> subjects(count);
  if (section.kind == kTextureCoordinates) {
    for (Subject& subject : subjects) subject.units = in.u32();
  }
  // The length counts from behind the units and covers the names, so this must come after the
  // units are read. Jumping there also passes what may follow the last name.
  const std::uint64_t data = in.position + length;
  for (Subject& subject : subjects) subject.name = in.name();
  in.position = data;
  return subjects;
}

// Where each name stands in a list.
using Places = std::map<std::string, std::size_t>;

// A name that comes again gets its earlier entry.
template <typename Entry>
Entry& entry_for(const std::string& name, std::vector<Entry>& list, Places& places) {
  // Places are indices, since entries move when the list grows. For the same reason the returned
  // reference holds only until the next new entry, and a `Places` must serve one list alone.
  const auto [place, is_new] = places.try_emplace(name, list.size());
  return is_new ? list.emplace_back() : list[place->second];
}

void read_bones(R& in, const Section& section, KqMotion& motion, Places& places) {
  for (const Subject& subject : read_subjects(in, section)) {
    KqMotionBone& bone = entry_for(subject.name, motion.bones, places);
    bone.name = subject.name;
    // Bit 31 belongs to no channel's kind; `axis` is true when it is clear.
    bone.axis = read_channels(in, motion.frames, bone.channels) >> 31 == 0;
  }
}

void read_materials(R& in, const Section& section, KqMotion& motion) {
  for (const Subject& subject : read_subjects(in, section)) {
    for (std::uint32_t i = 0; i < subject.units; ++i) {
      in.draw(subject.name.size());
      // Each unit gets an entry with the number read from the data. Unlike bones, entries with the
      // same name are not merged.
      motion.materials.push_back({subject.name, in.u32()});
      read_channels(in, motion.frames, motion.materials.back().channels);
    }
  }
}

void read_frame_bits(R& in, const Section& section, KqMotion& motion, Places& places) {
  // Frame 0 and the last frame both have a bit: 30 frames give 31 bits in four bytes. The lowest
  // bit comes first, so frame 10 is bit 2 of byte 1.
  const auto count = static_cast<std::size_t>(std::max(motion.frames + 1, 0));
  for (const Subject& subject : read_subjects(in, section)) {
    in.draw(count);
    const base::ByteView bytes = count == 0 ? base::ByteView() : in.bytes((count + 7) / 8);
    std::vector<bool> bits(count);
    for (std::size_t i = 0; i < count; ++i) bits[i] = (bytes[i / 8] >> i % 8 & 1) != 0;
    entry_for(subject.name, motion.frame_bits, places) = {subject.name, std::move(bits)};
  }
}

// A cubic curve through both keys. Slopes are per frame, hence the factor `span`: from 0 at frame
// 0 to 10 at frame 10, with no slopes, frame 5 gives 5; a slope of 1 at the first key adds 1.25.
// Regrouping the sums can change the last bits of the result.
double hermite(const KqKey& from, const KqKey& to, double frame) {
  const double span = to.frame - from.frame;
  const double t = (frame - from.frame) / span, t2 = t * t, t3 = t * t2;
  const double h1 = ((t3 - (t2 + t2)) + t) * from.slope;
  const double h00 = ((t3 + t3) - t2 * 3) + 1, h01 = t2 * 3 - (t3 + t3);
  return ((t3 - t2) * to.slope) * span + ((h1 * span + h00 * from.value) + h01 * to.value);
}

} // namespace

bool parse_motion(base::ByteView piece, KqMotion& motion) {
  constexpr std::uint32_t kMostSections = 16;
  if (piece.size() < 16) return false;
  R in(piece);
  in.skip(4);
  const std::uint32_t count = in.u32();
  // The limit is tested first, so the product stays small. Up to here a refusal returns false and
  // leaves `motion` as it was; later failures throw and may leave it half filled.
  if (count > kMostSections || !in.holds(12 * count)) return false;
  std::vector<Section> sections;
  while (sections.size() < count) sections.push_back({in.u32(), in.u32(), in.u32()});

  in.position = cmr::list_at(sections, 0).offset;
  // The first section is read as this header whatever its kind. The assignment also clears what
  // `motion` held before.
  motion = {.frames = in.i32(), .flag = (in.u16() & 1) != 0};
  if (motion.frames > kMostFrames) throw Fail("motion with too many frames");
  Places bones, meshes;
  for (const Section& section : std::span(sections).subspan(1)) {
    if (section.kind == kBones) read_bones(in, section, motion, bones);
    if (section.kind == kTextureCoordinates) read_materials(in, section, motion);
    if (section.kind == kFrameBits) read_frame_bits(in, section, motion, meshes);
  }
  return true;
}

bool herp(const KqKeys& keys, double frame, double* value) {
  // Without keys `*value` is left alone, so the caller's default stands. Outside the keys the
  // nearest end value holds.
  if (keys.empty()) return false;
  if (keys.size() == 1 || frame <= keys.front().frame) {
    *value = keys.front().value;
  } else if (frame >= keys.back().frame) {
    *value = keys.back().value;
  } else {
    // The search is our own, because the keys of a damaged file may be out of order.
    std::size_t low = 0, high = keys.size() - 1;
    // For keys at 0, 10, 20 and 30, frame 12 first moves `low` to 10, then `high` to 20. The gap
    // shrinks whatever the frames are, so the loop ends even for keys out of order.
    while (high - low > 1) {
      const std::size_t middle = (low + high) / 2;
      (keys[middle].frame <= frame ? low : high) = middle;
    }
    *value = hermite(keys[low], keys[high], frame);
  }
  return true;
}

} // namespace n3ds

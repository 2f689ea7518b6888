/*
 * Picks out the vertices that move with a model's head. The head bone is chosen by ranking bone
 * names, the bone set grows from it down the skeleton, and each vertex is then tested by how much
 * of its weight falls on that set. Bones go by their place in the skeleton throughout, so the
 * palettes of the submeshes have to lead to the same numbers.
 */
#include "engine/formats/n3ds/faces/head_points.h"

#include "base/text.h"
#include "engine/formats/cmr/numbers/arithmetic.h"

#include <algorithm>
#include <string_view>

namespace n3ds {
namespace {

bool has(std::string_view text, std::string_view word) { return text.find(word) != std::string_view::npos; }

// "lfin" and "fin.l" have one; "finger" and "fin_r" don't.
bool has_fin(std::string_view name) {
  constexpr std::string_view kFin = "fin";
  // An early "fin" that fails doesn't settle it: in "finger_fin" the first is followed by "g", the
  // second ends the name and counts.
  for (std::size_t at = name.find(kFin); at != std::string_view::npos; at = name.find(kFin, at + 1)) {
    const char next = at + kFin.size() < name.size() ? name[at + kFin.size()] : ' ';
    if ((next < 'a' || next > 'z') && !base::IsDigit(next) && next != '_') return true;
  }
  return false;
}

// Takes a name in small letters.
bool thin_name(std::string_view name) {
  static constexpr std::string_view kWords[] = {
      "ear",   "feeler",   "horn",  "hair",  "antenn", "crest", "flame", "fire", "leaf",   "petal",
      "plume", "tentacle", "whisk", "tail",  "wing",   "spike", "mane",  "tuft", "ribbon", "bud",
      "hat",   "cap",      "hood",  "smoke", "ember",  "beard", "tusk",  "stem", "vine",   "branch"};
  // A word counts anywhere in the name, so "ear" also matches "lear01". "fin" has a test of its
  // own because "finger" begins with it.
  return std::ranges::any_of(kWords, [&](std::string_view word) { return has(name, word); }) || has_fin(name);
}

// The likenesses stand in the order of preference.
enum class Likeness { kHead, kBeginsWithHead, kHasHead, kNeck, kNone };

Likeness likeness_of(std::string_view name) {
  if (name == "head") return Likeness::kHead;
  // This has to come before the tests for "head", or "headtail" would pass as a name that begins
  // with "head".
  if (has(name, "tail") || has(name, "headband")) return Likeness::kNone;
  if (name.starts_with("head")) return Likeness::kBeginsWithHead;
  if (has(name, "head")) return Likeness::kHasHead;
  return name.starts_with("neck") ? Likeness::kNeck : Likeness::kNone;
}

// A slot that the palette lacks stands for the first bone.
bool slot_is_on(const KqSub& sub, double slot, const std::set<std::size_t>& bones) {
  // A negative slot becomes a huge unsigned number here, so it too falls outside the palette and
  // gives bone 0.
  const auto place = static_cast<std::size_t>(cmr::saturated<int>(slot));
  return bones.contains(place < sub.palette.size() ? static_cast<std::size_t>(sub.palette[place]) : 0);
}

bool vertex_is_on(const KqSub& sub, int vertex, const std::set<std::size_t>& bones) {
  // Without slots the whole submesh hangs on slot 0. With slots but no weights, no vertex of it
  // counts.
  if (!sub.verts.has("bidx")) return slot_is_on(sub, 0, bones);
  if (!sub.verts.has("bw")) return false;
  const Arr& slots = sub.verts.get("bidx");
  const Arr& weights = sub.verts.get("bw");
  double on_bones = 0, total = 0;
  for (int column = 0; column < std::min(slots.cols, weights.cols); ++column) {
    const double weight = weights.row(vertex)[column];
    if (slot_is_on(sub, slots.row(vertex)[column], bones)) on_bones += weight;
    total += weight;
  }
  // Weights needn't add up to 1: 2 of a total of 4 is enough. The tiny floor keeps out a vertex
  // with no weight at all, as 0 is less than 0.5 * 1e-9.
  return on_bones >= 0.5 * std::max(1e-9, total);
}

} // namespace

std::optional<std::size_t> head_bone(const Skeleton& skeleton) {
  std::optional<std::size_t> found;
  Likeness best = Likeness::kNone;
  for (std::size_t bone = 0; bone < skeleton.count; ++bone) {
    const Likeness likeness = likeness_of(base::AsciiLower(skeleton.names[bone]));
    // Only a strictly better likeness replaces the bone found, so the first of equals stays, and a
    // bone of kNone is never taken.
    if (likeness >= best) continue;
    best = likeness;
    found = bone;
  }
  return found;
}

std::set<std::size_t> subtree(const Skeleton& skeleton, std::size_t root, bool stop) {
  std::set<std::size_t> bones = {root};
  // One pass is enough only because a parent comes before its children in this order. A thin bone
  // left out of the set also keeps out its children, whose parent is then not found. The root
  // itself isn't tested by name.
  for (const std::size_t bone : dfs_order(skeleton)) {
    const int parent = skeleton.parents[bone];
    if (parent < 0 || !bones.contains(static_cast<std::size_t>(parent))) continue;
    if (!stop || !thin_name(base::AsciiLower(skeleton.names[bone]))) bones.insert(bone);
  }
  return bones;
}

std::vector<Vec3> head_points(const KqModel& model, const std::set<std::size_t>& bones) {
  std::vector<Vec3> points;
  for (const KqMesh& mesh : model.meshes) {
    for (const KqSub& sub : mesh.subs) {
      if (!sub.verts.has("pos")) continue;
      const Arr& positions = sub.verts.get("pos");
      for (int vertex = 0; vertex < positions.rows; ++vertex) {
        if (vertex_is_on(sub, vertex, bones)) points.push_back(positions.vec3(vertex));
      }
    }
  }
  return points;
}

} // namespace n3ds

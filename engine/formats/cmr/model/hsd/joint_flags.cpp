// Works out the flag words that tell the game what each joint does and in which passes it has something to draw.
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_write.h"

#include <set>

namespace cmr {
namespace {

constexpr std::uint32_t kHasEnvelopes = 0x4;
constexpr std::uint32_t kPlainScaling = 0x8;
constexpr std::uint32_t kLit = 0x80;
constexpr std::uint32_t kDrawsOpaque = 0x40000, kDrawsSeeThrough = 0x80000, kDrawsCutOut = 0x100000;
constexpr std::uint32_t kDraws = kDrawsOpaque | kDrawsSeeThrough | kDrawsCutOut;
// The same three bits, so much further up, say that a joint below this one draws in the pass.
constexpr int kBelowShift = 10;

std::set<int> skin_joints(const Model& model) {
  std::set<int> joints;
  for (const Mesh& mesh : model.meshes) {
    for (const Vertex& vertex : mesh.vertices) {
      if (mesh.rigid || !vertex.weights) continue;
      for (const auto& [joint, weight] : *vertex.weights) joints.insert(joint);
    }
  }
  return joints;
}

std::uint32_t passes_of(const Model& model, const Mesh& mesh) {
  if (!mesh.material) return kDrawsOpaque;
  const std::string& pass = list_at(model.materials, *mesh.material).pass;
  return pass == kCutOut ? kDrawsCutOut : pass == kSeeThrough ? kDrawsCutOut | kDrawsSeeThrough : kDrawsOpaque;
}

} // namespace

std::vector<std::uint32_t> hsd_joint_flags(const Model& model) {
  const std::set<int> skinning = skin_joints(model);
  std::vector<std::uint32_t> words;
  for (const Joint& joint : model.joints) {
    const auto index = static_cast<int>(words.size());
    const bool skins = skinning.contains(index) || joint.inverse_bind;
    const std::uint32_t role = index == model.skeleton_root ? kJointSkeletonRoot : skins ? kJointSkins : 0;
    words.push_back(role | (joint.hidden ? kJointHidden : 0) | kPlainScaling | joint.extra_flags);
  }
  for (const Mesh& mesh : model.meshes) {
    list_at(words, mesh.joint) |= passes_of(model, mesh) | kLit | (mesh.rigid ? 0 : kHasEnvelopes);
  }
  for (std::size_t i = words.size(); i-- > 0;) {
    const int parent = model.joints[i].parent;
    if (parent >= 0) list_at(words, parent) |= (words[i] | words[i] << kBelowShift) & kDraws << kBelowShift;
  }
  return words;
}

} // namespace cmr

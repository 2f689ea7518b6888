// Makes the meshes of the new model, one for each part of a battle-game mesh, and the joints' inverse binds.
#include "base/text.h"
#include "engine/formats/cmr/convert/pass.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/fitting/weights.h"
#include "engine/formats/cmr/support/model_work.h"

#include <algorithm>
#include <tuple>

namespace cmr {
namespace {

constexpr std::uint64_t kStepsPerCorner = 200, kStepsPerWeight = 4;

const auto& item_at(const auto& list, int index) {
  if (index < 0) fail("TypeError: list indices must be integers or slices, not NoneType");
  return list_at(list, index);
}

// The game draws shadows itself.
bool is_plain_shadow(const sdr::Sdr& sdr, const sdr::Node& node) {
  // The name alone isn't enough: a single textured part keeps the mesh. The case of the letters
  // doesn't matter.
  if (base::AsciiLower(node.name).find("shadow") == std::string::npos) return false;
  const auto is_textured = [&](const sdr::Part& part) { return item_at(sdr.materials, part.material).texture >= 0; };
  return std::ranges::count_if(node.mesh.parts, is_textured) == 0;
}

std::optional<Vec2> uv_at(const sdr::Mesh& mesh, std::size_t list, int index) {
  // A missing list or an index outside it means that the corner has no coordinates, not that the
  // file is broken; a missing position is an error.
  if (list >= mesh.uvs.size() || index < 0 || std::cmp_greater_equal(index, mesh.uvs[list].size())) return std::nullopt;
  return list_at(mesh.uvs[list], index);
}

Weights joint_weights(const Pass& pass, const sdr::Node& node, int vert) {
  const Weights& listed = list_at(node.mesh.weights, vert);
  count_work(kStepsPerWeight * listed.size());
  Weights weights =
      quantise_weights(listed.empty() ? Weights{{node.number, 1.0}} : listed, pass.options.weight_step, kMostWeights);
  // The weights name nodes by their numbers. Each number is turned into the node's index and that
  // into a joint of the new model; an unknown number ends the conversion.
  for (auto& [influence, weight] : weights) {
    const auto found = pass.sdr.by_number.find(influence);
    if (found == pass.sdr.by_number.end()) fail("KeyError");
    influence = list_at(pass.joint_of_node, found->second);
  }
  return weights;
}

Vertex vertex_of(const Pass& pass, const sdr::Node& node, const sdr::Corner& corner) {
  const sdr::Mesh& mesh = node.mesh;
  Vertex vertex{.position = item_at(mesh.verts, corner.position).position,
                .normal = list_at(mesh.verts, corner.normal < 0 ? corner.position : corner.normal).normal,
                .uv = uv_at(mesh, 0, corner.uv0)};
  // Further coordinates are looked up only when the first are there.
  vertex.has_extra_uvs = vertex.uv && mesh.uvs.size() >= 2;
  if (vertex.has_extra_uvs) vertex.extra_uvs = {uv_at(mesh, 1, corner.uv1), uv_at(mesh, 2, corner.uv2)};
  // Rigid meshes get no weights at all, and bind_joints relies on skinned ones having them.
  if (mesh.skinned) vertex.weights = joint_weights(pass, node, corner.position);
  return vertex;
}

// Gives equal vertices of one mesh one index.
class VertexIndex {
public:
  explicit VertexIndex(std::vector<Vertex>& vertices) : vertices_(vertices), known_(Before{vertices}) {}

  int index_of(Vertex vertex) {
    // The set holds only indices and compares through the list, so a vertex must be in the list
    // before it can be looked up. If the list holds A and B and A comes again, it is added as 2,
    // found equal to 0, removed, and 0 is returned.
    const Vertex& added = vertices_.emplace_back(std::move(vertex));
    const std::size_t last = vertices_.size() - 1;
    // NaN isn't equal even to itself and would upset the order of the set, so such a vertex stays
    // out of it and always gets an index of its own.
    const bool has_nan = added != added;
    const std::size_t index = has_nan ? last : *known_.insert(last).first;
    if (index != last) vertices_.pop_back();
    return static_cast<int>(index);
  }

private:
  struct Before {
    // has_extra_uvs can be left out, because within one mesh it follows from `uv`.
    static auto key(const Vertex& v) { return std::tie(v.position, v.normal, v.uv, v.weights, v.extra_uvs); }
    bool operator()(std::size_t a, std::size_t b) const { return key(vertices[a]) < key(vertices[b]); }

    const std::vector<Vertex>& vertices;
  };

  std::vector<Vertex>& vertices_;
  std::set<std::size_t, Before> known_;
};

// Leaves out the node's name: a file can give thousands of parts to one node, whose name may be long.
Mesh mesh_of(const Pass& pass, std::size_t node_index, const sdr::Part& part) {
  const sdr::Node& node = pass.sdr.nodes[node_index];
  Mesh mesh{.joint = node.mesh.skinned ? map_at(pass.mesh_joint_of_node, node_index) : pass.joint_of_node[node_index],
            .rigid = !node.mesh.skinned};
  if (part.material >= 0) mesh.material = part.material;

  // A negative determinant means that the node's matrix mirrors the mesh, which would turn its
  // faces inside out. Swapping two corners turns them back: 0, 1, 2 becomes 0, 2, 1.
  const bool mirrored = det3(linear_part(pass.rest_world[node_index])) < 0;
  count_work(kStepsPerCorner * 3 * part.tris.size());
  VertexIndex vertices(mesh.vertices);
  for (const sdr::Tri& tri : part.tris) {
    const int a = vertices.index_of(vertex_of(pass, node, tri.corners[0]));
    const int b = vertices.index_of(vertex_of(pass, node, tri.corners[1]));
    const int c = vertices.index_of(vertex_of(pass, node, tri.corners[2]));
    // Equal vertices share an index, so a triangle with two equal corners has no area and is
    // dropped.
    if (a != b && b != c && a != c) mesh.triangles.push_back(mirrored ? Triangle{a, c, b} : Triangle{a, b, c});
  }
  return mesh;
}

void report_parts(const Pass& pass, int left_out) {
  std::map<std::string, int> class_count;
  for (const Mesh& mesh : pass.model.meshes) {
    if (mesh.material) ++class_count[list_at(pass.model.materials, *mesh.material).pass];
  }
  if (left_out != 0) pass.log(sf("INFO: %d touch box(es) (col_ meshes) left out", left_out));
  if (const auto count = static_cast<int>(pass.reflection_materials.size())) {
    pass.log(sf("INFO: %d reflection-mapped material(s) (texture on a mesh without coordinates)", count));
  }
  if (const int count = class_count[kCutOut]) pass.log(sf("INFO: %d cut-out mesh part(s)", count));
  if (const int count = class_count[kSeeThrough]) pass.log(sf("INFO: %d see-through (blended) mesh part(s)", count));
}

// Every joint that pulls on a vertex needs an inverse bind, but only the battle game's joints bring one.
void bind_joints(Pass& pass, const Mat34& top_inverse) {
  // Every node's joint is set afresh, also to nothing, so a second run doesn't keep the binds that
  // the loop below made up in the first.
  for (std::size_t i = 0; i < pass.sdr.nodes.size(); ++i) {
    const sdr::Node& node = pass.sdr.nodes[i];
    list_at(pass.model.joints, pass.joint_of_node[i]).inverse_bind =
        node.has_bind ? std::optional(node.inverse_bind) : std::nullopt;
  }
  for (const Mesh& mesh : pass.model.meshes) {
    if (mesh.rigid) continue;
    for (const Vertex& vertex : mesh.vertices) {
      for (const auto& [joint, weight] : *vertex.weights) {
        std::optional<Mat34>& inverse_bind = list_at(pass.model.joints, joint).inverse_bind;
        // The first vertex that needs the bind fills it in, so the note appears once for each
        // joint.
        if (inverse_bind) continue;
        pass.log("NOTE: skin weight on a node that is not a joint: bound where it stands");
        // The bind undoes the joint's matrix relative to the top joint, which is why the inverse
        // of the top one comes first.
        inverse_bind = mat_inv(mat_mul(top_inverse, list_at(pass.model_world, joint)));
      }
    }
  }
}

} // namespace

void build_meshes(Pass& pass) {
  const Mat34 top_inverse = mat_inv(pass.model_world[kTopJoint]);
  // redo_pass runs this stage again with another weight step, so the old meshes must go.
  pass.model.meshes.clear();
  int left_out = 0;
  std::set<Weights> weight_sets;
  for (std::size_t i = 0; i < pass.sdr.nodes.size(); ++i) {
    const sdr::Node& node = pass.sdr.nodes[i];
    if (!node.has_mesh) continue;
    if (!node.has_drawn_mesh() || is_plain_shadow(pass.sdr, node)) {
      ++left_out;
      continue;
    }
    for (const sdr::Part& part : node.mesh.parts) {
      Mesh mesh = mesh_of(pass, i, part);
      // The weights are collected here because the mesh is moved away below.
      for (const Vertex& vertex : mesh.vertices) {
        if (vertex.weights) weight_sets.insert(*vertex.weights);
      }
      // A part can lose all its triangles in mesh_of, and then it gives no mesh.
      if (!mesh.triangles.empty()) pass.model.meshes.push_back(std::move(mesh));
    }
  }
  report_parts(pass, left_out);
  // This walks through the finished meshes, so it can't run before the loop has ended.
  bind_joints(pass, top_inverse);
  pass.log(sf("skin: %d different weight combinations at step %g", static_cast<int>(weight_sets.size()),
              pass.options.weight_step));
}

} // namespace cmr

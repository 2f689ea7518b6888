// A creature model of the battle game in memory: pictures, materials, a tree of nodes, and actions that move them.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/battle/curve.h"
#include "engine/formats/cmr/model/matrix.h"

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace cmr::sdr {

// An index of -1 means none throughout.

struct Texture {
  int width = 0;
  int height = 0;
  std::uint32_t code = 0;
  int format = -1; // the console's number for `code`
  std::uint32_t wrap_s = 0;
  std::uint32_t wrap_t = 0;
  base::Bytes data;
  std::uint32_t tlut_format = 0;
  std::uint32_t aux = 0;
  std::uint8_t aux_byte = 0;
};

struct Layer {
  int texture = -1;
  bool uses_uv = false;
  int uv_set = -1;
  std::array<double, 5> values{0, 0, 0, 1, 1}; // offset u and v, unknown, repeats u and v
  std::array<std::uint8_t, 24> raw{};
};

struct Material {
  std::string name;
  int texture = -1; // the first slot's texture, also without layers
  std::vector<Layer> layers;
  std::array<std::uint8_t, 8> extra{}; // ambient RGBA, diffuse RGBA
  std::array<std::uint8_t, 128> raw{}; // the record; zeros where the file ends first
  std::map<int, OrderedMap> anims;     // by the layer's place in `layers`
};

struct Action {
  std::string name;
  std::array<double, 2> marks{}; // in seconds; the second is the moment of the hit
  double length = 0;             // in seconds
};

struct Corner {
  int position = -1; // an index into `verts`, as is the normal's
  int normal = -1;
  int uv0 = -1; // indices into the three lists of `uvs`
  int uv1 = -1;
  int uv2 = -1;
};

struct Tri {
  std::array<Corner, 3> corners;
};

struct Part {
  int material = -1;
  std::vector<Tri> tris;
};

struct Mesh {
  struct Vert {
    Vec3 position{};
    Vec3 normal{};
  };

  std::vector<Vert> verts;
  bool skinned = false;
  std::vector<std::vector<std::pair<int, double>>> weights; // (node number, weight), for every vertex at least
  std::vector<std::vector<Vec2>> uvs;
  std::vector<Part> parts;
};

enum NodeKind : std::uint32_t { kPlainNode = 0, kJointNode = 2, kMeshNode = 3 };

struct Node {
  int parent = -1;
  std::uint32_t kind = kPlainNode;
  std::string name;
  int number = 0; // what skin weights call it
  std::uint32_t flags = 0;
  Vec3 translate{};
  Vec3 rotate{};
  Vec3 scale{1, 1, 1};
  bool has_matrix = false;
  Mat34 matrix{};
  std::uint32_t joint_flags = 0;
  Vec3 orient{};
  bool has_bind = false;
  Mat34 inverse_bind{};
  bool has_mesh = false;
  Mesh mesh;
  OrderedMap anims;

  // A touch box is a mesh that is never drawn.
  bool has_drawn_mesh() const { return has_mesh && !name.starts_with("col_"); }
};

struct Sdr {
  Sdr() = default;
  // Reads a whole file. Throws `std::runtime_error` when it is no such model, is damaged, or asks for far more memory
  // or work than its size explains. What can't be carried over goes into `notes`.
  explicit Sdr(base::ByteView file);

  std::vector<std::string> notes;
  std::vector<Texture> textures;
  std::vector<Material> materials;
  std::string name;
  std::vector<Action> actions;
  std::vector<Node> nodes;      // parents before their children
  std::map<int, int> by_number; // the last node of each number
};

} // namespace cmr::sdr

// A creature model of the handheld game: bones, materials and meshes.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/model/model.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace n3ds {

using cmr::Triangle;
using cmr::Vec2;
using cmr::Vec3;

// This bit of `KqBone::flags` says that the bone undoes its parent's scale.
inline constexpr std::uint32_t kBoneCompensatesScale = 1;

struct KqBone {
  std::string name;
  std::string parent;
  std::uint32_t flags = 0;
  Vec3 scale = {1, 1, 1};
  Vec3 rotation = {};
  Vec3 translation = {};
};

// One texture unit of a material.
struct KqCoord {
  std::string texture;
  std::uint32_t unit = 0; // 0 is the colour; 1 and 2 are further layers
  std::uint32_t mode = 0;
  Vec2 scale = {1, 1};
  Vec2 translation = {};
  double rotation = 0;
  std::array<std::uint32_t, 2> wrap = {}; // 0 and 1 clamp, 2 repeats, 3 mirrors
};

struct KqMaterial {
  std::string name;
  std::string shader;
  std::string third_name;
  std::string fourth_name;
  std::array<std::uint8_t, 48> params = {}; // twelve colours
  std::vector<KqCoord> coords;

  // Gives the first texture of a unit, or null when there is none.
  const KqCoord* coord_of(std::uint32_t unit) const;
};

enum AttrType : int { kSignedByte, kUnsignedByte, kSignedShort, kFloat };

struct KqAttr {
  std::string name;
  AttrType type = kFloat;
  int components = 1;
  double scale = 1;
};

// One attribute of all vertices, row by row.
struct Arr {
  int rows = 0;
  int cols = 0;
  std::vector<double> data;

  const double* row(int index) const { return data.data() + std::ptrdiff_t{index} * cols; }
  Vec3 vec3(int index) const { return {row(index)[0], row(index)[1], row(index)[2]}; }
};

struct KqVerts {
  // "pos", "nrm", "tan", "col", "uv0" to "uv2", "bidx", "bw", "x"; a constant one has "fixed_" before its name.
  std::map<std::string, Arr, std::less<>> attrs;
  int count = 0;

  bool has(std::string_view name) const { return attrs.contains(name); }
  // Throws `std::out_of_range` when the attribute is missing.
  const Arr& get(std::string_view name) const;
};

enum Primitive : std::uint32_t { kTriangleList, kTriangleStrip, kTriangleFan };

// What is drawn with one material.
struct KqSub {
  std::string name;         // the material's
  std::vector<int> palette; // the bones that "bidx" counts
  base::Bytes raw;
  std::vector<int> indices;
  std::vector<KqAttr> attrs; // in the order in which a vertex of `raw` has them
  std::vector<std::pair<std::string, std::array<double, 4>>> fixed;
  std::uint32_t stride = 0;
  std::uint32_t primitive = kTriangleList;
  KqVerts verts;
};

struct KqMesh {
  std::string name;
  std::vector<KqSub> subs;
};

struct KqModel {
  std::vector<KqBone> bones;
  std::vector<KqMaterial> materials;
  std::vector<KqMesh> meshes;
  std::vector<std::string> texture_names;
  std::array<double, 8> bounds = {};
};

// Throws for a damaged model. In the result every corner of a triangle is a vertex, "pos" and "nrm" have three columns
// or more, and "uv0" two.
KqModel parse_model(base::ByteView piece);

// Reads from the start of a whole "PC" package; gives no name when the model names no texture.
std::string model_first_texture(base::ByteView package);

KqVerts decode_verts(const KqSub& sub);
std::vector<Triangle> triangles(const KqSub& sub);

} // namespace n3ds

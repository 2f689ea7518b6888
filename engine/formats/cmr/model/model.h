// A creature model of the game in memory. Its parts name each other by their places in the model's lists.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/model/animation.h"
#include "engine/formats/cmr/model/matrix.h"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace cmr {

// The drawing passes.
inline constexpr char kOpaque[] = "opa";
inline constexpr char kCutOut[] = "texedge";
inline constexpr char kSeeThrough[] = "xlu";

// Bits of `Joint::flags`.
inline constexpr std::uint32_t kJointSkins = 0x1;
inline constexpr std::uint32_t kJointSkeletonRoot = 0x2;
inline constexpr std::uint32_t kJointHidden = 0x10;
inline constexpr std::uint32_t kJointParticle = 0x20;
inline constexpr std::uint32_t kJointSpline = 0x4000;

struct Joint {
  std::string name;
  int parent = -1;
  std::optional<std::uint32_t> flags; // without them the writer computes a word
  Vec3 rotation = {0, 0, 0};
  Vec3 scale = {1, 1, 1};
  Vec3 translation = {0, 0, 0};
  std::optional<Mat34> inverse_bind;
  bool hidden = false;
  std::uint32_t extra_flags = 0; // added to a computed word

  bool operator==(const Joint&) const = default;
};

// Each entry is a joint, and how much it pulls.
using Weights = std::vector<std::pair<int, double>>;

struct Vertex {
  Vec3 position = {};
  std::optional<Vec3> normal;
  std::optional<Vec2> uv;
  std::optional<std::vector<int>> colour; // red, green, blue, alpha; fewer when the file ended inside them
  std::optional<Weights> weights;
  bool has_extra_uvs = false;
  std::vector<std::optional<Vec2>> extra_uvs;

  bool operator==(const Vertex&) const = default;
};

using Triangle = std::array<int, 3>;

struct Mesh {
  std::string name;
  int joint = 0;
  std::optional<int> material;
  bool rigid = false; // its vertices have no weights
  std::vector<Vertex> vertices;
  std::vector<Triangle> triangles;
  std::optional<std::uint32_t> pobj_flags; // the flags of its first polygon object, as read

  bool operator==(const Mesh&) const = default;
};

// One layer of a material.
struct Texture {
  std::optional<int> image;
  std::optional<int> tlut;
  std::uint32_t texmap = 0;
  std::uint32_t coord_source = 4;
  Vec3 rotation = {0, 0, 0};
  Vec3 scale = {1, 1, 1};
  Vec3 translation = {0, 0, 0};
  std::uint32_t wrap_s = 1;
  std::uint32_t wrap_t = 1;
  int repeat_s = 1;
  int repeat_t = 1;
  std::uint32_t flags = 0x30010;
  double blending = 1;
  std::uint32_t mag_filter = 1;
  std::optional<base::Bytes> lod_block;
  std::optional<base::Bytes> tev_block;

  bool operator==(const Texture&) const = default;
};

struct Material {
  std::string name;
  std::string pass = kOpaque;
  std::uint32_t render_mode = 0x2015;
  std::vector<double> ambient = {128, 128, 128, 255};
  std::vector<double> diffuse = {255, 255, 255, 255};
  std::vector<double> specular = {255, 255, 255, 255};
  double alpha = 1;
  double shininess = 50;
  std::vector<Texture> textures;
  std::optional<base::Bytes> pixel_block;

  bool operator==(const Material&) const = default;
};

struct Image {
  int width = 0;
  int height = 0;
  int format = 0; // a `GxFormat`
  std::uint32_t mipmap = 0;
  double min_lod = 0;
  double max_lod = 0;
  base::Bytes data; // the pixels with their mip levels

  bool operator==(const Image&) const = default;
};

// A palette.
struct Tlut {
  int format = 0;
  std::uint32_t slot = 0;
  int count = 0;
  base::Bytes data;

  bool operator==(const Tlut&) const = default;
};

struct Model {
  std::vector<Joint> joints; // depth first: a parent stands before its children
  int skeleton_root = 0;
  std::vector<Mesh> meshes;
  std::vector<Material> materials;
  std::vector<Image> images;
  std::vector<Tlut> tluts;
  std::vector<Animation> animations;
  std::optional<std::vector<int>> box_words; // one for each animation
  std::vector<std::string> labels;           // the drawing pass of each image; empty when read

  // Gives every joint's world matrix at rest.
  std::vector<Mat34> world_static() const;

  bool operator==(const Model&) const = default;
};

// Gives every joint's world matrix at frame `t`, or at rest without an animation.
std::vector<Mat34> pose_at(const Model& model, const Animation* animation, double t);

} // namespace cmr

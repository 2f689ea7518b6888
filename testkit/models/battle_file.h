// Writes the records of a battle-game model file. Add a record after those that it points to.
#pragma once

#include "testkit/models/internal.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

namespace testkit::models {

struct Curve {
  enum Target : std::uint8_t { kTranslation, kRotation, kScale, kVisibility, kPictureOffset = 20 };
  enum Axis : std::uint8_t { kX = 1, kY, kZ };

  Target target;
  Axis axis;
  std::vector<double> values;
  double seconds = 1;     // the time over which linear keys spread the values
  std::uint8_t rate = 0;  // without keys, the number of values in a second
  bool in_256ths = false; // the values are stored in 16 bits, not as singles
};

// The curves by action.
using Curves = std::map<std::uint16_t, std::vector<Curve>>;

struct Layer {
  Offset texture = 0;
  Offset animation = 0;
};

// A skin whose first vertices follow one joint alone. The others follow two.
struct Skin {
  struct Shared {
    std::uint16_t first, second;
    std::uint16_t weight; // the share of the first joint, in 65535ths
  };
  struct Extra {
    std::uint16_t vertex, joint, weight;
  };

  std::uint16_t joint = 0;
  std::uint16_t alone = 0;
  std::vector<Shared> shared;
  std::vector<Extra> extra;
};

// A tube of rings with equally many points, quads between them, and a lid on the last.
struct Tube {
  Offset material = 0;
  std::uint16_t sides = 4;
  std::vector<Point> points;
  std::vector<Point> normals;
  bool has_uvs = true;
  bool has_lid = true;
  std::optional<Skin> skin;
};

struct Node {
  enum Kind : std::uint32_t { kPlain = 0, kJoint = 2, kMesh = 3 };

  Kind kind;
  std::string name;
  std::uint16_t number;
  Point translation = {};
  double turn = 0; // the angle about Z
  std::uint32_t joint_flags = 0;
  std::array<double, 12> inverse_bind = {};
  Offset mesh = 0;
  Curves curves;
  std::vector<Node> children;
};

class BattleFile {
public:
  BattleFile() { out_.Zeros(32); }

  Offset AddTexture(std::uint16_t width, std::uint16_t height, std::uint32_t code, base::ByteView data,
                    std::uint32_t palette_format = 0);
  // Lists a texture until the table is full.
  void RepeatTexture(Offset texture) { textures_.resize(0xFFFF, texture); }
  Offset AddLayerAnimation(std::uint16_t action, double seconds, const Curve& curve);
  Offset AddMaterial(std::string_view name, const std::vector<Layer>& layers);
  Offset AddMesh(const Tube& tube);
  Offset AddNode(const Node& node, Offset next = 0);

  void SetChild(Offset node, Offset child) { out_.Put(node + 36, child); }
  void SetSibling(Offset node, Offset sibling) { out_.Put(node + 40, sibling); }

  // Finishes the file. `first_seconds` replaces the length of the first action.
  base::Bytes Finish(std::string_view name, std::span<const Action> actions, double first_seconds, Offset root);

private:
  Offset Add(const Writer& record) { return Place(out_, record.bytes()); }
  Offset AddFloats(std::span<const double> values) { return Place(out_, Floats(values)); }
  Offset AddText(std::string_view text) { return Place(out_, Writer().Text(text).U8(0).bytes(), 1); }
  Offset AddList(const std::vector<Offset>& records);
  Offset AddCurves(const std::vector<Curve>& curves);
  Offset AddTracks(const Curves& curves);
  Offset AddSkin(const Skin& skin);
  Offset AddPart(const Tube& tube);

  Writer out_;
  std::vector<Offset> textures_;
  std::vector<Offset> materials_;
};

} // namespace testkit::models

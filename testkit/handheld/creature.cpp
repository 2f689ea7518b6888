#include "testkit/handheld/creature.h"

#include "base/text.h"
#include "testkit/handheld/containers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace testkit {
namespace {

using Writer = base::LittleEndianWriter;
using Commands = std::vector<std::pair<std::uint32_t, std::uint32_t>>; // pairs of registers and values

std::uint32_t Word(auto number) { return static_cast<std::uint32_t>(number); }

Writer& Name(Writer& out, std::string_view name) { return out.U8(static_cast<std::uint8_t>(name.size())).Text(name); }
Writer& NameField(Writer& out, std::string_view name) { return out.Text(name).Zeros(64 - name.size()); }

Writer& Floats(Writer& out, std::initializer_list<double> values) {
  for (const double value : values) out.F32(static_cast<float>(value));
  return out;
}

void AddSection(Writer& out, Writer content) {
  content.PadTo(16);
  out.Text("section").U8(0).U32(Word(content.size())).U32(0).Add(content.bytes());
}

std::string IdOf(const HandheldCreature& creature) { return base::Fmt("pm%04d_%02d", creature.species, creature.form); }

struct Ball {
  const char* mesh;
  const char* material;
  const char* shader;
  const char* texture;
  std::uint8_t bone;
  double size;
};

constexpr Ball kBalls[] = {{"Body_Mesh", "Body", "Std", "_Body1", 1, 1},
                           {"Eye_Mesh", "EyeL", "Std", "_Eye1", 2, 0.3},
                           {"Line_Mesh", "LineA", "Std", "_Body1", 1, 1},
                           {"Fire_Mesh", "FireA", "FireCore", "_Fire1", 3, 0.4}};

Writer Skeleton(const HandheldCreature& creature) {
  const std::string id = IdOf(creature);
  Writer out;
  out.U32(0).U32(3);
  for (const char* texture : {"_Body1", "_Eye1", "_Fire1"}) NameField(out.U32(0), id + texture);
  for (const auto name : {&Ball::material, &Ball::mesh}) {
    out.U32(Word(std::size(kBalls)));
    for (const Ball& ball : kBalls) NameField(out.U32(0), ball.*name);
  }
  out.Zeros(32 + 64 + 16).U32(creature.damage == CreatureDamage::kTooManyBones ? 1025 : 4).Zeros(12);
  const auto bone = [&](std::string_view name, std::string_view parent, std::uint8_t flags, double y, double z) {
    Floats(Name(Name(out, name), parent).U8(flags), {1, 1, 1, 0, 0, 0, 0, y, z});
  };
  bone(id, "", 0, 0, 0);
  bone("Waist", id, 0, 30, 0);
  bone("Head", "Waist", 1, 25, 0);
  bone("TailA01", "Waist", 0, -5, -20);
  return out.PadTo(16).Zeros(8);
}

Writer Material(const Ball& ball, const HandheldCreature& creature) {
  Writer out;
  for (const char* name : {ball.material, ball.shader, "v", "f"}) Name(out.U32(0), name);
  out.Zeros(24);
  for (int i = 0; i < 12; ++i) out.U8(200).U8(150).U8(100).U8(255);
  Name(out.Zeros(96).U32(1).U32(0), IdOf(creature) + ball.texture).U16(0);
  return Floats(out, {1, 1, 0, 0, 0}).U32(2).U32(3).Zeros(12);
}

base::Bytes Vertices(const Ball& ball, int segments, int rings) {
  const bool is_large = ball.size == 1;
  Writer out;
  for (int ring = 0; ring <= rings; ++ring) {
    for (int i = 0; i < segments; ++i) {
      const double around = 2 * std::numbers::pi * i / segments, down = std::numbers::pi * ring / rings,
                   r = 20 * ball.size;
      const double x = std::sin(down) * std::cos(around), y = std::cos(down), z = std::sin(down) * std::sin(around);
      const auto weight = static_cast<std::uint8_t>(is_large ? 127.5 * (1 + y) : 255);
      Floats(out, {x * r, (y + 1) * r + (is_large ? 0 : 30), z * r, x, y, z, 1.0 * i / segments, 1.0 * ring / rings});
      out.U32(0x0100).U8(weight).U8(255 - weight).U16(0);
    }
  }
  return out.Take();
}

std::vector<int> Indices(int segments, int rings, bool as_strip) {
  std::vector<int> indices;
  for (int first = 0; first < rings * segments; first += segments) {
    if (as_strip) indices.insert(indices.end(), {first + segments, first + segments, first});
    for (int i = 0; i < segments; ++i) {
      const int p = first + i, q = first + (i + 1) % segments;
      if (as_strip) indices.insert(indices.end(), {q + segments, q});
      if (!as_strip) indices.insert(indices.end(), {p, q, p + segments, q, q + segments, p + segments});
    }
    if (as_strip) indices.push_back(first);
  }
  return indices;
}

Writer Mesh(const Ball& ball, const HandheldCreature& creature) {
  constexpr std::uint32_t kFloat255 = 0x46FE00; // the number 255 as a float of 24 bits
  const bool is_eye = ball.bone == 2, is_flame = ball.bone == 3;
  const int segments = ball.size == 1 ? creature.segments : creature.segments * 3 / 10;
  const int rings = ball.size == 1 ? creature.segments * 9 / 10 : creature.segments / 5;
  std::vector<int> indices = Indices(segments, rings, is_eye);
  if (creature.damage == CreatureDamage::kCornerBeyondVertices) indices[0] = segments * (rings + 1);
  Writer index_data;
  for (const int index : indices)
    is_eye ? index_data.U8(static_cast<std::uint8_t>(index)) : index_data.U16(static_cast<std::uint16_t>(index));

  const std::uint32_t last_attribute = creature.damage == CreatureDamage::kTooManyAttributes ? 12 : 4;
  Commands layout = {{0x201, 0xDD7BB}, {0x204, 0x43210}, {0x205, 40 << 16}, {0x242, last_attribute}, {0x2BB, 0x87410}};
  if (is_flame) layout.insert(layout.end(), {{0x202, 0x18 << 16}, {0x232, 4}, {0x235, kFloat255}});
  const Commands draw = {{0x227, is_eye ? 0 : 0x80000000}, {0x228, Word(indices.size())}, {0x25E, is_eye ? 0x100 : 0}};
  Writer out;
  NameField(out.U32(0), ball.mesh).Zeros(36).U32(1).Zeros(20);
  std::uint32_t number = 0;
  for (const Commands& list : {layout, Commands{}, draw}) {
    out.U32(Word(8 * list.size())).U32(number++).U32(3).U32(0);
    for (const auto& [reg, value] : list) out.U32(value).U32(reg | 0xF0000);
  }
  const base::Bytes vertices = Vertices(ball, segments, rings);
  NameField(out.U32(0).U32(64), ball.material).U8(2).U8(ball.bone).U8(2).Zeros(29 + 8);
  return out.U32(Word(vertices.size())).U32(Word(index_data.size())).Add(vertices).Add(index_data.bytes());
}

// One channel of a bone or a material, at frames that are evenly spaced.
struct Curve {
  const char* name;
  int channel;
  std::vector<double> values;
  bool is_rotation_vector = false;
};

Writer CurveSection(const std::vector<Curve>& curves, bool of_materials, std::size_t frames) {
  Writer names, out;
  for (const Curve& curve : curves) Name(names, curve.name);
  out.U32(Word(curves.size())).U32(Word(names.PadTo(4).size()));
  for (std::size_t i = 0; of_materials && i < curves.size(); ++i) out.U32(1);
  out.Add(names.bytes());
  for (const Curve& curve : curves) {
    if (of_materials) out.U32(0);
    out.U32(5U << 3 * curve.channel | (curve.is_rotation_vector ? 0 : 1U << 31)).U32(0).U32(Word(curve.values.size()));
    for (std::size_t i = 0; i < curve.values.size(); ++i)
      out.U8(static_cast<std::uint8_t>(i * frames / (curve.values.size() - 1)));
    out.PadTo(4);
    for (const double value : curve.values) Floats(out, {value, 0});
  }
  return out;
}

base::Bytes Motion(std::uint32_t frames, const std::vector<Curve>& bones, const std::vector<Curve>& materials = {}) {
  Writer shown;
  Name(shown.U32(1).U32(10), "Body_Mesh").Add(base::Bytes(frames / 8 + 1, 0xFF));
  const std::pair<std::uint32_t, Writer> sections[] = {{0, Writer().U32(frames).U16(1).Zeros(30)},
                                                       {1, CurveSection(bones, false, frames)},
                                                       {3, CurveSection(materials, true, frames)},
                                                       {6, shown}};
  Writer out, data;
  out.U32(0).U32(Word(std::size(sections)));
  for (const auto& [kind, section] : sections) {
    out.U32(kind).U32(Word(section.size())).U32(Word(8 + 12 * std::size(sections) + data.size()));
    data.Add(section.bytes());
  }
  return out.Add(data.bytes()).Take();
}

} // namespace

base::Bytes MakeHandheldTexture(std::string_view name, int width, int height, int format, base::ByteView data) {
  Writer out;
  NameField(out.Zeros(24).U32(Word(data.size())).Zeros(12), name);
  for (const int field : {width, height, format, 1}) out.U16(static_cast<std::uint16_t>(field));
  return out.Zeros(16).Add(data).Take();
}

base::Bytes HandheldCreature::Model() const {
  Writer out;
  AddSection(out.Zeros(16), Skeleton(*this));
  const std::size_t first_material = out.size();
  for (const Ball& ball : kBalls) AddSection(out, Material(ball, *this));
  for (const Ball& ball : kBalls) AddSection(out, Mesh(ball, *this));
  if (damage == CreatureDamage::kRecordsOverlap) out.Put(first_material + 8, std::uint32_t{0});
  return MakePcPackage({out.Take()});
}

base::Bytes HandheldCreature::Textures() const {
  const std::uint32_t texels = Word(texture_edge * texture_edge);
  Writer body, eye, fire;
  for (std::uint32_t i = 0; i < texels; ++i) {
    const std::uint32_t level = i * 255 / texels;
    // Draw an orange that grows bluer from block to block, with a grain.
    if (i % 16 == 0)
      body.U32(i * 2654435761U).U32((22 + i / 16 % 4) << 27 | (13 + i / 64 % 5) << 19 | (4 + level / 24) << 11 | 0x26);
    eye.U16(level < 128 ? 0xFFFF : 0x114F);
    fire.U8(255).U8(static_cast<std::uint8_t>(level));
  }
  const auto piece = [&](const char* name, int format, const Writer& data) {
    return MakeHandheldTexture(IdOf(*this) + name, texture_edge, texture_edge, format, data.bytes());
  };
  base::Bytes package =
      MakePcPackage({piece("_Body1", 0x2A, body), piece("_Eye1", 0x16, eye), piece("_Fire1", 0x23, fire)});
  if (damage == CreatureDamage::kTexturesCutShort) package.pop_back();
  return package;
}

base::Bytes HandheldCreature::Motions() const {
  constexpr int kScaleY = 1, kRotationX = 3, kMoveY = 7, kMoveZ = 8, kSlideV = 4;
  std::vector<base::Bytes> pieces(18);
  pieces[0] = Motion(damage == CreatureDamage::kEndlessMotion ? 65536 : 60,
                     {{"Waist", kMoveY, {30, 33, 30}}, {"Head", kRotationX, {0, 0.2, 0}}}, {{"EyeL", kSlideV, {0, 0}}});
  pieces[1] = Motion(20, {{"Head", kRotationX, {0, 0.1, 0}}}, {{"EyeL", kSlideV, {0, 0.25, 0.5, 0.25, 0}}});
  pieces[2] = Motion(30, {}, {{"FireA", kSlideV, {0, 1}}});
  pieces[8] = Motion(40, {{"Waist", kScaleY, {1, 1.5, 1}}, {"TailA01", kMoveZ, {-20, -5, -20}}});
  pieces[16] = Motion(24, {{"Head", kRotationX, {0, -0.3, 0}, true}});
  pieces[17] = Motion(80, {{"Waist", kRotationX, {0, 1.5}}});
  return MakePcPackage(pieces);
}

HandheldFile MakeModelArchive(const std::map<int, HandheldCreature>& groups) {
  const int count = std::max(560, groups.empty() ? 0 : groups.rbegin()->first + 1);
  std::vector<base::Bytes> models(static_cast<std::size_t>(9 * count + 1));
  for (const auto& [group, creature] : groups) {
    const auto first = static_cast<std::size_t>(9 * group);
    models[first + 1] = creature.Model();
    models[first + 2] = MakeLz11(creature.Textures());
    models[first + 5] = creature.Motions();
  }
  return {MakeGarc(models), kModelArchiveSize};
}

std::string HandheldSpeciesName(int species) {
  return species == 0 ? "Egg" : species == 25 ? "Voltapi" : base::Fmt("Mon%04d", species);
}

HandheldFiles HandheldGameFiles(const std::map<int, HandheldCreature>& groups) {
  constexpr int kSpecies = 808;
  std::vector<base::Bytes> texts(61), personal(kSpecies, base::Bytes(84));
  std::vector<base::Bytes> move_lists(kSpecies, Writer().U16(33).U16(1).U32(0xFFFFFFFF).Take());
  std::vector<std::u16string> names;
  for (int species = 0; species < kSpecies; ++species) {
    const std::string name = HandheldSpeciesName(species);
    names.emplace_back(name.begin(), name.end());
  }
  texts[60] = MakeLz11(MakeTextFile(names));
  personal[25] = Writer().U32(0x5A283723).U16(0x3232).PadTo(84).Take();
  move_lists[25][0] = 84;
  return {{"a/0/1/3", {MakeGarc(move_lists)}},
          {"a/0/1/7", {MakeGarc(personal)}},
          {"a/0/3/2", {MakeGarc(texts)}},
          {"a/0/9/4", MakeModelArchive(groups)}};
}

} // namespace testkit

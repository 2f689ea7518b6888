/*
 * Checks the reader and the writer of model files against each other and against files that the
 * testkit makes. `File` holds a parsed container whose archive is the made one or one written from
 * a model. A test finds a field with `follow`, overwrites it with `put`, and `read` packs the
 * container and reads it again. Offsets count from the end of the archive's 32-byte header, as the
 * stored pointers do.
 */
#include "engine/formats/cmr/errors.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/model/hsd_write.h"
#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/support/model_work.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

#include <random>

namespace cmr {
namespace {

using base::Bytes;
using testing::ElementsAre;
using testing::HasSubstr;

// A model file whose archive can be changed field by field.
class File {
public:
  explicit File(const testkit::GameModel& made = {}) { pkx_.parse(made.Make()); }
  // Keeps the made file's header and sections and swaps the archive alone, so a written model can
  // be read as part of a whole file.
  explicit File(const Model& model, WriteReport* report = nullptr) : File() {
    pkx_.archive = hsd_write_archive(model, report);
  }

  ReadResult read(bool geometry = true) const { return hsd_read_pkx(pkx_.build(), geometry); }
  const Bytes& archive() const { return pkx_.archive; }

  // Follows the pointers at these offsets, one after the other, from the scene on.
  std::uint32_t follow(const std::vector<std::uint32_t>& fields) const {
    const base::BigEndian in(pkx_.archive);
    // The list of roots stands behind the header, the data and the relocation words. For the
    // archive in `FramesALoneJoint` that is 32 + 136 + 4 * 3 = 180, and the word there is 120, the
    // scene's place in the data.
    std::uint32_t record = in.U32(32 + in.U32(4) + 4 * in.U32(8));
    for (const std::uint32_t field : fields) record = in.U32(32 + record + field);
    return record;
  }
  // Finds a joint in a chain of joints, and follows the pointers in `then` from there.
  std::uint32_t joint(std::size_t index, const std::vector<std::uint32_t>& then = {}) const {
    // Three zeros lead from the scene to its list of sets, to the first set and to the root joint.
    // Then offset 8, the child link, is taken `index` times.
    std::vector<std::uint32_t> fields = {0, 0, 0};
    fields.insert(fields.end(), index, 8);
    fields.insert(fields.end(), then.begin(), then.end());
    return follow(fields);
  }
  // Starts from joint 4: 0x10 leads to its first mesh and 0x0C to that mesh's first polygon
  // object.
  std::uint32_t polygon(const std::vector<std::uint32_t>& then = {}) const {
    std::vector<std::uint32_t> fields = {0x10, 0x0C};
    fields.insert(fields.end(), then.begin(), then.end());
    return joint(4, fields);
  }

  void put(std::uint32_t offset, std::uint32_t word) {
    base::PutNumber<std::endian::big>(pkx_.archive, 32 + offset, word);
  }
  void put(std::uint32_t offset, const Bytes& bytes) { std::ranges::copy(bytes, pkx_.archive.begin() + 32 + offset); }

private:
  Pkx pkx_;
};

// The joints are a root, a skeleton root, a skinning joint above it, and a plain one beside that.
Model skeleton() {
  // Joint 2's inverse bind takes back {0, 2, 0}, its place below the skeleton root, and not the
  // root's own {8, 0, 0}.
  return {.joints = {{},
                     {.parent = 0, .translation = {8, 0, 0}},
                     {.parent = 1, .translation = {0, 2, 0}, .inverse_bind = mat_srt({1, 1, 1}, {}, {0, -2, 0})},
                     {.parent = 1, .scale = {2, 2, 2}, .translation = {0, 0, 4}}},
          .skeleton_root = 1};
}

// Makes a strip whose vertices all have other weights; the first follows one joint alone.
Mesh strip(int joint, int vertices) {
  Mesh mesh{.joint = joint};
  for (int i = 0; i < vertices; ++i) {
    // Sixty-fourths are exact as singles, so weights can be compared for equality after a trip
    // through the file: vertex 16 has 0.75 and 0.25.
    mesh.vertices.push_back({.position = {i * 1.0, i % 2 * 1.0, 0},
                             .weights = i == 0 ? Weights{{2, 1}} : Weights{{2, 1 - i / 64.0}, {3, i / 64.0}}});
    if (i >= 2) mesh.triangles.push_back({i - 2, i - 1, i});
  }
  return mesh;
}

TEST(HsdRead, FindsAllThatTheFileHolds) {
  const auto [pkx, model, notes] = File(testkit::GameModel{.flames = true}).read();
  EXPECT_THAT(notes, ElementsAre());
  ASSERT_EQ(model.joints.size(), 113U);
  EXPECT_EQ(
      model.joints[3],
      (Joint{.parent = 2, .flags = 9, .translation = {0, 1, 0}, .inverse_bind = mat_srt({1, 1, 1}, {}, {0, -2, 0})}));
  EXPECT_EQ(model.meshes.at(1), (Mesh{.joint = 99,
                                      .material = 1,
                                      .rigid = true,
                                      .vertices = {{{0, 0, 0}}, {{1, 0, 0}}, {{0, 2, 0}}},
                                      .triangles = {{0, 1, 2}},
                                      .pobj_flags = 0x8000}));
  EXPECT_EQ(model.materials.at(1), (Material{.render_mode = 0x60002015, .textures = {{.image = 1, .tlut = 0}}}));
  ASSERT_EQ(model.images.size(), 2U);
  EXPECT_EQ(model.images[1].data.size(), 256U * 128);
  EXPECT_EQ(model.tluts.at(0).data.size(), 512U);

  const Animation& damage = model.animations.at(1);
  const Track turn = {.type = 3, .keys = {{2, 0, 0, 15}, {2}}, .formats = {{0x2F, 0x20}}};
  EXPECT_THAT(damage.joints, ElementsAre(std::pair(2, AnimObj{.end_frame = 15, .tracks = {turn}})));
  EXPECT_EQ(damage.joint_flags.size(), 113U);
  EXPECT_THAT(entry_of(damage.materials, 99)->value().at(0)->tex_anims.at(0).images, ElementsAre(1, 0));
  EXPECT_EQ(damage.boxes->size(), 16U);
  EXPECT_EQ(model.box_words, std::vector<int>(6));
}

TEST(HsdRead, TakesTheSkeletonRootFromTheFlagsWithoutGeometry) {
  const Model model = File().read(false).model;
  EXPECT_EQ(model.skeleton_root, 1);
  EXPECT_TRUE(model.meshes.at(0).vertices.empty());
  EXPECT_EQ(File().read().model.skeleton_root, 0);
}

TEST(HsdRead, MakesTrianglesOfEveryKindOfDraw) {
  // Each draw has five vertices, so the quad leaves one over and the triangle two. The strip's
  // second triangle is {2, 1, 3}: swapping its first two corners keeps the side that it faces.
  const std::pair<std::uint8_t, std::vector<Triangle>> cases[] = {{0x80, {{0, 1, 2}, {0, 2, 3}}},
                                                                  {0x91, {{0, 1, 2}}},
                                                                  {0x98, {{0, 1, 2}, {2, 1, 3}, {2, 3, 4}}},
                                                                  {0xA0, {{0, 1, 2}, {0, 2, 3}, {0, 3, 4}}}};
  for (const auto& [command, triangles] : cases) {
    // One-byte indices lead to signed bytes in quarters, whose elements overlap.
    File file;
    // Among these fields, the shift of 2 divides the stored numbers by four, and the stride of 1
    // starts vertex `i` at byte `i`.
    file.put(file.polygon({8}) + 4, Bytes{0, 0, 0, 2, 0, 0, 0, 1, 0, 0, 0, 1, 2, 0, 0, 1});
    // Seven bytes are enough: vertex 0 takes 0xFF, 2 and 3, which are -0.25, 0.5 and 0.75, and
    // vertex 4 takes the last three.
    file.put(file.polygon({8, 0x14}), Bytes{0xFF, 2, 3, 4, 5, 6, 7});
    file.put(file.polygon({0x10}), Bytes{command, 0, 5, 0, 1, 2, 3, 4, 0});
    const Mesh mesh = file.read().model.meshes.at(0);
    EXPECT_EQ(mesh.triangles, triangles);
    EXPECT_EQ(mesh.vertices.at(0).position, (Vec3{-0.25, 0.5, 0.75}));
  }
}

TEST(HsdRead, NotesWhatItLeavesOutAndRefusesWhatItCantRead) {
  const File sound;
  // Each case changes one word of a sound file. As an example, `follow({0, 0, 4, 4, 0, 0})`
  // reaches the third node in animation 1's chain, and clearing its child link leaves 3 nodes for
  // 5 joints.
  const struct {
    std::uint32_t offset, word;
    std::string said;
  } cases[] = {
      {sound.follow({}) + 8, 32, "scene has camera / lights / fog: not carried over"},
      {sound.joint(2) + 0x3C, 32, "joint 2 has a constraint (robj): not carried over"},
      {sound.joint(4) + 4, 0x20, "joint 4 holds a particle / spline: not carried over"},
      {sound.polygon() + 12, 0x10000001, "shape (morph) animation mesh: read as a plain mesh"},
      {sound.follow({0, 0, 4, 4, 0, 0}), 0, "animation 1 has 3 nodes for 5 joints"},
      {sound.follow({0, 0, 4, 0}) + 12, 32, "constraint animation (robj): not carried over"},
      {sound.polygon() + 20, 32, "shared-vertex skin (two-joint polygon object): not handled"},
      {sound.polygon() + 12, 0x20000001, "list index out of range"},
      {sound.polygon({8}), 10, "TypeError: 'NoneType' object is not subscriptable"},
      {sound.polygon({8}) + 4, 1, "direct vertex data for attribute 9: not handled"},
      {sound.polygon({8}) + 12, 5, "KeyError"},
      {sound.polygon({16}), 0x88000300, "display list command 0x88: not handled"},
      {sound.polygon() + 16, 1 << 20, "index out of range"},
      {sound.joint(4, {0x10, 8, 8, 0x4C}) + 8, 7, "texture format 7"},
      {sound.joint(0), 1 << 20, "subsection not found"},
      {sound.joint(0) + 12, 0xFFFFFFFF, "unpack_from requires a buffer of at least 4294967299 bytes"},
      {static_cast<std::uint32_t>(sound.archive().size() - 32 - 21), 0, "archive has no scene_data"},
  };
  for (const auto& [offset, word, said] : cases) {
    File file = sound;
    file.put(offset, word);
    std::vector<std::string> texts;
    // A failure takes the place of the notes, so one list serves both kinds of case and must hold
    // exactly one text.
    if (const std::string failure = failure_of([&] { texts = file.read().notes; }); !failure.empty()) texts = {failure};
    EXPECT_THAT(texts, ElementsAre(said));
  }
}

TEST(HsdRead, EndsOnFilesThatAskForNoEnd) {
  using enum testkit::ModelDamage;
  for (const testkit::ModelDamage damage : {kSiblingLoop, kSharedPicture, kEndlessKeys}) {
    EXPECT_THAT(failure_of([&] { File(testkit::GameModel{.damage = damage}).read(); }),
                HasSubstr("more memory or work"));
  }
  EXPECT_THAT(failure_of([] { File(testkit::GameModel{.damage = kChildLoop}).read(); }), HasSubstr("1000 levels"));
  File file;
  // Offset 4 links to the next polygon object, so this one follows itself without end.
  file.put(file.polygon() + 4, file.polygon());
  EXPECT_THAT(failure_of([&] { file.read(); }), HasSubstr("more memory or work"));
}

TEST(HsdRead, CountsMipLevels) {
  // A tile of this format is 4 by 4 pixels in 64 bytes, so 16 by 9 needs 4 * 3 tiles, 768 bytes.
  // Without mipmaps the last argument doesn't count.
  EXPECT_EQ(hsd_image_bytes(16, 9, kGxRgba8, 0, 2), 768U);
  // 2.9 counts as two further levels: 8 by 4 takes 128 bytes and 4 by 2 takes 64.
  EXPECT_EQ(hsd_image_bytes(16, 9, kGxRgba8, 1, 2.9), 768U + 128 + 64);
  // From the second further level on, each takes a single tile, so the sum is 768 + 128 +
  // 999'999'999 * 64 and needs 64 bits.
  EXPECT_EQ(hsd_image_bytes(16, 9, kGxRgba8, 1, 1e9), 768U + 64 + 64'000'000'000);
  EXPECT_EQ(hsd_image_bytes(16, 9, kGxRgba8, 1, std::nan("")), 768U);
}

TEST(HsdWrite, GivesBackWhatWasRead) {
  const Model model = File(testkit::GameModel{.flames = true, .flame_mip_levels = true}).read().model;
  WriteReport report;
  const File copy(model, &report);
  Model again = copy.read().model;
  // The mesh that has no material animation is given an empty one.
  for (Animation& animation : again.animations) {
    ASSERT_EQ(animation.materials.at(0).second, MatList{MatAnim{}});
    animation.materials.erase(animation.materials.begin());
  }
  // The model came from a file, so its numbers are already singles and exact equality can hold.
  EXPECT_EQ(again, model);
  EXPECT_EQ(std::tuple(report.pobj, report.display_list_bytes, report.track_bytes, report.texture_bytes),
            std::tuple(2, 64, 60, 86048));
  EXPECT_EQ(report.archive_bytes, std::ssize(copy.archive()));
}

TEST(HsdWrite, FramesALoneJoint) {
  base::BigEndianWriter expected;
  // The archive has 136 bytes of data, 3 relocations and 1 root: 32 + 136 + 12 + 8 + 11 makes 199.
  // The data begin with 32 zeros, so the joint stands at 32.
  expected.U32(199).U32(136).U32(3).U32(1).Zeros(16).Zeros(32);
  expected.U32(0).U32(0xA).Zeros(24).F32(1).F32(1).F32(1).Zeros(20);
  // The set at 96 points to the joint, the list at 112 points to the set and ends with 0, and the
  // scene at 120 points to the list.
  expected.U32(32).Zeros(12).U32(96).U32(0).U32(112).Zeros(12);
  // The relocations name the three places that hold pointers: 96, 112 and 120. The root follows,
  // with the scene's place and the offset of its name.
  expected.U32(96).U32(112).U32(120).U32(120).U32(0).Text("scene_data").U8(0);
  EXPECT_EQ(hsd_write_archive({.joints = {{}}}, nullptr), expected.bytes());
}

TEST(HsdWrite, StoresSkinsWhereTheReaderFindsThem) {
  for (const int carrier : {1, 2}) {
    Model model = skeleton();
    model.meshes = {strip(carrier, 3)};
    Model again = File(model).read().model;
    EXPECT_EQ(again.meshes.at(0).vertices, model.meshes[0].vertices) << carrier;
    EXPECT_EQ(again.meshes.at(0).pobj_flags, 0xA001U);
  }
}

TEST(HsdWrite, CutsASkinIntoPiecesOfTenEnvelopes) {
  Model model = skeleton();
  // Twenty-six vertices make 26 envelopes and 24 triangles. Ten neighbouring vertices cover eight
  // triangles, so three pieces are the fewest possible.
  model.meshes = {strip(1, 26)};
  // Tells corners apart by position and weights, since cutting may renumber the vertices, and
  // gathers triangles in a multiset, since their order may change.
  const auto corners = [](const Mesh& mesh) {
    std::multiset<std::vector<std::pair<Vec3, Weights>>> triangles;
    for (const Triangle& triangle : mesh.triangles) {
      std::vector<std::pair<Vec3, Weights>> three;
      for (const int i : triangle)
        three.emplace_back(list_at(mesh.vertices, i).position, *list_at(mesh.vertices, i).weights);
      triangles.insert(three);
    }
    return triangles;
  };
  // The order of the triangles doesn't keep a piece from taking its neighbours.
  std::shuffle(model.meshes[0].triangles.begin() + 1, model.meshes[0].triangles.end(), std::mt19937(1));
  WriteReport report;
  const Mesh again = File(model, &report).read().model.meshes.at(0);
  EXPECT_EQ(std::pair(report.pobj, report.most_envelopes), (std::pair<std::int64_t, std::int64_t>(3, 10)));
  EXPECT_EQ(corners(again), corners(model.meshes[0]));
  // The three pieces hold 30 vertices, as neighbouring pieces share two; the reader joins them
  // into 26 again.
  EXPECT_EQ(again.vertices.size(), 26U);
}

TEST(HsdWrite, CannotCutForever) {
  Model model = skeleton();
  model.meshes = {strip(1, 2000)};
  const ModelWork work;
  // Spends the allowance down to three million steps beforehand, so that a mesh of 2000 vertices
  // is enough to pass the limit.
  count_work(kMostSteps - 3'000'000);
  EXPECT_THAT(failure_of([&] { hsd_write_archive(model, nullptr); }), HasSubstr("too much to convert"));
}

TEST(HsdWrite, FillsInWhatOnlySomeVerticesHave) {
  const Vertex full = {.position = {1, 0, 0},
                       .normal = Vec3{0, 0, 2},
                       .uv = Vec2{1, 2},
                       .colour = {{1, 2, 3, 4}},
                       .has_extra_uvs = true,
                       .extra_uvs = {Vec2{3, 4}}};
  Model model{.joints = {{}},
              .meshes = {{.rigid = true, .vertices = {{.position = {std::nan(""), 0, 0}, .colour = {{9}}}, full, {}}}}};
  // A draw counts its vertices in 16 bits: 21845 triangles have 65535 corners and fit, 21846 have
  // 65538.
  model.meshes[0].triangles.assign(21846, {0, 1, 2}); // one more than a draw holds
  const auto [pkx, again, notes] = File(model).read();
  const std::vector<Vertex>& vertices = again.meshes.at(0).vertices;
  ASSERT_EQ(vertices.size(), 3U);
  // The extra coordinates don't come back, which is what the note on attribute 14 tells. Vertex 0
  // isn't compared, since a NaN doesn't equal itself.
  EXPECT_EQ(vertices[1], (Vertex{full.position, full.normal, full.uv, full.colour}));
  EXPECT_EQ(vertices[2], (Vertex{{0, 0, 0}, Vec3{0, 1, 0}, Vec2{0, 0}, {{255, 255, 255, 255}}}));
  EXPECT_EQ(again.meshes[0].triangles, model.meshes[0].triangles);
  EXPECT_THAT(notes, ElementsAre("vertex attribute 14 ignored"));
}

TEST(HsdWrite, HoldsALoneKeyAndKeepsEachKindsTolerance) {
  Model model{.joints = {{}}, .animations = {{.boxes = {{Box{}}}}, {}}};
  const std::vector<Key> lone = {{kKeyLinear, 100}};
  model.animations[0].set_joint(0,
                                {.end_frame = 40.5, .tracks = {{1, 0, lone}, {5, 0, lone}, {kTrackParticle, 0, lone}}});
  const Model again = File(model).read().model;
  // A lone key becomes two that hold its value, 40 frames apart: the end frame of 40.5 without its
  // fraction. The particle track keeps its single key.
  const std::vector<Key> held = {{kKeyConstant, 100, 0, 40}, {kKeyConstant, 100}};
  EXPECT_THAT(again.animations.at(0).joints.at(0).second.tracks,
              ElementsAre(Track{1, 0, held, {{0, 0x20}}}, Track{5, 0, held, {{0x28, 0x20}}},
                          Track{kTrackParticle, 0, lone, {{0x28, 0x20}}}));
  EXPECT_FALSE(again.box_words) << "one animation has no boxes";
}

TEST(HsdWrite, TellsEachJointWhatIsDrawnBelowIt) {
  Model model = skeleton();
  model.joints[3].hidden = true;
  model.joints[3].extra_flags = 0x200;
  model.materials = {{.pass = kSeeThrough}, {.pass = kCutOut}};
  model.meshes = {strip(1, 3), {.joint = 3, .material = 0, .rigid = true}, {.joint = 2, .material = 1, .rigid = true}};
  // Joint 3's word holds `kJointHidden` and the extra 0x200, and joints 2 and 3, which the strip's
  // weights name, have `kJointSkins`. Joint 0 has 0x10000000 and joint 1 doesn't: joint 1's own
  // mesh lies below joint 0 but not below itself.
  EXPECT_THAT(hsd_joint_flags(model), ElementsAre(0x70000008, 0x6004008E, 0x100089, 0x180299));
  model.joints[0].flags = 0x40;
  EXPECT_EQ(File(model).read().model.joints[0].flags, 0x40U);
}

TEST(HsdWrite, RefusesWhatTheFormatCantHold) {
  // An empty text means that writing must succeed: 3.4028235e38 still rounds to the largest
  // single, while 3.4028235677973366e38 lies halfway to the next power of two and is refused. A
  // colour of 255.9 is refused too, and not cut down to 255.
  const std::pair<void (*)(Model&), const char*> cases[] = {
      {[](Model& m) { m = {}; }, "list index out of range"},
      {[](Model& m) { m.joints[0].translation[0] = 3.4028235e38; }, ""},
      {[](Model& m) { m.joints[0].translation[0] = 3.4028235677973366e38; }, "float too large to pack with f format"},
      {[](Model& m) { m.materials[0].diffuse[0] = 255.9; }, "bytes must be in range(0, 256)"},
      {[](Model& m) { m.materials[0].textures = {{.repeat_s = 256}}; }, "ubyte format requires 0 <= number <= 255"},
      {[](Model& m) { m.materials[0].textures = {{.image = 0}}; }, kNoSuchItem},
      {[](Model& m) { m.meshes[0].triangles[0][0] = 3; }, kNoSuchItem},
      {[](Model& m) { m.meshes[0].vertices[1].weights.reset(); }, "skinned vertex without weights"},
      {[](Model& m) { m.meshes[0] = strip(1, 65536); }, "mesh too large for 16-bit indices"},
      {[](Model& m) {
         m.animations = {{.joints = {{0, {.tracks = {{}}}}}}};
       },
       "list index out of range"},
      {[](Model& m) { m.animations = {{.boxes = std::vector<Box>(65536)}}; },
       "unsigned short format requires 0 <= number <= 65535"},
  };
  for (const auto& [spoil, text] : cases) {
    // Each case spoils a fresh model, so no case sees another's change.
    Model model = skeleton();
    model.materials = {{}};
    model.meshes = {strip(1, 3)};
    model.meshes[0].material = 0;
    spoil(model);
    EXPECT_EQ(failure_of([&] { hsd_write_archive(model, nullptr); }), text);
  }
}

} // namespace
} // namespace cmr

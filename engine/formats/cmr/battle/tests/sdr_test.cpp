/*
 * Exercises the model reader on a file built in memory. A test follows the file's own offsets to a
 * field, overwrites it or points it to an appended record, then parses the bytes again and
 * compares the nodes, notes or error text. The accessors read the bytes as they are at that
 * moment, so an earlier change can move what they return. The two curve tests at the end need no
 * file.
 */
#include "engine/formats/cmr/battle/sdr.h"

#include "engine/formats/cmr/picture/gx_tex.h"
#include "engine/formats/cmr/tests/failure.h"
#include "testkit/models/models.h"

#include <gmock/gmock.h>

namespace cmr::sdr {
namespace {

using namespace testing;
using Writer = base::BigEndianWriter;

// The made-up creature's file, to be changed in places.
class BattleFile : public Test {
protected:
  std::uint32_t u32(std::uint64_t at) const { return base::BigEndian(bytes).U32(at); }
  template <typename T>
  void put(std::uint64_t at, std::type_identity_t<T> value) {
    base::PutNumber<std::endian::big>(bytes, at, value);
  }
  std::uint32_t add(const Writer& record) {
    const auto at = static_cast<std::uint32_t>(bytes.size());
    bytes.insert(bytes.end(), record.bytes().begin(), record.bytes().end());
    return at;
  }
  // Lets the field point to a new record.
  std::uint32_t link(std::uint64_t field, const Writer& record) {
    put<std::uint32_t>(field, add(record));
    return u32(field);
  }

  std::uint32_t texture(std::uint32_t k) const { return u32(u32(12) + 4 * k); }
  std::uint32_t material(std::uint32_t k) const { return u32(u32(20) + 4 * k); }
  std::uint32_t root() const { return u32(u32(u32(8)) + 16); }
  // The node fields used here are the first child at 36, the next sibling at 40 and the mesh at
  // 48. The body is thus reached as the sibling of the hips.
  std::uint32_t hips() const { return u32(root() + 36); }
  std::uint32_t body_mesh() const { return u32(u32(hips() + 40) + 48); }
  std::uint32_t body_part() const { return u32(body_mesh() + 24); }

  Mesh read_body() const { return Sdr(bytes).nodes.at(5).mesh; }
  std::string error() const {
    return failure_of([this] { Sdr{bytes}; });
  }

  base::Bytes bytes = testkit::BattleModel{}.Make();
};

TEST_F(BattleFile, IsReadInTreeOrder) {
  const Sdr sdr(bytes);
  EXPECT_EQ(sdr.name, "demo");
  EXPECT_THAT(sdr.notes, IsEmpty());
  std::vector<std::pair<std::string, int>> tree;
  // Parents are indices into the same list, and a node's whole subtree precedes its next sibling:
  // head, ef_head and eyes come between hips and body.
  for (const Node& node : sdr.nodes) tree.emplace_back(node.name, node.parent);
  EXPECT_THAT(tree, ElementsAre(Pair("root", -1), Pair("hips", 0), Pair("head", 1), Pair("ef_head", 2), Pair("eyes", 2),
                                Pair("body", 0), Pair("glass", 0), Pair("col_box", 0)));
  EXPECT_EQ(sdr.by_number.at(6), 4);
  EXPECT_EQ(sdr.actions.at(1).name, "damage");
  EXPECT_EQ(sdr.actions[1].length, 0.5);
  EXPECT_EQ(sdr.textures.at(3).format, kGxC14x2);
  EXPECT_EQ(sdr.materials.at(3).layers.at(1).texture, 2);
  EXPECT_EQ(sdr.materials[1].anims.at(0).at(5).at(0).target, kTextureOffset);

  const Mesh& body = sdr.nodes[5].mesh;
  EXPECT_THAT(body.parts.at(0).tris, SizeIs(10));
  EXPECT_THAT(body.weights.at(0), ElementsAre(Pair(1, DoubleEq(0.8)), Pair(2, DoubleEq(0.2))));
  EXPECT_THAT(body.weights.at(7), ElementsAre(Pair(1, 16384 / 65535.0), Pair(2, 1 - 16384 / 65535.0)));
}

TEST_F(BattleFile, SaysWhyItCannotBeRead) {
  const base::Bytes sound = bytes;
  const auto end = static_cast<std::uint32_t>(bytes.size());
  const std::pair<std::function<void()>, std::string> cases[] = {
      {[&] { bytes.resize(3); }, "not a Clash Meridian model file"},
      {[&] { bytes[3] = 5; }, "not a Clash Meridian model file"},
      {[&] { put<std::uint32_t>(u32(12), 0xFFFFFFFF); }, "read past the end of the file at 0x100000007"},
      {[&] { put<std::uint32_t>(root() + 4, end); }, "string past the end of the file"},
      {[&] { link(root() + 4, Writer().Text("open")); }, "unterminated string"},
      {[&] { put<std::uint32_t>(material(0) + 44, end - 23); }, "layer record past the end of the file"},
      {[&] { bytes[u32(body_part() + 16) + 4] = 1; }, "mesh part with direct vertex data: not handled"},
      {[&] { bytes[u32(body_part() + 20)] = 0xA9; }, "mesh primitive 0xA9: not handled"},
  };
  for (const auto& [damage, text] : cases) {
    // Each damage starts from the intact bytes, and the offsets it follows are looked up only when
    // it runs, so none sees the change before it.
    bytes = sound;
    damage();
    EXPECT_EQ(error(), text);
  }
}

TEST_F(BattleFile, ListsThatLeadBackEnd) {
  const base::Bytes sound = bytes;
  const std::uint32_t tracks = u32(hips() + 32);
  const std::uint32_t scrolls = u32(material(1) + 64) + 8;
  for (const auto& [record, next] : {std::pair(body_part(), 28u), {tracks, 12u}, {scrolls, 12u}, {hips(), 40u}}) {
    bytes = sound;
    // The record's link now names the record itself, so the list has no end and the read stops
    // when the allowance is spent.
    put<std::uint32_t>(record + next, record);
    EXPECT_THAT(error(), HasSubstr("more memory or work")) << next;
  }
}

TEST_F(BattleFile, CornersThatTakeNoBytesStillCount) {
  link(body_part() + 16, Writer().U8(255));
  Writer groups;
  // Without attributes a corner takes no bytes, so these 3,000 bytes ask for 1000 * 65,535, some
  // 65 million corners. A test against the file's end would not notice.
  for (int i = 0; i < 1000; ++i) groups.U8(0x98).U16(0xFFFF);
  link(body_part() + 20, groups);
  put<std::uint16_t>(body_part() + 12, 1000);
  EXPECT_THAT(error(), HasSubstr("more memory or work"));
}

TEST_F(BattleFile, NotesWhatItCannotCarryOver) {
  put<std::uint16_t>(24, 2);
  bytes[body_mesh() + 1] = 0x20;
  const std::uint32_t weights = u32(body_mesh() + 12);
  put<std::uint16_t>(weights + 8, 0);
  put<std::uint16_t>(u32(weights + 24), 6);
  bytes[u32(u32(hips() + 32) + 4) + 6] = 3;
  link(u32(material(1) + 64) + 8 + 12, Writer().U16(7).Zeros(14));

  const Sdr sdr(bytes);
  EXPECT_THAT(sdr.notes, ElementsAre("2 skeletons in the file: only the first is read",
                                     "curve number kind 3 not read (taken as constant 0)",
                                     "vertex stride 24 in the attribute list, 48 by the mesh flag: list taken",
                                     "weight extra for vertex 6 beyond the lists", "weight lists cover 4 of 8 vertices",
                                     "material 1 layer 0: animation blocks that do not fit the actions: not read"));
  EXPECT_THAT(sdr.nodes[5].mesh.weights.at(7), IsEmpty());
  // By the listed stride vertex 7 lies 7 * 24 = 168 bytes in; by the flag's 48 it would be 336.
  EXPECT_EQ(sdr.nodes[5].mesh.verts[7].position[1], 2);
  EXPECT_THAT(sdr.materials[1].anims, IsEmpty());
}

TEST_F(BattleFile, TakesOddRecordsAsTheyAre) {
  put<std::uint32_t>(texture(0) + 40, 0xFFFFFF00);
  // A size beyond the file is cut at the file's end, whereas a data offset beyond it, as in
  // texture 0, gives no data. Neither is an error.
  put<std::uint32_t>(texture(1) + 76, 0xFFFFFFFF);
  bytes[material(3) + 90] = 6;
  bytes[u32(material(3) + 44) + 1] = 6;
  put<std::uint32_t>(material(3) + 48, 0);
  // Hips, node 1, now carries number 7 too; the lookup gives node 7, the later one.
  put<std::uint16_t>(hips() + 8, 7);
  put<std::uint32_t>(u32(material(1) + 64) + 16, std::bit_cast<std::uint32_t>(0.36f));

  const Sdr sdr(bytes);
  EXPECT_THAT(sdr.notes, IsEmpty());
  EXPECT_THAT(sdr.textures[0].data, IsEmpty());
  EXPECT_EQ(sdr.textures[1].data.size(), bytes.size() - texture(1) - u32(texture(1) + 40));
  const std::vector<Layer>& layers = sdr.materials[3].layers;
  ASSERT_THAT(layers, SizeIs(4));
  EXPECT_EQ(layers[0].uv_set, 2);
  EXPECT_THAT(layers[1], FieldsAre(2, false, -1, ElementsAre(0, 0, 0, 1, 1), _));
  EXPECT_EQ(sdr.by_number.at(7), 7);
  EXPECT_THAT(sdr.materials[1].anims, IsEmpty()) << "the length isn't the action's";
}

TEST_F(BattleFile, CornersTakeTheirIndicesByKind) {
  Writer attributes;
  // Each corner has five one-byte indices in list order. Kind 0 takes the 9 and is dropped, 25
  // takes 1, 9 takes 2, 15 takes 3 and 14 takes 4. The corner comes out as 2, 1, -1 for what is
  // absent, 4 and 3, so kind 14 goes before 15 whatever the list's order.
  for (const int kind : {0, 25, 9, 15, 14}) attributes.U32(static_cast<std::uint32_t>(kind) << 24).U32(2 << 24);
  link(body_part() + 16, attributes.U8(255));
  link(body_part() + 20, Writer().U8(0x93).U16(3).Add(base::Bytes{9, 1, 2, 3, 4}).Zeros(10));
  put<std::uint16_t>(body_part() + 12, 1);
  EXPECT_THAT(read_body().parts.at(0).tris.at(0).corners[0], FieldsAre(2, 1, -1, 4, 3));
}

TEST_F(BattleFile, CurveValuesComeInFiveKinds) {
  const std::uint32_t curve = u32(u32(hips() + 32) + 4);
  // One word serves all kinds: as a single it is -1.5, its first byte is 191 or -65, its first
  // half 49088 or -16448. The 4 fraction bits set below divide the integers by 16, so 49088
  // becomes 3068, and leave the single alone.
  const std::uint32_t values = add(Writer().U32(0xBFC00000));
  link(curve + 8, Writer().U32(values).U32(0).U16(1).Zeros(14));
  bytes[curve + 7] = 4;
  for (const auto& [kind, value] : {std::pair(0, -1.5), {5, 191 / 16.0}, {6, -65 / 16.0}, {7, 3068}, {8, -1028}}) {
    bytes[curve + 6] = static_cast<std::uint8_t>(kind);
    const Curve read = Sdr(bytes).nodes[1].anims.at(0).at(0);
    EXPECT_THAT(read.values, ElementsAre(value)) << kind;
    EXPECT_EQ(read.rate, 30);
  }
}

TEST(BattleCurve, WithoutKeysIsSampledAtItsRate) {
  const Curve curve{.values = {0, 10, 20}, .rate = 30};
  // The position in the list is t times the rate: 1 / 60 gives 0.5 and so 5. Past the ends the
  // outer value holds, but just before the start the first line is extended: -0.01 gives -0.3 and
  // so -3.
  for (const auto& [t, value] : {std::pair(1 / 60.0, 5.0), {0.1, 20}, {1e300, 20}, {-0.5, 0}, {-0.01, -3}, {NAN, 0}}) {
    EXPECT_DOUBLE_EQ(curve.at(t), value) << t;
  }
  // No values means 0 even when keys are expected; with values, missing keys throw, as the next
  // test shows.
  EXPECT_EQ(Curve{.has_keys = true}.at(1), 0);
}

TEST(BattleCurve, TheLaterKeySaysHowItIsReached) {
  Curve curve{.values = {2, 4}, .tangents = {1}, .has_keys = true, .keys = {{.time = 0}, {0, 1, 5, 0, 2, 2}}};
  // Interp 2 is a cubic: the midpoint 3 plus an eighth of the span of 2 times the difference of
  // the end slopes, 1 and 0, gives 3.25.
  for (const auto& [interp, value] : {std::pair(0u, 2.0), {1u, 3.0}, {2u, 3.25}}) {
    curve.keys[1].interp = interp;
    EXPECT_EQ(curve.at(1), value);
    EXPECT_EQ(curve.at(-1), 2);
    EXPECT_EQ(curve.at(2), 4);
  }
  curve.keys[1].value = 2;
  EXPECT_THROW(curve.at(1), std::out_of_range);
  curve.keys.clear();
  EXPECT_THAT([&] { curve.at(1); }, ThrowsMessage<std::runtime_error>(StrEq("curve without keys")));
}

} // namespace
} // namespace cmr::sdr

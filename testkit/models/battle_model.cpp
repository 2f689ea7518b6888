// Makes up the creature of the battle game.
#include "testkit/models/battle_file.h"
#include "testkit/models/models.h"
#include "testkit/picture.h"

#include <cmath>
#include <numbers>

namespace testkit {
namespace {

using namespace models;

enum TextureCode : std::uint32_t { kC14x2 = 0x30, kI8 = 0x42, kRgb5a3 = 0x90, kCmpr = 0xB0 };
// The gaps leave room for numbered runs: the seven flame joints take 10 to 16, and the limbs count
// up from 20, nine numbers each, to 64.
enum NodeNumber : std::uint16_t {
  kRoot,
  kHips,
  kHead,
  kOverHead,
  kBody,
  kGlass,
  kEyes,
  kTouchBox,
  kFlameJoints = 10,
  kLimbs = 20
};

constexpr int kLimbCount = 5;
constexpr int kLimbJoints = 8;
constexpr double kBoneLength = 0.2;
constexpr double kFullTurn = 2 * std::numbers::pi;

base::Bytes Repeated(const Writer& piece, int times) {
  Writer out;
  while (times-- > 0) out.Add(piece.bytes());
  return out.Take();
}

// Draws an opaque pattern that differs with its number.
Picture Hide(int number) {
  // The side of 256 must match the size that AddLimb gives to AddTexture along with these pixels.
  Picture hide(256, 256);
  for (std::size_t i = 0; i < hide.pixels.size(); ++i) {
    const std::size_t x = i % 256, y = i / 256;
    // The stripes are 24 pixels wide and lean further with each number: they stand upright for 0
    // and run along x + y for 1. The blue channel carries them, while red and green follow x and
    // y.
    const bool is_stripe = (x + y * static_cast<std::size_t>(number)) / 24 % 2 == 0;
    hide.pixels[i] = {static_cast<std::uint8_t>(x), static_cast<std::uint8_t>(y),
                      is_stripe ? std::uint8_t{220} : std::uint8_t{40}, 255};
  }
  return hide;
}

class Maker {
public:
  // The model is held by reference, so it must outlive the maker. BattleModel::Make keeps to that
  // by using a temporary maker within one expression.
  explicit Maker(const BattleModel& model) : model_(model), actions_(Actions(model.large)) {}

  base::Bytes Make() {
    // The materials come first because Creature hands their offsets to its meshes, and those
    // offsets are still 0 before this call.
    AddMaterials();
    Node root = Creature();
    if (model_.flame_joints) AddFlameJoints(root);
    for (int limb = 0; model_.large && limb < kLimbCount; ++limb) AddLimb(root, limb);
    // The root goes in once flame joints and limbs hang from it. The two loop damages need its
    // offset, so they are patched in afterwards.
    const Offset root_at = file_.AddNode(root);

    if (model_.damage == ModelDamage::kSiblingLoop) file_.SetSibling(root_at, root_at);
    if (model_.damage == ModelDamage::kChildLoop) file_.SetChild(root_at, root_at);
    if (model_.damage == ModelDamage::kSharedPicture) {
      // That is 1024 * 1024 bytes, one megabyte of zeros, added to the file once; RepeatTexture
      // then works from the texture's offset.
      const base::Bytes texels(kSharedPictureSide * kSharedPictureSide);
      file_.RepeatTexture(file_.AddTexture(kSharedPictureSide, kSharedPictureSide, kI8, texels));
    }
    const bool is_endless = model_.damage == ModelDamage::kEndlessAction;
    // The endless length is 2.1e9 / 30, or 70 million seconds. Otherwise it is the length of
    // "wait", which is 30 frames or one second.
    base::Bytes bytes =
        file_.Finish(model_.name, actions_, is_endless ? kEndlessFrames / 30 : actions_[0].Seconds(), root_at);
    // The cut follows Finish, so what is left equals the first half of the whole file, and
    // whatever it says about later parts still stands.
    if (model_.damage == ModelDamage::kCutShort) bytes.resize(bytes.size() / 2);
    return bytes;
  }

private:
  Point Sized(const Point& point) const { return Scaled(point, model_.size); }

  void AddMaterials() {
    // One CMPR block is 8 bytes for 4 x 4 texels, so 16 x 16 texels need 16 blocks. The first
    // colour is the greater number, which selects the mode with four opaque colours; 0x1B then
    // uses all four from left to right in a row.
    const Offset stripes =
        file_.AddTexture(16, 16, kCmpr, Repeated(Writer().U16(0xF800).U16(0x001F).U32(0x1B1B1B1B), 16));
    // With its top bit clear, an RGB5A3 texel has three bits of alpha. Here they hold 3 of 7,
    // which makes the glass see-through.
    const Offset half_clear = file_.AddTexture(8, 8, kRgb5a3, Repeated(Writer().U16(0x3F80), 64));
    const Offset grey = file_.AddTexture(8, 8, kI8, base::Bytes(64, 0x80));
    Writer indexed;
    // Sixteen two-byte indices come first and the palette follows them directly. Each row reads 0,
    // 1, 2, 3, so each column has one colour; the set top bits make all four colours opaque.
    indexed.Add(Repeated(Writer().U16(0).U16(1).U16(2).U16(3), 4)).U16(0xFC00).U16(0x83E0).U16(0x801F).U16(0xFFFF);
    const Offset four_colours = file_.AddTexture(4, 4, kC14x2, indexed.bytes(), 2);

    std::vector<Layer> body = {{stripes}};
    if (model_.palette_layer) body.push_back({four_colours});
    // The picture is four columns wide, so an offset of 0.25 moves it by exactly one colour: the
    // eyes step by one, by two, and then return.
    const Curve wink = {Curve::kPictureOffset, Curve::kX, {0, 0.25, 0.5, 0}, 0, 10};
    // An empty layer takes the first place if asked for, which makes the wink's layer the second
    // one.
    std::vector<Layer> eye(model_.bare_layer_first ? 1 : 0);
    eye.push_back({four_colours, file_.AddLayerAnimation(kWink, actions_[kWink].Seconds(), wink)});

    body_ = file_.AddMaterial("body", body);
    eye_ = file_.AddMaterial("eye", eye);
    glass_ = file_.AddMaterial("glass", {{half_clear}});
    file_.AddMaterial("two", {{stripes}, {grey}});
  }

  // Makes an upright box that is open at the bottom.
  Tube Box(Offset material, double bottom, double top, double half_width = 0.5) const {
    // The four bottom corners come before the four top ones. The skin in Creature relies on this
    // order when it gives the first four vertices to the hips alone.
    Tube box{.material = material};
    for (const double y : {bottom, top}) {
      for (const auto& [x, z] : {std::pair{-1.0, -1.0}, {1.0, -1.0}, {1.0, 1.0}, {-1.0, 1.0}}) {
        box.points.push_back(Sized({x * half_width, y, z * half_width}));
        // The corner direction has length sqrt(2), so this factor makes it a unit normal. The
        // model's size must not enter here.
        box.normals.push_back(Scaled({x, 0, z}, std::sqrt(0.5)));
      }
    }
    return box;
  }

  Node MeshNode(std::string name, std::uint16_t number, const Tube& tube) {
    return {.kind = Node::kMesh, .name = std::move(name), .number = number, .mesh = file_.AddMesh(tube)};
  }

  // Makes a joint that stands `offset` from its parent, and so at `place`.
  Node Joint(std::string name, int number, const Point& offset, const Point& place) const {
    // The translation counts from the parent, but the inverse bind needs the place in the whole
    // model. Callers must keep the two in step: the head lies 1 above the hips, which stand at 1,
    // so its place is 2.
    return {.kind = Node::kJoint,
            .name = std::move(name),
            .number = static_cast<std::uint16_t>(number),
            .translation = Sized(offset),
            .inverse_bind = InverseBind(Sized(place))};
  }

  Node Head() {
    Node head = Joint("head", kHead, {0, 1, 0}, {0, 2, 0});
    head.turn = 0.45;
    // Joint works out the matrix without a turn, so it is replaced by one that includes the head's
    // resting turn.
    head.inverse_bind = InverseBind(Sized({0, 2, 0}), head.turn);
    head.joint_flags = 8;
    // The keys begin and end at 115 / 256, about 0.449, close to the resting turn of 0.45.
    head.curves[kWait] = {{Curve::kRotation, Curve::kZ, {115 / 256.0, 0.5, 115 / 256.0}, 0, 2, true}};
    head.curves[kDamage] = {{Curve::kRotation, Curve::kX, {0, 0.6, 0}, 0.5}};
    head.children = {Joint("ef_head", kOverHead, {0, 0.5, 0}, {0, 2.5, 0}),
                     MeshNode("eyes", kEyes, Box(eye_, 0.2, 0.4, 0.1))};
    return head;
  }

  Node Hips() {
    const double size = model_.size;
    Node hips = Joint("hips", kHips, {0, 1, 0}, {0, 1, 0});
    // The curve gives the whole height and not a change from rest, so it has to contain the size
    // itself: at size 2 the hips move between 2 and 2.2.
    hips.curves[kWait] = {{Curve::kTranslation, Curve::kY, {size, 1.1 * size, size}}};
    hips.curves[kTackle] = {{Curve::kTranslation, Curve::kX, {0, 3 * size, 3 * size}}};
    if (model_.shear) hips.curves[kTackle].push_back({Curve::kScale, Curve::kY, {1, 1.5, 1}});
    // The last number is the action's own length, 40 frames or 1.33 seconds, so it follows the
    // action table.
    hips.curves[kDown] = {{Curve::kRotation, Curve::kZ, {0, 1.5}, actions_[kDown].Seconds()}};
    hips.children = {Head()};
    return hips;
  }

  Node Creature() {
    Tube body = Box(body_, 0, 2);
    // The bottom ring follows the hips alone. The top ring is split between hips and head, with
    // weights where 65535 is the whole: 32768 is a half, 16384 a quarter and 13107 a fifth.
    body.skin = {.joint = kHips,
                 .alone = 4,
                 .shared = {{kHips, kHead, 32768}, {kHips, kHead, 32768}, {kHips, kHead, 16384}, {kHips, kHead, 16384}},
                 .extra = {{0, kHead, 13107}}};
    Node glass = MeshNode("glass", kGlass, Box(glass_, 2, 2.2));
    glass.curves[kDamage] = {{Curve::kVisibility, Curve::kX, {1, 0, 1}, 0.5}};
    Tube touch_box = Box(body_, 0, 2);
    touch_box.has_uvs = false;
    // The hips must stay the first child, because AddLimb finds them with front().
    return {.kind = Node::kPlain,
            .name = "root",
            .number = kRoot,
            .children = {Hips(), MeshNode("body", kBody, body), glass, MeshNode("col_box", kTouchBox, touch_box)}};
  }

  void AddFlameJoints(Node& root) const {
    int i = 0;
    for (const char* name : {"WL1j", "WL2_J", "WL3_J", "WR1_J", "WR2_J", "WR3_J", "KOSIjnt"}) {
      // These joints hang from the root, which has no translation, so one point serves as both
      // offset and place.
      const Point place = {0.1 * i, 1.5, 0};
      root.children.push_back(Joint(name, kFlameJoints + i++, place, place));
    }
  }

  // Finds a point on a limb. Limbs stick out level from the hips, all around.
  static Point AlongLimb(int limb, double distance) {
    const double angle = kFullTurn * limb / kLimbCount;
    return {distance * std::cos(angle), 0, distance * std::sin(angle)};
  }
  static Point InLimb(int limb, double bones) {
    // A limb's first joint stands one bone away from the hips, hence the 1 added to `bones`; the 1
    // added to y is the height of the hips. Joint 0 is thus 0.2 out and joint 7 is 1.6 out.
    const auto [x, y, z] = AlongLimb(limb, kBoneLength * (bones + 1));
    return {x, y + 1, z};
  }
  static std::uint16_t LimbNode(int limb, int joint) {
    // Each limb takes nine numbers: eight joints and then its skin. Limb 1 has joints 29 to 36 and
    // skin 37.
    return static_cast<std::uint16_t>(kLimbs + limb * (kLimbJoints + 1) + joint);
  }

  Curves Waving(int phase) const {
    Curves curves;
    for (std::uint16_t number = 0; number < actions_.size(); ++number) {
      // The limbs get no curves in "tx_wink", in which the eyes' picture moves.
      if (number == kWink) continue;
      for (const Curve::Axis axis : {Curve::kX, Curve::kY, Curve::kZ}) {
        Curve& curve = curves[number].emplace_back(Curve{.target = Curve::kRotation, .axis = axis, .rate = 30});
        // Both ends are included, so an action of 30 frames gets 31 values. One wave lasts 30
        // frames, and the phase shifts with joint, axis and action.
        for (int frame = 0; frame <= actions_[number].frames; ++frame) {
          curve.values.push_back(0.2 * std::sin(kFullTurn * frame / 30 + 0.7 * phase + (axis + number)));
        }
      }
    }
    return curves;
  }

  // Makes this joint of a limb and those beyond it.
  Node LimbJoints(int limb, int joint) const {
    const std::string name = "limb" + std::to_string(limb) + "_" + std::to_string(joint);
    // The offset is one bone for the first joint too, since its parent, the hips, lies on the
    // limb's line. This agrees with the place from InLimb.
    Node node = Joint(name, LimbNode(limb, joint), AlongLimb(limb, kBoneLength), InLimb(limb, joint));
    node.curves = Waving(limb + joint);
    if (joint + 1 < kLimbJoints) node.children = {LimbJoints(limb, joint + 1)};
    return node;
  }

  // Makes a skin of 600 triangles. The hips pull a little on each vertex, so that few have the same weights.
  Tube LimbSkin(int limb, Offset material) const {
    constexpr int kSpans = 25, kSides = 12;
    Tube tube{.material = material, .sides = kSides, .has_lid = false, .skin = Skin{}};
    const Point along = AlongLimb(limb, 1);
    for (int vertex = 0; vertex < (kSpans + 1) * kSides; ++vertex) {
      const int ring = vertex / kSides;
      // Dividing by 26 rings rather than 25 spans keeps the last ring at 7 * 25 / 26, about 6.73.
      // The joint below is then at most 6, and `joint + 1` still names a real one.
      const double bones = (kLimbJoints - 1.0) * ring / (kSpans + 1);
      const double around = kFullTurn * (vertex % kSides) / kSides;
      // This is a unit vector at right angles to the limb, turning around it. It also pushes the
      // vertex outwards, by 0.15 at the hips and less towards the tip.
      const Point normal = {-along[2] * std::cos(around), std::sin(around), along[0] * std::cos(around)};
      Point point = InLimb(limb, bones);
      for (std::size_t i = 0; i < 3; ++i) point[i] += normal[i] * (0.15 - 0.015 * bones);
      tube.points.push_back(Sized(point));
      tube.normals.push_back(normal);

      const int joint = static_cast<int>(bones);
      // The weight is the share of the first joint. Ring 13 lies at 3.5 bones, so joints 3 and 4
      // get about half each, 32767 of 65535.
      tube.skin->shared.push_back(
          {LimbNode(limb, joint), LimbNode(limb, joint + 1), static_cast<std::uint16_t>((joint + 1 - bones) * 65535)});
      // The sine never falls below -1, so the weight stays between 0 and 20000 and fits the
      // unsigned type.
      tube.skin->extra.push_back(
          {static_cast<std::uint16_t>(vertex), kHips, static_cast<std::uint16_t>(10000 * (1 + std::sin(around)))});
    }
    return tube;
  }

  void AddLimb(Node& root, int limb) {
    const std::string name = "skin" + std::to_string(limb);
    const Offset hide = file_.AddTexture(256, 256, kRgb5a3, Rgb5a3Pixels(Hide(limb)));
    // The joints hang from the hips and move with them, but the skin hangs from the root.
    root.children.front().children.push_back(LimbJoints(limb, 0));
    root.children.push_back(
        MeshNode(name, LimbNode(limb, kLimbJoints), LimbSkin(limb, file_.AddMaterial(name, {{hide}}))));
  }

  const BattleModel& model_;
  const std::span<const Action> actions_;
  BattleFile file_;
  Offset body_ = 0, eye_ = 0, glass_ = 0;
};

} // namespace

base::Bytes BattleModel::Make() const { return Maker(*this).Make(); }

} // namespace testkit

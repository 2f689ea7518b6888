// Makes the game's model file: a container around an archive of records that point at each other.
#include "testkit/models/internal.h"
#include "testkit/models/models.h"

#include <algorithm>
#include <map>

namespace testkit {
namespace {

using namespace models;

// Pointers by the offset of their field.
using Pointers = std::map<Offset, Offset>;

class Archive {
public:
  // The 32 zero bytes keep every record away from offset 0, so that 0 can stand for "no target" in
  // Link.
  Archive() { data_.Zeros(32); }

  // The fields in `pointers` count from the start of this record, and the targets from the start
  // of the data. Targets must be placed before the record that points at them, so structures are
  // built from the leaves up.
  Offset Add(base::ByteView record, const Pointers& pointers = {}) {
    const Offset at = Place(data_, record);
    for (const auto& [field, target] : pointers) Link(at + field, target);
    return at;
  }
  Offset Add(std::size_t size, const Pointers& pointers = {}) { return Add(base::Bytes(size), pointers); }
  Offset AddAligned(base::ByteView data) { return Place(data_, data, 32); }

  // The extra four bytes stay zero and end the list. An empty list is therefore a single zero
  // word.
  Offset List(const std::vector<Offset>& records) {
    Pointers pointers;
    for (Offset i = 0; i < records.size(); ++i) pointers[4 * i] = records[i];
    return Add(4 * records.size() + 4, pointers);
  }

  void Link(Offset field, Offset target) {
    // A missing target leaves the field zero and out of the table of fields, so callers can pass
    // optional parts without a check.
    if (target == 0) return;
    data_.Put(field, target);
    // Nothing looks for duplicates here, so a field should be linked only once; a second link
    // would list it twice.
    fields_.push_back(field);
  }

  // Makes each record the only child of the one before it.
  Offset Descent(const std::vector<Offset>& records, Offset child_field) {
    // The last record's child stays untouched, which leaves it free for the child loop in Joints.
    // There must be at least one record, as the first is returned.
    for (std::size_t i = 1; i < records.size(); ++i) Link(records[i - 1] + child_field, records[i]);
    return records.front();
  }

  base::Bytes Finish(Offset scene, Offset boxes) {
    std::ranges::sort(fields_);
    Writer out;
    // The data is padded before its size is read, so the size covers the padding and the table of
    // fields starts on a multiple of four. This word and the zeros after it make a header of 32
    // bytes.
    out.U32(0).U32(static_cast<Offset>(data_.PadTo(4).size())).U32(static_cast<Offset>(fields_.size())).U32(2);
    out.Zeros(16).Add(data_.bytes());
    for (const Offset field : fields_) out.U32(field);
    // Each root is an offset and the place of its name among the names. The second name starts at
    // 11, because sizeof counts the closing zero of "scene_data".
    out.U32(scene).U32(0).U32(boxes).U32(sizeof "scene_data").Text("scene_data").U8(0).Text("bound_box").U8(0);
    // The first word is the size of the whole archive, known only now.
    out.Put(0, static_cast<Offset>(out.size()));
    return out.Take();
  }

private:
  Writer data_;
  std::vector<Offset> fields_;
};

enum Format : std::uint32_t { kI8 = 1, kRgb5a3 = 5, kC8 = 9, kCmpr = 14 };
// These are indices into the chain that Joints makes, and Section writes the first three into the
// file. The flame's joint exists only in the model of 113 joints.
enum JointNumber : std::size_t { kHips = 2, kHead = 3, kFacing = 4, kFlame = 99 };
constexpr Offset kChild = 0x08, kSibling = 0x0C, kMeshes = 0x10, kInverseBind = 0x38; // the offsets of a joint's fields

class Maker {
public:
  explicit Maker(const GameModel& model) : model_(model), joint_count_(model.flames ? 113 : 5) {}

  base::Bytes MakeArchive() {
    const base::Bytes white_block = {0xFF, 0xFF, 0, 0, 0, 0, 0, 0};
    Writer white;
    for (int i = 0; i < 4; ++i) white.Add(white_block);
    // The pictures must exist before the joints and the material animations are made: Link would
    // silently drop an offset that is still 0.
    white_ = Picture(8, 8, kCmpr, out_.AddAligned(white.bytes()));
    if (model_.flames) AddFlamePicture();

    const Offset root = Joints();
    std::vector<Offset> joint_trees, material_trees;
    for (const Action& action : Actions(model_.large)) {
      // Only the first animation is given the damage; later ones are made as usual.
      joint_trees.push_back(JointAnimation(action, joint_trees.empty() ? model_.damage : ModelDamage::kNone));
      material_trees.push_back(MaterialAnimation(action));
    }
    const Offset set = out_.Add(16, {{0, root}, {4, out_.List(joint_trees)}, {8, out_.List(material_trees)}});
    const Offset scene = out_.Add(16, {{0, out_.List({set})}});
    return out_.Finish(scene, Boxes());
  }

private:
  Offset Picture(std::uint16_t width, std::uint16_t height, Format format, Offset texels, float more_levels = 0) {
    Writer header;
    // The word after the format says whether there are smaller levels, and the last number says
    // how many: 2 for the flame with mip levels, giving 1 and 2.0.
    header.U32(0).U16(width).U16(height).U32(format).U32(more_levels > 0).F32(0).F32(more_levels);
    return out_.Add(header.bytes(), {{0, texels}});
  }

  void AddFlamePicture() {
    // The top bit is clear and the three alpha bits are full, so every colour is opaque and only
    // the low byte varies.
    const auto colour = [](int i) { return static_cast<std::uint16_t>(0x7000 + i % 256); };
    Writer colours, texels;
    for (int i = 0; i < 256; ++i) colours.U16(colour(i));
    palette_ = out_.Add(Writer().U32(0).U32(2).U32(0).U16(256).U16(0).bytes(), {{0, out_.AddAligned(colours.bytes())}});
    if (model_.flame_mip_levels) {
      // The two smaller levels follow the first one directly: 32768 + 8192 + 2048 texels of two
      // bytes each.
      for (int i = 0; i < 256 * 128 + 128 * 64 + 64 * 32; ++i) texels.U16(colour(i));
      flame_ = Picture(256, 128, kRgb5a3, out_.AddAligned(texels.bytes()), 2);
    } else {
      // The cast wraps after 255, so texel i picks colour i % 256 from the palette. That is the
      // same colour as in the version with mip levels.
      for (int i = 0; i < 256 * 128; ++i) texels.U8(static_cast<std::uint8_t>(i));
      flame_ = Picture(256, 128, kC8, out_.AddAligned(texels.bytes()));
    }
  }

  Offset Layer(Offset picture, Offset palette = 0, Offset next = 0) {
    Writer layer;
    layer.Zeros(12).U32(4).Zeros(12).Add(Floats(Point{1, 1, 1})).Zeros(12);
    layer.U32(1).U32(1).U8(1).U8(1).U16(0).U32(0x30010).F32(1).U32(1).Zeros(16);
    // The record is 0x5C bytes long; the picture and palette fields lie in its last 16 zero bytes.
    // A palette or next layer of 0 stays null.
    return out_.Add(layer.bytes(), {{0x04, next}, {0x4C, picture}, {0x50, palette}});
  }

  Offset LayersOfOnePicture() {
    const Offset texels = out_.AddAligned(base::Bytes(kSharedPictureSide * kSharedPictureSide));
    Offset first = 0;
    // The chain grows from its end: each new layer points at the one made before it, and the last
    // one made is returned as the head. All 2000 picture headers share one block of texels.
    for (int i = 0; i < 2000; ++i)
      first = Layer(Picture(kSharedPictureSide, kSharedPictureSide, kI8, texels), 0, first);
    return first;
  }

  Offset Triangle() {
    const double size = model_.size;
    const Offset positions = out_.AddAligned(Floats(std::array{0.0, 0.0, 0.0, size, 0.0, 0.0, 0.0, 2 * size, 0.0}));
    Writer attributes;
    // The stride of 12 bytes is three floats. The entry that starts with 0xFF ends the list of
    // attributes.
    attributes.U32(9).U32(3).U32(1).U32(4).U16(0).U16(12).U32(0).U32(0xFF).Zeros(20);
    // The command takes 9 bytes: a code for triangles, the count 3 and three indices of two bytes.
    // The zeros up to 32 do nothing when the list is drawn.
    const Offset commands = out_.AddAligned(Writer().U8(0x90).U16(3).U16(0).U16(1).U16(2).PadTo(32).bytes());
    return out_.Add(Writer().Zeros(12).U16(0x8000).U16(1).Zeros(8).bytes(),
                    {{0x08, out_.Add(attributes.bytes(), {{0x14, positions}})}, {0x10, commands}});
  }

  Offset Mesh(std::uint32_t render_mode, Offset layers) {
    const Offset colours = out_.Add(Writer().U32(0x808080FF).U32(0xFFFFFFFF).U32(0xFFFFFFFF).F32(1).F32(50).bytes());
    const Offset material = out_.Add(Writer().U32(0).U32(render_mode).Zeros(16).bytes(), {{8, layers}, {12, colours}});
    return out_.Add(16, {{8, material}, {12, Triangle()}});
  }

  Offset Joints() {
    struct Joint {
      std::uint32_t flags = 0x8;
      double rise = 0;
    };
    std::vector<Joint> joints = {{}, {0xA}, {0x9, 1}, {0x9, 1}, {0x208, 0.5}};
    // The 108 further joints get the default flags and no rise, so they all stand at the height of
    // the facing joint.
    joints.resize(joint_count_);
    std::vector<Offset> records;
    double height = 0;
    for (const auto& [flags, rise] : joints) {
      // Each joint is the child of the one before, so the rises add up: at size 1 the hips stand
      // at 1, the head at 2 and the facing joint at 2.5.
      height += rise * model_.size;
      Writer joint;
      joint.U32(0)
          .U32(flags)
          .Zeros(24)
          .Add(Floats(Point{1, 1, 1}))
          .Add(Floats(Point{0, rise * model_.size, 0}))
          .Zeros(8);
      // Only joints with the lowest flag bit set, the hips and the head, get an inverse bind
      // matrix; for others the field stays null.
      const Offset bind = (flags & 1) != 0 ? out_.Add(Floats(InverseBind({0, height, 0}))) : 0;
      records.push_back(out_.Add(joint.bytes(), {{kInverseBind, bind}}));
    }

    const bool shares = model_.damage == ModelDamage::kSharedPicture;
    out_.Link(records[kFacing] + kMeshes, Mesh(0x2015, shares ? LayersOfOnePicture() : Layer(white_)));
    if (model_.flames) out_.Link(records[kFlame] + kMeshes, Mesh(0x60002015, Layer(flame_, palette_)));
    if (model_.damage == ModelDamage::kSiblingLoop) out_.Link(records.back() + kSibling, records.back());
    // The head is an ancestor of the last joint, so going from child to child never ends.
    if (model_.damage == ModelDamage::kChildLoop) out_.Link(records.back() + kChild, records[kHead]);
    return out_.Descent(records, kChild);
  }

  // Makes an animation object with one track.
  Offset Motion(double frames, std::uint8_t type, std::uint8_t number_format, const base::Bytes& keys) {
    Writer track;
    track.U32(0).U32(static_cast<Offset>(keys.size())).F32(0).U8(type).U8(number_format).U8(0x20).Zeros(5);
    return out_.Add(Writer().U32(0).F32(static_cast<float>(frames)).Zeros(8).bytes(),
                    {{8, out_.Add(track.bytes(), {{0x10, out_.Add(keys)}})}});
  }

  // Makes a tree shaped like that of the joints, in which one node has content.
  Offset Tree(std::size_t node_size, std::size_t joint, Offset content) {
    std::vector<Offset> nodes;
    for (std::size_t i = 0; i < joint_count_; ++i)
      nodes.push_back(out_.Add(node_size, {{8, i == joint ? content : 0}}));
    return out_.Descent(nodes, 0);
  }

  // Animates the joints: the hips turn about Z from 0 to 0.
  Offset JointAnimation(const Action& action, ModelDamage damage) {
    // The frame count has to fit in one byte. The longest action has 120 frames.
    const base::Bytes two_linear = {0x12, 0, 0, static_cast<std::uint8_t>(action.frames), 0, 0};
    const base::Bytes endless = {0x87, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x80, 0x02};
    const double frames = damage == ModelDamage::kEndlessAction ? kEndlessFrames : action.frames;
    return Tree(20, kHips, Motion(frames, 3, 0x2F, damage == ModelDamage::kEndlessKeys ? endless : two_linear));
  }

  // Animates the materials: half way through, the flame shows its second picture.
  Offset MaterialAnimation(const Action& action) {
    // Even without flames each action gets a tree, so both lists of animations keep the same
    // length and order.
    if (!model_.flames) return Tree(12, kFlame, 0);
    // The half is rounded down: "damage" has 15 frames and switches at 7.
    const Offset motion = Motion(action.frames, 1, 0x60, {0x11, 0, static_cast<std::uint8_t>(action.frames / 2), 1});
    // The two counts of 2 belong to the lists of pictures and palettes. The palette is listed
    // twice so that either picture's index finds one.
    const Offset texture =
        out_.Add(Writer().Zeros(20).U16(2).U16(2).bytes(),
                 {{8, motion}, {12, out_.List({flame_, white_})}, {16, out_.List({palette_, palette_})}});
    return Tree(12, kFlame, out_.Add(16, {{8, texture}}));
  }

  Offset Boxes() {
    const double size = model_.flat_boxes ? 0 : model_.size;
    Writer boxes;
    boxes.U16(static_cast<std::uint16_t>(Actions(model_.large).size())).U16(0);
    for (const Action& action : Actions(model_.large)) {
      boxes.U16(0).U16(static_cast<std::uint16_t>(action.frames + 1));
      // There is a box for both the first and last frame, so "wait" with 30 frames has 31, as the
      // count above says. Flat boxes keep the count, but their corners all fall on the origin.
      for (int frame = 0; frame <= action.frames; ++frame) {
        boxes.Add(Floats(Scaled({-0.5, 0, -0.5}, size))).Add(Floats(Scaled({0.5, 2.2, 0.5}, size)));
      }
    }
    return out_.Add(boxes.bytes());
  }

  const GameModel& model_;
  const std::size_t joint_count_;
  Archive out_;
  Offset white_ = 0, flame_ = 0, palette_ = 0;
};

base::Bytes Section(int number, std::span<const Action> actions) {
  Writer section;
  section.Zeros(0x4C).U32(kHips).U32(kHead).U32(kFacing);
  // The table has 16 places, and those after the three joints are marked as empty.
  for (int i = 3; i < 16; ++i) section.U32(0xFFFFFFFF);
  const auto played = std::ranges::find(actions, number, &Action::section);
  // The section holds the action's index, which differs from its own number: section 1 plays
  // "kime", action 3. A section that no action names keeps zeros here, as most do in the small
  // model.
  if (played != actions.end()) section.U32(1).U32(static_cast<std::uint32_t>(played - actions.begin()));
  return section.PadTo(0xD0).Take();
}

} // namespace

base::Bytes GameModel::Make() const {
  constexpr int kSections = 17;
  constexpr std::size_t kWinkRecord = 0x42;
  const base::Bytes archive = Maker(*this).MakeArchive();
  Writer file;
  file.U32(static_cast<Offset>(archive.size())).Zeros(12).U32(kSections).Zeros(6).U16(12).PadTo(0x84);
  // These writes replace bytes inside the padded header, so they must come after PadTo. The
  // explicit types set how many bytes each one replaces.
  file.Put(kWinkRecord, std::uint8_t{2});
  file.Put(kWinkRecord + 18, std::uint8_t{kWink});
  file.Put(0x6E, std::uint16_t{kHead});
  for (int number = 0; number < kSections; ++number) file.Add(Section(number, Actions(large)));
  // The archive starts on a multiple of 32 and its own header is 32 bytes, so data aligned within
  // the archive is aligned in the file as well. Its size in the first word leaves out the final
  // padding.
  base::Bytes bytes = file.PadTo(32).Add(archive).PadTo(32).Take();
  if (damage == ModelDamage::kCutShort) bytes.resize(bytes.size() / 2);
  return bytes;
}

} // namespace testkit

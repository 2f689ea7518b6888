// The files that the pack adds to the game's disc, or puts in the place of the disc's own.
#include "base/text.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/pack/archives.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/rows/numbering.h"

#include <algorithm>
#include <set>

namespace cmr::gen4 {
namespace {

using engine::formats::FsysMember;
using engine::formats::MakeFsys;

// An archive of the disc that gets more members.
class Extended {
public:
  // The high 16 bits of a member's id are its group. The groups are gathered here, before anything
  // is added, so they stand for the disc's own members only.
  Extended(base::ByteView archive, const char* file_name)
      : members(pack_read_members(archive, file_name)), id_(pack_fsys_group(archive)) {
    for (const FsysMember& member : members) own_groups_.insert(static_cast<int>(member.id >> 16));
  }

  // Compares the group with those of the disc's members and then appends. The clash is only noted,
  // so a caller that cares has to ask `has_clash` before it calls `make`.
  void add(MemberKind kind, int group, std::string name, const base::Bytes& bytes) {
    has_clash_ |= own_groups_.contains(group);
    members.push_back({.id = kind.id(group), .type = kind.type, .name = std::move(name), .stored = bytes});
  }

  // Whether a new member has the group of an old one. The game finds a member by its group alone.
  bool has_clash() const { return has_clash_; }
  base::Bytes make() const { return MakeFsys(id_, members); }

  std::vector<FsysMember> members;

private:
  // Taken from the disc's archive and given to the rebuilt one, which so keeps its group.
  std::uint32_t id_;
  std::set<int> own_groups_;
  bool has_clash_ = false;
};

} // namespace

// `model` must hold a model, as it is dereferenced unchecked. The archive's id comes from the
// model's index, the same one that `with_models` lists and `tables_text` writes.
base::Bytes model_archive(const PkxRef& model) {
  const FsysMember member = {.id = kModelFileId, .type = kModelMember.type, .name = model->name, .stored = model->pkx};
  return MakeFsys(model_archive_id(model.index), {&member, 1});
}

// Creatures without a new model add nothing to the list.
base::Bytes with_models(base::ByteView archive_list, const Creatures& creatures) {
  std::vector<ListedArchive> archives;
  for (const Creature& creature : creatures) {
    if (const auto& model = creature.pkx) {
      archives.emplace_back(model_archive_id(model.index), model_archive_name(*model.thing));
    }
  }
  return pack_extend_toc(archive_list, archives);
}

base::Bytes with_cries(base::ByteView archive, const Creatures& creatures) {
  Extended cries(archive, kCryArchive);
  for (const Creature& creature : creatures) {
    if (!creature.cry) continue;
    cries.add(kCryHeaderMember, cry_header_group(creature.cry.index), "(null)", creature.cry->header);
    cries.add(kCryBodyMember, cry_body_group(creature.cry.index), "(null)", creature.cry->body);
  }
  if (cries.has_clash()) throw Fail("cry member id clash");
  // Puts all headers first, then all bodies, then the rest, the disc's own members included. Being
  // stable, the sort keeps the old members of a kind ahead of the new ones, and these in the order
  // of the creatures.
  std::ranges::stable_sort(cries.members, {}, [](const FsysMember& member) {
    return member.type == kCryHeaderMember.type ? 0 : member.type == kCryBodyMember.type ? 1 : 2;
  });
  return cries.make();
}

base::Bytes with_faces(base::ByteView archive, const Creatures& creatures) {
  Extended faces(archive, kFaceArchive);
  for (const Creature* creature : by_national_number(creatures)) {
    if (!creature->face) continue;
    const int number = creature->species;
    faces.add(kFaceMember, face_group(number), base::Fmt("g4face%03d", number), creature->face->bytes);
  }
  return faces.make();
}

base::Bytes with_icons(base::ByteView archive, const Creatures& creatures) {
  Extended icons(archive, kIconArchive);
  for (const Creature* creature : by_national_number(creatures)) {
    if (!creature->icon) continue;
    const std::string name = base::Fmt("g4body%03d", creature->species);
    icons.add(kIconMember, icon_group(creature->species), name, creature->icon->normal);
    // The variant takes the group right after the normal icon's, so each species uses up two.
    // Species 387 gives "g4body387" and "g4body387_c".
    icons.add(kIconMember, icon_group(creature->species) + 1, name + "_c", creature->icon->variant);
  }
  if (icons.has_clash()) throw Fail("zibb_dance member id clash");
  return icons.make();
}

} // namespace cmr::gen4

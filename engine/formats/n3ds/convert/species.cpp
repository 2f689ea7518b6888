#include "engine/formats/n3ds/convert/species.h"

#include "engine/formats/n3ds/dump/detect.h"
#include "engine/formats/n3ds/dump/packing.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/support/contains.h"

#include <algorithm>
#include <optional>

namespace n3ds {
namespace {

using Pieces = std::vector<base::Bytes>;

enum Member : std::size_t { kModel = 1, kTextures = 2, kMotions = 5 };

struct Slot {
  const char* role;
  std::size_t piece;
};
constexpr Slot kSlots[] = {{"idle", 0}, {"hit", 16}, {"faint", 17}, {"phys", 8}, {"special", 12}};
// Tried in this order, and the first piece that moves an eyelid wins. Piece 12 is also the special
// role's, so one piece can serve as both.
constexpr std::size_t kBlinkPieces[] = {1, 6, 3, 5, 9, 12};

base::Bytes read_member(const Garc& models, int group, Member member) {
  return lz11_maybe(models.read(static_cast<std::size_t>(group) * kFilesPerGroup + member));
}

// `least` is 1 for a model, so that its first piece exists, and 0 for pictures, as a creature may
// have none.
Pieces whole_pieces(base::ByteView package, std::size_t least) {
  bool ok = false;
  Pieces pieces = pc_split(package, &ok);
  if (!ok || pieces.size() < least) throw Fail("model package cut short");
  return pieces;
}

KqModel model_in(base::ByteView package) { return parse_model(whole_pieces(package, 1).front()); }

Pictures textures_in(base::ByteView package) {
  Pictures pictures;
  std::uint64_t decoded = 0; // a header alone can claim a large picture
  for (const base::Bytes& piece : whole_pieces(package, 0)) {
    const KqTexture texture = parse_texture(piece);
    // Counts four bytes for each pixel, in 64 bits, before anything is decoded: a picture of 1024
    // by 1024 adds 4194304. The limit holds for all pictures of the package together.
    decoded += std::uint64_t{4} * texture.width * texture.height;
    if (decoded > kLargestMember) throw Fail("3DS picture too large");
    pictures[texture.name] = decode_texture(texture);
  }
  return pictures;
}

// Reads a motion that a model can do without.
std::optional<KqMotion> motion_if_sound(const Pieces& pieces, std::size_t index) {
  try {
    KqMotion motion;
    if (index < pieces.size() && parse_motion(pieces[index], motion)) return motion;
  } catch (const std::exception&) {
    // The search goes on with the next piece.
  }
  return std::nullopt;
}

bool moves_flame(const KqMatChan& track) {
  return contains(track.name, "Fire") && !(track.translation(0).empty() && track.translation(1).empty());
}

bool moves_eyelid(const KqMatChan& track) {
  return track.unit == 0 && contains(track.name, "Eye") && !track.translation(1).empty();
}

// Unlike the flame and blink searches, this doesn't catch what parse_motion throws. A motion
// without bones is left out, and fill_missing_roles then replaces it.
void add_roles(const Pieces& pieces, Species& species) {
  for (const auto& [role, piece] : kSlots) {
    KqMotion motion;
    if (piece < pieces.size() && parse_motion(pieces[piece], motion) && !motion.bones.empty()) {
      species.motions.emplace_back(role, std::move(motion));
    }
  }
}

void add_flames(const Pieces& pieces, Species& species) {
  for (std::size_t i = 0; i < pieces.size(); ++i) {
    if (std::ranges::count(kSlots, i, &Slot::piece) > 0) continue;
    std::optional<KqMotion> motion = motion_if_sound(pieces, i);
    // A flame motion moves no bones, has its flag set and slides a fire material along at least
    // one axis.
    if (!motion || !motion->bones.empty() || !motion->flag || std::ranges::none_of(motion->materials, moves_flame))
      continue;
    species.motions.emplace_back("_fx", std::move(*motion));
    return;
  }
}

void add_blink(const Pieces& pieces, Species& species) {
  for (const std::size_t i : kBlinkPieces) {
    std::optional<KqMotion> motion = motion_if_sound(pieces, i);
    if (!motion || std::ranges::none_of(motion->materials, moves_eyelid)) continue;
    species.motions.emplace_back("_blink", std::move(*motion));
    return;
  }
}

// Throws when there is no idle motion.
void fill_missing_roles(Species& species) {
  species.motion_for("idle");
  for (const Slot& slot : kSlots) {
    if (species.mot(slot.role)) continue;
    KqMotion stand_in = species.motion_for(species.mot("phys") ? "phys" : "special");
    species.motions.emplace_back(slot.role, std::move(stand_in));
  }
}

} // namespace

// The pointer leads into `motions`, so adding a motion can leave it dangling.
const KqMotion* Species::mot(std::string_view name) const {
  for (const auto& [known, motion] : motions) {
    if (known == name) return &motion;
  }
  return nullptr;
}

const KqMotion& Species::motion_for(std::string_view role) const {
  const KqMotion* motion = mot(role) ? mot(role) : mot("idle");
  if (!motion) throw Fail("no idle motion");
  return *motion;
}

Species parse_species(base::ByteView model, base::ByteView textures, base::ByteView motions) {
  Species species;
  species.model = model_in(model);
  species.textures = textures_in(textures);
  // The motions aren't held to a least number of pieces, since the steps below check each index
  // and fill the gaps.
  const Pieces pieces = pc_split(motions);
  add_roles(pieces, species);
  add_flames(pieces, species);
  add_blink(pieces, species);
  fill_missing_roles(species);
  return species;
}

Species load_species(const Garc& models, int group) {
  const base::Bytes model = read_member(models, group, kModel), textures = read_member(models, group, kTextures);
  Species species = parse_species(model, textures, read_member(models, group, kMotions));
  species.group = group;
  return species;
}

KqModel load_model_only(const Garc& models, int group) { return model_in(read_member(models, group, kModel)); }

} // namespace n3ds

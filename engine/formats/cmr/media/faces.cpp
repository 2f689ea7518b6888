/*
 * Makes the menu faces and body pictures of the added creatures. MenuPictures loads the battle
 * disc's tables and one picture archive once, then gives two squares for a species. These are
 * scaled or placed on a larger canvas and encoded into a copy of a picture from the game's own
 * archive, which supplies the format and the size. A source folder bypasses all this, and its
 * finished files are returned as they are. On the disc's path, a species without a usable picture
 * ends the run with an exception.
 */
#include "engine/formats/cmr/media/faces.h"

#include "base/text.h"
#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/media/palette_picture.h"
#include "engine/formats/cmr/picture/blocks.h"
#include "engine/formats/cmr/picture/lanczos.h"
#include "engine/formats/cmr/rows/cmr_data.h"
#include "engine/formats/cmr/rows/numbering.h"
#include "engine/formats/cmr/source/fsys_members.h"

#include <algorithm>
#include <map>

namespace cmr {
namespace {

using base::Fmt;

// One of the battle disc's two kinds of menu pictures. Each picture holds two squares, one above the other.
struct MenuKind {
  // The archive's name is also the one under which the work on its pictures is run.
  const char* archive;
  std::uint64_t id_field; // where the id lies in a row of the picture table
  int side;
  // If set, `side` gives the least size and the rest of the picture is ignored. If not, the
  // picture must be exactly `side` wide and twice as high.
  bool may_hold_more;
};
constexpr MenuKind kMenuFace{.archive = "menu_face.fsys", .id_field = 0, .side = 48, .may_hold_more = true};
constexpr MenuKind kMenuBody{.archive = "menu_vorling.fsys", .id_field = 4, .side = 54, .may_hold_more = false};

// These are the game's own archives. Their pictures show what the new ones have to look like.
constexpr char kFaceArchive[] = "zibb_face.fsys", kBodyArchive[] = "zibb_dance.fsys";

// A face file holds two of these squares, one above the other, so its template must be 42 by 84.
constexpr int kFaceSide = 42;
constexpr std::size_t kBodyHeadSize = 160; // before the picture file

// A member of a few bytes can unpack to many megabytes, and every creature decodes or copies one. Real ones have 13 KB.
base::Bytes extract_picture(base::ByteView archive, const FsysEntry& entry) {
  // This is 1048576 bytes; a file of just that size still passes.
  constexpr std::size_t kLargestFile = 1 << 20;
  base::Bytes file = fsys_extract(archive, entry);
  if (file.size() > kLargestFile) throw Fail("face: file too large");
  return file;
}

// Finds a species' picture in three steps: the species table gives a row of the picture table,
// that row gives an id, and the id gives a member of the archive. The object keeps a reference to
// the disc, which must therefore outlive it.
class MenuPictures {
public:
  MenuPictures(const DiscSource& disc, const MenuKind& kind) : disc_(disc), kind_(kind) {
    constexpr std::size_t kPictureTable = 0, kSpeciesTable = 21;
    read_disc_file(disc, kTables, [this](base::ByteView common) {
      // The tables are known by their index in the archive, not by a name.
      for (const FsysEntry& entry : fsys_entries(common)) {
        if (entry.index == kPictureTable) picture_table_ = fsys_extract(common, entry);
        if (entry.index == kSpeciesTable) species_table_ = fsys_extract(common, entry);
      }
      // An empty table is treated like a missing one.
      if (picture_table_.empty() || species_table_.empty())
        throw Fail("The Clash Meridian disc's picture tables are not as expected.");
    });

    // The packed archive is kept, because `members_` holds just the entries and picture_of unpacks
    // a member when it is asked for.
    archive_ = disc.read(kind.archive);
    use_disc_file(disc, kind.archive, [this] {
      // If an id occurs twice, the later entry replaces the earlier.
      for (FsysEntry& entry : fsys_entries(archive_)) members_[entry.id] = std::move(entry);
    });
  }

  // Gives the upper and the lower square.
  std::array<Rgba, 2> squares_of(int species) const {
    std::uint32_t id = 0;
    // The two steps run under the names of different files, as the id comes from the tables and
    // the picture from the archive.
    use_disc_file(disc_, kTables, [&] { id = picture_id(species); });
    Rgba picture;
    use_disc_file(disc_, kind_.archive, [&] { picture = picture_of(id); });
    const int side = kind_.side;
    // The lower square begins at `side`, also in a higher picture: for a face, rows 0 to 47 and
    // then 48 to 95.
    return {cut_out(picture, {0, 0, side, side}), cut_out(picture, {0, side, side, side})};
  }

private:
  static constexpr char kTables[] = "common.fsys";

  std::uint32_t picture_id(int species) const {
    constexpr std::uint64_t kFirstRow = 48, kSpeciesRowSize = 12, kPictureRowSize = 16;
    constexpr std::uint64_t kNumber = 2, kPictureRow = 4;
    const CheckedBigEndian by_species(species_table_, kFaceTooShort), pictures(picture_table_, kFaceTooShort);
    // Species 387 has its row at 48 + 12 * 387 = 4692.
    const std::uint64_t row = kFirstRow + kSpeciesRowSize * static_cast<std::uint64_t>(species);
    // The row repeats the species' number. Comparing it catches a table with another layout before
    // a wrong picture is taken.
    if (by_species.u16(row + kNumber) != species)
      throw Fail(Fmt("Clash Meridian's picture table row %d is not this species.", species));
    // For picture row 400 and a body, the id lies at 48 + 16 * 400 + 4 = 6452.
    return pictures.u16(kFirstRow + kPictureRowSize * by_species.u16(row + kPictureRow) + kind_.id_field);
  }

  Rgba picture_of(std::uint32_t id) const {
    const auto entry = members_.find(id);
    if (entry == members_.end()) throw Fail(Fmt("Clash Meridian has no menu picture %u.", id));
    Rgba picture = decode_c8(extract_picture(archive_, entry->second));
    const int side = kind_.side;
    // squares_of cuts without a further check, so both squares must lie within the picture here.
    const bool fits = kind_.may_hold_more ? picture.width >= side && picture.height >= 2 * side
                                          : picture.width == side && picture.height == 2 * side;
    if (!fits) throw Fail(Fmt("Clash Meridian's menu picture %u has another size.", id));
    return picture;
  }

  const DiscSource& disc_;
  MenuKind kind_;
  base::Bytes species_table_, picture_table_, archive_;
  std::map<std::uint32_t, FsysEntry> members_;
};

// Throws if the member is missing or has fewer than `least` bytes. With 0, its size is left to the
// later steps to judge.
base::Bytes read_template(const DiscSource& game, const char* archive_name, const char* member, std::size_t least) {
  base::Bytes model;
  read_disc_file(game, archive_name, [&](base::ByteView archive) {
    const std::vector<FsysEntry> entries = fsys_entries(archive);
    const auto entry = std::ranges::find(entries, member, &FsysEntry::name);
    if (entry != entries.end()) model = extract_picture(archive, *entry);
    if (entry == entries.end() || model.size() < least) throw Fail(Fmt("ZORV's %s has no %s.", archive_name, member));
  });
  return model;
}

// Shrinks both squares from 48 to 42 pixels. encode_c8 throws if the template has another size
// than the picture built here.
base::Bytes face_file(const std::array<Rgba, 2>& frames, base::ByteView model) {
  Rgba face = transparent_picture(kFaceSide, 2 * kFaceSide);
  paste(face, resize_lanczos(frames[0], kFaceSide, kFaceSide), 0, 0);
  paste(face, resize_lanczos(frames[1], kFaceSide, kFaceSide), 0, kFaceSide);
  return encode_c8(face, model);
}

// The game plays three frames; this body stands still in all of them.
base::Bytes body_file(const Rgba& body, base::ByteView model) {
  // The canvas must have the size of the template's picture, or encode_c8 throws. A body 54 pixels
  // wide placed at 5 leaves 5 free on the right, as 5 + 54 + 5 = 64.
  Rgba frames = transparent_picture(64, 192);
  for (const int top : {10, 72, 134}) paste(frames, body, 5, top);
  base::BigEndianWriter file;
  // The head is taken over unchanged. The offsets in the picture's header count from the end of
  // that head, so encode_c8 gets the template without it.
  return file.Add(model.first(kBodyHeadSize)).Add(encode_c8(frames, model.subspan(kBodyHeadSize))).Take();
}

std::vector<FaceOut> finished_faces(const DiscSource& folder) {
  const std::vector<std::string> names = folder.sorted_names();
  std::vector<FaceOut> faces;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    const std::string name = Fmt("faces/%d.face", species);
    if (std::ranges::binary_search(names, name)) faces.push_back({species, folder.read(name)});
  }
  return faces;
}

std::vector<IconOut> finished_icons(const DiscSource& folder) {
  const std::vector<std::string> names = folder.sorted_names();
  std::vector<IconOut> icons;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    const std::string normal = Fmt("icons/%d_n.bin", species), variant = Fmt("icons/%d_s.bin", species);
    // An icon needs both pictures; a species with just one is left out.
    if (std::ranges::binary_search(names, normal) && std::ranges::binary_search(names, variant))
      icons.push_back({species, folder.read(normal), folder.read(variant)});
  }
  return icons;
}

} // namespace

std::vector<FaceOut> gen4_faces(const DiscSource& source, const DiscSource& game) {
  if (source.game_id() == kSourceFolderId) return finished_faces(source);

  // The template is read once, before the loop, and face_file copies it for each species.
  const base::Bytes model = read_template(game, kFaceArchive, "face025", 0);
  const MenuPictures pictures(source, kMenuFace);
  std::vector<FaceOut> faces;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    const std::array<Rgba, 2> squares = pictures.squares_of(species);
    // Encoding runs under the name of the game's archive, since the template comes from there.
    use_disc_file(game, kFaceArchive, [&] { faces.push_back({species, face_file(squares, model)}); });
  }
  return faces;
}

std::vector<IconOut> gen4_icons(const DiscSource& source, const DiscSource& game) {
  if (source.game_id() == kSourceFolderId) return finished_icons(source);

  // One byte more than the head makes sure that body_file can split the template and has something
  // left to encode into.
  const base::Bytes model = read_template(game, kBodyArchive, "unknown_a", kBodyHeadSize + 1);
  const MenuPictures pictures(source, kMenuBody);
  std::vector<IconOut> icons;
  for (int species = kFirstGen4Species; species <= kLastGen4Species; ++species) {
    // This species gets no icon from the disc, though gen4_faces does make its face. A source
    // folder may still supply one.
    if (species == kFinishedSpecies) continue;
    // The upper square is the normal body, the lower one the variant.
    const auto [normal, variant] = pictures.squares_of(species);
    use_disc_file(game, kBodyArchive, [&] {
      icons.push_back({species, body_file(normal, model), body_file(variant, model)});
    });
  }
  return icons;
}

} // namespace cmr

// Makes the faces that the new species have until the game has drawn better ones: cut from the handheld game's box
// icons.
#include "base/text.h"
#include "engine/formats/cmr/source/names.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/data/nuvo.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/model/texture.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/picture/shaping.h"
#include "engine/formats/n3ds/plan/lists.h"

#include <algorithm>
#include <optional>

namespace n3ds::gen57 {
namespace {

constexpr char kIconArchive[] = "a/2/5/7";
constexpr std::size_t kHeadSize = 128;
// All icons are held at once, and a compressed one may claim any size without having the data.
constexpr std::uint32_t kLongestIconEdge = 512;

// An icon is named "zibb_icon_", three digits, "_", a tag and "_001".
struct IconName {
  int model = 0;
  int rank = 0; // the lower, the plainer the creature's look
};

struct Icon {
  int rank = 0;
  Image8 picture;
};

// An empty tag also gets 2, the last choice.
int rank_of(std::string_view tag) {
  if (tag == "f" || tag == "m") return 0;
  return tag.starts_with("normal") ? 1 : 2;
}

// Takes what follows the prefix: "387_f_001" gives model 387 and the tag "f", so rank 0. "387_001"
// has no tag part and gives nothing, as only "001" is left once the digits and their "_" are gone.
std::optional<IconName> name_behind_prefix(std::string_view text) {
  constexpr std::size_t kDigits = 3;
  const std::string_view digits = text.substr(0, kDigits);
  // The length is tested first, so that there is a character behind the digits to look at.
  if (text.size() <= kDigits || !std::ranges::all_of(digits, base::IsDigit) || text[kDigits] != '_')
    return std::nullopt;
  text.remove_prefix(kDigits + 1);
  // Cuts the text at the first character that can't be in a name, so that a "_001" further on in
  // the head isn't taken for this name's end.
  text = text.substr(0, text.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_"));
  const std::size_t end = text.find("_001");
  if (end == text.npos) return std::nullopt;
  return IconName{cmr::leading_number(digits), rank_of(text.substr(0, end))};
}

std::optional<IconName> name_of(base::ByteView member) {
  constexpr std::string_view kPrefix = "zibb_icon_";
  if (member.size() < kHeadSize) return std::nullopt;
  const std::string head(member.begin(), member.begin() + kHeadSize);
  // A prefix without a proper name behind it doesn't end the search; it goes on one character
  // later.
  for (std::size_t at = head.find(kPrefix); at != head.npos; at = head.find(kPrefix, at + 1)) {
    if (const auto name = name_behind_prefix(std::string_view(head).substr(at + kPrefix.size()))) return name;
  }
  return std::nullopt;
}

// Icons are stored the other way up than the textures of models.
Image8 picture_of(base::ByteView member) {
  const base::LittleEndian in(member);
  // The member must have a whole head of kHeadSize bytes, with the pixel data right behind it.
  // best_icons() sees to that by calling name_of() first, which turns down shorter members.
  const KqTexture texture{.width = in.U16(104),
                          .height = in.U16(106),
                          .format = in.U16(108),
                          .data = {member.begin() + kHeadSize, member.end()}};
  if (std::max(texture.width, texture.height) > kLongestIconEdge) throw Fail("a box icon is too large");
  const cmr::Rgba decoded = decode_texture(texture);
  const std::ptrdiff_t row_size = 4 * decoded.width;
  Image8 picture{decoded.width, decoded.height};
  // Copies whole rows from the last to the first, at four bytes a pixel. The pixels must be a
  // whole number of rows, as the loop stops only when it meets the beginning exactly.
  for (auto end = decoded.pixels.end(); end != decoded.pixels.begin(); end -= row_size)
    picture.pixels.insert(picture.pixels.end(), end - row_size, end);
  return picture;
}

// Turns the list of model numbers round, since icons are named by model and not by species. A
// species without a model number is left out.
std::map<int, int> species_by_model(const std::string& lists) {
  const ModelNumbers numbers(lists);
  std::map<int, int> species;
  for (int nat = kFirstGen57Species; nat <= kLastGen57Species; ++nat) {
    if (const std::optional<int> model = numbers.of_species(nat)) species[*model] = nat;
  }
  return species;
}

std::map<int, Icon> best_icons(Nuvo& dump, const std::map<int, int>& species) {
  std::map<int, Icon> best;
  const std::size_t count = dump.garc(kIconArchive).count();
  for (std::size_t i = 0; i < count; ++i) {
    const base::Bytes member = dump.read_entry(kIconArchive, i);
    const std::optional<IconName> name = name_of(member);
    if (!name || !species.contains(name->model)) continue;
    const int nat = species.at(name->model);
    // Of icons with the same rank the first one stays: ranks 1, 0, 0 leave the second icon. A
    // picture is decoded only when its icon takes the place.
    if (!best.contains(nat) || name->rank < best.at(nat).rank) best[nat] = {name->rank, picture_of(member)};
  }
  return best;
}

} // namespace

std::set<int> add_faces(const Build& build) {
  std::set<int> faces;
  for (const auto& [nat, icon] : best_icons(build.dump, species_by_model(build.options.data))) {
    Image8 face;
    // A species whose icon gives no face gets no file and stays out of the returned set, by which
    // later steps know who has one.
    if (!box_icon_face(icon.picture, &face)) continue;
    build.files.write_bytes(face_member(nat), png_encode(face));
    faces.insert(nat);
  }
  return faces;
}

} // namespace n3ds::gen57

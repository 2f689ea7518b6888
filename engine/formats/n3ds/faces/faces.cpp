#include "engine/formats/n3ds/faces/faces.h"

#include "base/text.h"
#include "engine/formats/n3ds/faces/internal.h"
#include "engine/formats/n3ds/faces/silhouette.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/picture/shaping.h"

#include <algorithm>

namespace n3ds {
namespace {

namespace fs = std::filesystem;

// A good face covers so much of its circle.
constexpr double kLeastCover = 0.35;
constexpr double kMostCover = 0.995;
// So much of an outline is head, where no one has set that by hand.
constexpr double kUsualHeadShare = 0.22;

constexpr const char* kSecondLook = "faces (second look)";

// What a stored file holds only saves work: one that is missing or damaged gives nothing, and the work is done.
template <typename Parse>
auto read_stored(const fs::path& file, Parse parse) -> std::optional<decltype(parse(JV()))> {
  try {
    return parse(json_read_file(file));
  } catch (const Fail&) {
    return std::nullopt;
  }
}

JV speed_numbers_of(const FacesArgs& args) {
  const auto of_this_dump = [&](const JV& file) {
    return file.at("version").integer() == 1 ? file.at("dumps").at(args.dump) : JV();
  };
  return read_stored(args.data + "/gen57_speed_numbers.json", of_this_dump).value_or(JV());
}

struct HeadViews {
  Views views;
  Reasons why;
};

HeadViews head_views(const Faces& faces, const std::vector<int>& species) {
  const fs::path path = faces.in_work(kViewsFile);
  const auto parse = [](const JV& file) { return HeadViews{views_of(file.at("views")), reasons_of(file.at("why"))}; };
  if (std::optional<HeadViews> stored = read_stored(path, parse)) return std::move(*stored);

  HeadViews heads;
  faces.views_parallel(species, false, heads.views, heads.why);
  write_views(path, heads.views, &heads.why, faces.args.crlf);
  return heads;
}

// Gives the views of the whole creatures, as far as the species have one.
Views wide_views(const Faces& faces, const std::vector<int>& species) {
  const fs::path path = faces.in_work("wide_views.json");
  Views wide = read_stored(path, views_of).value_or(Views());
  std::vector<int> missing = species;
  std::erase_if(missing, [&](int number) { return wide.contains(number); });
  if (!missing.empty()) {
    Reasons unused;
    faces.views_parallel(missing, true, wide, unused);
    write_views(path, wide, nullptr, faces.args.crlf);
  }
  std::erase_if(wide, [&](const auto& entry) { return std::ranges::count(species, entry.first) == 0; });
  return wide;
}

PictureOrders orders_for(const Faces& faces, const Views& views, const std::string& prefix = "") {
  PictureOrders orders;
  for (const auto& [species, view] : views) {
    const std::string name = prefix + std::to_string(species);
    orders.push_back({faces.face_item(species, view, name), name + ".png"});
  }
  return orders;
}

bool needs_mending(const Faces& faces, int species) {
  if (framing_share(species) != 0) return true;
  const std::optional<Image8> picture = read_drawing(faces.drawing(species));
  return !picture || !face_ok(*picture, kLeastCover, kMostCover);
}

// Has the whole creatures drawn, and finds their heads in those pictures.
Views second_look(const Faces& faces, const std::vector<int>& species) {
  const Views wide = wide_views(faces, species);
  faces.render_all(orders_for(faces, wide, "w"), "w", kSecondLook);
  Views mended;
  for (const auto& [number, view] : wide) {
    const std::optional<Image8> picture = read_drawing(faces.drawing(number, "w"));
    if (!picture) continue;
    const double share = framing_share(number) != 0 ? framing_share(number) : kUsualHeadShare;
    if (const std::optional<FaceView> head = view_from_silhouette(*picture, view, share)) mended[number] = *head;
  }
  return mended;
}

// Replaces the first drawings, but for those that an earlier run has replaced.
void draw_mended(const Faces& faces, const Views& mended) {
  const fs::path record = faces.in_work("mended.json");
  const auto parse = [](const JV& file) {
    std::set<int> species;
    for (const JV& item : file.items) species.insert(item.integer());
    return species;
  };
  const std::set<int> already = read_stored(record, parse).value_or(std::set<int>());
  for (const auto& [species, view] : mended) {
    if (!already.contains(species)) fs::remove(faces.drawing(species));
  }
  faces.render_all(orders_for(faces, mended), "m", kSecondLook);

  // Where the game has failed, the next run makes a first drawing again, and must not take it for a mended one.
  std::vector<int> replaced;
  for (const auto& [species, view] : mended) {
    if (read_drawing(faces.drawing(species))) replaced.push_back(species);
  }
  write_text(record, "[" + listed(replaced) + "]", false);
}

} // namespace

void Faces::run() {
  speed_numbers = speed_numbers_of(args);
  fs::create_directories(args.work);
  const std::vector<int> species(args.species.begin(), args.species.end());
  const HeadViews heads = head_views(*this, species);

  const std::vector<std::string> undrawn = render_all(orders_for(*this, heads.views), "f", "faces");
  if (!undrawn.empty()) args.log("faces not drawn: [" + base::Join(undrawn, ", ") + "]");

  std::vector<int> mend;
  for (const auto& [number, view] : heads.views) {
    if (needs_mending(*this, number)) mend.push_back(number);
  }
  if (!mend.empty()) {
    args.log("mending: [" + listed(mend) + "]");
    draw_mended(*this, second_look(*this, mend));
  }
  cut(species, heads.why);
}

void make_faces(const FacesArgs& args) { Faces{args}.run(); }

} // namespace n3ds

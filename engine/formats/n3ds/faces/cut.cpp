// Makes the faces of the packs from the drawings.
#include "base/text.h"
#include "engine/formats/n3ds/faces/internal.h"
#include "engine/formats/n3ds/picture/shaping.h"
#include "engine/formats/n3ds/support/files.h"

namespace n3ds {
namespace {

namespace fs = std::filesystem;

constexpr int kFaceSide = 84;
// This status goes into the list of faces, and is also compared to tell success from everything
// else.
constexpr const char* kRendered = "rendered";
constexpr std::size_t kLongestComplaint = 100;

// One of the two packs, and the words for it.
struct Pass {
  bool is_gen4;
  // It opens a bracket, which is closed behind the reason.
  const char* no_picture;
  const char* list_file;
  const char* summary_head;
  const char* summary_tail;
};
constexpr Pass kGen57Pass = {false, "box icon (", kFaceList, "faces: ", " from the box icon"};
constexpr Pass kGen4Pass = {true, "not drawn (", kGen4FaceList, "Gen 4 faces: ", " not drawn"};

std::string reason_for(int species, const Reasons& why) {
  const auto found = why.find(species);
  // A reason that is known but empty counts as none.
  return found == why.end() || found->second.empty() ? "render missing" : found->second;
}

// Returns the species' status. A damaged or empty drawing concerns it alone; a failed write throws.
std::string cut_face(const fs::path& drawing, const fs::path& face) {
  // It is declared outside the `try` so that the face is written after it, where a failure isn't
  // taken for a damaged drawing.
  base::Bytes png;
  try {
    png = png_encode(round_face(decode_drawing(drawing), kFaceSide));
  } catch (const std::exception& failure) {
    // The limit counts "cut: " too, but not the words and brackets around it.
    return "box icon (" + (std::string("cut: ") + failure.what()).substr(0, kLongestComplaint) + ")";
  }
  write_file(face, png);
  return kRendered;
}

// Cuts the faces of one pack, then writes its list and logs a summary. A species without a drawing
// gets a row with the reason, and its face file isn't touched.
void cut_pack(const Faces& faces, const Pass& pass, const std::vector<int>& species, const Reasons& why) {
  const FacesArgs& args = faces.args;
  const fs::path pack = pass.is_gen4 ? args.gen4_faces : args.pack;
  const fs::path folder = pack / "textures" / "faces";
  fs::create_directories(folder);

  std::vector<std::string> rows;
  std::vector<int> others;
  for (const int number : species) {
    // A species in `extra` belongs to the Gen 4 pack alone, so no species is cut in both passes.
    if (args.extra.contains(number) != pass.is_gen4) continue;
    const fs::path drawing = faces.drawing(number);
    const std::string status = fs::exists(drawing) ? cut_face(drawing, folder / (std::to_string(number) + ".png"))
                                                   : pass.no_picture + reason_for(number, why) + ")";
    rows.push_back(base::Fmt(R"( "%d": %s)", number, jstr(status).c_str()));
    if (status != kRendered) others.push_back(number);
  }
  // Without rows the list is still written, as an empty object.
  write_text((pass.is_gen4 ? fs::path(args.work) : pack) / pass.list_file,
             rows.empty() ? "{}" : "{\n" + base::Join(rows, ",\n") + "\n}", args.crlf);

  // Each of the others has a row too, so the difference can't fall below 0.
  const std::string summary = base::Fmt("%s%zu rendered, %zu%s", pass.summary_head, rows.size() - others.size(),
                                        others.size(), pass.summary_tail);
  args.log(others.empty() ? summary : summary + ": " + listed(others));
}

} // namespace

void Faces::cut(const std::vector<int>& species, const Reasons& why) const {
  cut_pack(*this, kGen57Pass, species, why);
  // Without a folder for them, the species of `extra` appear in neither list.
  if (!args.extra.empty() && !args.gen4_faces.empty()) cut_pack(*this, kGen4Pass, species, why);
}

} // namespace n3ds

/*
 * Turns views, reasons and drawings into files of the work folder and back. Views and reasons are
 * written as JSON text by hand, one species to a line in rising order, and read back from parsed
 * values. Numbers are written so that they read back exactly, so a stored view equals the one it
 * was made from. Drawings are only read here, and one with nothing visible is treated like a
 * damaged one.
 */
#include "engine/formats/n3ds/faces/run_files.h"

#include "base/text.h"
#include "engine/formats/cmr/errors.h"
#include "engine/formats/n3ds/support/files.h"

#include <charconv>
#include <cstdlib>
#include <limits>

namespace n3ds {
namespace {

std::string view_lines(const Views& views) {
  std::vector<std::string> lines;
  for (const auto& [species, view] : views) {
    lines.push_back(base::Fmt(R"(  "%d": {"x": %s, "y": %s, "z": %s, "r": %s, "yaw": %s, "pitch": %s, "how": %s})",
                              species, shortest_d(view.x).c_str(), shortest_d(view.y).c_str(),
                              shortest_d(view.z).c_str(), shortest_d(view.r).c_str(), shortest_d(view.yaw).c_str(),
                              shortest_d(view.pitch).c_str(), jstr(view.how).c_str()));
  }
  return base::Join(lines, ",\n");
}

std::string reason_lines(const Reasons& why) {
  std::vector<std::string> lines;
  for (const auto& [species, reason] : why) lines.push_back(base::Fmt(R"(  "%d": %s)", species, jstr(reason).c_str()));
  return base::Join(lines, ",\n");
}

// Gives 0 for a key that is no number.
int species_named(const std::string& key) {
  // This value stays when no digits are found or the number is too large for an int. Reading stops
  // at the first other character, so "12ab" gives 12.
  int species = 0;
  std::from_chars(key.data(), key.data() + key.size(), species);
  return species;
}

bool is_blank(const Image8& picture) {
  // Each pixel has four bytes with the alpha last. One pixel that isn't fully clear is enough, and
  // a picture without pixels is blank.
  for (std::size_t alpha = 3; alpha < picture.pixels.size(); alpha += 4) {
    if (picture.pixels[alpha] != 0) return false;
  }
  return true;
}

} // namespace

std::string shortest_d(double number) {
  std::string text;
  // Tries more digits until the text reads back as the same number: 18 gives "2e+01", then "18",
  // which gets ".0" below. The last try has enough digits for any finite double.
  for (int digits = 1; digits <= std::numeric_limits<double>::max_digits10; ++digits) {
    text = base::Fmt("%.*g", digits, number);
    if (std::strtod(text.c_str(), nullptr) == number) break;
  }
  // The "n" is there for "nan" and "inf", which must not get ".0" either.
  return text.find_first_of(".eEn") == std::string::npos ? text + ".0" : text;
}

std::string jstr(std::string_view text) { return '"' + jesc(text) + '"'; }

std::string listed(const std::vector<int>& species) {
  std::vector<std::string> numbers;
  for (const int number : species) numbers.push_back(std::to_string(number));
  return base::Join(numbers, ", ");
}

Image8 decode_drawing(const std::filesystem::path& path) {
  Image8 picture = png_decode(read_bytes(path));
  if (is_blank(picture)) cmr::fail("the picture is empty");
  return picture;
}

std::optional<Image8> read_drawing(const std::filesystem::path& path) {
  try {
    // Only runtime errors mean a bad drawing; others, such as running out of memory, go on to the
    // caller.
    return decode_drawing(path);
  } catch (const std::runtime_error&) {
    return std::nullopt;
  }
}

void write_text(const std::filesystem::path& path, std::string_view text, bool crlf) {
  write_file(path, eolfix(text, crlf));
}

void write_views(const std::filesystem::path& path, const Views& views, const Reasons* why, bool crlf) {
  std::string body = view_lines(views);
  // Wraps the views in a member of their own, so that the reasons can stand beside them in the
  // same outer braces.
  if (why != nullptr) body = " \"views\": {\n" + body + "\n },\n \"why\": {\n" + reason_lines(*why) + "\n }";
  write_text(path, "{\n" + body + "\n}\n", crlf);
}

FaceView view_of(const JV& record) {
  // The text may be absent and is then empty, while the six numbers are required.
  const JV* const how = record.get("how");
  return {.x = record.at("x").number,
          .y = record.at("y").number,
          .z = record.at("z").number,
          .r = record.at("r").number,
          .yaw = record.at("yaw").number,
          .pitch = record.at("pitch").number,
          .how = how != nullptr ? how->text : ""};
}

Views views_of(const JV& object) {
  Views views;
  // Of two members with the same number the later one wins. Keys that are no number all land on
  // species 0.
  for (const JV::Member& member : object.members) views[species_named(member.key)] = view_of(member.value);
  return views;
}

Reasons reasons_of(const JV& object) {
  Reasons why;
  for (const JV::Member& member : object.members) why[species_named(member.key)] = member.value.text;
  return why;
}

} // namespace n3ds

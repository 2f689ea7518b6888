// Writes the members of a pack, and picks lines and values out of its files. Failures are `Fail`.
#pragma once

#include "base/bytes.h"
#include "engine/formats/cmr/json/json.h"

#include <string>
#include <string_view>
#include <vector>

namespace n3ds {

struct PackFiles {
  // `name` may hold folders, which are made. The flags count only in the CR LF form: there the line ends become CR LF
  // unless `keep_lf` is set, and `latin1` writes one byte for each character, "?" for those beyond Latin-1.
  void write(const std::string& name, std::string_view text, bool keep_lf = false, bool latin1 = false) const;
  void write_bytes(const std::string& name, base::ByteView bytes) const;

  std::string root;
  bool crlf = false;
};

// Where a pack has the face of a species.
inline std::string face_member(int nat) { return "textures/faces/" + std::to_string(nat) + ".png"; }

// Reads a document; complaints about it name the file.
cmr::Json read_json(const std::string& path);

// Gives the text with CR LF and every other CR made LF.
std::string read_lines_lf(const std::string& path);

// Cuts at each LF; one at the end gives no empty last line.
std::vector<std::string> split_lines(std::string_view text);

// Puts an LF behind every line.
std::string text_of_lines(const std::vector<std::string>& lines);

// Gives a member that has to be there.
const cmr::Json& jget(const cmr::Json& object, std::string_view key);

// Gives no text for a value that is none.
std::string text_of(const cmr::Json& value);

// Gives false for no value, null, false, zero and whatever is empty.
bool jtruthy(const cmr::Json* value);

cmr::Json jints(const std::vector<int>& numbers);
cmr::Json jstrs(const std::vector<std::string>& texts);

// Gives the low 32 bits of each element's integer.
std::vector<int> ints_of(const cmr::Json& array);

} // namespace n3ds

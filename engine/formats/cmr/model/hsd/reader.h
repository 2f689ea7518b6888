// The state of reading one archive.
#pragma once

#include "engine/formats/cmr/checked_reader.h"
#include "engine/formats/cmr/model/hsd/layout.h"
#include "engine/formats/cmr/model/model.h"

#include <map>
#include <set>

namespace cmr::hsd {

// What an entry of a map or set draws from the allowance.
inline constexpr std::uint64_t kMapEntrySize = 64;

struct Reader {
  Reader(base::ByteView data_section, Allowance& file_allowance);

  // Calls `take(record)` along a chain of records.
  template <typename Take>
  void each_in_chain(Offset first, Offset next, Take take) {
    for (Offset record = first; record != 0; record = in.u32(record + next)) {
      allowance.visit();
      take(record);
    }
  }

  // Calls `take(record)` for each pointer of an array that ends with 0.
  template <typename Take>
  void each_in_list(Offset list, Take take) {
    for (Offset at = list; in.u32(at) != 0; at += 4) {
      allowance.visit();
      take(Offset{in.u32(at)});
    }
  }

  // Calls `take(record, number, parent's number)` depth first, and returns how many there were.
  int each_in_tree(Offset root, Links links, const std::function<void(Offset, int, int)>& take);

  // Gives no text when the pointer is 0.
  std::string cstr(Offset text);

  void note(std::string_view text);
  void note_once(const std::string& text);

  // These give the place in the model of what a record describes, which is read when it is first asked for.
  int material_at(Offset record);
  int image_at(Offset record);
  int tlut_at(Offset record);

  void read_polygons(Offset first, Mesh& mesh);
  void read_animations(Offset set);
  void read_boxes(Offset root);

  const CheckedBigEndian in;
  Allowance& allowance;
  Model model;
  std::vector<std::string> notes;
  std::set<std::string> said_once;
  std::map<Offset, int> joints, materials, images, tluts;
  std::vector<Mat34> world;
  bool mesh_chose_root = false;
};

} // namespace cmr::hsd

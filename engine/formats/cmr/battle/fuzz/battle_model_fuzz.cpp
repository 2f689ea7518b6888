// A model file from the battle game's disc: read, and converted when it is small enough for that to be quick.
#include "engine/formats/cmr/convert/convert.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "testkit/models/models.h"

#include <algorithm>
#include <stdexcept>

namespace {

// Action lengths are in seconds. Those over 3000 count as small because they come to more than
// 90000 frames, which `check_frames` refuses before any sampling; those from 3 to 3000 would be
// slow.
bool is_small(const cmr::sdr::Sdr& sdr) {
  const auto has_few_vertices = [](const cmr::sdr::Node& node) { return node.mesh.verts.size() < 200; };
  const auto is_short_or_refused = [](const cmr::sdr::Action& action) {
    return action.length < 3 || action.length > 3000;
  };
  return sdr.nodes.size() < 50 && sdr.notes.size() < 50 && std::ranges::all_of(sdr.nodes, has_few_vertices) &&
         std::ranges::all_of(sdr.actions, is_short_or_refused);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  // Built on the first call and kept for all later inputs.
  static const cmr::ReadResult game = cmr::hsd_read_pkx(testkit::GameModel{}.Make(), false);
  try {
    // A damaged file may end in either exception caught below; any other escapes and stops the
    // fuzzer.
    const cmr::sdr::Sdr sdr({data, size});
    if (!is_small(sdr)) return 0;
    const auto out = cmr::convert(sdr, game.pkx, game.model, [](const std::string&) {});
    cmr::hsd_write_archive(out->model, nullptr);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}

// The input is one motion of the handheld game, and makes poses of a skeleton.
#include "engine/formats/n3ds/pose/skeleton.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  using namespace n3ds;
  try {
    static const Skeleton skeleton({{"Waist"}, {"Head", "Waist", kBoneCompensatesScale}});
    KqMotion motion;
    if (parse_motion({data, size}, motion)) skeleton.sample_at(motion, {0, 7.5, 1.0 * motion.length()});
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}

// A model file from the game's disc: what can be read is posed, fitted and written as the converters do.
#include "engine/formats/cmr/fitting/pictures.h"
#include "engine/formats/cmr/model/hsd_read.h"
#include "engine/formats/cmr/model/hsd_write.h"

#include <stdexcept>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  try {
    auto [pkx, model, notes] = cmr::hsd_read_pkx({data, size}, size % 8 != 1);
    if (!model.animations.empty()) cmr::pose_at(model, &model.animations.front(), 3.5);
    pkx.archive = cmr::hsd_write_archive(model, nullptr);
    cmr::hsd_read_pkx(pkx.build(), true);
    const cmr::Log silent = [](const std::string&) {};
    cmr::fit_textures(model, std::vector<std::string>(model.images.size(), cmr::kSeeThrough), silent, 0);
  } catch (const std::runtime_error&) {
  } catch (const std::out_of_range&) {
  }
  return 0;
}

// Builds the Gen 5-7 pack: the folder of extra data through which the game knows the creatures 494 to 807.
#pragma once

#include "engine/formats/cmr/rows/content.h"
#include "engine/formats/cmr/support/output_folder.h"
#include "engine/formats/n3ds/packs/options.h"
#include "engine/formats/n3ds/plan/model_results.h"
#include "engine/formats/n3ds/plan/plan.h"

namespace n3ds {

inline constexpr cmr::OwnWork kGen57PackWork = {"gen57.json"};

// The pack takes the place of `options.out` only once it is whole. A folder that holds anything but an earlier pack is
// refused before any work is done. `content` is what the Gen 4 pack was built with. Failures are thrown.
void make_gen57_data(const DataOptions& options, const Plan& plan, const ModelResults& results,
                     const cmr::PackContent& content = cmr::built_in_content());

} // namespace n3ds

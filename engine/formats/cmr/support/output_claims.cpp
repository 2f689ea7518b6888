/*
 * Claims each folder at construction, once its name has passed the scratch check, and gives one up
 * for a while in `lend`.
 */
#include "engine/formats/cmr/support/output_claims.h"

#include "engine/formats/cmr/fail.h"
#include "engine/formats/cmr/support/output_folder.h"

namespace cmr {

OutputClaims::OutputClaims(const std::vector<std::filesystem::path>& folders) {
  for (const std::filesystem::path& folder : folders) {
    refuse_scratch_name(folder);
    take(folder);
  }
}

void OutputClaims::lend(const std::filesystem::path& folder, const std::function<void()>& work) {
  claims_.GiveBack(folder);
  work();
  // Throws if another run has claimed the folder meanwhile; isn't reached when `work` throws.
  take(folder);
}

void OutputClaims::take(const std::filesystem::path& folder) {
  if (claims_.Take(folder)) return;
  throw Fail("These files are still being made by another run: " + folder.string() +
             ". Wait until it has ended, then start again.");
}

} // namespace cmr

// What would come of the mod list as it is now.
#include "launcher/app.h"

namespace launcher {

void App::RebuildReview() {
  review_target = ModTarget();
  review = engine::mods::ReviewList(mods.Active(), mod_folders, review_target);
  review_dirty = false;
}

} // namespace launcher

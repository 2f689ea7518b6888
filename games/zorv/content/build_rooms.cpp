#include "games/zorv/content/build_rooms.h"

#include "games/zorv/content/faces.h"
#include "games/zorv/content/rooms.h"
#include "games/zorv/content/sounds.h"
#include "games/zorv/content/species.h"

namespace zorv::data {

// New rooms come first, because what mods put into rooms may be for one of them. Songs come before the scripts and the
// rooms that name them. Texts join the archives that the steps before have made.
void BuildRooms(engine::mods::RowsJob& job) {
  if (job.rows == nullptr) return;
  BuildNewRooms(job);
  faces::BuildFaces(job);
  species::BuildSpecies(job);
  sound::BuildSounds(job);
  BuildObjects(job);
  BuildRoomTexts(job);
}

} // namespace zorv::data

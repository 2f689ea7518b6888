// Makes all game content that refines the Gen 4 pack, with the invented names of the made-up discs.
#pragma once

#include <string>

namespace testkit {

// The text of a content file, for `cmr::parse_pack_content`.
//   - Every move is offered. The 13 items are "New Item01" and so on; the spots get "Mon0387" to "Mon0401".
//   - "MON0390" is reached by "New_Item01", "MON0391" by the stone; "Mon0440" holds "New_Item05" to evolve.
//   - A translation is its language's code in capitals and a few words, as "FR MOVE0355".
std::string MadeUpContent();

} // namespace testkit

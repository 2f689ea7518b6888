// Commands for the tables from which the Gen 4 pack is made.
#include "engine/formats/cmr/rows/moves.h"
#include "games/zorv/converters/zorv_cmr_tables.h"
#include "platform/disc/disc_lease.h"
#include "testkit/cmr_probe/probe.h"

#include <cstdio>

namespace cmr_probe {
namespace {

cmr::PackContent ReadContent(const std::string& path) {
  const base::Bytes file = Read(path);
  return cmr::parse_pack_content(std::string(file.begin(), file.end()));
}

// The content is read first, so a bad file fails before the lease is taken or a disc is opened.
// Without a third argument the built-in content is used.
void ListMoves(Arguments arguments) {
  const cmr::PackContent content = arguments.size() > 2 ? ReadContent(arguments[2]) : cmr::built_in_content();
  const port_disc::DiscLease lease = port_disc::DiscLease::Take();
  // The battle disc's source is gone once this line ends, whereas the game's stays open to the end
  // of the function.
  const cmr::CmrData data(*cmr::open_disc_image(arguments[0]));
  const std::unique_ptr<cmr::DiscSource> game = cmr::open_disc_image(arguments[1]);
  std::fputs(cmr::gen4_moves_classification(data, *cmr_make_zorv_tables(*game), content).c_str(), stdout);
}

} // namespace

std::vector<Command> TableCommands() {
  // The brackets are what lets RunCommand accept two arguments as well as three.
  return {{"moves", "BATTLE.iso GAME.iso [CONTENT.tsv]", "lists how each Gen 4 move is built", ListMoves}};
}

} // namespace cmr_probe

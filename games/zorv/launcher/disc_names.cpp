#include "games/zorv/launcher/disc_names.h"

#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"
#include "launcher/sys/text.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_lease.h"

#include <mutex>

namespace zorv {
namespace {

// Null, with a reason, for a disc without the game's tables. Only with the lease of the open disc.
std::shared_ptr<const GameNames> ReadNames(const std::string& disc, std::string& error) {
  char reason[512] = "";
  if (!PortDisc_Open(disc.c_str(), reason, sizeof reason)) {
    error = reason;
    return nullptr;
  }
  data::DiscEntries entries;
  engine::mods::DataCatalog catalog;
  const bool found = data::BuildDataCatalog(entries.Reader(), catalog, error);
  PortDisc_Close();
  if (!found) return nullptr;
  return std::make_shared<GameNames>(NamesIn(catalog));
}

std::mutex sLock; // guards the rest. It is taken before the disc's lease.
std::shared_ptr<const GameNames> sNames;
std::string sDisc; // that the names are from
std::string sFailedDisc;

} // namespace

NamesOfDisc NamesFrom(const std::string& disc, const launcher::StopFlag& stop) {
  const std::lock_guard lock(sLock);
  if (!disc.empty() && disc != sDisc && disc != sFailedDisc) {
    const port_disc::DiscLease lease = port_disc::DiscLease::TakeUnlessStopped(stop);
    if (!lease) return {};
    std::string error;
    sNames = ReadNames(disc, error);
    sDisc = sNames != nullptr ? disc : "";
    if (sNames == nullptr) {
      sFailedDisc = disc;
      launcher::Log("the save is shown without Vorling and item names: the names could not be read from the disc (" +
                    (error.empty() ? "no reason given" : error) + ")");
    }
  }
  return {sNames, !disc.empty() && disc == sFailedDisc};
}

} // namespace zorv

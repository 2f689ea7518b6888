#include "games/zorv/launcher/disc_names.h"

#include "games/zorv/data/catalog.h"
#include "games/zorv/data/disc_entries.h"
#include "launcher/sys/text.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_check.h"
#include "platform/disc/disc_file.h"
#include "platform/disc/disc_lease.h"

#include <mutex>
#include <optional>

namespace zorv {
namespace {

// Returns no names, and a reason, for a disc that hasn't the game's tables; nothing, and a reason, when that can't be
// told now. Call it only with the lease of the open disc.
std::optional<NamesOfDisc> ReadNames(const std::string& disc, std::string& error) {
  char reason[512] = "";
  if (!PortDisc_Open(disc.c_str(), reason, sizeof reason)) {
    error = reason;
    return std::nullopt;
  }
  data::DiscEntries entries;
  engine::mods::DataCatalog catalog;
  std::optional<NamesOfDisc> read(std::in_place);
  try {
    if (data::BuildDataCatalog(entries.Reader(), catalog, error)) {
      read->names = std::make_shared<GameNames>(NamesIn(catalog));
      if (auto rules = legality::ReadRules(catalog, entries.Reader(), error)) {
        read->rules = std::make_shared<legality::Rules>(std::move(*rules));
      }
    }
  } catch (const port_disc::ReadFailed& failure) {
    error = failure.what();
    read.reset();
  }
  PortDisc_Close();
  return read;
}

// An image that was copied anew or patched is another disc.
struct DiscFile {
  std::string path;
  DiscCheckStamp stamp{};

  // A file that is unplugged counts as unchanged.
  bool IsStill(const DiscFile& before) const {
    return path == before.path && (stamp == before.stamp || stamp == DiscCheckStamp{});
  }
};

std::mutex sLock; // guards the rest. It is taken before the disc's lease.
DiscFile sDisc;   // the one read last
NamesOfDisc sRead;

} // namespace

NamesOfDisc NamesFrom(const std::string& disc, const launcher::StopFlag& stop) {
  const std::lock_guard lock(sLock);
  if (disc.empty()) return {sRead.names, sRead.rules};
  if (const DiscFile file{disc, port_disc::StampOf(disc)}; !file.IsStill(sDisc)) {
    const port_disc::DiscLease lease = port_disc::DiscLease::TakeUnlessStopped(stop);
    if (!lease) return {};
    std::string error;
    const std::optional<NamesOfDisc> read = ReadNames(disc, error);
    sRead = read.value_or(NamesOfDisc{});
    sRead.failed = sRead.names == nullptr;
    sDisc = read ? file : DiscFile{}; // a drive that failed may do better the next time
    if (sRead.failed) {
      launcher::Log("the save is shown without Vorling and item names: the names could not be read from the disc (" +
                    (error.empty() ? "no reason given" : error) + ")");
    }
  }
  return sRead;
}

} // namespace zorv

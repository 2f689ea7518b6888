#include "games/zorv/launcher/disc.h"

#include "engine/i18n/i18n.h"
#include "games/zorv/disc/disc_verdict.h"
#include "platform/disc/disc.h"

#include <algorithm>

namespace zorv {

launcher::DiscVerdict CheckDisc(const std::string& disc,
                                const std::function<bool(std::uint64_t done, std::uint64_t total)>& progress) {
  const auto report = [](std::uint64_t done, std::uint64_t total, void* context) {
    return (*static_cast<const std::function<bool(std::uint64_t, std::uint64_t)>*>(context))(done, total);
  };
  PortZORV_DiscVerdict verdict;
  PortZORV_JudgeDisc(disc.c_str(), report, const_cast<void*>(static_cast<const void*>(&progress)), &verdict);
  return {.type = static_cast<launcher::DiscVerdict::Type>(verdict.type),
          .message = verdict.message,
          .disc_id = verdict.game_id,
          .title = verdict.title,
          .edition = verdict.derived_game ? "Tessiv" : ""};
}

bool IdentifyDisc(const std::string& disc, std::string& id, std::string& title, std::string& error) {
  PortDiscProbeInfo info;
  char reason[256] = "";
  const int kind = PortDisc_Probe(disc.c_str(), &info, reason, sizeof reason);
  if (kind != kPortDiscWii && kind != kPortDiscGameCube) {
    error = kind == kPortDiscOther ? engine::i18n::Tr("it has no GameCube or Wii disc mark") : reason;
    return false;
  }
  id = info.game_id;
  title = info.title;
  return true;
}

bool IsOtherEdition(const std::string& disc_id) { return disc_id.starts_with("GQV") && disc_id != "GQVE01"; }

} // namespace zorv

/*
 * Judges disc images for the launcher by passing the path to the platform's and the game's disc
 * code and turning the answers into the launcher's own types. CheckDisc asks whether the game can
 * use a disc, IdentifyDisc names one, and IsOtherEdition needs nothing but an id.
 */
#include "games/zorv/launcher/disc.h"

#include "games/zorv/disc/texts.h"
#include "platform/disc/disc.h"

#include <algorithm>

namespace zorv {

using engine::i18n::Text;

launcher::DiscVerdict CheckDisc(const std::string& path,
                                const std::function<bool(std::uint64_t done, std::uint64_t total)>& progress) {
  const auto report = [](std::uint64_t done, std::uint64_t total, void* context) {
    return (*static_cast<const std::function<bool(std::uint64_t, std::uint64_t)>*>(context))(done, total);
  };
  PortZORV_DiscVerdict verdict;
  // `progress` travels as an untyped pointer; its const is cast away only for the trip, and
  // `report` puts it back.
  Text message = disc::JudgeDisc(path.c_str(), report, const_cast<void*>(static_cast<const void*>(&progress)), verdict);
  return {.type = static_cast<launcher::DiscVerdict::Type>(verdict.type),
          .message = std::move(message),
          .disc_id = verdict.game_id,
          .title = verdict.title,
          .edition = verdict.derived_game ? "Tessiv" : ""};
}

bool IdentifyDisc(const std::string& disc, std::string& id, std::string& title, Text& error) {
  PortDiscProbeInfo info;
  char reason[256] = "";
  const int kind = PortDisc_Probe(disc.c_str(), &info, reason, sizeof reason);
  if (kind != kPortDiscWii && kind != kPortDiscGameCube) {
    error = kind == kPortDiscOther ? Text("it has no GameCube or Wii disc mark") : Text(std::string(reason));
    return false;
  }
  id = info.game_id;
  title = info.title;
  return true;
}

// "GQVP01" counts; "GQVE01" and the id of another game don't.
bool IsOtherEdition(const std::string& disc_id) { return disc_id.starts_with("GQV") && disc_id != "GQVE01"; }

} // namespace zorv

// Looks whether a chosen disc or dump is the one that a converter needs.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/extra/converters.h"
#include "launcher/extra/extra.h"

namespace launcher::extra {
namespace {

using base::Fmt;
using engine::i18n::Tr;
using Source = GameInfo::ExtraSource;

std::string Unreadable(const Source& source, const std::string& reason) {
  if (source.is_dump) return reason.empty() ? Tr("That file can't be read as a 3DS game dump.") : reason;
  return reason.empty() ? Tr("That file can't be read as a disc image.")
                        : Fmt(Tr("That file can't be read as a disc image (%s)."), reason.c_str());
}

std::string Right(const Source& source, const std::string& id) {
  return Fmt(source.is_dump ? Tr("This is %s (%s): a dump the converter can read.")
                            : Tr("This is %s (%s): the right disc."),
             Tr(source.disc_title).c_str(), id.c_str());
}

std::string OtherGame(const Source& source, const std::string& id, const std::string& name) {
  const std::string title = Tr(source.disc_title);
  const char* const wanted = title.c_str();
  if (source.is_dump) {
    return name.empty() ? Fmt(Tr("This is another 3DS game (%s), not %s. Choose your Nuvo Solenne or Nuvo Lunette "
                                 "dump."),
                              id.c_str(), wanted)
                        : Fmt(Tr("This is %s (%s), not %s. Choose your Nuvo Solenne or Nuvo Lunette dump."),
                              name.c_str(), id.c_str(), wanted);
  }
  const std::string ids = base::Join(source.disc_ids, ", ");
  return name.empty() ? Fmt(Tr("This is another game (%s), not %s (%s). Choose the %s disc image."), id.c_str(), wanted,
                            ids.c_str(), wanted)
                      : Fmt(Tr("This is %s (%s), not %s (%s). Choose the %s disc image."), name.c_str(), id.c_str(),
                            wanted, ids.c_str(), wanted);
}

} // namespace

void DiscCheck::Start(const Source& source, const std::string& path, const GameInfo::ExtraAssets& assets) {
  job_.Drop();
  path_ = path;
  answer_ = {path.empty() ? kNothing : kChecking};
  if (path.empty()) return;
  const GameInfo::Identify identify = source.identify ? source.identify : assets.identify_disc;
  job_.Start([source, path, identify](const StopFlag&) -> JobEnd<Answer> {
    std::string id, name, reason;
    if (!identify || !identify(path, id, name, reason)) return JobFailed{Unreadable(source, reason)};
    if (AcceptsGameId(source, id)) return Answer{kRight, Right(source, id)};
    return Answer{kOtherGame, OtherGame(source, id, name)};
  });
}

void DiscCheck::Poll() {
  job_.Take([this](Answer answer) { answer_ = std::move(answer); },
            [this](const std::string& sentence) {
              answer_ = {kUnreadable, sentence};
            },
            [this] { answer_ = {}; });
}

} // namespace launcher::extra

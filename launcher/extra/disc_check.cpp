// Looks whether a chosen disc or dump is the one that a converter needs.
#include "base/text.h"
#include "launcher/extra/converters.h"
#include "launcher/extra/extra.h"

namespace launcher::extra {
namespace {

using Source = GameInfo::ExtraSource;

Text Unreadable(const Source& source, const Text& reason) {
  if (source.is_dump) return reason.empty() ? Text("That file can't be read as a 3DS game dump.") : reason;
  // The reason is put in brackets for a disc, but for a dump it is the whole message.
  return reason.empty() ? Text("That file can't be read as a disc image.")
                        : Text("That file can't be read as a disc image (%s).", reason);
}

Text Right(const Source& source, const std::string& id) {
  return source.is_dump ? Text("This is %s (%s): a dump the converter can read.", source.disc_title, id)
                        : Text("This is %s (%s): the right disc.", source.disc_title, id);
}

Text OtherGame(const Source& source, const std::string& id, const std::string& name) {
  const Text& wanted = source.disc_title;
  if (source.is_dump) {
    return name.empty() ? Text("This is another 3DS game (%s), not %s. %s", id, wanted, source.dump_advice)
                        : Text("This is %s (%s), not %s. %s", name, id, wanted, source.dump_advice);
  }
  // A source may accept several discs, so the sentence lists all their ids, as in "AAAA, BBBB".
  const std::string ids = base::Join(source.disc_ids, ", ");
  return name.empty()
             ? Text("This is another game (%s), not %s (%s). Choose the %s disc image.", id, wanted, ids, wanted)
             : Text("This is %s (%s), not %s (%s). Choose the %s disc image.", name, id, wanted, ids, wanted);
}

} // namespace

void DiscCheck::Start(const Source& source, const std::string& path, const GameInfo::ExtraAssets& assets) {
  // The earlier job has to go first, or its result could be taken for that of the new path.
  job_.Drop();
  path_ = path;
  answer_ = {path.empty() ? kNothing : kChecking};
  if (path.empty()) return;
  // The source's own way to identify a file comes before the one that all sources share.
  const GameInfo::Identify identify = source.identify ? source.identify : assets.identify_disc;
  // The job gets copies, because the caller's source and path may change or vanish while it runs.
  job_.Start([source, path, identify](const StopFlag&) -> JobEnd<Answer> {
    std::string id, name;
    Text reason;
    // Without a function to identify the file, it is reported as unreadable, with an empty reason.
    if (!identify || !identify(path, id, name, reason)) return JobFailed{Unreadable(source, reason)};
    if (AcceptsGameId(source, id)) return Answer{kRight, Right(source, id)};
    return Answer{kOtherGame, OtherGame(source, id, name)};
  });
}

// The answer of a job gets into `answer_` only here, so the state stays `kChecking` until somebody
// polls, even if the check has long ended.
void DiscCheck::Poll() {
  job_.Take([this](Answer answer) { answer_ = std::move(answer); },
            [this](const Text& sentence) {
              answer_ = {kUnreadable, sentence};
            },
            [this] { answer_ = {}; });
}

} // namespace launcher::extra

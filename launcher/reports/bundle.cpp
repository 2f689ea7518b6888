// Lists what the export of a play session will hold, and says why each file is in it.
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/reports/internal.h"

#include <algorithm>

namespace launcher::reports {
namespace {

using engine::i18n::TrLater;

namespace fs = std::filesystem;
using base::Fmt;

class BundleMaker {
public:
  // `who` names in English whose files these are.
  void AddSession(const Session& session, const std::string& folder, const char* who) {
    if (!session.log.empty()) AddLog(session, folder, who);
    if (!session.recording.empty()) {
      Add(folder + Name(session.recording), session.recording, session.recording_bytes, true, [&](Translate translate) {
        return Fmt(
            translate(TrLater("Your button presses in %s, so a developer can play it again exactly as it happened.")),
            translate(who));
      });
    }
    if (!session.cards.empty()) AddCards(session.cards, folder);
    for (const fs::path& report : session.reports) AddReport(report, folder);
  }

  void AddInfo() {
    Add("info.txt", {}, 0, true, [](Translate translate) -> std::string {
      return translate(
          TrLater("When the session was, which version of the game program ran, and what each file here is."));
    });
  }

  void AddOwnFile(const fs::path& file) {
    if (!base::IsFile(file)) return;
    const bool is_mod_list = base::SameIgnoringCase(Name(file), "mods.ini");
    Add(Name(file), file, SizeOf(file), true, [&](Translate translate) -> std::string {
      return translate(
          is_mod_list ? TrLater("Your mod list as it is now: which mods are switched on (not the mods themselves).")
                      : TrLater("Your settings as they are now."));
    });
  }

  SessionBundle bundle;

private:
  void Add(std::string name, const fs::path& source, std::uint64_t bytes, bool text, const auto& describe) {
    BundleFile file = {.name = std::move(name), .source = source, .bytes = bytes, .text = text};
    Describe(file, describe);
    Add(std::move(file));
  }
  void Add(BundleFile file) {
    bundle.bytes += file.bytes;
    bundle.files.push_back(std::move(file));
  }

  static std::string Name(const fs::path& file) { return file.filename().string(); }

  void AddLog(const Session& session, const std::string& folder, const char* who) {
    const std::uint64_t bytes = session.log_bytes;
    Add(folder + Name(session.log), session.log, std::min(bytes, kLongestLog), true, [&](Translate translate) {
      if (bytes <= kLongestLog) {
        return Fmt(translate(TrLater("What the game program wrote about itself while %s ran (its log).")),
                   translate(who));
      }
      return Fmt(
          translate(TrLater("What the game program wrote about itself while %s ran (its log): its last 16 MB of %s.")),
          translate(who), SizeText(bytes, translate).c_str());
    });
  }

  void AddCards(const fs::path& cards, const std::string& folder) {
    std::vector<std::pair<std::string, fs::path>> files;
    base::VisitFilesBelow(cards, [&](const fs::directory_entry& file) {
      std::string below = file.path().lexically_relative(cards).generic_string();
      std::replace(below.begin(), below.end(), '\\', '/');
      files.emplace_back(std::move(below), file.path());
      return true;
    });
    std::sort(files.begin(), files.end());
    for (const auto& [below, file] : files) {
      const bool at_start = below.starts_with("start-card/");
      Add(folder + Name(cards) + "/" + below, file, SizeOf(file), false, [&](Translate translate) -> std::string {
        return translate(
            at_start ? TrLater("Your memory card when it started (so the recording can be played from the same save).")
                     : TrLater("Your memory card after a save in it."));
      });
    }
  }

  void AddReport(const fs::path& path, const std::string& folder) {
    Report report;
    if (!Read(path, report)) return;
    for (const File& file : report.files) {
      if (file.crash_dump) continue;
      const auto describe = [&](Translate translate, const std::string& what) {
        return Fmt(translate(TrLater("The report %s (%s): %s")), report.when.c_str(), KindName(report.kind, translate),
                   what.c_str());
      };
      Add({.name = folder + report.name + "/" + file.name,
           .source = report.folder / file.name,
           .bytes = file.bytes,
           .what = describe(engine::i18n::Tr, file.what),
           .what_english = describe(InEnglish, file.what_english),
           .text = file.text});
    }
  }
};

std::string ShortSessionNote(const Session& session, const Session& previous, Translate translate) {
  const char* const note = session.recording.empty()
                               ? TrLater("This session is very short (the game never got to play), so the session "
                                         "before it (%s) is put in too, in \"previous session\": the problem was most "
                                         "likely in that one.")
                               : TrLater("This session is very short (under 10 seconds of game), so the session before "
                                         "it (%s) is put in too, in \"previous session\": the problem was most likely "
                                         "in that one.");
  return Fmt(translate(note), previous.started.c_str());
}

} // namespace

SessionBundle BundleFor(const std::vector<Session>& sessions, std::size_t index, const fs::path& settings,
                        const fs::path& mod_list) {
  if (index >= sessions.size()) return {};
  const Session& session = sessions[index];
  const Session* const previous = index + 1 < sessions.size() ? &sessions[index + 1] : nullptr;

  BundleMaker maker;
  maker.AddInfo();
  maker.AddSession(session, "", TrLater("the game"));
  maker.AddOwnFile(settings);
  maker.AddOwnFile(mod_list);
  maker.bundle.with_previous = session.very_short && previous != nullptr;
  if (maker.bundle.with_previous) maker.AddSession(*previous, "previous session/", TrLater("the session before"));

  const auto note = [&](Translate translate) {
    std::string text = maker.bundle.with_previous ? ShortSessionNote(session, *previous, translate) : "";
    if (session.recording.empty()) {
      if (!text.empty()) text += ' ';
      text += translate(TrLater("This session has no recording of button presses."));
    }
    return text;
  };
  maker.bundle.note = note(engine::i18n::Tr);
  maker.bundle.note_english = note(InEnglish);
  return std::move(maker.bundle);
}

} // namespace launcher::reports

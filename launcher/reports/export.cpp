// Writes a play session into one zip file, with a text for the developers that says what is in it.
#include "base/files.h"
#include "launcher/reports/internal.h"

#include <algorithm>

namespace launcher::reports {
namespace {

namespace fs = std::filesystem;
using engine::i18n::Text;

constexpr std::string_view kLineEnd = "\r\n";

port_zip::File MadeNow(std::string name, std::string text) {
  port_zip::File file = {.name = std::move(name), .data = std::move(text)};
  port_zip::Time({}, &file.dos_time, &file.dos_date);
  return file;
}

std::optional<std::string> ReadSource(const fs::path& source, bool is_log) {
  std::error_code error;
  const std::uint64_t size = fs::file_size(source, error);
  if (error) return std::nullopt;
  if (is_log && size > kLongestLog) return ReadPart(source, size - kLongestLog, kLongestLog);
  return base::ReadTextFile(source, kLongestFile, error);
}

std::string RecordingText(const Session& session) {
  if (session.recording.empty()) return ", no recording";
  return ", recorded up to game frame " + std::to_string(session.last_frame) +
         (session.ended_normally ? ", closed normally (END line)"
                                 : ", no END line: the game was killed, crashed or is still running");
}

class InfoText {
public:
  std::string text;

  void Line(std::string_view line) { text.append(line).append(kLineEnd); }
  void LineIfAny(std::string_view line) {
    if (!line.empty()) Line(line);
  }

  void AddSession(const Session& session) {
    Line("session " + session.name + ": started " + session.started + ", ran " +
         DurationText(session.seconds, InEnglish) + RecordingText(session));
    LineIfAny(session.port_commit);
    LineIfAny(session.decomp_snapshot);
    if (const std::size_t count = session.reports.size(); count > 0) {
      Line(std::to_string(count) + (count == 1 ? " report was" : " reports were") +
           " made during it (included; crash dumps left out: use Export on the report's own page to add one)");
    }
  }

  void AddFile(const std::string& name, const std::string& explanation) {
    constexpr std::size_t kColumn = 28;
    Line(name + std::string(std::max(kColumn, name.size() + 2) - name.size(), ' ') + explanation);
  }

  void AddReplayHelp(const Session& session) {
    if (session.recording.empty()) return;
    const std::string card = session.card_files == 0
                                 ? "an empty card (it held no files at the start)"
                                 : "the card in " + session.cards.filename().string() + "/start-card";
    Line("");
    Line("To play it again: the same build (port commit above), the same disc, settings.ini and mods.ini in the data");
    Line("folder, " + card + " as the memory card, then replay");
    Line(session.recording.filename().string() + " with the game program (its replay switch).");
  }
};

} // namespace

std::string SessionExportName(const Session& session) {
  return "session_" + session.name.substr(0, kStampLength) + ".zip";
}

bool ExportSession(const std::vector<Session>& sessions, std::size_t index, const SessionBundle& bundle,
                   const fs::path& target, bool hide_user_name, const Program& program, const Identity& identity,
                   Text& error) {
  const auto refuse = [&](Text why) { return engine::i18n::Fail(error, std::move(why)); };
  if (index >= sessions.size()) return refuse(Text("Choose a session first."));
  const Session& session = sessions[index];

  std::vector<port_zip::File> files;
  std::vector<std::string> explanations;
  for (const BundleFile& member : bundle.files) {
    if (member.source.empty()) continue;
    const bool is_log =
        member.source == session.log || (bundle.with_previous && member.source == sessions[index + 1].log);
    std::optional<std::string> content = ReadSource(member.source, is_log);
    if (!content) return refuse(Text("Could not read %s (was it deleted meanwhile?).", member.source));
    if (hide_user_name && (member.text || IsText(*content))) content = ScrubFile(member.name, *content, identity);
    files.push_back({.name = member.name, .data = std::move(*content)});
    port_zip::Time(member.source, &files.back().dos_time, &files.back().dos_date);
    explanations.push_back(member.what_english);
  }
  std::vector<std::string> left_out;
  const std::string shortened = Shorten(files, explanations, left_out, program.name);

  InfoText info;
  info.Line("Play session, saved from the launcher");
  info.Line("launcher version " + (program.version.empty() ? "unknown" : program.version));
  info.AddSession(session);
  info.LineIfAny(bundle.note_english);
  if (!shortened.empty()) {
    info.Line(
        "To keep this file small, repeated copies are left out and screenshots are JPEG: shortened.txt says which");
    info.Line("(python tools/unpack_export puts the copies back).");
  }
  info.Line(std::string("Windows user name ") + (hide_user_name ? "hidden" : "not hidden") +
            " in the text files. Nothing was sent anywhere: the player saved this file.");
  info.Line("");
  for (std::size_t i = 0; i < files.size(); ++i) info.AddFile(files[i].name, explanations[i]);
  for (const std::string& line : left_out) info.Line(line);
  info.AddReplayHelp(session);

  if (!shortened.empty()) files.push_back(MadeNow("shortened.txt", shortened));
  files.insert(files.begin(), MadeNow("info.txt", hide_user_name ? Scrub(info.text, identity) : info.text));

  for (const fs::path& trace : {session.log, session.recording}) {
    if (!trace.empty() && LiesIn(target, trace.parent_path())) {
      return refuse(Text("Please save it somewhere else than the game's own logs or recordings folder (Documents, for "
                         "example)."));
    }
  }
  if (!port_zip::Store(target, files)) {
    return refuse(Text("Could not write %s (is the place writable, and is there room?).", target));
  }
  return true;
}

} // namespace launcher::reports

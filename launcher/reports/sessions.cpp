// Puts the logs, recordings and reports that the game program left together into play sessions.
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/reports/internal.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <ctime>
#include <limits>

namespace launcher::reports {
namespace {

using engine::i18n::TrLater;

namespace fs = std::filesystem;

constexpr std::string_view kPrefix = "play_";
constexpr std::string_view kProcess = "_p";
constexpr std::string_view kRecording = ".txt";
constexpr std::int64_t kLatestRecording = 600; // seconds after the log began
constexpr std::int64_t kLatestReport = 120;    // seconds after the session's end
// A session whose highest frame is below this counts as very short: 599 does, 600 doesn't. One
// without a recording stays at frame 0, so it counts too.
constexpr std::uint32_t kShortFrames = 600;

template <typename Number>
Number NumberAt(std::string_view text) {
  // The zero stands for text that doesn't begin with a number or whose number doesn't fit, because
  // from_chars then leaves its target alone. Reading stops at the first other character, so
  // "4711_more" gives 4711.
  Number number = 0;
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

// Turns a moment in local time into seconds.
std::int64_t StampTime(std::string_view stamp) {
  // The offsets fit "2024-01-31_12-34-56": the month is at 5, the hour at 11. substr throws when
  // the text is shorter than an offset, so the stamp has to be checked before it gets here.
  const auto number = [&](std::size_t at) { return NumberAt<int>(stamp.substr(at)); };
  std::tm time{};
  time.tm_year = number(0) - 1900;
  time.tm_mon = number(5) - 1;
  time.tm_mday = number(8);
  time.tm_hour = number(11);
  time.tm_min = number(14);
  time.tm_sec = number(17);
  // Lets mktime find out whether summer time was in force, so that the result can be compared with
  // the times of files.
  time.tm_isdst = -1;
  return std::mktime(&time);
}

// A log or a recording: play_2024-01-31_12-34-56_p4711.log
struct Found {
  std::string stem;
  std::uint32_t pid = 0;
  std::int64_t time = 0;
  fs::path path;
  bool used = false;
};

// Takes "play_", a stamp, "_p" and at least one digit, then either the end or an underscore. So
// "_p4711" and "_p4711_more" pass, while "_p" and "_p1x" don't.
bool IsTraceName(const std::string& stem) {
  constexpr std::size_t kProcessAt = kPrefix.size() + kStampLength;
  if (!stem.starts_with(kPrefix) || !HasStamp(stem, kPrefix.size())) return false;
  const std::string_view process = std::string_view(stem).substr(kProcessAt);
  if (!process.starts_with(kProcess)) return false;
  const std::string_view digits = process.substr(kProcess.size());
  const std::size_t end = std::min(digits.find_first_not_of("0123456789"), digits.size());
  return end > 0 && (end == digits.size() || digits[end] == '_');
}

std::vector<Found> FindTraces(const fs::path& folder, std::string_view extension) {
  std::vector<Found> found;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    const std::string stem = entry.path().stem().string();
    if (!base::SameIgnoringCase(entry.path().extension().string(), extension)) continue;
    if (!IsTraceName(stem) || !base::IsFile(entry)) continue;
    found.push_back(
        {.stem = stem,
         .pid = NumberAt<std::uint32_t>(std::string_view(stem).substr(kPrefix.size() + kStampLength + kProcess.size())),
         .time = StampTime(std::string_view(stem).substr(kPrefix.size())),
         .path = entry});
  }
  // Stamps have a fixed width, so the order of the names is the order of the stamps. SessionsOf
  // relies on it to find the next log, and RecordingOf to take the earliest match.
  std::sort(found.begin(), found.end(), [](const Found& a, const Found& b) { return a.stem < b.stem; });
  return found;
}

// Returns when the file was last written to, or -1 when that can't be told.
std::int64_t ChangedAt(const fs::path& file) {
  std::error_code error;
  const fs::file_time_type time = fs::last_write_time(file, error);
  if (file.empty() || error) return -1;
  const auto since = std::chrono::file_clock::to_sys(time).time_since_epoch();
  return std::chrono::duration_cast<std::chrono::seconds>(since).count();
}

// ---- What a recording tells

// Reads which builds the recording was made with.
void ReadHead(Session& session) {
  constexpr std::uint64_t kHead = 8192;
  const std::string head = ReadPart(session.recording, 0, kHead).value_or("");
  for (std::string_view rest = head; !rest.empty();) {
    const std::size_t end = std::min(rest.find('\n'), rest.size());
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (session.port_commit.empty() && line.starts_with("# port commit ")) {
      // Drops only "# ", so the field holds "port commit 12ab". The first such line wins, as the
      // field is no longer empty after it.
      session.port_commit = line.substr(2);
    } else if (session.decomp_snapshot.empty() && line.starts_with("# decomp snapshot ")) {
      session.decomp_snapshot = line.substr(2);
    }
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
}

// Reads how far the game came, and whether it closed by itself.
void ReadTail(Session& session) {
  constexpr std::uint64_t kTail = 1 << 18;
  constexpr std::string_view kFrame = "frame ";
  // A recording shorter than the tail is read whole, and the subtraction below can't wrap around.
  // It needs recording_bytes, which AddRecording sets first.
  const std::uint64_t length = std::min(session.recording_bytes, kTail);
  const std::string tail = ReadPart(session.recording, session.recording_bytes - length, length).value_or("");
  for (std::size_t at = tail.find(kFrame); at != tail.npos; at = tail.find(kFrame, at + 1)) {
    // Keeps "keyframe 9000" from counting as frame 9000, while "END frame 2400" counts.
    const bool begins_word = at == 0 || tail[at - 1] == ' ' || tail[at - 1] == '\n';
    if (!begins_word) continue;
    const auto frame = NumberAt<std::uint32_t>(std::string_view(tail).substr(at + kFrame.size()));
    session.last_frame = std::max(session.last_frame, frame);
  }
  session.ended_normally = tail.starts_with("END frame ") || tail.find("\nEND frame ") != tail.npos;
}

void AddRecording(Session& session, Found& recording) {
  recording.used = true;
  session.recording = recording.path;
  session.recording_bytes = SizeOf(recording.path);
  if (const fs::path cards = fs::path(recording.path).replace_extension(".cards"); base::IsFolder(cards)) {
    session.cards = cards;
    base::VisitFilesBelow(cards, [&](const fs::directory_entry& file) {
      ++session.card_files;
      session.cards_bytes += SizeOf(file);
      return true;
    });
  }
  ReadHead(session);
  ReadTail(session);
}

// ---- Sessions

struct Timed {
  std::int64_t start = 0;
  Session session;
};

Timed SessionOf(const Found& trace) {
  const std::string name = trace.stem.substr(kPrefix.size());
  return {trace.time, {.name = name, .started = MomentText(name)}};
}

// Finds the recording that the game began soon after its log, and before the next log.
Found* RecordingOf(const Found& log, std::int64_t next_log, std::vector<Found>& recordings) {
  // Systems use process ids again, so the same id isn't enough: the recording must also begin
  // within 600 seconds of the log and no later than the next log. With a log at 12:34:56, one from
  // 12:35:10 belongs, being 14 seconds later.
  const auto belongs = [&](const Found& recording) {
    return !recording.used && recording.pid == log.pid && recording.time >= log.time &&
           recording.time <= log.time + kLatestRecording && recording.time <= next_log;
  };
  const auto found = std::find_if(recordings.begin(), recordings.end(), belongs);
  return found == recordings.end() ? nullptr : &*found;
}

std::vector<Timed> SessionsOf(const std::vector<Found>& logs, std::vector<Found>& recordings) {
  std::vector<Timed> sessions;
  for (std::size_t i = 0; i < logs.size(); ++i) {
    Timed made = SessionOf(logs[i]);
    made.session.log = logs[i].path;
    made.session.log_bytes = SizeOf(logs[i].path);
    const std::int64_t next_log = i + 1 < logs.size() ? logs[i + 1].time : std::numeric_limits<std::int64_t>::max();
    if (Found* const recording = RecordingOf(logs[i], next_log, recordings)) AddRecording(made.session, *recording);
    sessions.push_back(std::move(made));
  }
  // Comes after the logs have had their choice, so only recordings that no log claimed become
  // sessions of their own. The result is therefore not in order of time yet.
  for (Found& recording : recordings) {
    if (recording.used) continue;
    Timed made = SessionOf(recording);
    AddRecording(made.session, recording);
    sessions.push_back(std::move(made));
  }
  return sessions;
}

// Expects the sessions in the order in which they began.
void AddReports(std::vector<Timed>& sessions, const fs::path& folder) {
  constexpr std::size_t kStampAt = std::string_view("report_").size();
  for (const Report& report : List(folder)) {
    const std::int64_t moment = StampTime(std::string_view(report.name).substr(kStampAt));
    // Finds the first session that began after the report, so the one before it is the last that
    // had begun. One that began in the same second as the report still counts as begun.
    const auto after = std::upper_bound(sessions.begin(), sessions.end(), moment,
                                        [](std::int64_t time, const Timed& timed) { return time < timed.start; });
    // The report is older than the sessions, and there is no element before begin().
    if (after == sessions.begin()) continue;
    auto& [start, session] = *std::prev(after);
    const std::int64_t end = start + std::max<std::int64_t>(session.seconds, 0);
    // A session that ended at 12:36:36 takes reports up to 12:38:36. List returns the newest
    // report first, so inserting at the front leaves a session's reports with the oldest first.
    if (moment <= end + kLatestReport) session.reports.insert(session.reports.begin(), report.folder);
  }
}

} // namespace

// Goes by prefix and extension alone, without a stamp, so "r/Play_1.TXT" passes and
// "recording.txt" doesn't. Without a slash, rfind returns npos, and adding 1 makes it 0, the start
// of the whole name.
bool IsSessionRecording(const std::string& file) {
  const std::string name = base::AsciiLower(file.substr(file.rfind('/') + 1));
  return name.starts_with(kPrefix) && name.ends_with(kRecording);
}

std::vector<Session> ListSessions(const fs::path& logs, const fs::path& recordings, const fs::path& reports) {
  std::vector<Found> found_recordings = FindTraces(recordings, kRecording);
  std::vector<Timed> sessions = SessionsOf(FindTraces(logs, ".log"), found_recordings);
  for (auto& [start, session] : sessions) {
    const std::int64_t end = std::max(ChangedAt(session.log), ChangedAt(session.recording));
    session.seconds = end < start ? -1 : end - start;
    session.very_short = session.last_frame < kShortFrames;
  }
  // AddReports needs this order for its binary search, and the seconds from the loop above for
  // each session's end.
  std::stable_sort(sessions.begin(), sessions.end(), [](const Timed& a, const Timed& b) { return a.start < b.start; });
  AddReports(sessions, reports);

  std::vector<Session> newest_first;
  for (auto timed = sessions.rbegin(); timed != sessions.rend(); ++timed) {
    newest_first.push_back(std::move(timed->session));
  }
  return newest_first;
}

std::string DurationText(std::int64_t seconds, Translate translate) {
  const auto whole = static_cast<long long>(seconds);
  if (whole < 0) return "?";
  if (whole < 60) return base::Fmt(translate(TrLater("%lld s")), whole);
  if (whole < 3600) return base::Fmt(translate(TrLater("%lld min")), whole / 60);
  // Rounds down: 3661 seconds are 1 hour and 61 % 60 = 1 minute, "1 h 01 min".
  return base::Fmt(translate(TrLater("%lld h %02lld min")), whole / 3600, whole / 60 % 60);
}

std::string DurationText(std::int64_t seconds) { return DurationText(seconds, engine::i18n::Tr); }

} // namespace launcher::reports

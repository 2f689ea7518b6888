// The problem reports and play sessions that the game program left, and zip files of them for its developers.
#pragma once

#include "engine/i18n/text.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

namespace launcher::reports {

struct File {
  std::string name;
  std::uint64_t bytes = 0;
  std::string what; // in the player's language
  std::string what_english;
  bool crash_dump = false;
  bool text = false;
};

struct Report {
  enum Kind : std::int32_t { F10, Crash, Stopped, Stuck };

  std::filesystem::path folder;
  std::string name;
  Kind kind = F10;
  std::string when;
  std::string where; // in the game
  std::string what;  // happened
  std::uint64_t bytes = 0;
  std::vector<File> files;
  std::string info; // the text of info.txt
};

struct Session {
  std::string name;
  std::string started;
  std::filesystem::path log;
  std::filesystem::path recording;
  std::filesystem::path cards;
  std::uint64_t log_bytes = 0;
  std::uint64_t recording_bytes = 0;
  std::uint64_t cards_bytes = 0;
  std::int32_t card_files = 0;
  std::int64_t seconds = -1; // unknown
  std::uint32_t last_frame = 0;
  bool ended_normally = false;
  bool very_short = false;
  std::vector<std::filesystem::path> reports;
  std::string port_commit;
  std::string decomp_snapshot;
};

struct BundleFile {
  std::string name;
  std::filesystem::path source; // empty: made at the export
  std::uint64_t bytes = 0;
  std::string what;
  std::string what_english;
  bool text = false;
};

struct SessionBundle {
  std::vector<BundleFile> files;
  std::uint64_t bytes = 0;
  std::string note;
  std::string note_english;
  bool with_previous = false;
};

struct ExportOptions {
  bool hide_user_name = true;
  bool include_crash_dump = false;
};

// Who the player is on this computer. Exports hide it.
struct Identity {
  std::string user;
  std::vector<std::string> homes;
};

// ---- Reports

const char* KindName(Report::Kind kind);
const char* KindExplained(Report::Kind kind);
std::string SizeText(std::uint64_t bytes);

// Returns false when the folder holds no report.
bool Read(const std::filesystem::path& folder, Report& out);
// Lists the newest report first.
std::vector<Report> List(const std::filesystem::path& folder);
// Deletes a report and the zip beside it. Here and below, functions that can fail return false, with a sentence for the
// player in `error`.
bool Delete(const Report& report, engine::i18n::Text& error);

std::string ExportName(const Report& report);
bool Export(const Report& report, const std::filesystem::path& target, const ExportOptions& options,
            const Identity& identity, engine::i18n::Text& error);

// ---- Play sessions

// Lists the newest session first. Leave the path of a folder empty if there is none.
std::vector<Session> ListSessions(const std::filesystem::path& logs, const std::filesystem::path& recordings,
                                  const std::filesystem::path& reports);
std::string DurationText(std::int64_t seconds);

// Lists what the export of a session will hold.
SessionBundle BundleFor(const std::vector<Session>& sessions, std::size_t index, const std::filesystem::path& settings,
                        const std::filesystem::path& mod_list);

// The game program that wrote the sessions, as its developers know it.
struct Program {
  std::string name;
  std::string version; // empty when it isn't known
};

std::string SessionExportName(const Session& session);
bool ExportSession(const std::vector<Session>& sessions, std::size_t index, const SessionBundle& bundle,
                   const std::filesystem::path& target, bool hide_user_name, const Program& program,
                   const Identity& identity, engine::i18n::Text& error);

// ---- The player's name

Identity CurrentIdentity();
// Replaces the home folders and the user's name in a text, wherever they are whole words.
std::string Scrub(const std::string& text, const Identity& identity);

} // namespace launcher::reports

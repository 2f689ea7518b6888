// Reads the folders in which the game program leaves its problem reports.
#include "launcher/reports/reports.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/reports/internal.h"

#include <algorithm>
#include <fstream>

namespace launcher::reports {
namespace {

namespace fs = std::filesystem;
using base::Fmt;
using engine::i18n::Text;
using engine::i18n::Tr;
using engine::i18n::TrLater;

constexpr std::string_view kPrefix = "report_";
constexpr std::size_t kNameLength = kPrefix.size() + kStampLength; // without the kind

struct KindWords {
  const char* suffix; // of the folder's name; it may go on
  const char* name;
  const char* explanation;
};
constexpr KindWords kKinds[] = {
    {"", TrLater("F10 report"), TrLater("You pressed F10 in the game.")},
    {"_crash", TrLater("Crash"), TrLater("The game crashed, and made this report by itself.")},
    {"_stop", TrLater("Stopped"),
     TrLater("The game stopped itself because something went wrong, and made this report.")},
    {"_stuck", TrLater("Stuck"), TrLater("The game stopped moving (it hung), and made this report by itself.")},
};

struct KnownFile {
  const char* name;
  const char* what;
};
// These files are shown in this order, before all others.
constexpr KnownFile kKnownFiles[] = {
    {"info.txt", TrLater("When and where it happened, and which version of the game program was running.")},
    {"screenshot.png",
     TrLater("A picture of the game window at that moment (only the game, not the rest of your screen).")},
    {"recording.txt", TrLater("Your button presses up to that moment, so a developer can play the same moment again.")},
    {"log.txt", TrLater("What the game program wrote about itself while it ran (its log).")},
    {"settings.ini", TrLater("Your settings.")},
    {"mods.ini", TrLater("Your mod list: which mods were switched on (not the mods themselves).")},
};
constexpr std::size_t kOther = std::size(kKnownFiles);
constexpr std::size_t kCrashDump = kOther + 1;

const KindWords& WordsOf(Report::Kind kind) {
  return kKinds[kind >= Report::Crash && kind <= Report::Stuck ? kind : Report::F10];
}

Report::Kind KindOf(const std::string& name) {
  const std::string_view suffix = std::string_view(name).substr(kNameLength);
  for (const Report::Kind kind : {Report::Crash, Report::Stopped, Report::Stuck}) {
    if (suffix.starts_with(WordsOf(kind).suffix)) return kind;
  }
  return Report::F10;
}

bool IsReportName(const std::string& name) {
  return name.starts_with(kPrefix) && HasStamp(name, kPrefix.size()) &&
         (name.size() == kNameLength || name[kNameLength] == '_');
}

// Gives the file's place in the list.
std::size_t RankOf(const File& file) {
  if (file.crash_dump) return kCrashDump;
  const auto known = std::find_if(std::begin(kKnownFiles), std::end(kKnownFiles), [&](const KnownFile& other) {
    return base::SameIgnoringCase(file.name, other.name);
  });
  return static_cast<std::size_t>(known - std::begin(kKnownFiles));
}

// Looks into a file whose name doesn't tell what it is, such as "log.txt.1" or "core.4711". A file that can't be read
// counts as a text, and fails at the export.
bool BeginsAsText(const fs::path& file) {
  constexpr std::uint64_t kHead = 4096;
  return IsText(ReadPart(file, 0, kHead).value_or(""));
}

// A file is a picture, or a text from which the player's name can be taken; all else may hold the game's memory.
File FileOf(const fs::directory_entry& entry) {
  constexpr std::string_view kTexts[] = {".md", ".json", ".txt", ".ini", ".log", ".csv", ".cfg"};
  const std::string extension = base::AsciiLower(entry.path().extension().string());
  File file = {.name = entry.path().filename().string(), .bytes = SizeOf(entry)};
  const bool is_picture = extension == ".png", is_dump = extension == ".dmp";
  file.text = std::ranges::find(kTexts, extension) != std::end(kTexts) ||
              (!is_picture && !is_dump && BeginsAsText(entry.path()));
  file.crash_dump = !file.text && !is_picture;
  Describe(file, [&](Translate translate) -> std::string {
    if (file.crash_dump) {
      return translate(
          TrLater("Crash dump: a snapshot of the game program's memory at that moment. It helps a developer find "
                  "the cause of a crash, but may contain bits of whatever was in memory."));
    }
    const std::size_t rank = RankOf(file);
    return translate(rank < kOther ? kKnownFiles[rank].what : TrLater("Another file the report holds."));
  });
  return file;
}

void ReadFiles(Report& report) {
  for (const fs::directory_entry& entry : base::ListFolder(report.folder)) {
    if (!base::IsFile(entry)) continue;
    report.files.push_back(FileOf(entry));
    report.bytes += report.files.back().bytes;
  }
  std::stable_sort(report.files.begin(), report.files.end(),
                   [](const File& a, const File& b) { return RankOf(a) < RankOf(b); });
}

// Sets `text` to the rest of the line if that begins with `start`, unless an earlier line has set it.
void TakeAfter(std::string_view line, std::string_view start, std::string& text) {
  if (text.empty() && line.starts_with(start)) text = line.substr(start.size());
}

void TakeFrame(std::string_view line, std::string& digits) {
  constexpr std::string_view kFrame = "game frame ";
  const std::size_t found = line.find(kFrame);
  if (!digits.empty() || found == line.npos) return;
  line.remove_prefix(found + kFrame.size());
  digits = line.substr(0, line.find_first_not_of("0123456789"));
}

void ReadInfo(Report& report) {
  constexpr std::uint64_t kMostBytes = 16 << 20;
  std::error_code error;
  report.info = base::ReadTextFile(report.folder / "info.txt", kMostBytes, error).value_or("");
  std::string map, frame;
  for (std::string_view rest = report.info; !rest.empty();) {
    const std::size_t end = std::min(rest.find('\n'), rest.size());
    std::string_view line = rest.substr(0, end);
    if (line.ends_with('\r')) line.remove_suffix(1);
    TakeAfter(line, "map ", map);
    TakeAfter(line, "what happened: ", report.what);
    TakeFrame(line, frame);
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  report.where = map.starts_with("0x") ? Fmt(Tr("map %s"), map.c_str()) : map;
  if (frame.empty()) return;
  if (!report.where.empty()) report.where += ", ";
  report.where += Fmt(Tr("game frame %s"), frame.c_str());
}

std::string InfoForExport(std::string info, const ExportOptions& options) {
  const std::string line_end = info.find("\r\n") != info.npos ? "\r\n" : "\n";
  return info + line_end + "Exported from the launcher: " +
         (options.hide_user_name ? "Windows user name hidden" : "Windows user name not hidden") + ", " +
         (options.include_crash_dump ? "crash dump included" : "crash dump left out") + "." + line_end;
}

} // namespace

// ---- For the other files

const char* KindName(Report::Kind kind, Translate translate) { return translate(WordsOf(kind).name); }

std::string SizeText(std::uint64_t bytes, Translate translate) {
  constexpr std::uint64_t kKilobyte = 1 << 10, kMegabyte = 1 << 20;
  if (bytes < kKilobyte) return Fmt(translate(TrLater("%llu bytes")), static_cast<unsigned long long>(bytes));
  if (bytes < kMegabyte) {
    return Fmt(translate(TrLater("%llu KB")), static_cast<unsigned long long>((bytes + kKilobyte / 2) / kKilobyte));
  }
  return Fmt(translate(TrLater("%.1f MB")), static_cast<double>(bytes) / static_cast<double>(kMegabyte));
}

bool HasStamp(std::string_view name, std::size_t at) {
  constexpr std::string_view kForm = "0000-00-00_00-00-00";
  if (at > name.size() || name.size() - at < kForm.size()) return false;
  const auto fits = [](char form, char c) { return form == '0' ? c >= '0' && c <= '9' : c == form; };
  return std::equal(kForm.begin(), kForm.end(), name.begin() + static_cast<std::ptrdiff_t>(at), fits);
}

std::string MomentText(std::string_view stamp) {
  std::string text(stamp.substr(0, kStampLength));
  text[10] = ' ';
  text[13] = text[16] = ':';
  return text;
}

std::uint64_t SizeOf(const fs::path& file) {
  std::error_code error;
  const std::uint64_t size = fs::file_size(file, error);
  return error ? 0 : size;
}

std::optional<std::string> ReadPart(const fs::path& file, std::uint64_t offset, std::uint64_t count) {
  std::ifstream in(file, std::ios::binary);
  in.seekg(static_cast<std::streamoff>(offset));
  if (!in) return std::nullopt;
  std::string part(static_cast<std::size_t>(count), '\0');
  in.read(part.data(), static_cast<std::streamsize>(count));
  if (in.bad()) return std::nullopt;
  part.resize(static_cast<std::size_t>(in.gcount()));
  return part;
}

bool LiesIn(const fs::path& target, const fs::path& folder) {
  std::error_code error;
  return fs::equivalent(fs::absolute(target, error).parent_path(), folder, error);
}

// ---- Reports

const char* KindName(Report::Kind kind) { return KindName(kind, Tr); }
const char* KindExplained(Report::Kind kind) { return Tr(WordsOf(kind).explanation); }
std::string SizeText(std::uint64_t bytes) { return SizeText(bytes, Tr); }

bool Read(const fs::path& folder, Report& out) {
  out = {.folder = folder, .name = folder.filename().string()};
  if (!IsReportName(out.name) || !base::IsFolder(folder)) return false;
  out.kind = KindOf(out.name);
  out.when = MomentText(std::string_view(out.name).substr(kPrefix.size()));
  ReadFiles(out);
  ReadInfo(out);
  return true;
}

std::vector<Report> List(const fs::path& folder) {
  std::vector<Report> reports;
  for (const fs::directory_entry& entry : base::ListFolder(folder)) {
    if (Report report; Read(entry, report)) reports.push_back(std::move(report));
  }
  std::sort(reports.begin(), reports.end(), [](const Report& a, const Report& b) { return a.name > b.name; });
  return reports;
}

bool Delete(const Report& report, Text& error) {
  std::error_code failure;
  fs::remove_all(report.folder, failure);
  if (failure) {
    return engine::i18n::Fail(
        error,
        Text("Could not delete the report (%s). Is one of its files open in another program?", failure.message()));
  }
  fs::remove(report.folder.string() + ".zip", failure);
  return true;
}

std::string ExportName(const Report& report) { return report.name.substr(0, kNameLength) + ".zip"; }

bool Export(const Report& report, const fs::path& target, const ExportOptions& options, const Identity& identity,
            Text& error) {
  std::vector<port_zip::File> files;
  for (const File& file : report.files) {
    if (file.crash_dump && !options.include_crash_dump) continue;
    std::error_code failure;
    std::optional<std::string> content = base::ReadTextFile(report.folder / file.name, kLongestFile, failure);
    if (!content) {
      return engine::i18n::Fail(error, Text("Could not read %s in the report.", file.name));
    }
    if (options.hide_user_name && file.text) content = ScrubFile(file.name, *content, identity);
    if (base::SameIgnoringCase(file.name, "info.txt")) content = InfoForExport(std::move(*content), options);
    files.push_back({.name = file.name, .data = std::move(*content)});
    port_zip::Time(report.folder / file.name, &files.back().dos_time, &files.back().dos_date);
  }
  if (LiesIn(target, report.folder)) {
    return engine::i18n::Fail(error, Text("Please save the export somewhere outside the report's own folder."));
  }
  if (!port_zip::Store(target, files)) {
    return engine::i18n::Fail(error, Text("Could not write %s (is the place writable, and is there room?).", target));
  }
  return true;
}

} // namespace launcher::reports

/*
 * Decides from a zip's directory and the entries' own headers whether the archive may be unpacked,
 * and reports what speaks against it. ScanZip reads the directory and passes each entry to a Scan,
 * which judges it and gathers names, folders, byte ranges and sizes. The totals are judged from
 * these afterwards, and the search for hidden entries comes last, because it may unpack data. A
 * refusal doesn't end the scan, so one report can hold several reasons; it clears a flag that
 * stays cleared and becomes the answer.
 */
#include "engine/modcheck/archive.h"

#include "base/text.h"
#include "engine/modcheck/shared.h"
#include "engine/modcheck/zip_directory.h"

#include <algorithm>
#include <cinttypes>
#include <unordered_map>
#include <unordered_set>

namespace engine::modcheck {
namespace {

constexpr std::uint64_t kSmallFile = 1 << 20; // a smaller file is no bomb
// Up to this total of 16 MB the ratio of the whole archive isn't judged.
constexpr std::uint64_t kSmallArchive = 16 << 20;

// Serves one archive: first Judge for each entry, then JudgeTotals, then JudgeHidden. The entries
// must stay where they are in memory meanwhile, since names_ keeps pointers to their names.
class Scan {
public:
  Scan(base::ByteView zip, const SafetyLimits& limits, Report& report) : zip_(zip), limits_(limits), report_(report) {}

  bool safe() const { return safe_; }

  void Judge(const ZipEntry& entry) {
    // Find takes the path of a finding from here. It is null again after the entry, so findings
    // about the whole archive have an empty path.
    entry_ = &entry;
    JudgePacking();
    JudgeName();
    JudgeOtherName(entry.other_name);
    JudgeAttributes();
    JudgeRepeat();
    JudgeOwnHeader();
    entry.is_folder ? JudgeFolder() : JudgeFile();
    CountFolders();
    entry_ = nullptr;
  }

  // Call this only where nothing else is wrong: it may unpack entries, and they could be bombs.
  void JudgeHidden(const std::vector<ZipEntry>& directory) {
    if (!safe_) return;
    const std::optional<std::string> name = FindHiddenEntry(zip_, directory);
    if (!name) return;
    Refuse("zip-hidden-entry",
           "other programs may unpack \"" + *name + "\", which the archive's directory doesn't list");
  }

  void JudgeTotals() {
    // Folders without an entry count as well, so an archive can pass the test of its directory's
    // length in ScanZip and still be refused here.
    if (files_ + folders_.size() > limits_.max_entries) {
      Refuse("zip-too-many-files", "the archive unpacks to more than " + std::to_string(limits_.max_entries) +
                                       " files and folders; that is the most the port accepts");
    }
    if (HasOverlap()) Refuse("zip-overlap", "entries of the archive share their packed data: a zip bomb");
    if (size_ > limits_.max_total_bytes) {
      Refuse("zip-too-big", Fmt("the archive unpacks to %" PRIu64 " MB; the most the port accepts is %" PRIu64 " MB",
                                size_ >> 20, limits_.max_total_bytes >> 20));
    }
    // Whole-number division drops the rest: with a limit of 100, a ratio of 100.9 still passes.
    // The test for zero guards the division.
    if (size_ > kSmallArchive && packed_size_ != 0 && size_ / packed_size_ > limits_.max_total_ratio) {
      Refuse("zip-bomb", "the archive unpacks to far more than its packed size: a zip bomb");
    }
  }

private:
  using Range = std::pair<std::uint64_t, std::uint64_t>; // the start and the end of bytes in the archive

  void Find(const char* code, std::string text) {
    report_.Unsafe(Severity::problem, code, entry_ == nullptr ? "" : entry_->name, 0, std::move(text));
  }
  // For what must prevent unpacking. Find alone reports a problem but leaves the archive fit to be
  // unpacked.
  void Refuse(const char* code, std::string text) {
    Find(code, std::move(text));
    safe_ = false;
  }

  // If bytes counted for several entries, the packed sizes would mean nothing, and neither would the ratios.
  bool HasOverlap() {
    // Once sorted by start, neighbours are enough: a range that reaches into a later one also
    // reaches into the next. (0, 50) and (40, 90) overlap, while (0, 50) and (50, 90) only touch.
    std::ranges::sort(ranges_);
    const auto overlap = [](const Range& a, const Range& b) { return a.second > b.first; };
    return std::ranges::adjacent_find(ranges_, overlap) != ranges_.end();
  }

  void JudgePacking() {
    if (entry_->is_encrypted) {
      Refuse("zip-encrypted", "this entry is password protected: it can't be checked");
    }
    if (!entry_->HasKnownMethod()) {
      Refuse("zip-method", Fmt("this entry is packed with method %u, which the port does not read", entry_->method));
    }
  }

  void JudgeName() {
    const std::string_view name = entry_->BareName();
    // A name gets one of these two findings at most, and leaving the folder goes first. The length
    // is judged apart from them.
    if (const std::string reason = TraversalReason(name); !reason.empty()) {
      Refuse("zip-bad-path", "the archive holds " + reason);
    } else if (const std::string unsafe = UnsafePathReason(name); !unsafe.empty()) {
      Refuse("zip-bad-name", "the archive holds " + unsafe);
    }
    if (name.size() > limits_.max_path_bytes) {
      Refuse("zip-long-path", "the path is longer than " + std::to_string(limits_.max_path_bytes) + " bytes");
    }
  }

  void JudgeOtherName(const std::optional<std::string>& name) {
    if (!name) return;
    Refuse("zip-name-mismatch", "other programs unpack this entry under another name (\"" + *name + "\")");
  }

  void JudgeAttributes() {
    constexpr std::uint32_t kReparsePoint = 0x400; // on Windows
    // These are the Unix mode bits. A regular file has type 0x8000, so any bit of 0x7000 means
    // another type: mode 0x81A4 gives 0 and passes, a pipe (0x1000) doesn't. Folders are let
    // through by the test of their own type.
    constexpr std::uint32_t kType = 0xF000, kLink = 0xA000, kFolder = 0x4000, kNotRegular = 0x7000,
                            kRunsAsOwner = 0xC00;
    const std::uint32_t mode = entry_->UnixMode();
    // Some programs unpack links from archives of other systems too.
    if ((entry_->external_attributes >> 16 & kType) == kLink) {
      Refuse("zip-symlink", "this entry is a symbolic link");
    } else if (!entry_->is_from_unix && (entry_->external_attributes & kReparsePoint) != 0) {
      Refuse("zip-symlink", "this entry is a link (reparse point)");
    } else if ((mode & kType) != kFolder && (mode & kNotRegular) != 0) {
      Refuse("zip-special", "this entry is a device, pipe or other special file");
    }
    // Unpacking never sets it, so the archive may still be looked into.
    if ((mode & kRunsAsOwner) != 0) Find("zip-setuid", "this entry has the setuid / setgid permission bit");
  }

  void JudgeRepeat() {
    // try_emplace keeps the first entry of a name. "Data.bin" and "data.BIN" both become
    // "data.bin", and where case doesn't count, they would be one file.
    const auto [first, is_new] = names_.try_emplace(base::AsciiLower(entry_->BareName()), &entry_->name);
    if (is_new) return;
    Refuse("zip-case-duplicate",
           "this name is the same as \"" + *first->second + "\" except for letter case or a repeat");
  }

  void JudgeFolder() {
    // The rule judges paths of files, so a made-up file "x" in the folder stands in for it. The
    // next line goes by the wording of the answer: if that phrase changes, such folders are no
    // longer found.
    const std::string reason = ExecutableNameReason(std::string(entry_->BareName()) + "/x");
    if (reason.starts_with("part of a Mac")) Refuse("program-file", "this folder is " + reason);
  }

  // Judges what an entry says about itself. Programs that unpack an archive while they read it go by this alone.
  void JudgeOwnHeader() {
    const std::optional<ZipEntryData> data = FindEntryData(zip_, *entry_);
    // The range starts at the entry's own header, so shared headers count as an overlap too.
    if (data) ranges_.emplace_back(entry_->local_offset, data->end);
    if (!data) {
      Refuse("zip-damaged", "the entry's data is cut off or its header is damaged");
    } else if (data->name != entry_->name) {
      Refuse("zip-name-mismatch",
             "the name in the entry's own header (\"" + std::string(data->name) + "\") differs from the directory's");
    } else if (!entry_->other_name) {
      JudgeOtherName(data->other_name);
    }
  }

  void JudgeFile() {
    JudgeSize();
    if (const std::string reason = ExecutableNameReason(entry_->name); !reason.empty()) {
      Refuse("program-file", "this is " + reason + ": mods may not contain programs");
    }
    if (const std::string reason = ArchiveReason(entry_->name, {}); !reason.empty()) {
      Refuse("nested-archive", "this is " + reason + " inside the archive; the port can't look into it");
    }
    // Folder entries don't come here; CountFolders counts them by their path.
    ++files_;
    size_ += entry_->size;
    packed_size_ += entry_->packed_size;
  }

  // Counts the folders, also those without an entry of their own: a file makes all that it lies in. "a" and "A" are two
  // folders on some systems.
  void CountFolders() {
    if (entry_->name.size() > limits_.max_path_bytes) return; // such a path is refused already
    std::string folder = entry_->name;
    // "a/b/c.png" adds "a/b", then "a". A known folder ends the loop, since its parents went in
    // with it. The set stops growing one past the limit, which is enough for JudgeTotals to
    // refuse.
    for (std::size_t end = folder.rfind('/'); end != folder.npos; end = folder.rfind('/')) {
      folder.resize(end);
      if (folders_.size() > limits_.max_entries || !folders_.insert(folder).second) return;
    }
  }

  void JudgeSize() {
    const std::uint64_t size = entry_->size;
    if (size > limits_.max_file_bytes) {
      Refuse("zip-file-too-big", Fmt("this file unpacks to %" PRIu64 " MB; the most is %" PRIu64 " MB", size >> 20,
                                     limits_.max_file_bytes >> 20));
    }
    if (size <= kSmallFile) return;
    if (entry_->packed_size == 0) {
      if (entry_->method == ZipEntry::kDeflated) Refuse("zip-bomb", "this file unpacks from nothing: a zip bomb");
    } else if (size / entry_->packed_size > limits_.max_file_ratio) {
      Refuse("zip-bomb",
             Fmt("this file unpacks to %" PRIu64 " times its packed size: a zip bomb", size / entry_->packed_size));
    }
  }

  base::ByteView zip_;
  const SafetyLimits& limits_;
  Report& report_;
  const ZipEntry* entry_ = nullptr;
  std::unordered_map<std::string, const std::string*> names_; // the first of each, by its small letters
  std::unordered_set<std::string> folders_;
  std::vector<Range> ranges_;
  std::uint64_t files_ = 0;
  std::uint64_t size_ = 0;
  std::uint64_t packed_size_ = 0;
  bool safe_ = true;
};

} // namespace

bool ScanZip(base::ByteView zip, const SafetyLimits& limits, Report& report, std::vector<ZipEntry>* entries) {
  const auto refuse = [&](const char* code, std::string text) {
    report.Unsafe(Severity::problem, code, "", 0, std::move(text));
    return false;
  };
  std::vector<ZipEntry> directory;
  std::string error;
  if (!ReadDirectory(zip, directory, error)) return refuse("zip-unreadable", error);
  // Comes before the entries are judged, so that an overlong directory costs no further work.
  if (directory.size() > limits.max_entries) {
    return refuse("zip-too-many-files", Fmt("the archive has %zu entries; the most the port accepts is %" PRIu64,
                                            directory.size(), limits.max_entries));
  }

  Scan scan(zip, limits, report);
  for (const ZipEntry& entry : directory) scan.Judge(entry);
  scan.JudgeTotals();
  // Must follow the totals, since it does nothing once any judgement has cleared the flag.
  scan.JudgeHidden(directory);
  // The caller gets the entries also when the scan refused the archive.
  if (entries != nullptr) entries->assign(directory.begin(), directory.end());
  return scan.safe();
}

} // namespace engine::modcheck

/*
 * Unpacks a mod's zip into a folder once the archive has passed the scan, and can check the mod
 * that then lies there. ExtractZip reads the directory, scans, and hands each entry that isn't
 * junk to one Extraction, which turns the name into a path below the folder and sends the bytes
 * through an Output that counts and sums them. The first failure ends the run, with its phrase in
 * the caller's error string. CheckAndExtractArchive scans into the caller's report first, and at
 * the end joins those findings with the mod's own.
 */
#include "base/fail.h"
#include "base/files.h"
#include "base/folders.h"
#include "engine/modcheck/archive.h"
#include "engine/modcheck/path_parts.h"
#include "engine/modcheck/shared.h"
#include "engine/modcheck/zip_directory.h"
#include "engine/mods/junk.h"
#include "engine/zip/inflater.h"

#include <algorithm>
#include <cstdio>
#include <memory>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;

// Writes a new file that takes no more bytes than it was promised, and knows the checksum of what it took.
class Output {
public:
  // The "x" makes fopen fail if the path exists, so a file that appears after the caller's own
  // test isn't overwritten either. The "e" closes the handle in programs that this process starts.
  Output(const fs::path& path, std::uint64_t most) : file_(std::fopen(path.c_str(), "wbxe")), most_(most) {}
  ~Output() {
    if (file_ != nullptr) std::fclose(file_);
  }
  Output(const Output&) = delete;
  Output& operator=(const Output&) = delete;

  bool is_open() const { return file_ != nullptr; }
  std::uint64_t size() const { return size_; }
  std::uint32_t crc() const { return crc_; }
  bool too_much() const { return too_much_; }
  bool failed() const { return failed_; }

  bool Take(base::ByteView piece) {
    // The difference can't wrap, because size_ never passes most_; a sum could overflow. With 90
    // of 100 bytes taken, a piece of 10 fits, and one of 11 is refused before any of it is
    // written.
    too_much_ = piece.size() > most_ - size_;
    if (too_much_) return false;
    size_ += piece.size();
    crc_ = Crc32(piece.data(), piece.size(), crc_);
    failed_ = std::fwrite(piece.data(), 1, piece.size(), file_) != piece.size();
    return !failed_;
  }

  // Bytes still in the buffer may fail to be written only here, so the result counts. The exchange
  // leaves null behind, which keeps the destructor from closing twice. Call it on an open file
  // only.
  bool Close() { return std::fclose(std::exchange(file_, nullptr)) == 0; }

private:
  std::FILE* file_;
  std::uint64_t most_;
  std::uint64_t size_ = 0;
  std::uint32_t crc_ = 0;
  bool too_much_ = false;
  bool failed_ = false;
};

class Extraction {
public:
  Extraction(base::ByteView zip, const fs::path& folder, std::uint64_t most_bytes, std::string& error)
      : zip_(zip), most_bytes_(most_bytes), error_(error) {
    std::error_code ignored; // a failure shows at the first file
    fs::create_directories(folder, ignored);
    // A separator at the end would give the path an empty last part, which IsBelowBase would look
    // for in each target and not find.
    base_ = base::WithoutTrailingSeparators(fs::weakly_canonical(folder, ignored));
  }

  bool Write(const ZipEntry& entry) {
    const std::string name(entry.BareName());
    fs::path target = base_;
    for (const std::string_view part : Split(name)) target /= part;
    // Resolves ".." by the text alone, so that the test sees where the file would land:
    // /tmp/m/../x becomes /tmp/x, which is not below /tmp/m.
    target = target.lexically_normal();
    if (!IsBelowBase(target)) return Fail("an entry would land outside the destination folder: " + name);

    std::error_code ignored; // a failure shows at the first file in it
    if (fs::is_symlink(target.parent_path(), ignored)) return Fail("a folder in the way is a link: " + name);
    fs::create_directories(entry.is_folder ? target : target.parent_path(), ignored);
    return entry.is_folder || WriteFile(entry, target, name);
  }

private:
  bool Fail(std::string reason) {
    error_ = std::move(reason);
    return false;
  }

  bool IsBelowBase(const fs::path& target) const {
    // Compares whole path parts. A plain comparison of text would take /tmp/mod2 for something
    // inside /tmp/mod.
    return std::mismatch(base_.begin(), base_.end(), target.begin(), target.end()).first == base_.end();
  }

  bool WriteFile(const ZipEntry& entry, const fs::path& target, const std::string& name) {
    std::error_code ignored;
    // symlink_status doesn't follow links, so a link that points nowhere counts as an existing
    // file too.
    if (fs::exists(fs::symlink_status(target, ignored))) return Fail("the file already exists: " + name);
    const std::optional<ZipEntryData> data = FindEntryData(zip_, entry);
    if (!data) return Fail("damaged entry: " + name);

    Output file(target, entry.size);
    if (!file.is_open()) return Fail("can't write " + name);
    const bool unpacked =
        entry.method == ZipEntry::kStored ? Copy(entry, data->packed, file, name) : Inflate(data->packed, file, name);
    if (!unpacked) return false;
    if (file.size() != entry.size) return Fail("the entry's data is damaged: " + name);
    // Closing comes before the checksum test, so a full disk is reported as a failed write.
    if (!file.Close()) return Fail("can't write " + name);
    if (file.crc() != entry.crc) return Fail("the entry's checksum is wrong: " + name);
    written_ += entry.size;
    // Tested when the entry is already on disk: with a limit of 100 bytes, the second of two files
    // of 60 is written in full, and then the run fails.
    return written_ <= most_bytes_ || Fail("the archive unpacks to more than the limit");
  }

  bool Copy(const ZipEntry& entry, base::ByteView data, Output& file, const std::string& name) {
    // A stored entry is copied as it is, so its two sizes must agree.
    if (entry.packed_size != entry.size) return Fail("damaged entry: " + name);
    return file.Take(data) || Fail("can't write " + name);
  }

  bool Inflate(base::ByteView packed, Output& file, const std::string& name) {
    zip::Inflater inflater(zip::Wrapping::kNone);
    if (!inflater.started()) return Fail("can't start unpacking");
    const bool sound = inflater.Unpack(packed, [&](base::ByteView piece) { return file.Take(piece); });
    // The flags of the output are asked before the result of unpacking, so that an entry that is
    // too big or a failed write isn't reported as damaged data.
    if (file.too_much()) return Fail("the entry unpacks to more than its declared size (a zip bomb): " + name);
    if (file.failed()) return Fail("can't write " + name);
    return (sound && inflater.finished()) || Fail("the entry's data is damaged: " + name);
  }

  base::ByteView zip_;
  std::uint64_t most_bytes_;
  std::string& error_;
  fs::path base_;
  std::uint64_t written_ = 0;
};

// Many archives hold the mod's folder, not what is in it.
fs::path FolderOfMod(const fs::path& unpacked) {
  if (base::IsFile(unpacked / engine::mods::kManifestFile)) return unpacked;
  const auto items = base::ListFolder(unpacked);
  // The count is tested first, because front() needs an item. If anything else lies beside the
  // inner folder, the outer one stays the mod's folder.
  const bool is_further_in = items.size() == 1 && base::IsFile(items.front().path() / engine::mods::kManifestFile);
  return is_further_in ? items.front().path() : unpacked;
}

} // namespace

bool ExtractZip(base::ByteView zip, const fs::path& folder, const SafetyLimits& limits, std::string& error,
                const std::function<bool()>& stop) {
  std::vector<ZipEntry> directory;
  if (!ReadDirectory(zip, directory, error)) return false;
  Report report;
  if (!ScanZip(zip, limits, report)) {
    // ScanZip reports something before it returns false, and front() relies on that.
    const Finding& first = report.findings.front();
    error = first.path.empty() ? first.text : first.path + ": " + first.text;
    return false;
  }
  Extraction extraction(zip, folder, limits.max_total_bytes, error);
  return std::all_of(directory.begin(), directory.end(), [&](const ZipEntry& entry) {
    // Asked between entries, so an entry that has been started is still finished.
    if (stop && stop()) return base::Fail(error, "stopped");
    return mods::IsJunkPath(entry.BareName()) || extraction.Write(entry);
  });
}

bool CheckAndExtractArchive(base::ByteView zip, const fs::path& folder, const Options& options,
                            const SafetyLimits& limits, Report& report) {
  std::vector<ZipEntry> entries;
  if (!ScanZip(zip, limits, report, &entries)) return false;
  for (const ZipEntry& entry : entries) {
    if (entry.is_folder || !mods::IsJunkPath(entry.name)) continue;
    report.Note("junk", entry.name, 0, "an editor or system leftover; it is not unpacked");
  }
  std::string error;
  if (!ExtractZip(zip, folder, limits, error, options.stop)) {
    report.Unsafe(Severity::problem, "zip-extract", "", 0, error);
    return false;
  }

  Options mod_options = options;
  mod_options.folder = FolderOfMod(folder);
  Report mod = CheckMod(mod_options);
  // The scan's findings go in front, and the mod's report then replaces the caller's. A problem
  // that didn't prevent unpacking, such as a setuid bit, therefore still makes the answer false.
  mod.findings.insert(mod.findings.begin(), report.findings.begin(), report.findings.end());
  report = std::move(mod);
  return report.Count(Severity::problem) == 0;
}

} // namespace engine::modcheck

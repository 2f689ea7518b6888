/*
 * Carries a changed save's playthrough files along when the save itself is replaced.
 * CommitEditedSave first works out in memory what the picture, the tables and the record are to
 * hold, so that a source that can't be read stops it before anything is written. ReplaceCardSave
 * then makes the backup and calls back into PutAll, which writes those files and notes what they
 * held. If the replacement fails after that, the noted contents are put back.
 */
#include "games/zorv/card_root/edited_save.h"
#include "base/fail.h"
#include "base/files.h"
#include "base/flush.h"
#include "base/links.h"
#include "engine/memcard/card_file.h"
#include "engine/playthrough/checks.h"
#include "engine/playthrough/record.h"
#include "games/zorv/card_root/card_root.h"
#include "games/zorv/card_root/playthrough_files.h"

#include <algorithm>
#include <map>
#include <optional>

namespace zorv::playthrough {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using engine::playthrough::Setup;

// 64 << 20 is 67,108,864 bytes. The shift is done in int, which 2048 << 20 would no longer fit.
constexpr std::uint64_t kLargestFile = 64 << 20;

// Maps each file to what it is to hold. A file without content is to be removed.
using Contents = std::map<fs::path, std::optional<base::Bytes>>;

// Returns false when the file is there and can't be read.
bool ReadIfThere(const fs::path& file, std::optional<base::Bytes>& content) {
  // A missing file gives true with empty `content`, so callers must look at both: the result tells
  // a file that can't be read from one that isn't there.
  std::error_code error;
  content = base::ReadFile(file, kLargestFile, error);
  return content || base::IsMissing(file);
}

// Removing a file that is already gone sets no error and so counts as success.
bool Put(const fs::path& file, const std::optional<base::Bytes>& content) {
  if (content) return !base::MakeFolders(file.parent_path()) && !base::ReplaceFile(file, *content);
  std::error_code error;
  fs::remove(file, error);
  return !error;
}

// Copies the picture and the tables, which the game keeps beside the record.
bool AddCopies(const SaveId& before, const SaveId& after, Contents& files, std::string& error) {
  for (const char* const suffix : {".png", ".tables"}) {
    const fs::path source = SetupFolder() / (before.key + suffix);
    std::optional<base::Bytes> content;
    if (!ReadIfThere(source, content)) return Fail(error, source.filename().string() + " can't be read");
    // A source that is missing adds no entry, so whatever lies under the new key is left alone.
    if (content) files[SetupFolder() / (after.key + suffix)] = std::move(content);
  }
  return true;
}

// Needed when a save without a record gets a mark, which must have a record to stand in.
Setup NewRecord() {
  Setup record;
  record.chosen_by = "editor";
  record.started = engine::playthrough::Now();
  if (UsingTessivSaves()) record.edition = "tessiv";
  return record;
}

// Leaves `record` empty when the save has none.
bool ReadRecord(const SaveId& id, std::optional<Setup>& record, std::string& reason) {
  // This reason stands when the file can't be read; the parser may replace it with its own. A
  // failed parse leaves `record` filled, so go by the result and not by whether it holds
  // something.
  reason = "it can't be opened";
  std::optional<base::Bytes> text;
  return ReadIfThere(SetupFileFor(id), text) &&
         (!text || engine::playthrough::ReadFile(SetupFileFor(id), record.emplace(), reason));
}

// Backups that bear the name already share its record, and must not lose their marks when it is replaced.
bool KeepMarksOf(const SaveId& id, Setup& record, std::string& error) {
  std::optional<Setup> replaced;
  if (std::string reason; !ReadRecord(id, replaced, reason)) {
    return Fail(error, "the setup file that the new name has already can't be read (" + reason + ")");
  }
  if (!replaced) return true;
  // Joins the two lists without doubles: {a, b} here and {b, c} in the replaced record give {a, b,
  // c}.
  for (const std::string& use : replaced->cheats_used) {
    if (std::ranges::count(record.cheats_used, use) == 0) record.cheats_used.push_back(use);
  }
  return true;
}

bool AddRecord(const SaveId& before, const SaveId& after, Mark mark, Contents& files, std::string& error) {
  std::optional<Setup> old_record;
  if (std::string reason; !ReadRecord(before, old_record, reason)) {
    return Fail(error, "the playthrough's setup file can't be read (" + reason + "), so " +
                           (mark == Mark::kNone ? "it can't follow the new name" : "the mark could not be kept"));
  }
  // Without a record or a mark there is nothing to carry over, and no empty record is made up.
  if (!old_record && mark == Mark::kNone) return true;
  Setup record = old_record ? *old_record : NewRecord();
  // With an unchanged key the record being replaced is the one just read, so there is nothing to
  // merge.
  if (after.key != before.key && !KeepMarksOf(after, record, error)) return false;
  record.save = {after.trainer, after.trainer_id, after.secret_id};
  // Added after the merge, with the time in front, so that a second edit adds another entry.
  if (mark == Mark::kCheatsUsed) record.cheats_used.push_back(engine::playthrough::Now() + " save editor");
  const std::string text = engine::playthrough::ToJson(record);
  files[SetupFileFor(after)].emplace(text.begin(), text.end());
  return true;
}

// `replaced` takes what each file held before.
bool PutAll(const Contents& files, Contents& replaced, std::string& error) {
  for (const auto& [file, content] : files) {
    std::optional<base::Bytes> before;
    if (!ReadIfThere(file, before) || !Put(file, content)) {
      return Fail(error, "the playthrough's file " + file.filename().string() + " could not be written");
    }
    // Noted only once the file is written. Empty content means that there was no file, and makes
    // Put remove the new one when the change is undone.
    replaced[file] = std::move(before);
  }
  return true;
}

SaveId IdIn(const base::Bytes& gci) { return SaveIdOf(base::BigEndian(gci).Slice(engine::memcard::kEntrySize)); }

} // namespace

bool CommitEditedSave(const fs::path& file, const base::Bytes& old_gci, const base::Bytes& new_gci, Mark mark,
                      std::string& error) {
  const SaveId before = IdIn(old_gci), after = IdIn(new_gci);
  if (!after.found) return Fail(error, "the new save can't be read (" + after.error + ")");
  // The key is built from the trainer's number as well as the name, so a change of either counts.
  const bool renamed = after.key != before.key;
  Contents files, replaced;
  if (renamed && !AddCopies(before, after, files, error)) return false;
  if ((renamed || mark != Mark::kNone) && !AddRecord(before, after, mark, files, error)) return false;
  // Runs between the backup and the replacement, so a failed backup leaves these files untouched.
  const auto put_files = [&](std::string& reason) { return PutAll(files, replaced, reason); };
  if (ReplaceCardSave(file, old_gci, new_gci, error, put_files)) return true;
  // Empty when the failure came before PutAll wrote anything. A file that can't be restored is
  // added to the error, and the others are still tried.
  for (const auto& [changed, content] : replaced) {
    if (!Put(changed, content)) error += "; " + changed.filename().string() + " could not be put back";
  }
  return false;
}

} // namespace zorv::playthrough

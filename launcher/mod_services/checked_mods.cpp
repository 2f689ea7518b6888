/*
 * Remembers which mods were checked and with what content, so that a mod whose files change counts
 * as unchecked again. ContentOf sums up a folder in one number, and Has compares it with the one
 * kept for the id. Read sets the file to save to; without it, Add keeps entries in memory only.
 */
#include "launcher/mod_services/checked_mods.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/hash.h"
#include "base/text.h"
#include "launcher/sys/sys.h"

#include <sstream>

namespace launcher::modtools {
namespace {

constexpr std::uint64_t kMostBytes = 1 << 20;

} // namespace

std::string ContentOf(const std::filesystem::path& mod) {
  std::uint64_t sum = 0; // the files come in no order
  base::VisitFilesBelow(mod, [&](const std::filesystem::directory_entry& file) {
    const std::string name = file.path().lexically_relative(mod);
    // A sum is the same in whatever order the files come, and unsigned overflow merely wraps
    // around.
    sum += base::Fnv1a(base::kFnvStandardStart, name + " " + sys::StampOf(file.path()));
    return true;
  });
  return base::Fmt("%016llx", static_cast<unsigned long long>(sum));
}

void CheckedMods::Read(const std::filesystem::path& file) {
  file_ = file;
  std::error_code error;
  std::istringstream lines(base::ReadTextFile(file, kMostBytes, error).value_or(""));
  for (std::string id, content; lines >> id >> content;) contents_[id] = content;
}

bool CheckedMods::Has(const std::string& id, const std::string& content) const {
  const auto known = contents_.find(base::AsciiLower(id));
  return known != contents_.end() && known->second == content;
}

void CheckedMods::Add(const std::string& id, const std::string& content) {
  if (Has(id, content)) return;
  // Must come before the new entry is set, or an older line for the same id would overwrite it.
  if (!file_.empty()) Read(file_); // a second launcher may have added some
  contents_[base::AsciiLower(id)] = content;
  if (file_.empty()) return;
  std::string text;
  for (const auto& [known, its_content] : contents_) text += known + " " + its_content + "\n";
  base::ReplaceFile(file_, std::string_view(text)); // otherwise the mod is checked once more
}

} // namespace launcher::modtools

#include "engine/mods/checked_mods.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/hash.h"
#include "base/stamp.h"
#include "base/text.h"
#include "engine/mods/junk.h"

#include <algorithm>
#include <set>
#include <sstream>
#include <vector>

namespace engine::mods {
namespace {

namespace fs = std::filesystem;

constexpr std::uint64_t kMostBytes = 1 << 20;
constexpr std::size_t kMostOfAMod = 12;          // players go back to earlier files of a mod
constexpr std::size_t kMostBehindLinks = 20'000; // a link may lead to a whole disk, which always changes

} // namespace

fs::path CheckedModsFile(const fs::path& list_file) { return list_file.parent_path() / "checked_mods.txt"; }

// The loader follows links to folders too. What lies behind several of them is looked at once, so each link counts as
// an entry itself.
std::string ContentOf(const fs::path& mod) {
  std::vector<fs::path> own = {mod}, behind_links;
  std::set<fs::path> targets;
  // Also finds the folders below the given ones. When there are more than `most` entries, the sum is 0.
  const auto sum_of = [&](std::vector<fs::path>& folders, std::size_t most) {
    std::uint64_t sum = 0;
    const auto count = [&](const fs::path& path, const std::string& state) {
      sum += base::Fnv1a(base::kFnvStandardStart, path.lexically_relative(mod).string() + " " + state);
    };
    for (std::size_t next = 0; next < folders.size(); ++next) {
      const std::vector<fs::directory_entry> entries = base::ListFolder(folders[next]);
      if (entries.size() > most) return std::uint64_t{0};
      most -= entries.size();
      for (const fs::directory_entry& entry : entries) {
        const bool is_folder = base::IsFolder(entry);
        const std::string name = entry.path().filename().string();
        if (IsJunkPath(is_folder ? name + "/" : name)) continue; // only files are junk by their endings
        std::error_code error;
        if (base::IsFile(entry)) {
          count(entry, base::LastingStampOf(entry));
        } else if (is_folder && entry.is_symlink(error)) {
          const fs::path target = fs::canonical(entry, error);
          count(entry, target.string());
          if (targets.insert(target).second) behind_links.push_back(entry);
        } else if (is_folder) {
          folders.push_back(entry);
        }
      }
    }
    return sum;
  };
  const std::uint64_t sum = sum_of(own, SIZE_MAX);
  return base::Fmt("%016llx", static_cast<unsigned long long>(sum + sum_of(behind_links, kMostBehindLinks)));
}

void CheckedMods::Read(const std::filesystem::path& file) {
  file_ = file;
  std::error_code error;
  in_file_ = base::ReadTextFile(file, kMostBytes, error).value_or("");
  std::istringstream lines(in_file_);
  for (std::string id, known; lines >> id >> known;) Remember(id, known);
}

void CheckedMods::Remember(const std::string& id, const std::string& known) {
  std::vector<std::string>& of_mod = known_[id];
  std::erase(of_mod, known);
  of_mod.push_back(known);
  if (of_mod.size() > kMostOfAMod) of_mod.erase(of_mod.begin());
}

bool CheckedMods::Has(const std::string& id, const std::string& known) const {
  const auto of_mod = known_.find(base::AsciiLower(id));
  return of_mod != known_.end() && std::ranges::find(of_mod->second, known) != of_mod->second.end();
}

void CheckedMods::Add(const std::string& id, const std::vector<std::string>& known) {
  for (const std::string& one : known) {
    if (!one.empty()) unsaved_.emplace_back(base::AsciiLower(id), one);
  }
  if (!file_.empty()) Read(file_); // a second launcher may have added some in the meantime
  for (const auto& [mod, unsaved] : unsaved_) Remember(mod, unsaved);
  if (file_.empty()) return;
  std::string text;
  for (const auto& [mod, all] : known_) {
    for (const std::string& one : all) text += mod + " " + one + "\n";
  }
  if (text == in_file_ || !base::ReplaceFile(file_, std::string_view(text))) unsaved_.clear();
}

} // namespace engine::mods

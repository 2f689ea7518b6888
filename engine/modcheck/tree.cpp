/*
 * Lists the files and folders below a mod's root and reports what can't be read or may not be in a
 * mod. Folders wait on a stack: listing one adds its files to the tree and its subfolders to the
 * stack, until the stack is empty or too many files were found. A Walk serves for one run, as its
 * tree is moved out at the end.
 */
#include "engine/modcheck/internal.h"
#include "engine/modcheck/shared.h"
#include "engine/mods/junk.h"

#include <algorithm>

namespace engine::modcheck {
namespace {

namespace fs = std::filesystem;

// A folder this full is refused anyway.
constexpr std::uint64_t kListedBeyondLimit = 100'000;

class Walk {
public:
  Walk(const fs::path& root, const SafetyLimits& limits, Report& report)
      : root_(root), most_files_(limits.max_entries + kListedBeyondLimit), report_(report) {}

  Tree Run() {
    waiting_.push_back("");
    while (!waiting_.empty() && !IsFull()) {
      // The name is taken out first, because listing the folder pushes onto the same stack.
      const std::string folder = std::move(waiting_.back());
      waiting_.pop_back();
      List(folder);
    }
    // The system gives entries in no fixed order, so sorting makes the result the same each time.
    std::sort(tree_.files.begin(), tree_.files.end(), [](const auto& a, const auto& b) { return a.rel < b.rel; });
    return std::move(tree_);
  }

private:
  // Counts files only. The walk stops one file past the number, which is well over the limit for
  // entries, so a cut list still shows that there are too many.
  bool IsFull() const { return tree_.files.size() > most_files_; }

  void List(const std::string& folder) {
    std::error_code error;
    fs::directory_iterator entry(root_ / folder, error);
    // A failed step sets `error` and ends the loop, and what was listed before it stays in the
    // tree.
    for (const fs::directory_iterator end; !error && entry != end && !IsFull(); entry.increment(error)) {
      const std::string name = PathText(entry->path().filename());
      Add(folder.empty() ? name : folder + "/" + name, *entry);
    }
    if (error) Unreadable(folder, "this folder can't be read");
  }

  void Add(std::string rel, const fs::directory_entry& entry) {
    std::error_code error;
    // Looks at the link itself, not at its target. Otherwise a link to a folder would be walked
    // like a folder, and could lead out of the mod or round in circles.
    const fs::file_type type = entry.symlink_status(error).type();
    if (type == fs::file_type::none) return Unreadable(rel, "this file can't be read");
    if (type == fs::file_type::symlink) {
      report_.Unsafe(Severity::problem, "symlink", std::move(rel), 0,
                     "this is a link (shortcut) to somewhere else; mods may not contain links");
    } else if (type == fs::file_type::directory) {
      // This copy must come before the move below, which empties `rel`.
      tree_.folders.push_back(rel);
      waiting_.push_back(std::move(rel));
    } else if (type == fs::file_type::regular) {
      const std::uint64_t size = entry.file_size(error);
      if (error) return Unreadable(rel, "this file can't be read");
      tree_.files.push_back({std::move(rel), entry.path(), size});
    } else {
      report_.Unsafe(Severity::problem, "special-file", std::move(rel), 0,
                     "this is not an ordinary file (a device, pipe or similar)");
    }
  }

  void Unreadable(const std::string& rel, const char* text) {
    if (!mods::IsJunkPath(rel)) report_.Problem("unreadable", rel, 0, text);
  }

  const fs::path& root_;
  std::uint64_t most_files_;
  Report& report_;
  std::vector<std::string> waiting_; // folders that were not listed yet
  Tree tree_;
};

} // namespace

Tree WalkTree(const fs::path& root, const SafetyLimits& limits, Report& report) {
  return Walk(root, limits, report).Run();
}

} // namespace engine::modcheck

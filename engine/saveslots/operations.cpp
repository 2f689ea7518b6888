/*
 * Creates, imports, copies, renames, deletes and exports save slots. An operation on the list
 * takes its turn first, then loads the list, changes it in memory and writes it back, since a
 * change made by another program in between would be lost. New slots go through AddSlot, which
 * fills a folder under a temporary name, renames it and lists it last. Deleting a numbered slot
 * goes through SaveAfter, which readies the new list before files are removed. "main" differs: its
 * root also holds the other slots, so its files are picked one by one.
 */
#include "engine/saveslots/slots.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/printable.h"
#include "engine/memcard/card_file.h"
#include "engine/memcard/turn.h"
#include "engine/saveslots/internal.h"

#include <algorithm>
#include <optional>

namespace engine::memcard::slots {
namespace {

namespace fs = std::filesystem;
using base::Fail;

constexpr const char* kNoSuchSave = "There is no such save.";
constexpr std::string_view kCopy = " (copy)";

std::string Reason(const std::error_code& problem) { return " (" + problem.message() + ")"; }

// Hold this from the reading of the list until it is written.
Turn TakeTurn(const fs::path& folder) {
  base::MakeFolders(SavesFolder(folder)); // a failure shows when the list is written
  return Turn(SavesFolder(folder));
}

// Gives one above every number that is listed, lies on disk or was deleted. 0 when the last one is taken.
std::uint32_t NewNumber(const fs::path& folder, const Index& index) {
  // Starting at 1 makes s2 the first new slot. The deleted number counts too, so that a folder
  // taken back out of the trash doesn't meet a newer slot with its id: s3 listed, s5 on disk and 7
  // deleted give 8.
  std::uint32_t highest = std::max(index.deleted_number, 1U);
  for (const Slot& slot : index.slots) highest = std::max(highest, NumberOf(slot.id));
  for (const std::string& id : FoldersFound(folder)) highest = std::max(highest, NumberOf(id));
  return highest < kHighestNumber ? highest + 1 : 0;
}

void Remove(const fs::path& path) {
  std::error_code unused;
  fs::remove_all(path, unused);
}

// Puts the new slot's files into `unfinished`, which then becomes `root`.
using Filler = std::function<bool(const fs::path& unfinished, const fs::path& root, std::string& error)>;

// Fills a new card root under a name that is no slot's, so that half a slot is never found, then lists it.
bool AddSlot(const fs::path& folder, Index index, const std::string& name, const Filler& fill, std::string& id,
             std::string& error) {
  const std::uint32_t number = NewNumber(folder, index);
  if (number == 0) {
    const fs::path last = SavesFolder(folder) / ("s" + std::to_string(kHighestNumber));
    return Fail(error, "There is no number left for another save: the last one is taken by " + last.string() + ".");
  }
  const std::string new_id = "s" + std::to_string(number);
  // The '.' makes NumberOf give 0 for "s8.part", so FoldersFound passes it over.
  const fs::path root = RootOf(folder, new_id), unfinished = SavesFolder(folder) / (new_id + ".part");
  Remove(unfinished); // a killed process may have left it
  std::error_code problem = base::MakeFolders(unfinished);
  // When fill fails, it has set the error itself and problem is still empty, so the message below
  // doesn't replace it.
  bool added = !problem && fill(unfinished, root, error);
  if (added) problem = base::RenameToFreeName(unfinished, root);
  if (problem) added = Fail(error, "Can't make the save's folder" + Reason(problem) + ": " + root.string());
  if (added) {
    base::FlushName(root);
    index.slots.push_back({new_id, name});
    added = Save(folder, index, error);
    // A folder that can't be listed is taken back; otherwise a slot that was reported as failed
    // could turn up at the next Load.
    if (!added) Remove(root);
  }
  Remove(unfinished);
  if (added) id = new_id;
  return added;
}

// Copies through the safe replacement, which also tells a full disk from a bad one.
std::error_code CopyFile(const fs::path& from, const fs::path& to) {
  std::error_code problem;
  const std::optional<base::Bytes> bytes = base::ReadFile(from, kLargestFile, problem);
  return bytes ? base::ReplaceFile(to, *bytes) : problem;
}

std::error_code CopyTree(const fs::path& from, const fs::path& to) {
  std::error_code problem = base::MakeFolders(to);
  if (problem) return problem;
  // An iterator that fails turns into the end iterator, so the end of the loop alone doesn't prove
  // a complete copy; the problem returned below does.
  for (fs::directory_iterator entry(from, problem), end; !problem && entry != end; entry.increment(problem)) {
    const fs::path copy = to / entry->path().filename();
    const std::error_code failed = base::IsFolder(*entry) ? CopyTree(*entry, copy) : CopyFile(*entry, copy);
    if (failed) return failed;
  }
  return problem;
}

std::string NameOfCopy(const std::string& name) {
  const std::string copy = CleanName(name + std::string(kCopy));
  // The length limit in CleanName can cut into the suffix. A name of 58 letters would make 65 and
  // be cut to 60, so 50 letters are kept, and the suffix makes that 57.
  return copy.ends_with(kCopy) ? copy : CleanName(base::StartOf(name, 50)) + std::string(kCopy);
}

// Lists what belongs to a slot. "main" keeps its place in the list, and its card root holds the other slots. What the
// save needs least comes first: whoever is killed in between leaves it whole for longest.
std::vector<fs::path> FilesOf(const fs::path& folder, const std::string& id) {
  std::vector<fs::path> paths = {RootOf(folder, id)};
  if (id == kMain.id) {
    paths = RegionFolders(folder);
    paths.insert(paths.begin(), folder / "save_backups");
    paths.push_back(folder / "playthroughs");
  }
  std::error_code error;
  // symlink_status looks at the link itself, so a link whose target is gone is still handed over
  // for deletion.
  std::erase_if(paths, [&](const fs::path& path) { return !fs::exists(fs::symlink_status(path, error)); });
  return paths;
}

// Tells whether all that may hold a part of the save can be looked into. A link to a stick that isn't plugged in can't,
// and would pass for a card root without a save.
bool IsInReach(const fs::path& root, const std::string& task, std::string& error) {
  std::vector<fs::path> places = {root, root / "playthroughs"};
  for (const std::string_view region : kRegions) {
    places.push_back(root / region);
    for (const std::string_view card : kCards) places.push_back(root / region / card);
  }
  for (const fs::path& place : places) {
    std::error_code problem, unknown;
    base::ListFolder(place, problem);
    if (!problem || problem == std::errc::not_a_directory) continue;
    // A place that doesn't exist is fine. A link to a missing target still has a status of its
    // own, so it isn't not_found and stops the task.
    if (fs::symlink_status(place, unknown).type() == fs::file_type::not_found) continue;
    return Fail(error, "Can't " + task + " " + place.string() + Reason(problem) + ".");
  }
  return true;
}

// Both parts are joined to the new slot's path, so "USA/Card A" with "a.gci" passes, while
// "USA/../.." or the name "x/a.gci" doesn't. filename() gives "." and ".." back unchanged, which
// is why they are refused by name.
bool IsPlaceOnCard(const fs::path& card_folder, const std::string& file_name) {
  return !card_folder.empty() && card_folder.is_relative() &&
         std::ranges::find(card_folder, fs::path("..")) == card_folder.end() && !file_name.empty() &&
         file_name != "." && file_name != ".." && fs::path(file_name).filename() == file_name;
}

} // namespace

bool SetActive(const fs::path& folder, const std::string& id, std::string& error) {
  const Turn turn = TakeTurn(folder);
  Index index = Load(folder);
  if (!index.Find(id)) return Fail(error, kNoSuchSave);
  if (index.active == id) return true;
  index.active = id;
  return Save(folder, index, error);
}

bool Create(const fs::path& folder, const std::string& name, std::string& id, std::string& error) {
  const std::string clean = CleanName(name);
  if (clean.empty()) return Fail(error, "The save needs a name.");
  const Turn turn = TakeTurn(folder);
  // An empty folder is a complete new slot. The list alone keeps it in view, because AddUnlisted
  // passes over folders without a card as long as the list can be read.
  const auto leave_empty = [](const fs::path&, const fs::path&, std::string&) { return true; };
  return AddSlot(folder, Load(folder), clean, leave_empty, id, error);
}

bool Rename(const fs::path& folder, const std::string& id, const std::string& name, std::string& error) {
  const std::string clean = CleanName(name);
  if (clean.empty()) return Fail(error, "The save needs a name.");
  const Turn turn = TakeTurn(folder);
  Index index = Load(folder);
  const auto slot = std::ranges::find(index.slots, id, &Slot::id);
  if (slot == index.slots.end()) return Fail(error, kNoSuchSave);
  // The folder on disk is named by the id, so a new name changes nothing but the list.
  slot->name = clean;
  return Save(folder, index, error);
}

bool Duplicate(const fs::path& folder, const std::string& id, std::string& new_id, std::string& error) {
  const Turn turn = TakeTurn(folder);
  const Index index = Load(folder);
  const Slot* slot = index.Find(id);
  if (!slot) return Fail(error, kNoSuchSave);
  const fs::path source = RootOf(folder, id);
  // RegionFolders can't report a folder that it fails to look into, so without this check the copy
  // could lack a part of the save and still succeed.
  if (!IsInReach(source, "copy", error)) return false;
  const auto copy = [&](const fs::path& unfinished, const fs::path&, std::string& problem) {
    // The parts are picked one by one, because the root of "main" also contains "saves" with all
    // other slots.
    std::vector<fs::path> parts = RegionFolders(source);
    if (base::IsFolder(source / "playthroughs")) parts.push_back(source / "playthroughs");
    for (const fs::path& part : parts) {
      const std::error_code failed = CopyTree(part, unfinished / part.filename());
      if (failed) return Fail(problem, "Can't copy " + part.string() + Reason(failed) + ".");
    }
    return true;
  };
  return AddSlot(folder, index, NameOfCopy(slot->name), copy, new_id, error);
}

bool Delete(const fs::path& folder, const std::string& id, const Remover& remover, std::string& error) {
  const Turn turn = TakeTurn(folder);
  Index index = Load(folder);
  if (!index.Find(id)) return Fail(error, kNoSuchSave);
  const auto remove_files = [&](std::string& problem) {
    const std::vector<fs::path> paths = FilesOf(folder, id);
    // A slot without files counts as deleted. Files without a remover make the call fail, as
    // nothing else here deletes them.
    if (paths.empty() || (remover && remover(paths, problem))) return true;
    if (problem.empty()) problem = "Can't delete " + paths.front().string() + ".";
    return false;
  };
  // "main" stays in the list, so there is no list to write and its files are removed directly.
  if (id == kMain.id) return IsInReach(folder, "delete", error) && remove_files(error);
  std::erase_if(index.slots, [&](const Slot& slot) { return slot.id == id; });
  if (index.active == id) index.active = kMain.id;
  // The maximum keeps the number when slots are deleted out of order: s7 and then s3 leaves 7.
  index.deleted_number = std::max(index.deleted_number, NumberOf(id));
  return SaveAfter(remove_files, folder, index, error);
}

bool ImportBytes(const fs::path& folder, const base::Bytes& bytes, const std::string& name, const fs::path& card_folder,
                 const std::string& file_name, std::string& id, std::string& error) {
  CardFile file;
  std::string reason;
  // These checks come before the turn is taken, so a refused import doesn't touch the saves
  // folder.
  if (!ReadGci(bytes, file, reason)) {
    return Fail(error, "This is not a memory card save file (.gci): " + reason + ".");
  }
  if (!IsPlaceOnCard(card_folder, file_name)) {
    return Fail(error, "Where the save goes on the memory card isn't known.");
  }
  const std::string clean = CleanName(name);
  if (clean.empty()) return Fail(error, "The save needs a name.");
  // The message names root, since the temporary folder is removed before anyone reads it.
  const auto store = [&](const fs::path& unfinished, const fs::path& root, std::string& problem) {
    std::error_code failed = base::MakeFolders(unfinished / card_folder);
    if (!failed) failed = base::ReplaceFile(unfinished / card_folder / file_name, bytes);
    return !failed ||
           Fail(problem, "Can't write the save into its folder: " + (root / card_folder).string() + Reason(failed));
  };
  const Turn turn = TakeTurn(folder);
  return AddSlot(folder, Load(folder), clean, store, id, error);
}

bool Import(const fs::path& folder, const fs::path& file, const std::string& name, const fs::path& card_folder,
            const std::string& file_name, std::string& id, std::string& error) {
  base::Bytes bytes;
  if (!ReadWholeFile(file, bytes)) return Fail(error, "The file can't be read: " + file.string());
  return ImportBytes(folder, bytes, name, card_folder, file_name, id, error);
}

bool Export(const fs::path& save_file, const fs::path& target, std::string& error) {
  if (!base::IsFile(save_file)) {
    return Fail(error, "This save has no save file yet: the game makes it the first time it saves.");
  }
  std::error_code problem;
  // This compares the files, not the paths, so a link to the save or another spelling is caught
  // too. A target that isn't there yet may set problem, which the result of the copy then
  // overwrites.
  if (fs::equivalent(save_file, target, problem)) {
    return Fail(error, "That is the save's own file: choose another place.");
  }
  problem = CopyFile(save_file, target);
  return !problem || Fail(error, "Can't write " + target.string() + Reason(problem) + ".");
}

} // namespace engine::memcard::slots

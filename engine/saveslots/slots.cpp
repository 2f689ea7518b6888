/*
 * Keeps the list of save slots in slots.json and matches it with the folders on disk. Load reads
 * the list, adds slot folders it doesn't name, puts "main" first and makes sure that the active id
 * is listed, so a missing or damaged list still gives a usable Index. Writing goes through
 * SaveAfter, which readies a replacement, does the work that belongs to it and commits last.
 * NumberOf decides what counts as a numbered slot, and RootOf turns an id into its card root.
 */
#include "engine/saveslots/slots.h"

#include "base/files.h"
#include "base/flush.h"
#include "base/folders.h"
#include "base/links.h"
#include "base/printable.h"
#include "base/text.h"
#include "engine/json/json.h"
#include "engine/saveslots/internal.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

namespace engine::memcard::slots {
namespace {

namespace fs = std::filesystem;
using base::IsFolder;
using json::Find;
using json::Value;

constexpr std::uint64_t kLongestList = 16 << 20;
constexpr std::size_t kLongestName = 60;
constexpr const char* kDeleted = "deleted";

bool Parse(std::string_view text, Index& index, std::string& error) {
  Value document;
  json::Reader reader{text};
  if (!reader.Document(document)) {
    error = reader.error;
    return false;
  }
  if (document.kind != Value::Object) {
    error = "not a list of saves";
    return false;
  }
  const Value* list = Find(document, "slots");
  if (!list || list->kind != Value::Array) {
    error = "no \"slots\" list";
    return false;
  }
  for (const Value& entry : list->items) {
    const std::string id = TextIn(entry, "id");
    const bool main = id == kMain.id;
    // Entries with any other id are passed over, not refused, and the first of two equal ids wins.
    if ((!main && NumberOf(id) == 0) || index.Find(id)) continue;
    std::string name = CleanName(TextIn(entry, "name"));
    if (name.empty()) name = main ? kMain.name : "Save (" + id + ")";
    index.slots.push_back({id, std::move(name)});
  }
  index.active = TextIn(document, "active");
  const Value* const deleted = Find(document, kDeleted);
  // The highest number itself isn't taken over: NewNumber would find nothing above it and no slot
  // could be added. The range is checked before the cast, which would cut off larger values.
  if (deleted && deleted->integer && *deleted->integer > 0 && *deleted->integer < kHighestNumber) {
    index.deleted_number = static_cast<std::uint32_t>(*deleted->integer);
  }
  return true;
}

// False, with the reason, when there is a list that can't be read. No list at all counts as an empty one.
bool Read(const fs::path& file, Index& index, std::string& reason) {
  if (base::IsMissing(file)) return true;
  std::error_code error;
  const std::optional<std::string> text = base::ReadTextFile(file, kLongestList, error);
  if (!text) reason = "can't open it";
  return text && Parse(*text, index, reason);
}

// A save that was taken back out of the trash isn't in the list, and a list may be missing or older than the saves.
void AddUnlisted(const fs::path& folder, Index& index) {
  for (const std::string& id : FoldersFound(folder)) {
    if (index.Find(id)) continue;
    // After an unreadable list the folders without a card are listed too, because the entries that
    // named them are lost.
    if (!index.recovered && RegionFolders(RootOf(folder, id)).empty()) continue; // it holds no save
    index.slots.push_back({id, "Save " + id.substr(1) + " (found again)"});
  }
}

// Gives the file a second name, which needs neither room nor the right to read it. Where the disk can't do that, it is
// copied.
void KeepDamaged(const fs::path& file) {
  fs::path kept = file;
  kept += ".damaged";
  std::error_code error;
  if (!fs::exists(file, error) || fs::exists(fs::symlink_status(kept, error))) return;
  fs::create_hard_link(file, kept, error);
  // A half-made copy has to go, or the check above would take it for the kept file next time.
  if (error && !fs::copy_file(file, kept, error)) fs::remove(kept, error);
}

// Tells whether the region may hold a card. The card may lie on a disk that isn't plugged in, and so may the whole
// region.
bool HoldsCard(const fs::path& region) {
  const bool is_known = std::ranges::count(kRegions, region.filename().string()) != 0;
  return std::ranges::any_of(kCards, [&](std::string_view card) {
    // Under a known region name a card that is there but can't be opened counts as well; any other
    // folder needs a real card folder.
    return IsFolder(region / card) || (is_known && !base::IsMissing(region / card));
  });
}

std::string TextOf(const Index& index) {
  std::string text = "{\n  \"version\": 1,\n  \"active\": " + base::JsonQuote(index.active) + ",\n";
  if (index.deleted_number != 0) {
    text += "  " + base::JsonQuote(kDeleted) + ": " + std::to_string(index.deleted_number) + ",\n";
  }
  text += "  \"slots\": [\n";
  for (std::size_t i = 0; i < index.slots.size(); ++i) {
    const Slot& slot = index.slots[i];
    text += "    {\"id\": " + base::JsonQuote(slot.id) + ", \"name\": " + base::JsonQuote(slot.name) + "}";
    text += i + 1 < index.slots.size() ? ",\n" : "\n";
  }
  return text + "  ]\n}\n";
}

} // namespace

fs::path SavesFolder(const fs::path& folder) { return folder / "saves"; }

std::uint32_t NumberOf(std::string_view id) {
  // Takes 's' and 1 to 8 digits, so the largest result is kHighestNumber. Without leading zeros
  // each number has just one id: "s2" gives 2, "s02" gives 0.
  const bool fits = id.size() >= 2 && id.size() <= 9 && id[0] == 's' && id[1] != '0' &&
                    std::ranges::all_of(id.substr(1), base::IsDigit);
  std::uint32_t number = 0;
  if (fits) std::from_chars(id.data() + 1, id.data() + id.size(), number);
  return number;
}

std::vector<std::string> FoldersFound(const fs::path& folder) {
  std::vector<std::string> ids;
  for (const fs::directory_entry& entry : base::ListFolder(SavesFolder(folder))) {
    const std::string name = entry.path().filename().string();
    std::error_code unknown;
    // exists follows links, so a link whose target is gone still counts as a slot, while a plain
    // file named "s3" doesn't.
    const bool is_unplugged = !entry.exists(unknown);
    if (NumberOf(name) != 0 && (is_unplugged || IsFolder(entry.path()))) ids.push_back(name);
  }
  std::ranges::sort(ids, {}, NumberOf);
  return ids;
}

const Slot* Index::Find(std::string_view id) const {
  const auto found = std::ranges::find(slots, id, &Slot::id);
  return found == slots.end() ? nullptr : &*found;
}

// The result lies in slots or is kMain, so the Index has to outlive it and keep its slots
// unchanged meanwhile.
const Slot& Index::Active() const {
  if (const Slot* slot = Find(active)) return *slot;
  const Slot* main = Find(kMain.id);
  return main ? *main : kMain;
}

fs::path IndexFile(const fs::path& folder) { return SavesFolder(folder) / "slots.json"; }

fs::path RootOf(const fs::path& folder, std::string_view id) {
  // An unknown id leads to the root of "main" as well, so Duplicate and Delete look the id up
  // first.
  return NumberOf(id) != 0 ? SavesFolder(folder) / id : folder;
}

Index Load(const fs::path& folder, std::string* problem) {
  Index index;
  std::string reason;
  const fs::path file = IndexFile(folder);
  if (!Read(file, index, reason)) {
    // The mark makes AddUnlisted take in empty folders and SaveAfter keep the damaged file.
    index = {.recovered = true};
    if (problem) {
      *problem =
          "the list of saves can't be read (" + reason + "): " + file.string() + "; every save folder found is listed";
    }
  }
  AddUnlisted(folder, index);
  const auto main = std::ranges::find(index.slots, kMain.id, &Slot::id);
  if (main == index.slots.end()) {
    index.slots.insert(index.slots.begin(), kMain);
  } else {
    // The other slots keep their order: s2, main, s3 becomes main, s2, s3.
    std::rotate(index.slots.begin(), main, main + 1);
  }
  // This comes after AddUnlisted, as the active slot may be one that was just found again.
  if (!index.Find(index.active)) index.active = kMain.id;
  return index;
}

bool Save(const fs::path& folder, const Index& index, std::string& error) {
  return SaveAfter([](std::string&) { return true; }, folder, index, error);
}

bool SaveAfter(const std::function<bool(std::string& error)>& work, const fs::path& folder, const Index& index,
               std::string& error) {
  const fs::path file = IndexFile(folder);
  base::MakeFolders(file.parent_path()); // a failure shows when the file is written
  Index unused;
  std::string reason;
  // The file is read once more, as it may be damaged although this index isn't marked as
  // recovered.
  if (index.recovered || !Read(file, unused, reason)) KeepDamaged(file);

  base::FileReplacement replacement(file);
  replacement.Write(TextOf(index));
  // Finish gives an error code, so work runs once the new text is ready, and its failure returns
  // before Commit. When Finish fails, work is skipped and the reason is left to Commit.
  if (!replacement.Finish() && !work(error)) return false;
  const std::error_code problem = replacement.Commit();
  if (problem) error = "Can't write the list of saves (" + problem.message() + "): " + file.string();
  return !problem;
}

fs::path ActiveRoot(const fs::path& folder, std::string* name) {
  const Index index = Load(folder);
  const Slot& active = index.Active();
  if (name) *name = active.name;
  return RootOf(folder, active.id);
}

std::string CleanName(std::string_view text) {
  std::string kept;
  std::ranges::copy_if(text, std::back_inserter(kept), [](char c) {
    // Where char is signed, bytes from 0x80 up would be negative without the cast, and the
    // non-ASCII letters of a UTF-8 name would be dropped.
    const auto byte = static_cast<unsigned char>(c);
    return byte >= 0x20 && byte != 0x7F;
  });
  const auto trim_end = [](std::string_view name) { return name.substr(0, name.find_last_not_of(' ') + 1); };
  const std::string_view name = trim_end(kept);
  // For a name of spaces find_first_not_of gives npos, and substr would throw without the limit.
  // The cut to kLongestName can leave a space at the end, hence the second trim.
  return std::string(
      trim_end(base::StartOf(name.substr(std::min(name.find_first_not_of(' '), name.size())), kLongestName)));
}

std::string NextName(const Index& index) {
  // With three slots the search starts at "Save 4" and goes on to "Save 5" if a slot already has
  // that name.
  for (std::size_t number = index.slots.size() + 1;; ++number) {
    std::string name = "Save " + std::to_string(number);
    if (std::ranges::find(index.slots, name, &Slot::name) == index.slots.end()) return name;
  }
}

std::vector<fs::path> RegionFolders(const fs::path& root) {
  // In the root of "main" these folders lie beside the regions and must not be taken for one.
  constexpr std::array<std::string_view, 3> kOthers = {"saves", "save_backups", "playthroughs"};
  std::vector<fs::path> regions;
  for (const fs::directory_entry& entry : base::ListFolder(root)) {
    const fs::path& path = entry.path();
    if (std::ranges::find(kOthers, path.filename().string()) != kOthers.end()) continue;
    if (HoldsCard(path)) regions.push_back(path);
  }
  return regions;
}

} // namespace engine::memcard::slots

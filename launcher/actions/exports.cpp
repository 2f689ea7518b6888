// Copies saves out of their slots into files of the player's own.
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"
#include "vantor/data_paths.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;
using base::Fmt;

struct NamedRoot {
  std::string name;
  fs::path root;
};

// The card roots that have a name, with those that came back out of the trash and aren't in the list.
std::vector<NamedRoot> NamedRoots(const PlayerFilesState& files) {
  std::vector<NamedRoot> roots;
  for (const auto& [edition, folder] : files.SavesOfAllEditions()) {
    const std::string prefix = edition.empty() ? "" : edition + " - ";
    const store::Index index = store::Load(folder);
    for (const store::Slot& slot : index.slots) roots.push_back({prefix + slot.name, store::RootOf(folder, slot.id)});
    for (const fs::directory_entry& entry : base::ListFolder(store::IndexFile(folder).parent_path())) {
      const std::string name = entry.path().filename();
      const bool listed = name != store::kMain.id && index.Find(name) != nullptr;
      if (!listed && base::IsFolder(entry)) roots.push_back({prefix + name + " (found again)", entry.path()});
    }
  }
  return roots;
}

// The save that the game loads from a slot bears the slot's name, every other also its own.
std::string NameOf(const PlayerFilesState& files, const std::vector<NamedRoot>& roots, const fs::path& file) {
  const NamedRoot* slot = nullptr;
  for (const NamedRoot& each : roots) { // the first save's root holds those of the others
    if (!vantor::data::lies_within(file, each.root)) continue;
    if (slot == nullptr || vantor::data::lies_within(each.root, slot->root)) slot = &each;
  }
  if (slot == nullptr) return file.stem();
  const bool is_loaded = files.info.saves.save_file_of && files.info.saves.save_file_of(slot->root) == file;
  return is_loaded ? slot->name : slot->name + " - " + file.stem().string();
}

// All that the player has but the backups, whichever edition, card and region it is for.
std::vector<fs::path> AllSaves(const PlayerFilesState& files) {
  const fs::path backups = engine::memcard::backups::FolderFor({});
  std::vector<fs::path> saves;
  files.DataOfPlayer().VisitFiles([&](const fs::path& file) {
    const bool is_save = base::SameIgnoringCase(file.extension().string(), ".gci");
    if (is_save && std::ranges::find(file, backups) == file.end()) saves.push_back(file);
  });
  return saves;
}

Text InDataFolderText() { return Text("That folder lies in your data folder: choose another place for the copies."); }

std::string FileNameOf(std::string name) {
  constexpr std::string_view kForbidden = "<>:\"/\\|?*";
  std::ranges::replace_if(
      name, [&](char c) { return static_cast<unsigned char>(c) < 0x20 || kForbidden.find(c) != kForbidden.npos; }, '_');
  return name;
}

fs::path FreeName(const fs::path& folder, const std::string& name) {
  std::error_code error;
  fs::path target = folder / (name + ".gci");
  const auto is_taken = [&] { return fs::exists(fs::symlink_status(target, error)); }; // by a link to nothing too
  for (int number = 2; is_taken(); ++number) target = folder / Fmt("%s (%d).gci", name.c_str(), number);
  return target;
}

class CopyAll {
public:
  CopyAll(const PlayerFilesState& files, const fs::path& folder) : files_(files), folder_(folder) {}

  void Copy() {
    const std::vector<NamedRoot> roots = NamedRoots(files_);
    for (const fs::path& file : AllSaves(files_)) Copy(file, NameOf(files_, roots, file));
  }

  bool ok() const { return made_ > 0 && failed_ == 0; }
  Text Result() const {
    if (failed_ == 0 && made_ == 0) return Text("There was no save to copy.");
    if (failed_ == 0) return Text("Saved %d copies of your saves in %s.", made_, folder_.string());
    if (made_ == 0) return Text("None of your saves could be copied: %s", reason_);
    return Text("Saved %d copies of your saves in %s, but %d could not be copied: %s", made_, folder_.string(), failed_,
                reason_);
  }

private:
  void Copy(const fs::path& file, const std::string& name) {
    std::string error;
    if (store::Export(file, FreeName(folder_, FileNameOf(name)), error)) {
      ++made_;
    } else {
      Fail(error);
    }
  }

  void Fail(const std::string& reason) {
    if (failed_++ == 0) reason_ = reason;
    Log("data folder: export: " + reason);
  }

  const PlayerFilesState& files_;
  const fs::path& folder_;
  int made_ = 0;
  int failed_ = 0;
  std::string reason_; // of the first failure
};

} // namespace

int PlayerFilesState::CountSaves() const {
  const fs::path folder = vantor::data::normalized_path(PortUser_Folder(info.name.c_str()));
  return static_cast<int>(std::ranges::count_if(AllSaves(*this), [&](const fs::path& file) {
    return vantor::data::lies_within(vantor::data::normalized_path(file), folder); // a link goes alone
  }));
}

void App::ExportAllSaves(const fs::path& folder) {
  data_message_ok = false;
  Answered(Answer::kData);
  data_message = DataMovedAway();
  if (data_message.empty() && DataOfPlayer().Holds(folder)) data_message = InDataFolderText();
  if (data_message.empty()) {
    base::MakeFolders(folder); // a failure shows when the first copy is written
    CopyAll copies(*this, folder);
    copies.Copy();
    data_message_ok = copies.ok();
    data_message = copies.Result();
  }
  Log("data folder: " + data_message.English());
}

bool App::ExportSlot(const std::string& id, const std::string& path) {
  if (const Text moved = DataMovedAway(); !moved.empty()) return SlotDone(false, moved);
  LookAtSlots(true);
  const store::Slot* const slot = slots.Find(id);
  if (slot == nullptr) return SlotDone(false, Text("Open a save first (click its row)."));
  if (DataOfPlayer().Holds(path)) return SlotDone(false, InDataFolderText());
  std::string error;
  const fs::path root = store::RootOf(SavesFolder(), id);
  const fs::path file = info.saves.save_file_of ? info.saves.save_file_of(root) : fs::path{};
  if (!store::Export(file, path, error)) return SlotDone(false, error);
  return SlotDone(true, Text("Saved a copy of \"%s\" as %s.", slot->name, path));
}

} // namespace launcher

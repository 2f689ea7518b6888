// Copies saves out of their slots into files of the player's own.
#include "base/flush.h"
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/data_folder/data_folder.h"
#include "launcher/sys/text.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;
using base::Fmt;
using engine::i18n::Tr;

struct NamedRoot {
  std::string name; // for a copy
  fs::path root;
};

// Every card root that "Delete everything" would take. A save that came back out of the trash isn't in the list.
std::vector<NamedRoot> AllRoots(const App& app) {
  std::vector<NamedRoot> roots;
  for (const auto& [edition, folder] : app.SavesOfAllEditions()) {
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

// A copy there could take the place of a save, and would go with the rest when the player empties the folder.
bool LiesInDataFolder(const App& app, const fs::path& path) {
  return !app.info.saves.saves_root.empty() && datafolder::IsInside(path, app.info.saves.saves_root);
}

const char* InDataFolderText() {
  return Tr("That folder lies in your data folder: choose another place for the copies.");
}

fs::path SaveFileOf(const App& app, const fs::path& root) {
  return app.info.saves.save_file_of ? app.info.saves.save_file_of(root) : fs::path{};
}

// Whether there is a card file at all, even one that can't be read.
bool HasCardFiles(const fs::path& root) {
  for (const fs::path& region : store::RegionFolders(root)) {
    for (const fs::directory_entry& card : base::ListFolder(region)) {
      const auto files = base::ListFolder(card.path());
      if (std::ranges::any_of(files, [](const auto& file) { return file.path().extension() == ".gci"; })) return true;
    }
  }
  return false;
}

std::string FileNameOf(std::string name) {
  constexpr std::string_view kForbidden = "<>:\"/\\|?*";
  std::ranges::replace_if(
      name, [&](char c) { return static_cast<unsigned char>(c) < 0x20 || kForbidden.find(c) != kForbidden.npos; }, '_');
  return name;
}

fs::path FreeName(const fs::path& folder, const std::string& name) {
  std::error_code error;
  fs::path target = folder / (name + ".gci");
  for (int number = 2; fs::exists(target, error); ++number) target = folder / Fmt("%s (%d).gci", name.c_str(), number);
  return target;
}

class CopyAll {
public:
  CopyAll(const App& app, const fs::path& folder) : app_(app), folder_(folder) {}

  void Copy() {
    for (const auto& [name, root] : AllRoots(app_)) CopySlot(name, root);
  }

  bool ok() const { return made_ > 0 && failed_ == 0; }
  std::string Result() const {
    if (failed_ == 0 && made_ == 0) return Tr("There was no save to copy.");
    if (failed_ == 0) return Fmt(Tr("Saved %d copies of your saves in %s."), made_, folder_.c_str());
    if (made_ == 0) return Fmt(Tr("None of your saves could be copied: %s"), reason_.c_str());
    return Fmt(Tr("Saved %d copies of your saves in %s, but %d could not be copied: %s"), made_, folder_.c_str(),
               failed_, reason_.c_str());
  }

private:
  void CopySlot(const std::string& name, const fs::path& root) {
    const fs::path file = SaveFileOf(app_, root);
    std::string error;
    if (file.empty()) {
      if (HasCardFiles(root)) Fail(Fmt(Tr("The save \"%s\" can't be read."), name.c_str()));
    } else if (store::Export(file, FreeName(folder_, FileNameOf(name)), error)) {
      ++made_;
    } else {
      Fail(error);
    }
  }

  void Fail(const std::string& reason) {
    if (failed_++ == 0) reason_ = reason;
    Log("data folder: export: " + reason);
  }

  const App& app_;
  const fs::path& folder_;
  int made_ = 0;
  int failed_ = 0;
  std::string reason_; // of the first failure
};

} // namespace

int App::CountSaves() const {
  return static_cast<int>(std::ranges::count_if(
      AllRoots(*this), [this](const NamedRoot& save) { return base::IsFile(SaveFileOf(*this, save.root)); }));
}

void App::ExportAllSaves(const fs::path& folder) {
  data_message_ok = false;
  Answered(Answer::kData);
  if (LiesInDataFolder(*this, folder)) {
    data_message = InDataFolderText();
  } else {
    base::MakeFolders(folder); // a failure shows when the first copy is written
    CopyAll copies(*this, folder);
    copies.Copy();
    data_message_ok = copies.ok();
    data_message = copies.Result();
  }
  Log("data folder: " + data_message);
}

bool App::ExportSlot(const std::string& id, const std::string& path) {
  LookAtSlots(true);
  const store::Slot* const slot = slots.Find(id);
  if (slot == nullptr) return SlotDone(false, Tr("Open a save first (click its row)."));
  if (LiesInDataFolder(*this, path)) return SlotDone(false, InDataFolderText());
  std::string error;
  if (!store::Export(SaveFileOf(*this, store::RootOf(SavesFolder(), id)), path, error)) return SlotDone(false, error);
  return SlotDone(true, Fmt(Tr("Saved a copy of \"%s\" as %s."), slot->name.c_str(), path.c_str()));
}

} // namespace launcher

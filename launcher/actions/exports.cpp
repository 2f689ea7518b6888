// Copies saves out of their slots into files of the player's own.
#include "base/folders.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/app.h"
#include "launcher/sys/text.h"
#include "vantor/data_paths.h"

#include <algorithm>

namespace launcher {
namespace {

namespace fs = std::filesystem;
namespace store = engine::memcard::slots;
using base::Fmt;
using engine::i18n::Tr;

constexpr const char* kDerivedGame = "Tessiv"; // its saves lie in a folder of their own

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

  void Copy(const std::string& prefix, const fs::path& saves) {
    if (saves.empty()) return;
    for (const store::Slot& slot : store::Load(saves).slots)
      CopySlot(prefix + slot.name, store::RootOf(saves, slot.id));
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

// The folder of the derived game's saves, if it has one of its own. There need be no list of slots in it.
fs::path DerivedGamesSaves(const GameInfo::Saves& saves) {
  const fs::path folder = saves.saves_folder_of ? saves.saves_folder_of(kDerivedGame) : fs::path{};
  return folder != saves.saves_root ? folder : fs::path{};
}

int CountSavesIn(const App& app, const fs::path& saves) {
  if (saves.empty()) return 0;
  const std::vector<store::Slot> slots = store::Load(saves).slots;
  return static_cast<int>(std::ranges::count_if(
      slots, [&](const store::Slot& slot) { return base::IsFile(SaveFileOf(app, store::RootOf(saves, slot.id))); }));
}

} // namespace

int App::CountSaves() const {
  return CountSavesIn(*this, info.saves.saves_root) + CountSavesIn(*this, DerivedGamesSaves(info.saves));
}

void App::ExportAllSaves(const fs::path& folder) {
  namespace data = vantor::data;
  const fs::path& root = info.saves.saves_root;
  // Copies that lie there would go with the rest when the player empties it.
  const bool in_data = !root.empty() && data::lies_within(data::normalized_path(folder), data::normalized_path(root));
  data_message_ok = false;
  if (in_data) {
    data_message = Tr("That folder lies in your data folder: choose another place for the copies.");
  } else {
    std::error_code error; // shows when the first copy is written
    fs::create_directories(folder, error);
    CopyAll copies(*this, folder);
    copies.Copy("", root);
    copies.Copy(std::string(kDerivedGame) + " - ", DerivedGamesSaves(info.saves));
    data_message_ok = copies.ok();
    data_message = copies.Result();
  }
  Log("data folder: " + data_message);
}

bool App::ExportSlot(const std::string& id, const std::string& path) {
  LookAtSlots(true);
  const store::Slot* const slot = slots.Find(id);
  if (slot == nullptr) return SlotDone(false, Tr("Open a save first (click its row)."));
  std::string error;
  if (!store::Export(SaveFileOf(*this, store::RootOf(SavesFolder(), id)), path, error)) return SlotDone(false, error);
  return SlotDone(true, Fmt(Tr("Saved a copy of \"%s\" as %s."), slot->name.c_str(), path.c_str()));
}

} // namespace launcher

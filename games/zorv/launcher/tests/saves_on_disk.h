// Makes saves that are told apart by their trainers, and finds them again wherever they lie.
#pragma once

#include "base/folders.h"
#include "engine/memcard/backups.h"
#include "engine/saveslots/slots.h"
#include "testkit/saves.h"

#include <map>
#include <string>
#include <vector>

namespace zorv {

// Knows a save by its content, not by its path, so it is found again after being moved, copied or
// renamed. A save whose bytes have changed is no longer recognised.
class SavesOnDisk {
public:
  using Trainers = std::vector<std::string>;
  struct Root {
    std::string name;
    Trainers card;    // the game loads the first
    Trainers backups; // newest first

    // Compares the lists in order, so the same saves in another order make two roots differ.
    bool operator==(const Root&) const = default;
  };
  using CardRoots = std::map<std::filesystem::path, Root>;

  static constexpr const char* kCard = "USA/Card A";

  base::Bytes NewSave(save::Edition edition) {
    // Counts the saves made so far: the first is T0, the next T1. The bytes are only returned, and
    // the caller puts them on disk.
    const std::string name = "T" + std::to_string(known_.size());
    testkit::MadeUpSave save;
    save.trainer.assign(name.begin(), name.end());
    save.edition = edition;
    base::Bytes gci = MakeGci(testkit::MakeSaveFile(save));
    known_[Digest(gci)] = name;
    return gci;
  }

  // A file that can't be read or isn't known yields a text with its path instead of a trainer, so
  // that it shows up in a failed comparison rather than going missing.
  std::string TrainerOf(const std::filesystem::path& file) const {
    base::Bytes gci;
    const auto known = engine::memcard::ReadWholeFile(file, gci) ? known_.find(Digest(gci)) : known_.end();
    return known != known_.end() ? known->second : "no save: " + file.string();
  }

  // Lists the files in the game's order: it loads the first.
  static std::vector<std::filesystem::directory_entry> FilesOnCard(const std::filesystem::path& card_root) {
    std::vector<std::filesystem::directory_entry> files = base::ListFolder(card_root / kCard);
    // Sorts by the name without its extension. By whole names a-b.gci would come before a.gci, as
    // '-' sorts before '.', but by stems a comes before a-b.
    std::ranges::sort(files, {}, [](const auto& file) { return file.path().stem(); });
    return files;
  }

  Trainers OnCard(const std::filesystem::path& card_root) const {
    Trainers trainers;
    for (const auto& file : FilesOnCard(card_root)) trainers.push_back(TrainerOf(file));
    return trainers;
  }

  // Flattens the backups in the order of List; one with several files adds several trainers in a
  // row.
  Trainers InBackups(const std::filesystem::path& card_root) const {
    namespace backups = engine::memcard::backups;
    Trainers trainers;
    for (const backups::Backup& backup : backups::List(backups::FolderFor(card_root))) {
      for (const backups::File& file : backup.files) trainers.push_back(TrainerOf(backup.folder / file.name));
    }
    return trainers;
  }

  // The card roots of all slots.
  CardRoots In(const std::vector<std::filesystem::path>& save_folders) const {
    namespace slots = engine::memcard::slots;
    CardRoots roots;
    for (const std::filesystem::path& folder : save_folders) {
      for (const slots::Slot& slot : slots::Load(folder).slots) {
        const std::filesystem::path root = slots::RootOf(folder, slot.id);
        // The path is the key, so slots of different folders stay apart even if they share a name
        // or an id.
        roots[root] = {slot.name, OnCard(root), InBackups(root)};
      }
    }
    return roots;
  }

  // Finds one place of each save that lies anywhere below the folders.
  std::map<std::string, std::filesystem::path> Below(const std::vector<std::filesystem::path>& folders) const {
    std::map<std::string, std::filesystem::path> places;
    for (const std::filesystem::path& folder : folders) {
      base::VisitFilesBelow(folder, [&](const std::filesystem::directory_entry& file) {
        // emplace keeps the first place found, so further copies of a save are passed over. An
        // unknown .gci file is listed under its own text from TrainerOf.
        if (file.path().extension() == ".gci") places.emplace(TrainerOf(file), file);
        return true;
      });
    }
    return places;
  }

private:
  // std::hash promises equal results only within one run of the program, so digests must not be
  // stored for a later one.
  static std::size_t Digest(const base::Bytes& gci) {
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(gci.data()), gci.size()});
  }

  std::map<std::size_t, std::string> known_; // trainers by the digest of their saves
};

} // namespace zorv

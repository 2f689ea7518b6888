// Keeps save slots: several memory cards of one game side by side, each under a name of the player's choice.
//
// A save folder F is the card root of the slot "main". F/saves/slots.json lists all slots, and the card root of each
// further one is F/saves/s2, F/saves/s3 and so on. Every operation reads the list from disk and writes it back whole;
// several launchers take turns at that.
#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace engine::memcard::slots {

struct Slot {
  std::string id; // "main", or "s" and a number
  std::string name;
};
inline const Slot kMain{"main", "Save 1"};

// Once loaded, "main" comes first, each id occurs once, and `active` is one of them.
struct Index {
  std::string active = kMain.id;
  std::vector<Slot> slots;
  bool recovered = false; // the list couldn't be read, and was made up from the folders
  // The highest number of a deleted slot, whose folder may come back out of the trash.
  std::uint32_t deleted_number = 0;

  const Slot* Find(std::string_view id) const;
  const Slot& Active() const;
};

std::filesystem::path IndexFile(const std::filesystem::path& folder);

// Gives the card root of a slot; `folder` itself for "main" and for what is no id.
std::filesystem::path RootOf(const std::filesystem::path& folder, std::string_view id);

// Never fails. Folders that hold a memory card are slots even if the list doesn't name them. `problem` is set when
// there is a list that can't be read.
Index Load(const std::filesystem::path& folder, std::string* problem = nullptr);

// Keeps a list that can't be read as slots.json.damaged before it is replaced.
bool Save(const std::filesystem::path& folder, const Index& index, std::string& error);

// Gives the card root of the slot that the game loads.
std::filesystem::path ActiveRoot(const std::filesystem::path& folder, std::string* name = nullptr);

// Takes out control characters and outer spaces, and cuts to at most 60 bytes of whole characters. The result may be
// empty.
std::string CleanName(std::string_view text);

// Gives a name that no slot bears, such as "Save 3".
std::string NextName(const Index& index);

// Lists the folders of a card root that hold memory cards, sorted; also those whose cards can't be looked at.
std::vector<std::filesystem::path> RegionFolders(const std::filesystem::path& root);

// These are what the player does with slots. False with a sentence in `error`; then nothing has changed, except that
// `Delete` may have removed a part. New slots are never the active one.

bool SetActive(const std::filesystem::path& folder, const std::string& id, std::string& error);
bool Create(const std::filesystem::path& folder, const std::string& name, std::string& id, std::string& error);
bool Rename(const std::filesystem::path& folder, const std::string& id, const std::string& name, std::string& error);

// Copies the playthroughs too, but no backups.
bool Duplicate(const std::filesystem::path& folder, const std::string& id, std::string& new_id, std::string& error);

// Removes files and folders with all that they hold. If one has to stay, all do, and the error says why.
using Remover = std::function<bool(const std::vector<std::filesystem::path>& paths, std::string& error)>;
// Deletes a slot. "main" only loses its files.
bool Delete(const std::filesystem::path& folder, const std::string& id, const Remover& remover, std::string& error);

// Makes a slot of a `.gci` file, which is stored as it is under `card_folder`/`file_name` of the new card root.
bool ImportBytes(const std::filesystem::path& folder, const base::Bytes& bytes, const std::string& name,
                 const std::filesystem::path& card_folder, const std::string& file_name, std::string& id,
                 std::string& error);
bool Import(const std::filesystem::path& folder, const std::filesystem::path& file, const std::string& name,
            const std::filesystem::path& card_folder, const std::string& file_name, std::string& id,
            std::string& error);

bool Export(const std::filesystem::path& save_file, const std::filesystem::path& target, std::string& error);

} // namespace engine::memcard::slots

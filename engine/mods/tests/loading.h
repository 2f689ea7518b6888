// Loads a folder of mods over a disc that exists in memory alone.
#pragma once

#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/formats/fsys_write.h"
#include "engine/mods/checked_mods.h"
#include "engine/mods/load.h"
#include "engine/mods/tests/mods_folder.h"

namespace engine::mods {

// The line break in front lets the expected raw strings start on a line of their own. No messages
// give "\n" alone.
inline std::string Show(const std::vector<Message>& messages) {
  std::string text = "\n";
  for (const Message& message : messages) text += std::to_string(message.level) + " " + message.text + "\n";
  return text;
}

// Writes a line for each, such as "archive.fsys rebuilt by a-mod, b-mod: #0=file.bin #3=bytes".
inline std::string Show(const std::vector<Replacement>& replacements) {
  std::string text = "\n";
  for (const Replacement& made : replacements) {
    text += made.name + (made.added ? " (new)" : "") + (made.has_bytes ? " rebuilt by " : " by ") + made.mods;
    for (const auto& [number, file] : made.entry_files) {
      text += " #" + std::to_string(number) + "=" + file.filename().string();
    }
    for (const auto& [number, bytes] : made.entry_bytes) text += " #" + std::to_string(number) + "=bytes";
    text += "\n";
  }
  return text;
}

inline std::string EntryText(const base::Bytes& archive_bytes, std::uint32_t number) {
  FsysArchive archive;
  if (!Fsys_Open(archive_bytes.data(), archive_bytes.size(), &archive)) return "(no archive)";
  // An entry that can't be read gives an empty text, the same as an entry without content.
  const base::Bytes entry = formats::ReadFsysEntry(archive, number).value_or(base::Bytes{});
  return {entry.begin(), entry.end()};
}

// Makes an archive of plain entries of types 1, 2, 3 ... that hold their own names.
inline std::string MakeArchive(const std::vector<std::pair<std::string, std::string>>& names_and_full_names) {
  std::vector<formats::FsysMember> members;
  for (const auto& [name, full_name] : names_and_full_names) {
    // Taken before the entry is added, so types start at 1 while entry numbers start at 0: the
    // third entry is #2, with type 3 and id 3 << 16.
    const auto number = static_cast<std::uint32_t>(members.size() + 1);
    members.push_back({.id = number << 16,
                       .type = number,
                       .name = name,
                       .full_name = full_name,
                       .stored = {name.begin(), name.end()}});
  }
  const base::Bytes archive = formats::MakeFsys(1, members);
  return {archive.begin(), archive.end()};
}

class Loading : public ModsFolder {
protected:
  Loading() {
    options_.mods_folder = root_ / "mods";
    options_.list_file = root_ / "mods.ini";
    options_.disc.game = "GQVE01";
    // Looks in disc_ at the time of the call, so a test may still change the disc after the
    // constructor. The path must match in case, and out is left alone when there is no such file.
    options_.disc.read = [this](const std::string& path, base::Bytes& out) {
      const auto file = disc_.find(path);
      if (file != disc_.end()) out.assign(file->second.begin(), file->second.end());
      return file != disc_.end();
    };
  }

  // Does what the launcher does when the player ticks the mod.
  void Check(const std::string& id) {
    // The content is taken at this moment; files that change later no longer match it. The id is
    // stored as given, while the folder is looked for in lower case, so Check("Story") finds
    // mods/story.
    CheckedMods checked;
    checked.Read(CheckedModsFile(options_.list_file));
    checked.Add(id, {ContentOf(root_ / "mods" / base::AsciiLower(id))});
  }

  LoadResult LoadMods(const std::string& list) {
    // Replaces the list of any earlier load. Tests about how the list itself is kept use the
    // overload without a text.
    Write("mods.ini", "[default]\n" + list);
    return LoadMods();
  }

  LoadResult LoadMods() {
    // Filled anew from disc_ for each load; without the clearing, a second load in a test would
    // see the paths twice.
    options_.disc.files.clear();
    for (const auto& [path, content] : disc_) options_.disc.files.push_back(path);
    return Load(options_);
  }

  // The entries of Common.fsys have the types 1, 2 and 3, and hold 3, 3 and 5 bytes. Tests about
  // types and size notices count on this.
  std::map<std::string, std::string> disc_ = {
      {"Common.fsys", MakeArchive({{"one", ""}, {"two", ""}, {"three", ""}})},
      {"room.fsys", MakeArchive({{"one", ""}})},
      {"plain.bin", "plain"},
  };
  LoadOptions options_;
};

} // namespace engine::mods

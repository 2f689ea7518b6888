// Runs the mod loader once: picks the mods to use, lays their files over the disc and makes the changed disc files.
#pragma once

#include "engine/formats/fsys.h"
#include "engine/mods/choice.h"
#include "engine/mods/data_files.h"
#include "engine/mods/load.h"
#include "engine/mods/mod_list.h"

namespace engine::mods {

// What mods change about one disc file.
struct Layer {
  struct Entry {
    std::filesystem::path file; // holds the new content, unless `in_memory`
    std::string mod;            // ids, joined by ", "
    std::string name;           // as the mod spells it
    bool in_memory = false;
    base::Bytes bytes;
  };

  std::string name; // as the disc spells it, else as the mod does
  bool on_disc = false;
  std::filesystem::path file; // takes the place of the whole disc file
  std::string owner;          // the mod that `file` comes from; empty without one
  std::map<std::uint32_t, Entry> entries;
};

// An entry's new content on its way into the rebuilt archive.
struct ChangedEntry {
  std::uint32_t number = 0;
  const Layer::Entry* source = nullptr;
  base::Bytes content{};     // read from the file of `source`
  bool is_rewritten = false; // the game's check changed it

  base::ByteView bytes() const { return source->in_memory ? source->bytes : content; }
};

// Built-in layers take part as mods with ids that begin like this.
inline constexpr std::string_view kBuiltInId = "extra-assets:";

// The disc's own tables can't express more bytes.
inline constexpr std::uint64_t kLargestDiscFile = 0xFFFFFFFF;

bool ReadBytes(const std::filesystem::path& file, base::Bytes& bytes);

// Finds the entry that a mod names by its number ("#12" or "#12.bin"), its full name or its name.
bool ResolveEntry(const FsysArchive& archive, const std::string& archive_name, const std::string& entry_name,
                  std::uint32_t& number, std::string& error);

class Loader {
public:
  Loader(const LoadOptions& options, LoadResult& result);

  using UsedMods = std::vector<const ModFolder*>; // in load order

  void Run();
  UsedMods ChooseChecked(const std::vector<ModFolder>& installed, const ModList::Profile& list);

private:
  void Say(Message::Level level, std::string_view text);
  void SayWhatWasLeftOut();
  const std::string& NameOf(const std::string& id) const { return installed_.NameOf(id); }
  const std::string& target() const { return options_.disc.game; }
  std::string ListName() const { return options_.list_file.filename().string(); }

  // Gives the active profile, with the mods that are new in it.
  ModList::Profile ReadList();
  void SayNew(const ModFolder& mod);
  void SaveList(const ModList& list);
  void LayBuiltIn(const LoadOptions::ExtraLayer& extra);

  // These are in load_choice.cpp.
  UsedMods Choose(const ModList::Profile& profile);
  bool IsWanted(const ModFolder& mod, bool is_on);
  bool WasChecked(const ModFolder& mod) const;
  void SayMissing(const std::string& id);
  void WarnOfOrder(const Choice& choice);
  const AppliesVerdict& VerdictOf(const ModFolder& mod);

  // These are in load_layers.cpp.
  Layer& LayerFor(const std::string& path, bool& created);
  void RemoveLayer(const Layer& layer);
  std::string EntryMods(const Layer& layer) const;
  bool FindEntry(const Layer& layer, const std::string& entry_name, std::uint32_t& number, std::string& error);
  // Reads the disc file, or what replaces it whole, without changes to its entries. Null when it can't be read. Lasts
  // until the next call.
  const base::Bytes* Base(const Layer& layer);
  void ForgetBase(const Layer& layer);
  // Reads an archive entry as the mods leave it.
  bool ReadEntry(const std::string& archive, const std::string& entry, base::Bytes& bytes);
  EntryReader EntryReaderOfMods();
  bool HasObjects(const ModFolder& mod) const;

  // These are in load_files.cpp. `CollectFiles` gives the number of files and entries that were placed.
  std::uint64_t CollectFiles(const ModFolder& mod);
  void CollectScripts(const ModFolder& mod);
  bool IsFilteredOut(const std::string& path) const;
  bool PlaceFile(const ModFolder& mod, const LayoutFile& file);
  bool PlaceEntry(const ModFolder& mod, const LayoutFile& file);

  // These are in load_data.cpp.
  void ApplyData(const UsedMods& used);
  bool NeedsCatalog(const UsedMods& used) const;
  bool BuildCatalog();
  void AddGenerated(std::vector<DataModFile>& files);
  void PlaceChanges(DataApplyResult& applied);

  // These are in load_archives.cpp.
  void MakeReplacements();
  void RebuildArchive(const Layer& layer, Replacement& made);
  // Gives nothing when one of them can't be read: an archive never gets a part of its changes for such a reason.
  std::vector<ChangedEntry> ReadChanges(const Layer& layer, const FsysArchive& archive);
  // Asks the game's side, which may rewrite the content.
  bool IsUsable(const Layer& layer, const FsysArchive& archive, ChangedEntry& entry);

  // This is in load_rows.cpp.
  void FinishRows(const UsedMods& used);

  const LoadOptions& options_;
  LoadResult& result_;
  const SayFunction say_ = [this](Message::Level level, const std::string& text) { Say(level, text); };
  std::vector<ModFolder> mods_; // pointers to them are kept below and in `UsedMods`
  ModsById installed_;
  bool lacks_mods_ = false; // a mod that is on isn't in the mods folder
  std::size_t unsaid_ = 0;  // messages beyond the most that a run keeps
  Message::Level worst_unsaid_ = Message::Note;
  std::map<const ModFolder*, AppliesVerdict> verdicts_;
  bool all_checked_ = false;
  std::set<std::string> scripts_off_; // ids

  // The keys are `port_disc::PathKey`s.
  std::map<std::string, std::string> disc_names_;
  std::map<std::string, Layer> layers_;
  std::map<std::string, base::Bytes> bases_; // what `Base` read last
  std::string unreadable_;                   // what `Base` couldn't read last

  const LoadOptions::ExtraLayer* current_layer_ = nullptr; // the built-in layer that is being collected
  std::set<std::string> missing_archives_;                 // the layer has files for them, and the disc lacks them
};

} // namespace engine::mods

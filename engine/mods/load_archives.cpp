// Makes the disc files from the layers.
#include "base/c_buffer.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/loader.h"

namespace engine::mods {
namespace {

using base::Fmt;
using i18n::Tr;

// Names the owner first, then the other mods that changed entries.
std::string ModsOf(const Layer& layer, const std::vector<ChangedEntry>& entries) {
  // Takes joined ids apart and puts them in a set, so each mod is named once. With the owner "a"
  // and entries from "b, a" and "c, b", the set holds a, b and c; the owner is taken out and put
  // first, which gives "a, b, c".
  constexpr std::string_view kSeparator = ", ";
  std::set<std::string_view> ids;
  for (const ChangedEntry& entry : entries) {
    std::string_view rest = entry.source->mod;
    while (!rest.empty()) {
      // At the last id find gives npos, which min turns into the length. The min below keeps the
      // step over the separator from going past the end.
      const std::size_t end = std::min(rest.find(kSeparator), rest.size());
      ids.insert(rest.substr(0, end));
      rest.remove_prefix(std::min(end + kSeparator.size(), rest.size()));
    }
  }
  ids.erase(layer.owner);
  std::string mods = layer.owner;
  for (const std::string_view id : ids) mods.append(mods.empty() ? "" : kSeparator).append(id);
  return mods;
}

std::optional<base::Bytes> Rebuild(base::ByteView archive, const std::vector<ChangedEntry>& entries) {
  std::vector<FsysReplacement> contents;
  // The replacements only point at the bytes, so the entries must stay alive and unchanged until
  // Fsys_Rebuild has returned.
  for (const ChangedEntry& entry : entries) {
    const base::ByteView bytes = entry.bytes();
    contents.push_back({entry.number, bytes.data(), static_cast<std::uint32_t>(bytes.size())});
  }
  std::size_t size = 0;
  std::uint8_t* const rebuilt = Fsys_Rebuild(archive.data(), archive.size(), contents.data(), contents.size(), &size);
  return base::TakeBytes(rebuilt, size);
}

} // namespace

void Loader::MakeReplacements() {
  for (const auto& [key, layer] : layers_) {
    Replacement made;
    made.name = layer.name;
    made.file = layer.file;
    made.added = !layer.on_disc;
    made.mods = layer.owner;
    if (!layer.entries.empty()) RebuildArchive(layer, made);
    // A layer that has only entry changes is dropped when its rebuild failed, which leaves the
    // disc's own file in use. One with an owner still goes in as a whole file, without those
    // changes.
    if (made.has_bytes || !layer.owner.empty()) result_.replacements.push_back(std::move(made));
  }
}

// Leaves `made` alone until the rebuild has worked, so each early return falls back on what
// MakeReplacements set.
void Loader::RebuildArchive(const Layer& layer, Replacement& made) {
  const base::Bytes* const base = Base(layer);
  FsysArchive archive;
  if (base == nullptr || !Fsys_Open(base->data(), base->size(), &archive)) {
    return Say(Message::Problem, Fmt(Tr("%s can't be read, so the changes inside it from %s are not used."),
                                     layer.name.c_str(), EntryMods(layer).c_str()));
  }
  std::vector<ChangedEntry> entries = ReadChanges(layer, archive);
  // ReadChanges has already said why nothing is left.
  if (entries.empty()) return;

  std::optional<base::Bytes> rebuilt = Rebuild(*base, entries);
  if (!rebuilt) {
    return Say(Message::Problem, Fmt(Tr("%s could not be rebuilt with the changes from %s; they are not used."),
                                     layer.name.c_str(), EntryMods(layer).c_str()));
  }
  made.bytes = std::move(*rebuilt);
  made.has_bytes = true;
  made.mods = ModsOf(layer, entries);
  // Moves contents away, so it must follow Rebuild, which points at them. Contents made in memory
  // or rewritten by the check are kept as bytes; for the rest the path is enough.
  for (ChangedEntry& entry : entries) {
    if (entry.source->in_memory) {
      made.entry_bytes.emplace_back(entry.number, entry.source->bytes);
    } else if (entry.is_rewritten) {
      made.entry_bytes.emplace_back(entry.number, std::move(entry.content));
    } else {
      made.entry_files.emplace_back(entry.number, entry.source->file);
    }
  }
}

std::vector<ChangedEntry> Loader::ReadChanges(const Layer& layer, const FsysArchive& archive) {
  std::vector<ChangedEntry> entries;
  for (const auto& [number, source] : layer.entries) {
    ChangedEntry entry = {.number = number, .source = &source};
    // One file that can't be read gives up all changes to this archive, while one that IsUsable
    // refuses is only left out itself.
    if (!source.in_memory && !ReadBytes(source.file, entry.content)) {
      Say(Message::Problem,
          Fmt(Tr("Could not read %s; the changes inside %s are not used."), source.file.c_str(), layer.name.c_str()));
      return {};
    }
    if (source.in_memory || IsUsable(layer, archive, entry)) entries.push_back(std::move(entry));
  }
  return entries;
}

bool Loader::IsUsable(const Layer& layer, const FsysArchive& archive, ChangedEntry& entry) {
  FsysEntryInfo original;
  if (!Fsys_Entry(&archive, entry.number, &original)) return true;
  const Layer::Entry& source = *entry.source;
  const char* const mod_name = NameOf(source.mod).c_str();
  if (options_.check_entry) {
    // The check gets a copy, since it may rewrite what it is given. Comparing the two afterwards
    // tells whether the mod's file still holds what goes into the archive.
    base::Bytes checked = entry.content;
    std::string error;
    if (!options_.check_entry(static_cast<int>(original.type), source.mod, checked, result_.added_rows, error)) {
      Say(Message::Problem, Fmt(Tr("The mod \"%s\": %s in %s is not usable (%s). That file is switched off; the game's "
                                   "own is used."),
                                mod_name, source.name.c_str(), layer.name.c_str(), error.c_str()));
      return false;
    }
    entry.is_rewritten = checked != entry.content;
    entry.content = std::move(checked);
  }
  // Measures the content after the check's rewriting. With an original of 4096 bytes, 4096 pass
  // silently and 4097 bring the note; the entry is used either way.
  if (entry.content.size() > original.size) {
    Say(Message::Note, Fmt(Tr("%s: %s in %s is bigger than the original (%u bytes, was %u). If the game runs out of "
                              "memory there, this may be why."),
                           mod_name, source.name.c_str(), layer.name.c_str(),
                           static_cast<unsigned>(entry.content.size()), original.size));
  }
  return true;
}

} // namespace engine::mods

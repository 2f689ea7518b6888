// Keeps what lies over each disc file, and reads archive entries as the mods leave them.
#include "base/files.h"
#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/data_files.h"
#include "engine/mods/loader.h"
#include "platform/disc/overlay.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace engine::mods {

using base::Fmt;
using i18n::Tr;

// Leaves `bytes` as they were on failure. A file over `kLargestArchive` counts as one that can't
// be read.
bool ReadBytes(const std::filesystem::path& file, base::Bytes& bytes) {
  std::error_code error;
  std::optional<base::Bytes> content = base::ReadFile(file, kLargestArchive, error);
  if (content) bytes = std::move(*content);
  return content.has_value();
}

namespace {

// Reads "#12" or "#12.bin". False for other names, which may begin with "#" too.
bool ParseEntryNumber(const std::string& name, unsigned long& number) {
  if (name.size() < 2 || name.front() != '#') return false;
  const char* const digits = name.c_str() + 1;
  char* end = nullptr;
  number = std::strtoul(digits, &end, 10);
  // "#12" and "#12.bin" give 12. "#12abc" stops at a letter and "#.bin" has no digits, so both are
  // taken for names.
  return end != digits && (*end == '.' || *end == '\0');
}

} // namespace

// A number is tried first, then full names, then short names. A short name must fit exactly one
// entry; a guess between several could replace the wrong one.
bool ResolveEntry(const FsysArchive& archive, const std::string& archive_name, const std::string& entry_name,
                  std::uint32_t& number, std::string& error) {
  unsigned long wanted = 0;
  // Without entries the message below would count down from zero, so an empty archive goes on to
  // the search by name and fails there.
  if (archive.count > 0 && ParseEntryNumber(entry_name, wanted)) {
    number = static_cast<std::uint32_t>(wanted);
    // Compares the number before it was narrowed. Where `unsigned long` has 64 bits, #4294967297
    // would otherwise pass as entry 1.
    if (wanted < archive.count) return true;
    error = Fmt(Tr("%s has entries #0 to #%u, no %s"), archive_name.c_str(), archive.count - 1, entry_name.c_str());
    return false;
  }

  std::size_t count = 0;
  std::string labels;
  FsysEntryInfo entry;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    if (!Fsys_Entry(&archive, i, &entry)) continue;
    const std::string_view full_name = entry.full_name;
    // A full name ends the search at once, even if short names have matched before it, and
    // overwrites the number they left.
    if (!full_name.empty() && base::SameIgnoringCase(full_name, entry_name)) {
      number = i;
      return true;
    }
    if (!base::SameIgnoringCase(entry.name, entry_name)) continue;
    // Keeps the first match but goes on, to learn whether the name is ambiguous and to list the
    // choices. Entries without a full name are listed by number.
    if (count++ == 0) number = i;
    if (!labels.empty()) labels += ", ";
    labels += full_name.empty() ? "#" + std::to_string(i) : std::string(full_name);
  }
  if (count == 0) error = Fmt(Tr("%s has no entry called %s"), archive_name.c_str(), entry_name.c_str());
  if (count > 1) {
    error = Fmt(Tr("several entries of %s are called %s; name the one meant by its full name or number (%s)"),
                archive_name.c_str(), entry_name.c_str(), labels.c_str());
  }
  return count == 1;
}

// Adds an empty layer if the path has none. `created` lets the caller take it back with
// `RemoveLayer` when nothing gets placed. The reference stays good while other layers are added,
// as map nodes don't move.
Layer& Loader::LayerFor(const std::string& path, bool& created) {
  const std::string key = port_disc::PathKey(path);
  const auto [place, is_new] = layers_.try_emplace(key);
  created = is_new;
  Layer& layer = place->second;
  if (is_new) {
    const auto on_disc = disc_names_.find(key);
    layer.on_disc = on_disc != disc_names_.end();
    layer.name = layer.on_disc ? on_disc->second : path;
  }
  return layer;
}

void Loader::RemoveLayer(const Layer& layer) { layers_.erase(port_disc::PathKey(layer.name)); }

// Names each owner once, in the order of the entry numbers.
std::string Loader::EntryMods(const Layer& layer) const {
  std::vector<std::string_view> ids;
  std::string names;
  for (const auto& [number, entry] : layer.entries) {
    if (std::find(ids.begin(), ids.end(), entry.mod) != ids.end()) continue;
    ids.push_back(entry.mod);
    if (!names.empty()) names += ", ";
    names += "\"" + NameOf(entry.mod) + "\"";
  }
  return names;
}

// The number counts in the archive that `Base` gives. It loses its meaning when the layer gets
// another whole file.
bool Loader::FindEntry(const Layer& layer, const std::string& entry_name, std::uint32_t& number, std::string& error) {
  const base::Bytes* const base = Base(layer);
  FsysArchive archive;
  if (base == nullptr) {
    error = Fmt(Tr("%s can't be read, so %s can't be replaced inside it"), layer.name.c_str(), entry_name.c_str());
    return false;
  }
  if (!Fsys_Open(base->data(), base->size(), &archive)) {
    error =
        Fmt(Tr("%s is not an FSYS archive, so %s can't be replaced inside it"), layer.name.c_str(), entry_name.c_str());
    return false;
  }
  return ResolveEntry(archive, layer.name, entry_name, number, error);
}

const base::Bytes* Loader::Base(const Layer& layer) {
  constexpr std::size_t kMostKept = 64 << 20;
  const std::string key = port_disc::PathKey(layer.name);
  const auto known = bases_.find(key);
  if (known != bases_.end()) return &known->second;

  base::Bytes bytes;
  const auto& read_disc = options_.disc.read;
  // Without an owner the content comes from the disc. A missing `read` function counts as a failed
  // read.
  const bool was_read = layer.owner.empty() ? read_disc && read_disc(layer.name, bytes) : ReadBytes(layer.file, bytes);
  if (!was_read) {
    // `BuildCatalog` looks at this to tell an archive that can't be read from an entry that isn't
    // there.
    unreadable_ = layer.name;
    return nullptr;
  }
  std::size_t kept = bytes.size();
  for (const auto& [other, base] : bases_) kept += base.size();
  // Drops everything kept before, not just the oldest: with 40 MB kept, a new file of 30 MB goes
  // over the 64 MB and stays alone. The new file is kept even if it is over the limit by itself.
  // Pointers given out earlier die here.
  if (kept > kMostKept) bases_.clear();
  return &bases_.emplace(key, std::move(bytes)).first->second;
}

void Loader::ForgetBase(const Layer& layer) { bases_.erase(port_disc::PathKey(layer.name)); }

// The reader holds `this`, so it must not outlive the loader. It looks at the layers when it is
// called and therefore sees changes made after it was handed out.
EntryReader Loader::EntryReaderOfMods() {
  return [this](const std::string& archive, const std::string& entry, base::Bytes& bytes) {
    return ReadEntry(archive, entry, bytes);
  };
}

bool Loader::ReadEntry(const std::string& archive, const std::string& entry, base::Bytes& bytes) {
  // The program is read as a whole, so the entry's name plays no part.
  if (archive == kProgramArchive) return options_.disc.read_program && options_.disc.read_program(bytes);

  const std::string key = port_disc::PathKey(archive);
  const auto changed = layers_.find(key);
  // Stands in for a file without a layer, so that reading adds nothing to `layers_`. Its empty
  // owner sends `Base` to the disc.
  Layer untouched;
  if (changed == layers_.end()) {
    const auto on_disc = disc_names_.find(key);
    if (on_disc == disc_names_.end()) return false;
    untouched.name = on_disc->second;
  }
  const Layer& layer = changed == layers_.end() ? untouched : changed->second;

  std::uint32_t number = 0;
  std::string error;
  if (!FindEntry(layer, entry, number, error)) return false;
  const auto replaced = layer.entries.find(number);
  if (replaced != layer.entries.end()) {
    // Entries changed by data mods have their bytes in memory; those from a mod's folder are read
    // from their file now.
    if (!replaced->second.in_memory) return ReadBytes(replaced->second.file, bytes);
    bytes = replaced->second.bytes;
    return true;
  }

  // `FindEntry` has just had `Base` read this file, so the bytes come from those kept.
  const base::Bytes* const base = Base(layer);
  FsysArchive opened;
  if (base == nullptr || !Fsys_Open(base->data(), base->size(), &opened)) return false;
  std::optional<base::Bytes> content = formats::ReadFsysEntry(opened, number);
  if (content) bytes = std::move(*content);
  return content.has_value();
}

// `NeedsCatalog` and `FinishRows` both ask this, so a mod with such a folder gets the catalogue
// built that `FinishRows` can't work without.
bool Loader::HasObjects(const ModFolder& mod) const {
  constexpr std::string_view kKinds[] = {"objects", "texts", "sounds"};
  return std::any_of(std::begin(kKinds), std::end(kKinds),
                     [&](std::string_view kind) { return HasLayoutFolder(mod.folder, target(), kind); });
}

} // namespace engine::mods

/*
 * Reads single entries from the archives on the disc and keeps each answer, a miss included, in
 * one map keyed by archive and entry text. A lookup goes from DiscEntries::Find to ReadEntry,
 * which takes either the main program or an archive's content, and then to ReadArchiveEntry, which
 * turns the entry text into an index. Readers made by Reader share the map with direct calls to
 * Find.
 */
#include "games/zorv/data/disc_entries.h"

#include "engine/formats/fsys_entry.h"
#include "platform/disc/disc.h"
#include "platform/disc/disc_file.h"

#include <charconv>

namespace zorv::data {
namespace {

// The digits must fill the whole text: "3" gives 3, while "3a" and numbers from the archive's
// count on give nothing.
std::optional<std::uint32_t> FindByNumber(const FsysArchive& archive, std::string_view digits) {
  std::uint32_t number = 0;
  const char* const end = digits.data() + digits.size();
  const auto [stop, error] = std::from_chars(digits.data(), end, number);
  if (error != std::errc() || stop != end || number >= archive.count) return {};
  return number;
}

std::optional<std::uint32_t> FindByName(const FsysArchive& archive, const std::string& name) {
  std::optional<std::uint32_t> by_short_name;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    FsysEntryInfo entry;
    if (!Fsys_Entry(&archive, i, &entry)) continue;
    if (entry.full_name == name) return i;
    // Only the first short match counts, and the loop goes on because a later entry may still
    // match by its full name.
    if (!by_short_name && entry.name == name) by_short_name = i;
  }
  return by_short_name;
}

std::optional<base::Bytes> ReadProgram() {
  std::size_t size = 0;
  const std::uint8_t* program = PortDisc_Dol(&size);
  if (program == nullptr || size == 0) return {};
  return base::Bytes(program, program + size);
}

std::optional<base::Bytes> ReadEntry(const std::string& archive, const std::string& entry) {
  // The main program has no entries, so the entry text plays no part here.
  if (archive == engine::mods::kProgramArchive) return ReadProgram();
  const std::optional<base::Bytes> content = port_disc::ReadOriginalFile(archive);
  return content ? ReadArchiveEntry(*content, entry) : std::nullopt;
}

} // namespace

std::optional<base::Bytes> ReadArchiveEntry(base::ByteView bytes, const std::string& entry) {
  FsysArchive archive;
  if (!Fsys_Open(bytes.data(), bytes.size(), &archive)) return {};
  const bool is_number = entry.size() >= 2 && entry.front() == '#';
  const std::optional<std::uint32_t> index =
      is_number ? FindByNumber(archive, std::string_view(entry).substr(1)) : FindByName(archive, entry);
  if (!index) return {};
  return engine::formats::ReadFsysEntry(archive, *index);
}

const base::Bytes* DiscEntries::Find(const std::string& archive, const std::string& entry) {
  auto found = entries_.find({archive, entry});
  // If the read throws, nothing is stored and the next call reads again. Map nodes don't move, so
  // pointers returned earlier stay valid when entries are added.
  if (found == entries_.end()) found = entries_.emplace(std::pair(archive, entry), ReadEntry(archive, entry)).first;
  return found->second ? &*found->second : nullptr;
}

engine::mods::EntryReader DiscEntries::Reader() {
  return [this](const std::string& archive, const std::string& entry, base::Bytes& out) {
    const base::Bytes* found = Find(archive, entry);
    if (found != nullptr) out = *found;
    return found != nullptr;
  };
}

} // namespace zorv::data

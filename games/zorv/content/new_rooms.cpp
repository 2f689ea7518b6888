// Archives and doors for the rooms that mods add.
#include "base/text.h"
#include "engine/formats/fsys.h"
#include "engine/i18n/i18n.h"
#include "engine/mods/layout.h"
#include "games/zorv/content/rooms.h"

#include <algorithm>
#include <set>

namespace zorv::data {
namespace {

using base::Fmt;
using content::AddedRow;
using content::RowsJob;
using engine::i18n::Tr;
using engine::mods::LayoutFile;

// The row of a door holds the number of its room here.
constexpr const char* kDoorNumbers = "collisionId..closeFlag";
constexpr std::uint32_t kFloorOfDoor = 1;

constexpr std::size_t kLongestArchiveName = 40;
constexpr std::size_t kMostRooms = 500; // a mod can add no more: each is a copy of an archive in memory

// "#3" and "#3.rel" stand for the entry of that number, every other name for the first entry that has it.
std::optional<std::uint32_t> FindEntry(const FsysArchive& archive, const std::string& name) {
  if (name.size() > 1 && name.front() == '#') {
    const auto number = content::ParseWhole(name.substr(1, name.find('.') - 1));
    if (!number || *number >= archive.count) return std::nullopt;
    return static_cast<std::uint32_t>(*number);
  }
  FsysEntryInfo entry;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    if (Fsys_Entry(&archive, i, &entry) && base::SameIgnoringCase(entry.name, name)) return i;
  }
  return std::nullopt;
}

// A name that could lead out of the folder "rooms" has no files.
std::vector<LayoutFile> FilesFor(const RowsJob& job, const AddedRow& room) {
  const auto mod = job.mods.find(room.mod);
  const bool is_plain = room.name.find_first_of("/\\") == std::string::npos && room.name != ".." && room.name != ".";
  if (mod == job.mods.end() || room.name.empty() || !is_plain) return {};
  std::vector<LayoutFile> files = engine::mods::LayoutFiles(mod->second, job.game, "rooms/" + room.name, false);
  std::ranges::sort(files, {}, [](const LayoutFile& file) { return std::pair(file.name, file.path); });
  return files;
}

// A copied archive on its way to be a new room's own.
struct Copy {
  std::string file; // the original
  base::Bytes content;
  std::size_t replaced = 0;
};

class NewRooms {
public:
  NewRooms(RowsJob& job, content::Archives archives)
      : job_(job), archives_(std::move(archives)), rooms_(job, "floordata"), doors_(job, "floor_door_list"),
        next_door_(content::NextRow(job, "floor_door_list", doors_.count())) {
    for (const std::string& file : job.disc_files) taken_names_.insert(base::AsciiLower(file));
  }

  void Make(AddedRow& room) {
    std::string error;
    std::optional<Copy> copy = CopyArchive(room, error);
    if (!copy) return Problem(room, error + Tr("; the room stays a plain copy of the original."));
    const std::uint32_t id = archives_.NextId();
    const std::string name = NewName(room.name, id);
    base::PutNumber<std::endian::big>(std::span(copy->content), kArchiveIdAt, id);
    for (std::uint32_t i = 0; i < kMostRoomArchives; ++i) rooms_.Set(room.bytes, kRoomArchives, id, i);
    content::WriteDiscFile(job_, name + ".fsys", std::move(copy->content), room.mod);
    archives_.Add(name);
    content::AddIds(mods_, room.mod);
    content::SayNote(
        job_, Fmt(Tr("New room \"%s\" (mod %s): floor %u, archive %s.fsys (group %u), a copy of %s with "
                     "%zu %s of the mod, %zu door row(s)"),
                  room.name.c_str(), room.mod.c_str(), room.id, name.c_str(), id, copy->file.c_str(), copy->replaced,
                  copy->replaced == 1 ? Tr("entry##of an archive") : Tr("entries##of an archive"), CopyDoors(room)));
  }

  void Finish() {
    std::ranges::move(new_doors_, std::back_inserter(*job_.rows));
    archives_.Write(job_, mods_);
  }

private:
  // `text` continues a sentence that begins with the room.
  void Problem(const AddedRow& room, const std::string& text) {
    content::SayProblem(job_,
                        Fmt(Tr("The room \"%s\" of the mod \"%s\""), room.name.c_str(), room.mod_name.c_str()) + text);
  }

  std::optional<Copy> CopyArchive(const AddedRow& room, std::string& error) {
    if (++counts_[room.mod] > kMostRooms) {
      error = Fmt(Tr(": a mod may add %zu rooms at most"), kMostRooms);
      return std::nullopt;
    }
    if (room.copy_of >= rooms_.count()) {
      error = Tr(" must copy a room of the game (its \"copy\" is another new room)");
      return std::nullopt;
    }
    const std::string file = archives_.FileOf(job_, rooms_.Get(room.bytes, kRoomArchives));
    if (file.empty()) {
      error = Tr(": the room it copies has no archive in the archive list");
      return std::nullopt;
    }
    const std::optional<base::Bytes> original = content::ReadDiscFile(job_, file);
    if (!original) {
      error = Fmt(Tr(": the archive %s could not be read"), file.c_str());
      return std::nullopt;
    }
    FsysArchive archive;
    if (!Fsys_Open(original->data(), original->size(), &archive)) {
      error = Fmt(Tr(": %s is not an archive the port can read"), file.c_str());
      return std::nullopt;
    }
    const std::map<std::uint32_t, base::Bytes> contents = ReadReplacements(room, file, archive);
    if (contents.empty()) return Copy{file, *original};

    std::optional<base::Bytes> bytes = content::RebuildArchive(*original, contents);
    if (!bytes) {
      error = Tr(": the archive could not be made");
      return std::nullopt;
    }
    return Copy{file, std::move(*bytes), contents.size()};
  }

  // The new contents of entries, by number.
  std::map<std::uint32_t, base::Bytes> ReadReplacements(const AddedRow& room, const std::string& archive_name,
                                                        const FsysArchive& archive) {
    std::map<std::uint32_t, base::Bytes> contents;
    std::set<std::uint32_t> taken; // includes the entries whose files can't be used
    for (const LayoutFile& file : FilesFor(job_, room)) {
      const std::string name = "rooms/" + room.name + "/" + file.name;
      const std::optional<std::uint32_t> entry = FindEntry(archive, file.name);
      if (!entry || !taken.insert(*entry).second) {
        Problem(room, Fmt(Tr(": %s names no entry of the archive it copies (%s), or an entry twice; ignored."),
                          name.c_str(), archive_name.c_str()));
        continue;
      }
      std::optional<base::Bytes> content = content::ReadModFile(file.path);
      if (!content || content->empty()) {
        Problem(room, Fmt(Tr(": %s could not be read; ignored."), name.c_str()));
        continue;
      }
      std::string error;
      if (IsUsable(room, archive, *entry, *content, error)) {
        contents.emplace(*entry, std::move(*content));
      } else {
        Problem(room,
                Fmt(Tr(": %s is not usable (%s); the copied room's own file is kept."), name.c_str(), error.c_str()));
      }
    }
    return contents;
  }

  bool IsUsable(const AddedRow& room, const FsysArchive& archive, std::uint32_t number, base::Bytes& content,
                std::string& error) {
    FsysEntryInfo entry;
    if (!job_.check_entry || !Fsys_Entry(&archive, number, &entry)) return true;
    return job_.check_entry(static_cast<int>(entry.type), room.mod, content, *job_.rows, error);
  }

  std::string NewName(const std::string& room, std::uint32_t id) {
    std::string name = "zorvmod_" + base::AsciiLower(room) + "_" + std::to_string(id);
    for (char& c : name) {
      if (!(c >= 'a' && c <= 'z') && !(c >= '0' && c <= '9')) c = '_';
    }
    name.resize(std::min(name.size(), kLongestArchiveName));
    while (!taken_names_.insert(name + ".fsys").second) name += '_';
    return name;
  }

  // Returns how many doors it copied.
  std::size_t CopyDoors(const AddedRow& room) {
    const base::ByteView original = rooms_.Row(room.copy_of);
    if (original.empty()) return 0;
    std::size_t copied = 0;
    for (std::uint32_t i = 0; i < doors_.count(); ++i) {
      const base::ByteView door = doors_.Row(i);
      if (door.empty()) break;
      if (doors_.Get(door, kDoorNumbers, kFloorOfDoor) != rooms_.Get(original, kFloorNumber)) continue;
      AddedRow row = content::RowFor(room, "floor_door_list", next_door_++,
                                     room.name + ".door" + std::to_string(copied++), {door.begin(), door.end()});
      row.copy_of = i;
      doors_.Set(row.bytes, kDoorNumbers, room.id, kFloorOfDoor);
      new_doors_.push_back(std::move(row));
    }
    return copied;
  }

  RowsJob& job_;
  content::Archives archives_;
  content::GameTable rooms_;
  content::GameTable doors_;
  std::uint32_t next_door_;
  std::set<std::string> taken_names_;         // names of disc files, in small letters
  std::map<std::string, std::size_t> counts_; // how many rooms each mod has
  std::vector<AddedRow> new_doors_;
  std::string mods_;
};

} // namespace

void BuildNewRooms(RowsJob& job) {
  const auto is_room = [](const AddedRow& row) { return row.table == "floordata"; };
  if (std::ranges::none_of(*job.rows, is_room)) return;
  std::optional<content::Archives> archives = content::Archives::Read(job);
  if (!archives) {
    return content::SayProblem(
        job, Tr("New rooms: the game's archive list (Jnfsys.toc) could not be read; the rooms are not made."));
  }
  NewRooms rooms(job, std::move(*archives));
  for (AddedRow& row : *job.rows) {
    if (is_room(row)) rooms.Make(row);
  }
  rooms.Finish();
}

} // namespace zorv::data

/*
 * Finds the room that a mod's file is named after and loads its archive. Find goes through the
 * rows that mods add and falls back on the disc's names, so the rows of new rooms have to be in
 * the job before it is called. The archive id it returns is what ReadRoomArchive turns into a file
 * name and its bytes. Failure comes back as an empty result, with the reason in `error` when an
 * archive was asked for.
 */
#include "games/zorv/content/rooms.h"

#include "base/text.h"
#include "engine/formats/fsys.h"
#include "engine/i18n/i18n.h"

namespace zorv::data {

using base::Fmt;
using engine::i18n::Tr;
using engine::mods::AddedRow;

std::optional<RoomPlace> RoomFinder::Find(const std::string& mod, const std::string& room) const {
  const AddedRow* added = nullptr;
  // Doesn't stop at a match, so the last of several rows with this name counts. Case matters here,
  // unlike for disc rooms.
  for (const AddedRow& row : *job_.rows) {
    if (row.table == "floordata" && row.mod == mod && row.name == room) added = &row;
  }
  if (added == nullptr) return FindOnDisc(room);
  return RoomPlace{.floor = added->id,
                   .row = added->row,
                   .archive_id = rooms_.Get(added->bytes, kRoomArchives),
                   .is_new = true,
                   .copied_archive_id = rooms_.Get(rooms_.Row(added->copy_of), kRoomArchives),
                   .mod_name = added->mod_name};
}

std::optional<RoomPlace> RoomFinder::FindOnDisc(const std::string& room) const {
  const engine::mods::NameList* const names = job_.catalog == nullptr ? nullptr : job_.catalog->FindList("floor");
  if (names == nullptr) return std::nullopt;
  for (const engine::mods::NameList::Entry& entry : names->entries) {
    const base::ByteView row = rooms_.Row(entry.number);
    // A name whose row isn't in the table is passed over, and the search goes on.
    if (row.empty() || !base::SameIgnoringCase(entry.name, room)) continue;
    return RoomPlace{
        .floor = rooms_.Get(row, kFloorNumber), .row = entry.number, .archive_id = rooms_.Get(row, kRoomArchives)};
  }
  return std::nullopt;
}

std::string NoSuchRoom() {
  return Tr(": no room of that name (a room the mod adds with newroom, or a disc room's archive name, zorv_data_mods "
            "<disc> --names floor); ignored.");
}

std::optional<RoomArchive> ReadRoomArchive(const engine::mods::RowsJob& job, std::uint32_t id, std::string& error) {
  const std::optional<content::Archives> archives = content::Archives::Read(job);
  const std::string file = archives ? archives->FileOf(job, id) : "";
  if (file.empty()) {
    error = archives ? Tr("the room has no archive in the archive list") : Tr("the archive list could not be read");
    return std::nullopt;
  }
  std::optional<base::Bytes> bytes = content::ReadDiscFile(job, file);
  FsysArchive archive;
  if (!bytes) {
    error = Fmt(Tr("the archive %s could not be read"), file.c_str());
  } else if (!Fsys_Open(bytes->data(), bytes->size(), &archive)) {
    error = Fmt(Tr("%s is not an archive the port can read"), file.c_str());
  } else {
    return RoomArchive{file, std::move(*bytes)};
  }
  return std::nullopt;
}

} // namespace zorv::data

// Makes the cries of the new species: one archive, and the rows that tell the game of it.
#include "base/text.h"
#include "engine/formats/cmr/pack/cry_lines.h"
#include "engine/formats/cmr/rows/numbering.h"
#include "engine/formats/cmr/rows/species_table.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/n3ds/cries/dump_cries.h"
#include "engine/formats/n3ds/data/numbering.h"
#include "engine/formats/n3ds/fail.h"
#include "engine/formats/n3ds/packs/gen57/steps.h"
#include "engine/formats/n3ds/support/files.h"

#include <algorithm>

namespace n3ds::gen57 {
namespace {

using engine::formats::FsysMember;

constexpr int kFirstGroup = 256; // a header and a body for each cry

// Finds the row of the sound-data table that one of the game's own species cries with.
int voice_of(const cmr::SpeciesTable& species, int number) {
  const base::BigEndian row = species.row(number);
  if (row.size() < cmr::species_row::kSize) throw Fail("the species table has no row " + std::to_string(number));
  return row.U16(cmr::species_row::kVoice);
}

// The Gen 4 pack's cries take the places below kCryRowsReserved, and this pack's begin there. Each
// kind of line is counted by itself, and may reach the reserve but not pass it.
void check_reserve(const std::vector<std::string>& gen4_lines) {
  for (const std::string_view start : {"row snd_file ", "wave "}) {
    const auto is_one = [start](const std::string& line) { return line.starts_with(start); };
    if (std::ranges::count_if(gen4_lines, is_one) > kCryRowsReserved)
      throw Fail("the Gen 4 pack has more cries than the Gen 5-7 pack left room for");
  }
}

FsysMember member_of(cmr::MemberKind kind, int group, base::Bytes content) {
  return {.id = kind.id(group), .type = kind.type, .name = "(null)", .stored = std::move(content)};
}

cmr::Json report_of(const DumpCry& cry) {
  cmr::Json report;
  report.set("wave", cry.wave);
  report.set("notes", jstrs(cry.notes));
  return report;
}

} // namespace

Cries add_cries(const Build& build, const cmr::Json& cry_waves, const cmr::DiscSource& disc) {
  const std::vector<std::string> gen4_lines = split_lines(read_text(build.options.gen4_pack + "/tables.txt"));
  const cmr::SpeciesTable own_species = cmr::read_species_table(disc);
  check_reserve(gen4_lines);

  Cries cries;
  std::vector<FsysMember> members, bodies;
  for (const int nat : build.species) {
    const std::optional<std::int64_t> wave = listed_wave(cry_waves, nat);
    if (!wave) continue;
    DumpCry cry = dump_cry(build.dump, *wave);
    // Counting the cries made, not the species seen, leaves no gap for a species without a wave.
    // The third cry has `made` 2, so its place is kCryRowsReserved + 2, its header is in group 260
    // and its body in 261.
    const int made = static_cast<int>(bodies.size());
    const int place = kCryRowsReserved + made, group = kFirstGroup + 2 * made;
    cries.table_lines.push_back(cmr::sound_file_line(place, kGen57CryArchive, group));
    cries.table_lines.push_back(cmr::sound_data_line(place, voice_of(own_species, cmr::map_at(build.stand_ins, nat))));
    // This line and the report read the cry, so they must come before its header and body are
    // moved into the members.
    cries.table_lines.push_back(cmr::wave_line(nat, cry.header, cry.body));
    cries.by_nat[nat] = {cmr::gen4::cry_number(place), cmr::gen4::sound_row(place), report_of(cry)};
    members.push_back(member_of(cmr::kCryHeaderMember, group, std::move(cry.header)));
    bodies.push_back(member_of(cmr::kCryBodyMember, group + 1, std::move(cry.body)));
  }
  // Without a cry there is no archive to write, and the result stays empty.
  if (bodies.empty()) return cries;

  // The archive holds all headers first, then all bodies in the same order.
  std::ranges::move(bodies, std::back_inserter(members));
  build.files.write_bytes(base::Fmt("files/%s.fsys", kCryArchiveName),
                          engine::formats::MakeFsys(kGen57CryArchive, members));
  return cries;
}

} // namespace n3ds::gen57

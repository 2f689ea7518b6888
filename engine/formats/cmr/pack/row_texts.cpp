// The pack's text files, whose lines the game applies to its tables at its start.
#include "base/text.h"
#include "engine/formats/cmr/pack/cry_lines.h"
#include "engine/formats/cmr/pack/internal.h"
#include "engine/formats/cmr/pack/species_fields.h"
#include "engine/formats/cmr/rows/names.h"
#include "engine/formats/cmr/rows/numbering.h"

namespace cmr::gen4 {
namespace {

using base::Fmt;

constexpr int kCryArchiveId = 1966;
// The seen flags of all new species come first and the caught flags follow without a gap. With
// species 387 to 493 a kind has 107 flags, so the caught ones start at 2324 + 107 = 2431.
constexpr int kFirstSeenFlag = 2324, kFlagsOfAKind = kLastGen4Species - kFirstGen4Species + 1;
constexpr std::size_t kBaseStats = 6; // behind them stands what the species gives in battle

// Call this only for a creature with a cry. The template is the sound row that the creature's
// table row names as its voice, and the new sound row starts from it.
std::string sound_rows(const Creature& creature) {
  const int cry = creature.cry.index;
  const int template_row = base::BigEndian(creature.personal).U16(species_row::kVoice);
  return sound_file_line(cry, kCryArchiveId, cry_header_group(cry)) + "\n" + sound_data_line(cry, template_row) + "\n";
}

// Gives one line for the seen and one for the caught flags. Each covers a whole run of
// `kFlagsOfAKind` rows and takes its value from the matching field of `flag_row`.
std::string flag_rows(base::ByteView flag_row) {
  const auto line = [&](int first, std::size_t field) {
    return Fmt("row flag_data %d %d %u\n", first, kFlagsOfAKind, base::BigEndian(flag_row).U32(field));
  };
  return line(kFirstSeenFlag, species_row::kSeenFlag) + line(kFirstSeenFlag + kFlagsOfAKind, species_row::kCaughtFlag);
}

// A face takes two rows that name the same archive member and differ only in one number, 64 or
// 192. The "face" lines, which tie a species to its two rows, are collected apart so that they
// come after all the rows.
std::string face_lines(const Creatures& creatures) {
  std::string rows, index;
  for (const Creature* creature : by_national_number(creatures)) {
    if (!creature->face) continue;
    const int first = face_row(creature->species);
    const std::uint32_t member = kFaceMember.id(face_group(creature->species));
    rows += Fmt("row zibb_face %d 1 -1 0:1:64 4:4:%u\n", first, member);
    rows += Fmt("row zibb_face %d 1 -1 0:1:192 4:4:%u\n", first + 1, member);
    index += Fmt("face %d %d %d\n", creature->species, first, first + 1);
  }
  return rows + index;
}

// Meant for the new species alone: 479 and 489 give false, 480 and 490 give true.
bool is_legendary(int species) { return species >= 480 && species != 489; }

// Collects the fields by name first, as the line needs them in another order than `species_fields`
// gives them. Lists are parted by " | ", their values by spaces.
std::string randomizer_line(int slot, const Creature& creature) {
  std::map<std::string, std::vector<std::string>> lists;
  for (const auto& [name, values] : species_fields(creature.personal)) {
    for (const std::int32_t value : values) lists[name].push_back(std::to_string(value));
  }
  std::string line = Fmt("sp %d %d %d ", slot, creature.species, is_legendary(creature.species));
  // The field holds twelve values, of which the first six are written.
  line += base::Join(std::span(lists["basisStatus"]).first(kBaseStats), " ");
  for (const char* field : {"zokuseiDataId", "tokuseiDataId", "sinka.vorlingDataId", "waza.level", "waza.dataId"}) {
    line += " | " + base::Join(lists[field], " ");
  }
  return line + "\n";
}

} // namespace

// Each kind of line is gathered in a string of its own during the one pass over the creatures,
// then joined in a fixed order with the format line at the front.
std::string tables_text(const Creatures& creatures, base::ByteView flag_row,
                        const std::vector<std::string>& item_lines) {
  std::string sounds, models, waves, species, items;
  for (const Creature& creature : creatures) {
    if (creature.cry) {
      sounds += sound_rows(creature);
      waves += wave_line(creature.cry->species, creature.cry->header, creature.cry->body) + "\n";
    }
    if (const auto& model = creature.pkx) {
      models += Fmt("pkx %d %u %u\n", model_row(model.index), model_archive_id(model.index), kModelFileId);
    }
    species += Fmt("species %d %d %s\n", creature.species, creature.row, underscored(creature.key).c_str());
  }
  for (const std::string& line : item_lines) items += line + "\n";
  return kFormatLine + Fmt("pkxcount %d\n", kOwnModelRows) + sounds + flag_rows(flag_row) + models + waves +
         face_lines(creatures) + species + items;
}

std::string evolutions_text(const Creatures& creatures, const EvolutionWords& words,
                            const std::string& evolution_lines) {
  constexpr int kFirstBranch = 470, kSecondBranch = 471;
  std::string text = kFormatLine;
  // Without an item in the words there is no "cord" line, and likewise no branching line without
  // its species.
  if (!words.cord_item.empty()) text += "cord " + words.cord_item + "\n";
  if (!words.branching_species.empty()) {
    std::map<int, std::string> keys = keys_by_species(creatures);
    text += words.branching_species + " " + underscored(keys[kFirstBranch]) + " 98 " +
            underscored(keys[kSecondBranch]) + " " + words.branching_item + "\n";
  }
  return text + evolution_lines;
}

std::string randomizer_text(const Creatures& creatures) {
  std::string text = kFormatLine;
  // Slots are counted on from the game's last row, one for each new creature, whatever row number
  // the creature itself has. The first new one gets `kLastSpeciesRow` + 1.
  int slot = kLastSpeciesRow;
  for (const Creature& creature : creatures) {
    if (creature.is_new()) text += randomizer_line(++slot, creature);
  }
  return text;
}

} // namespace cmr::gen4

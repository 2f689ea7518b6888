// The marks with which the save remembers that the player has seen and caught an added species.
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/species_step.h"

namespace zorv::species {
namespace {

using base::Fmt;
using engine::i18n::Tr;

constexpr std::uint32_t kMostMarks = 9368; // as many as a save has room for
constexpr std::uint8_t kMark[] = {0xC1, 0, 0, 0, 0, 0};

// The lower bits of the field say how many marks a flag takes.
constexpr std::string_view kLength = "level/length (bits)";
constexpr std::uint32_t kLengthBits = 0x3F;

std::uint32_t CountMarks(const Step& step, const content::GameTable& flags) {
  std::uint32_t count = step.taken.marks;
  for (const AddedRow& row : *step.job.rows) {
    if (row.table == "flag_data") count += row.bytes.empty() ? 1 : flags.Get(row.bytes, kLength) & kLengthBits;
  }
  return count;
}

} // namespace

void AddMarks(Step& step) {
  const content::GameTable flags(step.job, "flag_data");
  if (!flags) return;
  std::uint32_t next = content::NextRow(step.job, "flag_data", flags.count() + step.taken.marks);
  std::uint32_t marks = CountMarks(step, flags);
  for (AddedRow& row : *step.job.rows) {
    const std::string* const dex = row.table == "vorling_data" ? FindSetting(row, "dex") : nullptr;
    // The pack of extra creatures brings marks of its own.
    if (dex == nullptr || dex->empty() || row.mod == "gen4") continue;
    if (base::SameIgnoringCase(*dex, "copy")) continue;
    if (!base::SameIgnoringCase(*dex, "own")) {
      step.Warn(row, "dex",
                Fmt(Tr("\"%s\" is not \"own\" or \"copy\"; the species shares the marks of the one it "
                       "copies."),
                    dex->c_str()));
    } else if (marks + 2 > kMostMarks) {
      step.Warn(row, "dex",
                Tr("the save has no room left for more Zibbdex marks; the species shares the marks of the "
                   "one it copies."));
    } else {
      const base::Bytes mark(std::begin(kMark), std::end(kMark));
      step.added.push_back(content::RowFor(row, "flag_data", next, "seen mark of " + row.name, mark));
      step.added.push_back(content::RowFor(row, "flag_data", next + 1, "caught mark of " + row.name, mark));
      step.species_table().Set(row.bytes, "mitaFlag", next);
      step.species_table().Set(row.bytes, "tukamaetaFlag", next + 1);
      next += 2;
      marks += 2;
    }
  }
}

} // namespace zorv::species

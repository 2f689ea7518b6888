// Cries of added species.
#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/cry.h"
#include "games/zorv/content/species_step.h"

#include <algorithm>
#include <cstdio>

namespace zorv::species {
namespace {

using base::Fmt;
using engine::i18n::Tr;

constexpr const char* kCryArchive = "stm_se_nakigoe_archive.fsys";
constexpr std::uint32_t kHeaderType = 20, kDataType = 21; // types of the archive's entries
// The identifiers are 16 bits wide, and new ones stop short of 65535.
constexpr std::uint32_t kLastEntryId = 65534;

// Fields of a species. The sound stands there twice.
constexpr const char *kSound = "voice", *kWaveform = "nakigoeId", *kSoundAgain = "shout";

// The first rows behind the game's own.
constexpr std::uint32_t kFirstSound = 1507, kFirstFile = 516, kFirstWaveform = 389;
constexpr std::uint32_t kUsualSound = 1268; // a cry of the game
constexpr std::size_t kSoundSize = 12;      // the size of a row of "snd_data"

// One cry on its way from a .wav file to the game's tables. Cries::Use() fills in the species and
// like_sound, and CryArchive::Add() the entries, which must happen before the rows are written.
struct MadeCry {
  Cry cry;
  std::vector<std::size_t> species;                // places of the rows that use it
  std::uint32_t like_sound = kUsualSound;          // the sound whose settings the new one takes over
  std::pair<std::uint32_t, std::uint32_t> entries; // the identifiers of its header and data
};

// The cry archive with the new cries in it.
class CryArchive {
public:
  // Adds the cries, and fills in the identifiers of their entries. Returns false when the archive can't take them.
  bool Add(const RowsJob& job, std::vector<MadeCry>& cries) {
    const std::optional<base::Bytes> old = content::ReadDiscFile(job, kCryArchive);
    FsysArchive archive;
    if (!old || !Fsys_Open(old->data(), old->size(), &archive) || !FindModels(archive)) return false;
    // Each cry needs two entries. With 65530 as the highest identifier, two cries just fit
    // (65534), but three don't.
    if (highest_id_ + 2 * cries.size() > kLastEntryId) return false;

    std::vector<std::string> names;
    // All names are made before the first addition, because the additions keep pointers into these
    // strings, and a growing vector would move them.
    for (std::size_t i = 1; i <= cries.size(); ++i) {
      for (const char* const part : {"h", "b"}) names.push_back("modcry" + std::to_string(i) + part);
    }
    std::vector<FsysAddition> additions;
    const auto add = [&](const base::Bytes& content, std::uint32_t model) {
      const std::size_t number = additions.size();
      // Identifiers go on behind the highest one in use. If that is 900, the header of the second
      // cry is addition number 2 and gets 903 and the name "modcry2h".
      additions.push_back({static_cast<std::uint16_t>(highest_id_ + 1 + number), names[number].c_str(), content.data(),
                           static_cast<std::uint32_t>(content.size()), model});
    };
    // Header and data of a cry must stay next to each other in this order, since ReadIdentifiers()
    // reads them back in pairs.
    for (const MadeCry& made : cries) {
      add(made.cry.header, *header_model_);
      add(made.cry.data, *data_model_);
    }
    std::optional<base::Bytes> content = content::AddEntries(*old, additions);
    if (!content) return false;
    content_ = std::move(*content);
    // The old entry count is the index of the first new entry, because the new ones stand behind
    // the old.
    ReadIdentifiers(archive.count, cries);
    return true;
  }

  // Reads from the new content, so it must be called after Add() has succeeded and before Take()
  // moves the content out.
  std::uint32_t id() const { return base::BigEndian(content_).U32(8); }
  base::Bytes Take() { return std::move(content_); }

private:
  // Keeps the first entry of each type as the model for new ones, and goes on through the whole
  // archive because the highest identifier may stand anywhere. Without both models no cry can be
  // added.
  bool FindModels(const FsysArchive& archive) {
    FsysEntryInfo entry;
    for (std::uint32_t i = 0; i < archive.count; ++i) {
      if (!Fsys_Entry(&archive, i, &entry)) continue;
      highest_id_ = std::max<std::uint32_t>(highest_id_, entry.id);
      if (entry.type == kHeaderType && !header_model_) header_model_ = i;
      if (entry.type == kDataType && !data_model_) data_model_ = i;
    }
    return header_model_ && data_model_;
  }

  void ReadIdentifiers(std::uint32_t first, std::vector<MadeCry>& cries) const {
    FsysArchive archive;
    if (!Fsys_Open(content_.data(), content_.size(), &archive)) return;
    const base::BigEndian in(content_);
    // The table holds one 32-bit offset for each entry, so that of entry 10 stands 40 bytes into
    // it. The identifier is the first word at that offset.
    const auto identifier = [&](std::uint64_t entry) { return in.U32(in.U32(archive.table + 4 * entry)); };
    for (MadeCry& made : cries) {
      made.entries = {identifier(first), identifier(first + 1)};
      first += 2;
    }
  }

  base::Bytes content_;
  std::uint32_t highest_id_ = 0;
  std::optional<std::uint32_t> header_model_;
  std::optional<std::uint32_t> data_model_;
};

// Collects the cries first and writes them in one go, so that the archive is rebuilt once however
// many there are. TakeFromFile() only notes which species uses which cry; Finish() then extends
// the archive, adds the table rows and points the species at them. TakeFromSpecies() must come
// after that.
class Cries {
public:
  explicit Cries(Step& step)
      : step_(step), first_sound_(content::NextRow(step.job, "snd_data", kFirstSound + step.taken.sounds)),
        first_file_(content::NextRow(step.job, "snd_file", kFirstFile + step.taken.sound_files)),
        first_waveform_(content::NextRow(step.job, "vorling_nakigoe_data", kFirstWaveform + step.taken.cries)) {}

  void TakeFromFile(std::size_t place, const std::string& file) {
    const AddedRow& row = (*step_.job.rows)[place];
    std::string error;
    // The pointer leads into made_ and may dangle once another cry is added, so it is used at
    // once.
    if (MadeCry* const made = FromFile(row, file, error)) return Use(*made, place);
    step_.Warn(row, "cry", error);
  }

  // The species may have a new cry itself, so that must have been stored.
  void TakeFromSpecies(std::size_t place, const std::string& species) {
    AddedRow& row = (*step_.job.rows)[place];
    // Copies all three fields together, so both species share the same table rows and the archive
    // doesn't grow.
    if (step_.CopyFromSpecies(row, species, {kSound, kWaveform, kSoundAgain})) return;
    step_.Warn(row, "cry",
               Fmt(Tr("\"%s\" is not a species the game has (or another one that a mod adds) and not a .wav file "
                      "of the mod; the species keeps the cry of the one it copies."),
                   species.c_str()));
  }

  // Species get their cries only once all of them are stored.
  void Finish() {
    if (made_.empty()) return;
    const content::GameTable sounds(step_.job, "snd_data");
    const std::optional<base::Bytes> usual_sound = content::FindRow(step_.job, sounds, kUsualSound);
    // This row is the fallback for every new sound, so without it all cries are given up before
    // the archive or any species is touched.
    if (!usual_sound || usual_sound->size() != kSoundSize) {
      return content::SayProblem(step_.job, Tr("Cries of added species: the game's sound table could not be found on "
                                               "this disc; the species keep the cry of the one they copy."));
    }
    CryArchive archive;
    if (!archive.Add(step_.job, made_)) {
      return content::SayProblem(step_.job,
                                 Tr("Cries of added species: the game's cry archive could not be made longer (an "
                                    "unknown layout?); the species keep the cry of the one they copy."));
    }
    std::string mods;
    for (std::uint32_t i = 0; i < made_.size(); ++i) {
      const std::optional<base::Bytes> like = content::FindRow(step_.job, sounds, made_[i].like_sound);
      // Falls back to the usual sound when the row to copy is missing or has another size.
      base::Bytes sound = like && like->size() == kSoundSize ? *like : *usual_sound;
      // The new sound keeps the settings of the copied row, such as they are, but plays the new
      // file.
      sounds.Set(sound, "file", first_file_ + i);
      AddRows(i, archive.id(), std::move(sound));
      for (const std::size_t place : made_[i].species) Point((*step_.job.rows)[place], i, mods);
    }
    // Comes last, since Take() empties the archive that id() reads from, and `mods` is complete
    // only after the loop.
    content::WriteDiscFile(step_.job, kCryArchive, archive.Take(), mods);
  }

private:
  // Species that name the same file share its cry. Null, with a reason, when it can't be used.
  MadeCry* FromFile(const AddedRow& row, const std::string& name, std::string& error) {
    const std::optional<std::filesystem::path> file = content::FindModFile(step_.job, row.mod, name);
    if (!file) {
      error = Fmt(Tr("there is no file %s in the mod; the species keeps the cry of the one it copies."), name.c_str());
      return nullptr;
    }
    // Results are remembered by path, refusals included, so a file named by several species is
    // converted once and each of them gets the same reason.
    if (const auto made = by_file_.find(*file); made != by_file_.end()) return &made_[made->second];
    if (refused_.Has(*file, error)) return nullptr;
    MadeCry* const made = Make(row, *file, name, error);
    if (made == nullptr) refused_.Add(*file, error);
    return made;
  }

  MadeCry* Make(const AddedRow& row, const std::filesystem::path& file, const std::string& name, std::string& error) {
    const std::optional<base::Bytes> wav = content::ReadModFile(file);
    std::string reason = Tr("unreadable");
    Cry cry;
    if (!wav || !MakeCry(*wav, cry, reason)) {
      error = Fmt(Tr("%s can't be used (%s); the species keeps the cry of the one it copies."), name.c_str(),
                  reason.c_str());
      return nullptr;
    }
    if (cry.cut) {
      content::SayNote(step_.job,
                       Fmt(Tr("The cry %s of the mod \"%s\" is longer than the game's cries can be; it is cut "
                              "at %f seconds."),
                           name.c_str(), row.mod.c_str(), cry.seconds));
    }
    const auto number = static_cast<std::uint32_t>(made_.size());
    // Counts the rows taken earlier too, as first_waveform_ lies behind them. The check comes
    // before the cry is stored, so a refused one leaves no gap in the numbers.
    if (first_waveform_ + number >= kFirstWaveform + kMostNew) {
      error = Tr("the game's cry tables are full.");
      return nullptr;
    }
    std::fprintf(stderr, "[mods] cry: %s -> %.2f s, snd_data row %u, waveform row %u\n", name.c_str(), cry.seconds,
                 first_sound_ + number, first_waveform_ + number);
    // Stores the place and not a pointer, because made_ moves its elements as it grows.
    by_file_[file] = number;
    return &made_.emplace_back(MadeCry{.cry = std::move(cry)});
  }

  void Use(MadeCry& made, std::size_t place) {
    // Still the sound of the species that this one copies, because Point() overwrites the field
    // only in Finish().
    const std::uint32_t old_sound = step_.species_table().Get((*step_.job.rows)[place].bytes, kSound);
    // A row of the game itself can serve as the model, but from 1507 on the sound was added. So
    // 1200 stays 1200, while 1510 becomes 1268. If several species share the cry, the last one
    // decides.
    made.like_sound = old_sound < kFirstSound ? old_sound : kUsualSound;
    made.species.push_back(place);
  }

  // Adds the three rows of one cry. The sound row names the file row, which in turn names the
  // archive and the two entries in it; the waveform row stands by itself. The rows are made out to
  // the first species that uses the cry.
  void AddRows(std::uint32_t i, std::uint32_t archive_id, base::Bytes sound) {
    const MadeCry& made = made_[i];
    const AddedRow& species = (*step_.job.rows)[made.species.front()];
    const auto add = [&](const char* table, std::uint32_t number, const char* what, base::Bytes bytes) -> AddedRow& {
      return step_.added.emplace_back(
          content::RowFor(species, table, number, what + std::to_string(i + 1), std::move(bytes)));
    };
    add("snd_file", first_file_ + i, "cry file ",
        base::BigEndianWriter().U32(archive_id).U32(made.entries.first).U32(made.entries.second).Take());
    add("snd_data", first_sound_ + i, "cry ", std::move(sound)).copy_of = made.like_sound;
    add("vorling_nakigoe_data", first_waveform_ + i, "cry waveform ", made.cry.waveform);
  }

  // Each number is the first new row plus the cry's place in made_, just as in AddRows(), so the
  // two must be changed together.
  void Point(AddedRow& row, std::uint32_t i, std::string& mods) const {
    const content::GameTable& species = step_.species_table();
    species.Set(row.bytes, kSound, first_sound_ + i);
    species.Set(row.bytes, kWaveform, first_waveform_ + i);
    species.Set(row.bytes, kSoundAgain, first_sound_ + i);
    content::AddIds(mods, row.mod);
  }

  Step& step_;
  const std::uint32_t first_sound_;
  const std::uint32_t first_file_;
  const std::uint32_t first_waveform_;
  std::vector<MadeCry> made_;
  std::map<std::filesystem::path, std::uint32_t> by_file_; // places in `made_`
  content::RefusedFiles refused_;
};

} // namespace

// Works in three steps: cries from .wav files are collected, Finish() stores them, and then
// species that name another species copy its fields. In any other order they could copy a cry that
// is about to be replaced.
void AddCries(Step& step) {
  Cries cries(step);
  std::vector<std::pair<std::size_t, std::string>> of_species;
  for (const std::size_t place : step.SpeciesWith("cry")) {
    // Stopping here leaves the archive and the species as they were, since nothing is written
    // before Finish().
    if (step.job.IsStopped()) return;
    const std::string& cry = *FindSetting((*step.job.rows)[place], "cry");
    // The ending decides between file and species, in upper or lower case, so "Roar.WAV" is a
    // file.
    if (base::AsciiLower(cry).ends_with(".wav")) {
      cries.TakeFromFile(place, cry);
    } else {
      of_species.emplace_back(place, cry);
    }
  }
  cries.Finish();
  for (const auto& [place, species] : of_species) cries.TakeFromSpecies(place, species);
}

} // namespace zorv::species

/*
 * Gives species that mods add their faces, from a picture of the mod or from another species.
 * BuildFaces saves the rows that have a "face" setting, then lets a FaceBuilder write two face
 * rows, normal and shiny, into each. A picture becomes one texture and two new rows of the face
 * table, which the builder holds back. Finish writes the textures into the archive and only then
 * adds the rows. If that fails, BuildFaces puts the saved species rows back.
 */
#include "games/zorv/content/faces.h"

#include "base/text.h"
#include "engine/formats/fsys_entry.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/tables.h"

#include <algorithm>
#include <cstdio>

namespace zorv::faces {
namespace {

using base::Fmt;
using content::AddedRow;
using content::GameTable;
using content::RowsJob;
using engine::i18n::Tr;
using engine::memcard::thumbnail::Picture;
using engine::mods::DataField;

constexpr const char* kFaceArchive = "zibb_face.fsys";
constexpr const char* kFaceTable = "zibb_face";
constexpr const char* kSetting = "face";
constexpr std::uint8_t kNormal = 0x40, kShiny = 0xC0;          // the first byte of a face's row
constexpr std::uint32_t kNormalModel = 133, kShinyModel = 519; // the rows that new ones are like
constexpr std::uint32_t kSmallest = 8, kLargest = 4096;        // pixels of a picture's side
constexpr std::uint32_t kLastEntryId = 0xFFFF;

// Added to the table's length when the first new row is chosen, so it has to be set before
// BuildFaces runs.
unsigned sFaceRowsTaken = 0;

// The rows of a species' two faces.
struct Faces {
  std::uint32_t normal = 0;
  std::uint32_t shiny = 0;
};

// Finds the field in which the row of a species names its faces. Nothing when the disc has no such field.
std::optional<DataField> FindField(const GameTable& species) {
  if (!species) return std::nullopt;
  for (const DataField& field : species.description().fields) {
    // Put writes two numbers of 16 bits, so a field of another shape is not accepted.
    if (field.name == "cgData.spriteId" && field.count >= 2 && field.width == 2) return field;
  }
  return std::nullopt;
}

// The game's face archive, as far as new textures need it.
struct FaceArchive {
  base::Bytes content;
  base::Bytes model; // a texture of the game
  std::uint32_t model_index = 0;
  std::uint16_t model_type = 0; // the lower half of the entry's identifier
  std::uint32_t highest_id = 0;
};

// Takes from the archive what new entries are modelled on: a texture, its type and the highest
// identifier in use. Returns nothing if the archive can't be opened or the model is shorter than a
// texture.
std::optional<FaceArchive> ReadFaceArchive(const RowsJob& job) {
  std::optional<base::Bytes> content = content::ReadDiscFile(job, kFaceArchive);
  FsysArchive archive;
  if (!content || !Fsys_Open(content->data(), content->size(), &archive)) return std::nullopt;
  FaceArchive faces;
  // If there is no entry of this name the index is -1, and the first entry serves as the model
  // instead.
  faces.model_index = static_cast<std::uint32_t>(std::max(Fsys_Find(&archive, "face133"), 0));
  faces.model = engine::formats::ReadFsysEntry(archive, faces.model_index).value_or(base::Bytes());
  if (faces.model.size() < kTextureSize) return std::nullopt;
  const base::BigEndian in(*content);
  // The table holds a 4-byte offset for each entry, so that of entry 3 is at table + 12. The entry
  // begins with its identifier, whose lower 16 bits are 2 bytes further on.
  faces.model_type = in.U16(std::uint64_t{in.U32(archive.table + 4 * std::uint64_t{faces.model_index})} + 2);
  FsysEntryInfo entry;
  for (std::uint32_t i = 0; i < archive.count; ++i) {
    // New textures are numbered upwards from the highest identifier, so they can't clash with one
    // that was read here.
    if (Fsys_Entry(&archive, i, &entry)) faces.highest_id = std::max<std::uint32_t>(faces.highest_id, entry.id);
  }
  faces.content = std::move(*content);
  return faces;
}

class FaceBuilder {
public:
  FaceBuilder(RowsJob& job, const DataField& field, std::uint32_t next_row)
      : job_(job), species_(job, "species", "vorling_data"), field_(field), next_row_(next_row) {}

  // Returns the species' places in the job's rows.
  std::vector<std::size_t> Species() const {
    // A species that takes its face from another added one has to come after it, because
    // FromSpecies copies the numbers that the other has at that moment.
    return species_.BehindThoseTheyName({&kSetting, 1}, content::Match::kLast);
  }

  // On failure the row is left as it is, so the species keeps the face it came with.
  void Give(AddedRow& row) {
    const std::string face = row.settings.at(kSetting);
    std::string error;
    const bool is_picture = base::AsciiLower(face).ends_with(".png");
    const std::optional<Faces> faces = is_picture ? FromPicture(row, face, error) : FromSpecies(row, face, error);
    if (faces) return Put(row, *faces);
    content::SayProblem(
        job_, Fmt(Tr("The mod \"%s\", the face of \"%s\" (%s)"), row.mod.c_str(), row.name.c_str(), row.where.c_str()) +
                  error);
  }

  // Puts the new textures into the archive. False when it can't take them.
  bool Finish() {
    // Species that only took over the face of another one need no change to the archive.
    if (textures_.empty()) return true;
    // All names are made before the additions point to them: a vector that grows moves its
    // strings, and the pointers would no longer be valid.
    std::vector<std::string> names;
    for (std::size_t i = 1; i <= textures_.size(); ++i) names.push_back("modface" + std::to_string(i));
    std::vector<FsysAddition> additions;
    for (std::size_t i = 0; i < textures_.size(); ++i) {
      // Has to give the same identifier that FromPicture wrote into the rows. With 500 as the
      // highest, the first texture gets 501 in both places.
      additions.push_back({static_cast<std::uint16_t>(archive_->highest_id + 1 + i), names[i].c_str(),
                           textures_[i].data(), static_cast<std::uint32_t>(textures_[i].size()),
                           archive_->model_index});
    }
    std::optional<base::Bytes> content = content::AddEntries(archive_->content, additions);
    if (!content) return false;
    content::WriteDiscFile(job_, kFaceArchive, std::move(*content), mods_);
    // The rows join the job only after the archive has taken the textures, so none can name a
    // texture that isn't there.
    std::ranges::move(new_rows_, std::back_inserter(*job_.rows));
    return true;
  }

private:
  void Put(AddedRow& row, const Faces& faces) {
    // Element 0 is the normal face and element 1 the shiny one, in the order in which FromSpecies
    // reads them.
    engine::mods::WriteDataField(row.bytes, field_, 0, faces.normal & 0xFFFF);
    engine::mods::WriteDataField(row.bytes, field_, 1, faces.shiny & 0xFFFF);
  }

  std::optional<Faces> FromSpecies(const AddedRow& row, const std::string& name, std::string& error) {
    const std::optional<base::Bytes> like = species_.Find(name, row, content::Match::kLast);
    // The row must reach to the end of the second number, or reading it would run past the bytes.
    if (like && like->size() >= field_.ElementOffset(1) + field_.width) {
      return Faces{engine::mods::ReadDataField(*like, field_, 0), engine::mods::ReadDataField(*like, field_, 1)};
    }
    error = Fmt(Tr(": \"%s\" is not a species the game has (or another one that a mod adds) and not a .png "
                   "picture of the mod; the species keeps the face of the one it copies."),
                name.c_str());
    return std::nullopt;
  }

  // Species with the same picture share their faces.
  std::optional<Faces> FromPicture(const AddedRow& row, const std::string& name, std::string& error) {
    const std::optional<std::filesystem::path> file = content::FindModFile(job_, row.mod, name);
    if (!file) {
      error = Fmt(Tr(": there is no picture %s in the mod; the species keeps the face of the one it copies."),
                  name.c_str());
      return std::nullopt;
    }
    const auto made = made_.find(*file);
    // The same file again gives the same two rows, without another texture.
    if (made != made_.end()) return made->second;
    // A file that was refused before is not read and decoded once more.
    if (refused_.Has(*file, error)) return std::nullopt;
    const std::optional<Picture> picture = ReadPicture(*file, name, error);
    if (!picture || !HasRoom(error)) return refused_.Add(*file, error);

    // Has to come before the identifier is worked out, which counts this texture too.
    textures_.push_back(TextureFromPicture(archive_->model, *picture));
    content::AddIds(mods_, row.mod);
    const auto entry_id = static_cast<std::uint32_t>(archive_->highest_id + textures_.size());
    // Both rows show the same texture and differ in their first byte and in the row they copy. If
    // the next free row is 600, the faces get 600 and 601 and the next picture starts at 602.
    const Faces faces = {next_row_, next_row_ + 1};
    next_row_ += 2;
    AddRow(row, faces.normal, "", kNormal, kNormalModel, entry_id);
    AddRow(row, faces.shiny, " (shiny)", kShiny, kShinyModel, entry_id);
    std::fprintf(stderr, "[mods] face: %s -> zibb_face rows %u and %u, texture entry id %u (modface%zu)\n",
                 name.c_str(), faces.normal, faces.shiny, entry_id, textures_.size());
    return made_[*file] = faces;
  }

  static std::optional<Picture> ReadPicture(const std::filesystem::path& file, const std::string& name,
                                            std::string& error) {
    const base::Bytes png = content::ReadModFile(file).value_or(base::Bytes());
    Picture picture;
    // Stands for the case in which there are no bytes and DecodePng is not called.
    std::string reason = Tr("empty file");
    if (png.empty() || !DecodePng(png, picture, reason, true)) {
      error = Fmt(Tr(": %s is not a PNG the port reads (%s); use an 8-bit RGB or RGBA PNG that is not interlaced. The "
                     "species keeps the face of the one it copies."),
                  name.c_str(), reason.c_str());
      return std::nullopt;
    }
    // Checking the shorter side against the minimum and the longer against the maximum covers both
    // sides.
    const auto [low, high] = std::minmax(picture.width, picture.height);
    if (low >= kSmallest && high <= kLargest) return picture;
    error = Fmt(Tr(": %s must be between 8 and 4096 pixels each way; the species keeps the face of the one it copies."),
                name.c_str());
    return std::nullopt;
  }

  // Reads the archive for the first picture, then makes sure that one more identifier fits. Must
  // be called before textures_ grows.
  bool HasRoom(std::string& error) {
    if (!archive_) archive_ = ReadFaceArchive(job_);
    if (!archive_) {
      error = Tr(": the game's face archive (zibb_face.fsys) could not be read or has an unknown layout; the species "
                 "keeps the face of the one it copies.");
      return false;
    }
    // The new identifier will be one above this sum, so it is at most 0xFFFF and fits in 16 bits.
    if (archive_->highest_id + textures_.size() < kLastEntryId) return true;
    error = Tr(": no resource number left in zibb_face.fsys.");
    return false;
  }

  void AddRow(const AddedRow& species, std::uint32_t number, const char* suffix, std::uint8_t kind,
              std::uint32_t copy_of, std::uint32_t entry_id) {
    base::BigEndianWriter bytes;
    // The row's 8 bytes: the kind, three zeros, then the texture's identifier in two halves, its
    // number above and the type of the model below.
    bytes.U8(kind).Zeros(3).U16(static_cast<std::uint16_t>(entry_id)).U16(archive_->model_type);
    AddedRow row = content::RowFor(species, kFaceTable, number, "face of " + species.name + suffix, bytes.Take());
    row.copy_of = copy_of;
    new_rows_.push_back(std::move(row));
  }

  RowsJob& job_;
  const content::NamedRows species_;
  // A reference, so the field in BuildFaces has to outlive the builder.
  const DataField& field_;
  std::uint32_t next_row_;
  std::optional<FaceArchive> archive_; // read for the first picture
  std::vector<base::Bytes> textures_;
  std::vector<AddedRow> new_rows_;
  // Faces by file, so that species can share them.
  std::map<std::filesystem::path, Faces> made_;
  content::RefusedFiles refused_;
  std::string mods_;
};

} // namespace

void SetFaceRowsTaken(unsigned rows) { sFaceRowsTaken = rows; }

void BuildFaces(RowsJob& job) {
  // Kept whole, because Finish can fail after the rows have been changed.
  std::map<std::size_t, base::Bytes> originals; // the rows of the species that want a face, by their places
  for (std::size_t i = 0; i < job.rows->size(); ++i) {
    const AddedRow& row = (*job.rows)[i];
    if (row.table == "vorling_data" && row.settings.contains(kSetting)) originals[i] = row.bytes;
  }
  if (originals.empty()) return;

  const GameTable species(job, "vorling_data");
  const GameTable faces(job, kFaceTable);
  const std::optional<DataField> field = FindField(species);
  // Without the field there is nowhere to write the numbers, and without the table no row to add.
  if (!field || !faces) {
    return content::SayProblem(job, Tr("Faces of added species: the game's face table could not be found on this "
                                       "disc; the species keep the face of the one they copy."));
  }
  FaceBuilder builder(job, *field, content::NextRow(job, kFaceTable, faces.count() + sFaceRowsTaken));
  for (const std::size_t place : builder.Species()) {
    // After a stop the remaining species keep their rows, but Finish still runs for those already
    // done.
    if (!job.IsStopped()) builder.Give((*job.rows)[place]);
  }
  if (builder.Finish()) return;
  // Every species with a "face" setting is put back, also one that copied another species, since
  // that one may have had the number of a row that was never added.
  for (auto& [place, original] : originals) (*job.rows)[place].bytes = std::move(original);
  content::SayProblem(job, Tr("Faces of added species: zibb_face.fsys could not be made longer (an unknown layout?); "
                              "the species keep the face of the one they copy."));
}

} // namespace zorv::faces

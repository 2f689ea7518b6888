// Models of added species.
#include "base/c_buffer.h"
#include "base/text.h"
#include "engine/formats/fsys_write.h"
#include "engine/formats/lzss.h"
#include "engine/i18n/i18n.h"
#include "games/zorv/content/species_step.h"

#include <cstdio>

namespace zorv::species {
namespace {

using base::Fmt;
using engine::i18n::Tr;

constexpr const char* kModel = "pkxDataId"; // a field of a species
constexpr std::uint32_t kFirstModel = 419;
constexpr std::uint32_t kModelEntry = 0x11E00; // the identifier of a model in its archive
constexpr std::uint32_t kModelType = 15;
constexpr std::size_t kSmallestModel = 340;
constexpr std::size_t kLargestModel = 614400;

// Turns a name into one that an entry of an archive can have.
std::string PlainName(const std::string& name) {
  constexpr std::size_t kLongest = 24;
  std::string plain = base::AsciiLower(name.substr(0, kLongest));
  for (char& c : plain) {
    if (!(c >= 'a' && c <= 'z') && !(c >= '0' && c <= '9')) c = '_';
  }
  return plain.empty() ? "x" : plain;
}

std::string TooLarge(std::size_t size) {
  return Fmt(Tr("it is %zu bytes; the game's model memory holds at most %zu"), size, kLargestModel);
}

// Returns the unpacked model. Nothing, with a reason, when the game couldn't use it.
std::optional<base::Bytes> Unpack(const base::Bytes& file, std::string& error) {
  const std::uint32_t unpacked_size = base::BigEndian(file).U32(4);
  if (unpacked_size > kLargestModel) {
    error = TooLarge(unpacked_size);
    return std::nullopt;
  }
  std::uint32_t size = 0;
  std::uint8_t* const unpacked = Lzss_Unpack(file.data(), file.size(), &size);
  std::optional<base::Bytes> content = base::TakeBytes(unpacked, size);
  if (!content) error = Tr("it is packed (LZSS) but the packing is damaged");
  return content;
}

// The model, unpacked if it was packed. Nothing, with a reason, when the game couldn't use it.
std::optional<base::Bytes> CheckModel(base::Bytes file, std::string& error) {
  if (base::BigEndian(file).Text(0, 4) == "LZSS") {
    std::optional<base::Bytes> content = Unpack(file, error);
    if (!content) return std::nullopt;
    file = std::move(*content);
  }
  const base::BigEndian model(file);
  if (file.size() < kSmallestModel) {
    error = Tr("it is far too small to be a model");
  } else if (file.size() > kLargestModel) {
    error = TooLarge(file.size());
  } else if (model.U32(0) == 0 || model.U16(26) != 12) {
    error = Tr("it is not a Vorling model file (.pkx as the game stores them; the header says no model)");
  } else {
    return file;
  }
  return std::nullopt;
}

class Models {
public:
  explicit Models(Step& step)
      : step_(step), archives_(content::Archives::Read(step.job)),
        next_model_(content::NextRow(step.job, "vorling_pkx_data", kFirstModel + step.taken.models)) {}

  void Give(AddedRow& row, const std::string& model) {
    std::string error;
    if (!base::AsciiLower(model).ends_with(".pkx")) {
      if (step_.CopyFromSpecies(row, model, {kModel})) return;
      error = Fmt(Tr("\"%s\" is not a species the game has (or another one that a mod adds) and not a .pkx file "
                     "of the mod; the species keeps the model of the one it copies."),
                  model.c_str());
    } else if (const std::optional<std::uint32_t> number = FromFile(row, model, error)) {
      step_.species_table().Set(row.bytes, kModel, *number);
      return;
    }
    step_.Warn(row, "model", error);
  }

  void Finish() const {
    if (archives_) archives_->Write(step_.job, mods_);
  }

private:
  // Species that name the same file share its model.
  std::optional<std::uint32_t> FromFile(const AddedRow& row, const std::string& name, std::string& error) {
    const auto fail = [&](const std::string& why) {
      error = why;
      return std::nullopt;
    };
    if (!archives_) {
      return fail(Tr("the game's archive list (Jnfsys.toc) could not be read; the species keeps the model of the one "
                     "it copies."));
    }
    const std::optional<std::filesystem::path> file = content::FindModFile(step_.job, row.mod, name);
    if (!file) {
      return fail(
          Fmt(Tr("there is no file %s in the mod; the species keeps the model of the one it copies."), name.c_str()));
    }
    if (const auto made = made_.find(*file); made != made_.end()) return made->second;
    if (refused_.Has(*file, error)) return std::nullopt;
    std::optional<base::Bytes> content = Read(*file, name, error);
    if (!content) return refused_.Add(*file, error);
    if (next_model_ >= kFirstModel + kMostNew) {
      error = Fmt(Tr("the game's model table is full (%u new models)."), kMostNew);
      return refused_.Add(*file, error);
    }
    return made_[*file] = Make(row, name, std::move(*content));
  }

  static std::optional<base::Bytes> Read(const std::filesystem::path& file, const std::string& name,
                                         std::string& error) {
    std::optional<base::Bytes> content = content::ReadModFile(file);
    if (!content) {
      error = Fmt(Tr("%s could not be read; the species keeps the model of the one it copies."), name.c_str());
      return std::nullopt;
    }
    std::string reason;
    content = CheckModel(std::move(*content), reason);
    if (!content) {
      error = Fmt(Tr("%s: %s; the species keeps the model of the one it copies."), name.c_str(), reason.c_str());
    }
    return content;
  }

  // Stores the model in an archive of its own, and returns the model's number.
  std::uint32_t Make(const AddedRow& row, const std::string& file, base::Bytes content) {
    const std::uint32_t id = archives_->NextId();
    const std::string archive = "pkx_m" + std::to_string(id);
    const engine::formats::FsysMember member = {
        .id = kModelEntry, .type = kModelType, .name = PlainName(row.name), .stored = std::move(content)};
    content::WriteDiscFile(step_.job, archive + ".fsys", engine::formats::MakeFsys(id, {&member, 1}), row.mod);
    archives_->Add(archive);
    content::AddIds(mods_, row.mod);

    const std::uint32_t number = next_model_++;
    step_.added.push_back(content::RowFor(row, "vorling_pkx_data", number, "model of " + row.name,
                                          base::BigEndianWriter().U32(id).U32(kModelEntry).Take()));
    std::fprintf(stderr, "[mods] model: %s -> archive %s.fsys (group %u), model number %u\n", file.c_str(),
                 archive.c_str(), id, number);
    return number;
  }

  Step& step_;
  std::optional<content::Archives> archives_;
  std::uint32_t next_model_;
  std::map<std::filesystem::path, std::uint32_t> made_;
  content::RefusedFiles refused_;
  std::string mods_;
};

} // namespace

void AddModels(Step& step) {
  Models models(step);
  for (const std::size_t place : step.SpeciesWith("model")) {
    AddedRow& row = (*step.job.rows)[place];
    models.Give(row, *FindSetting(row, "model"));
  }
  models.Finish();
}

} // namespace zorv::species

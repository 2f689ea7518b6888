#include "engine/modupdate/disc_copies.h"

#include "base/c_buffer.h"
#include "base/text.h"
#include "engine/mods/loader.h"

namespace engine::modcheck {
namespace {

constexpr std::string_view kWholeFiles = "files/", kArchives = "fsys/";

bool HoldsCopy(const base::Bytes& archive_bytes, const std::string& entry_name, const base::Bytes& content) {
  FsysArchive archive;
  std::uint32_t number = 0;
  std::string no_such_entry;
  if (!Fsys_Open(archive_bytes.data(), archive_bytes.size(), &archive) ||
      !mods::ResolveEntry(archive, "", entry_name, number, no_such_entry)) {
    return false;
  }
  std::uint32_t size = 0;
  std::uint8_t* const original = Fsys_Extract(&archive, number, &size);
  return base::TakeBytes(original, size) == content;
}

} // namespace

DiscCopies::DiscCopies(const mods::DiscView* disc) : disc_(disc != nullptr && disc->read ? disc : nullptr) {
  if (disc_ == nullptr) return;
  for (const std::string& name : disc_->files) names_[base::AsciiLower(name)] = name;
}

std::string DiscCopies::OriginalOf(const std::string& path, const base::Bytes& content) {
  if (disc_ == nullptr) return {};
  const std::string name = mods::StripGameFolder(path);
  const std::string lower = base::AsciiLower(name);
  if (lower.starts_with(kWholeFiles)) {
    const auto found = names_.find(lower.substr(kWholeFiles.size()));
    base::Bytes original;
    const bool same = found != names_.end() && disc_->read(found->second, original) && original == content;
    return same ? "the disc's " + found->second : "";
  }
  const std::size_t slash = lower.find('/', kArchives.size());
  if (!lower.starts_with(kArchives) || slash == lower.npos) return {};
  const auto found = names_.find(lower.substr(kArchives.size(), slash - kArchives.size()));
  const bool same = found != names_.end() && HoldsCopy(Archive(found->second), name.substr(slash + 1), content);
  return same ? "an entry of the disc's " + found->second : "";
}

const base::Bytes& DiscCopies::Archive(const std::string& disc_path) {
  const auto [archive, is_new] = archives_.try_emplace(disc_path);
  if (is_new && !disc_->read(disc_path, archive->second)) archive->second.clear();
  return archive->second;
}

} // namespace engine::modcheck

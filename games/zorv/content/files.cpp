#include "games/zorv/content/files.h"

#include "base/c_buffer.h"
#include "base/files.h"
#include "base/text.h"
#include "engine/mods/layout.h"

#include <algorithm>

namespace zorv::content {
namespace {

using engine::mods::Message;

void Say(const RowsJob& job, Message::Level level, const std::string& text) {
  if (job.say) job.say(level, text);
}

auto FindOutFile(auto& files, const std::string& name) {
  return std::ranges::find_if(files, [&](const auto& file) { return base::SameIgnoringCase(file.path, name); });
}

} // namespace

void SayNote(const RowsJob& job, const std::string& text) { Say(job, Message::Note, text); }
void SayWarning(const RowsJob& job, const std::string& text) { Say(job, Message::Warning, text); }
void SayProblem(const RowsJob& job, const std::string& text) { Say(job, Message::Problem, text); }

std::string DiscName(const RowsJob& job, const std::string& name) {
  for (const std::string& file : job.disc_files) {
    if (base::SameIgnoringCase(file, name)) return file;
  }
  return name;
}

std::optional<base::Bytes> ReadDiscFile(const RowsJob& job, const std::string& name) {
  const auto written = FindOutFile(job.out, name);
  if (written != job.out.end()) return written->bytes;
  base::Bytes content;
  if (!job.read_file || !job.read_file(DiscName(job, name), content)) return std::nullopt;
  return content;
}

void WriteDiscFile(RowsJob& job, const std::string& name, base::Bytes content, std::string_view mods) {
  auto written = FindOutFile(job.out, name);
  if (written == job.out.end()) written = job.out.insert(written, {.path = DiscName(job, name)});
  written->bytes = std::move(content);
  AddIds(written->mods, mods);
}

std::optional<std::filesystem::path> FindModFile(const RowsJob& job, const std::string& mod, const std::string& name) {
  const auto folder = job.mods.find(mod);
  std::filesystem::path path;
  if (folder == job.mods.end() || !engine::mods::ResolveLayoutFile(folder->second, job.game, name, path)) return {};
  return path;
}

std::optional<base::Bytes> RebuildArchive(base::ByteView archive,
                                          const std::map<std::uint32_t, base::Bytes>& contents) {
  std::vector<FsysReplacement> replacements;
  for (const auto& [entry, bytes] : contents) {
    replacements.push_back({entry, bytes.data(), static_cast<std::uint32_t>(bytes.size())});
  }
  std::size_t size = 0;
  std::uint8_t* const rebuilt =
      Fsys_Rebuild(archive.data(), archive.size(), replacements.data(), replacements.size(), &size);
  return base::TakeBytes(rebuilt, size);
}

std::optional<base::Bytes> AddEntries(base::ByteView archive, std::span<const FsysAddition> additions) {
  std::size_t size = 0;
  std::uint8_t* const longer =
      Fsys_RebuildAdded(archive.data(), archive.size(), additions.data(), additions.size(), &size);
  return base::TakeBytes(longer, size);
}

std::nullopt_t RefusedFiles::Add(const std::filesystem::path& file, const std::string& why) {
  reasons_[file] = why;
  return std::nullopt;
}

bool RefusedFiles::Has(const std::filesystem::path& file, std::string& why) const {
  const auto reason = reasons_.find(file);
  if (reason != reasons_.end()) why = reason->second;
  return reason != reasons_.end();
}

std::optional<base::Bytes> ReadModFile(const std::filesystem::path& path) {
  std::error_code error;
  return base::ReadFile(path, engine::mods::kLargestEntry, error);
}

} // namespace zorv::content

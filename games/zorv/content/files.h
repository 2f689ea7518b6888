// Disc files and mod files as the steps read and write them. Every step sees the disc as the mods and the steps before
// it have left it.
#pragma once

#include "engine/formats/fsys.h"
#include "engine/mods/load.h"

#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace zorv::content {

using engine::mods::AddIds;
using engine::mods::RowsJob;

void SayNote(const RowsJob& job, const std::string& text);
void SayWarning(const RowsJob& job, const std::string& text);
void SayProblem(const RowsJob& job, const std::string& text);

// Names of disc files mean the same in any letter case. This is the disc's own spelling, or else the name itself.
std::string DiscName(const RowsJob& job, const std::string& name);

std::optional<base::Bytes> ReadDiscFile(const RowsJob& job, const std::string& name);
void WriteDiscFile(RowsJob& job, const std::string& name, base::Bytes content, std::string_view mods);

// The file that a name in the mod stands for.
std::optional<std::filesystem::path> FindModFile(const RowsJob& job, const std::string& mod, const std::string& name);

// The archive with new contents for the entries of these numbers. Nothing when it can't be made.
std::optional<base::Bytes> RebuildArchive(base::ByteView archive, const std::map<std::uint32_t, base::Bytes>& contents);

// The archive with more entries. Nothing when it can't take them.
std::optional<base::Bytes> AddEntries(base::ByteView archive, std::span<const FsysAddition> additions);

// Files that turned out to be of no use, and why. Thousands of rows may name the same one, and it is read only once.
class RefusedFiles {
public:
  std::nullopt_t Add(const std::filesystem::path& file, const std::string& why);
  bool Has(const std::filesystem::path& file, std::string& why) const;

private:
  std::map<std::filesystem::path, std::string> reasons_;
};

// Returns nothing when the file can't be read.
std::optional<base::Bytes> ReadModFile(const std::filesystem::path& path);

} // namespace zorv::content

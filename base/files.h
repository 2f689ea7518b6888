// Reads whole files within a limit and replaces files so that the old or the new content is always there, whole.
#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

namespace base {

// The content of a regular file. Nothing, with `error` set, when it can't be read to its end or is longer than `limit`.
std::optional<Bytes> ReadFile(const std::filesystem::path& path, std::uint64_t limit, std::error_code& error);
std::optional<std::string> ReadTextFile(const std::filesystem::path& path, std::uint64_t limit, std::error_code& error);

// Flush what a player can't make again: it has to be on the disk before it takes the place of the old. Caches and the
// output of converters needn't wait for that.
enum class Flushed : bool { kNo, kYes };

// Writes a file beside the target and moves it over the target at `Commit`. Until then, and after any failure, the
// target is as it was, and the file beside it is removed. Anybody else who replaces the same file waits meanwhile, and
// fails after some seconds.
class FileReplacement {
public:
  // The temporary name is the target's with `suffix` added; an older file of that name is overwritten. The new file has
  // the old one's permissions. A link stays: the file that it leads to is the target.
  explicit FileReplacement(std::filesystem::path target, std::string_view suffix = ".tmp",
                           Flushed flushed = Flushed::kYes);
  ~FileReplacement();
  FileReplacement(const FileReplacement&) = delete;
  FileReplacement& operator=(const FileReplacement&) = delete;

  // After a failure the rest is skipped, so that only `Commit` has to be tested.
  void Write(ByteView bytes);
  void Write(std::string_view text);

  // Ends the writing and returns the first error of opening, writing, flushing or closing. `Commit` does this too:
  // call it before only to tell a failed write from a failed move.
  std::error_code Finish();

  // Finishes the file and moves it over the target. Returns the first error of all these steps.
  std::error_code Commit();

private:
  void GiveUp();
  void Fail(std::error_code error);

  std::filesystem::path target_;
  std::filesystem::path temporary_;
  Flushed flushed_;
  int file_ = -1; // locked while it is open
  bool finished_ = false;
  std::error_code error_;
};

std::error_code ReplaceFile(const std::filesystem::path& target, ByteView content, std::string_view suffix = ".tmp");
std::error_code ReplaceFile(const std::filesystem::path& target, std::string_view content,
                            std::string_view suffix = ".tmp");

// Replaces a file like `ReplaceFile`, but doesn't flush it.
std::error_code ReplaceFileUnflushed(const std::filesystem::path& target, ByteView content,
                                     std::string_view suffix = ".tmp");
std::error_code ReplaceFileUnflushed(const std::filesystem::path& target, std::string_view content,
                                     std::string_view suffix = ".tmp");

// Renames; fails with `std::errc::file_exists` when something already bears the new name.
std::error_code RenameToFreeName(const std::filesystem::path& from, const std::filesystem::path& to);

// Copies a file like `RenameToFreeName` renames one. The copy bears its name only once it is whole and on the disk.
std::error_code CopyToFreeName(const std::filesystem::path& from, const std::filesystem::path& to);

// A folder named by a user or an option, without the separators at its end.
std::filesystem::path WithoutTrailingSeparators(std::filesystem::path folder);

} // namespace base

#include "base/files.h"

#include "base/copy.h"
#include "base/flush.h"
#include "base/links.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <utility>

namespace base {
namespace {

constexpr std::size_t kBlock = 1 << 20;

std::error_code LastError() { return {errno, std::generic_category()}; }

class Descriptor {
public:
  explicit Descriptor(int file) : file_(file) {}
  ~Descriptor() {
    if (file_ >= 0) close(file_);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  operator int() const { return file_; }
  int Release() { return std::exchange(file_, -1); }

private:
  int file_;
};

// Some files report no size though they have content, so the end is where reading says it is.
template <typename Content>
std::optional<Content> ReadAll(const std::filesystem::path& path, std::uint64_t limit, std::error_code& error) {
  error.clear();
  const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat status {};
  if (file < 0 || fstat(file, &status) != 0) {
    error = LastError();
    return std::nullopt;
  }
  if (!S_ISREG(status.st_mode)) {
    error = std::make_error_code(S_ISDIR(status.st_mode) ? std::errc::is_a_directory : std::errc::invalid_argument);
    return std::nullopt;
  }
  const auto reported = static_cast<std::uint64_t>(status.st_size);
  Content content;
  std::size_t done = 0;
  for (;;) {
    if (reported > limit || done > limit) {
      error = std::make_error_code(std::errc::file_too_large);
      return std::nullopt;
    }
    if (done == content.size())
      content.resize(done < reported ? static_cast<std::size_t>(reported) + 1 : done + kBlock);
    const ssize_t count = read(file, content.data() + done, content.size() - done);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) {
      error = LastError();
      return std::nullopt;
    }
    if (count == 0) break;
    done += static_cast<std::size_t>(count);
  }
  content.resize(done);
  return content;
}

// Waits until no other writer has the file, then locks it. False, with `errno`, when another keeps it for too long.
bool Lock(int file) {
  constexpr int kLongestWait = 5000; // milliseconds
  for (int waited = 0; flock(file, LOCK_EX | LOCK_NB) != 0; ++waited) {
    if (errno != EWOULDBLOCK && errno != EINTR) return true; // this file system has no locks
    if (waited == kLongestWait) return false;
    usleep(1000);
  }
  return true;
}

// Tells whether the path still names the opened file: the writer before may have moved it away.
bool IsAt(const std::filesystem::path& path, const struct stat& opened) {
  struct stat named {};
  return lstat(path.c_str(), &named) == 0 && named.st_dev == opened.st_dev && named.st_ino == opened.st_ino;
}

// Makes way after `open` has failed. Removes a link, which would lead the content elsewhere, or a read-only file that a
// killed writer left. False, with `errno` as it was, when neither is in the way.
bool RemoveLeftover(const std::filesystem::path& path) {
  const int reason = errno;
  if (reason == ELOOP && unlink(path.c_str()) == 0) return true;
  if (reason == EACCES) {
    const Descriptor leftover(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
    struct stat status {};
    if (leftover >= 0 && Lock(leftover) && fstat(leftover, &status) == 0) {
      if (!IsAt(path, status) || unlink(path.c_str()) == 0) return true;
    }
  }
  errno = reason;
  return false;
}

// Opens an empty file that is this writer's alone until it is closed; others wait. -1, with `errno`, after a failure.
int OpenAlone(const std::filesystem::path& path) {
  for (;;) {
    Descriptor file(open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK, 0666));
    if (file < 0 && RemoveLeftover(path)) continue;
    struct stat status {};
    if (file < 0 || !Lock(file) || fstat(file, &status) != 0) return -1;
    if (!IsAt(path, status)) continue;
    if (status.st_size > 0 && ftruncate(file, 0) != 0) return -1; // a killed writer left a part
    return file.Release();
  }
}

ByteView BytesOf(std::string_view text) { return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}; }

} // namespace

std::optional<Bytes> ReadFile(const std::filesystem::path& path, std::uint64_t limit, std::error_code& error) {
  return ReadAll<Bytes>(path, limit, error);
}

std::optional<std::string> ReadTextFile(const std::filesystem::path& path, std::uint64_t limit,
                                        std::error_code& error) {
  return ReadAll<std::string>(path, limit, error);
}

FileReplacement::FileReplacement(std::filesystem::path target, std::string_view suffix, Flushed flushed)
    : target_(BehindLinks(std::move(target))), temporary_(target_), flushed_(flushed) {
  temporary_ += suffix;
  file_ = OpenAlone(temporary_);
  if (file_ < 0) {
    error_ = LastError();
    return;
  }
  // Whoever may read the old file may read the new one. Its owner can always replace it, and so may write to it.
  struct stat old {};
  if (stat(target_.c_str(), &old) == 0) fchmod(file_, (old.st_mode & 0777) | S_IWUSR);
}

FileReplacement::~FileReplacement() { GiveUp(); }

void FileReplacement::GiveUp() {
  if (file_ < 0) return;
  unlink(temporary_.c_str()); // remove it before the next writer gets the name
  close(std::exchange(file_, -1));
}

void FileReplacement::Fail(std::error_code error) {
  error_ = error;
  GiveUp();
}

void FileReplacement::Write(ByteView bytes) {
  while (file_ >= 0 && !bytes.empty()) {
    const ssize_t count = write(file_, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) return Fail(LastError());
    bytes = bytes.subspan(static_cast<std::size_t>(count));
  }
}

void FileReplacement::Write(std::string_view text) { Write(BytesOf(text)); }

std::error_code FileReplacement::Finish() {
  if (file_ < 0 || finished_) return error_;
  const std::error_code error = flushed_ == Flushed::kYes ? Flush(file_) : std::error_code{};
  // A full disk may show only at a close. Close a copy, for closing the file itself would let the next writer in.
  if (error) {
    Fail(error);
  } else if (close(dup(file_)) != 0) {
    Fail(LastError());
  }
  finished_ = true;
  return error_;
}

std::error_code FileReplacement::Commit() {
  if (Finish() || file_ < 0) return error_;
  if (std::rename(temporary_.c_str(), target_.c_str()) != 0) {
    Fail(LastError());
    return error_;
  }
  close(std::exchange(file_, -1));
  if (flushed_ == Flushed::kYes) FlushName(target_); // the file is replaced by now, so this is no failure to report
  return error_;
}

std::error_code ReplaceFile(const std::filesystem::path& target, ByteView content, std::string_view suffix) {
  FileReplacement file(target, suffix);
  file.Write(content);
  return file.Commit();
}

std::error_code ReplaceFile(const std::filesystem::path& target, std::string_view content, std::string_view suffix) {
  return ReplaceFile(target, BytesOf(content), suffix);
}

std::error_code ReplaceFileUnflushed(const std::filesystem::path& target, ByteView content, std::string_view suffix) {
  FileReplacement file(target, suffix, Flushed::kNo);
  file.Write(content);
  return file.Commit();
}

std::error_code ReplaceFileUnflushed(const std::filesystem::path& target, std::string_view content,
                                     std::string_view suffix) {
  return ReplaceFileUnflushed(target, BytesOf(content), suffix);
}

std::error_code RenameToFreeName(const std::filesystem::path& from, const std::filesystem::path& to) {
  constexpr unsigned kNoReplace = 1;
  if (syscall(SYS_renameat2, AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), kNoReplace) == 0) return {};
  if (errno != EINVAL && errno != ENOSYS) return LastError();
  // This file system lacks that operation, so look first and then rename.
  std::error_code error;
  if (std::filesystem::symlink_status(to, error).type() != std::filesystem::file_type::not_found) {
    return std::make_error_code(std::errc::file_exists);
  }
  return std::rename(from.c_str(), to.c_str()) == 0 ? std::error_code{} : LastError();
}

std::error_code CopyToFreeName(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code error;
  if (std::filesystem::exists(to, error)) return std::make_error_code(std::errc::file_exists);
  // Don't use "NAME.tmp": in a folder that is being copied it may be a file of its own. The next try replaces what a
  // killed one left.
  std::filesystem::path temporary = to;
  temporary += ".copy.tmp";
  const Descriptor alone(OpenAlone(temporary));
  if (alone < 0) return LastError();
  error = CopyFile(from, temporary, std::filesystem::copy_options::overwrite_existing);
  if (!error) error = Flush(temporary);
  if (!error) error = RenameToFreeName(temporary, to);
  if (error) {
    unlink(temporary.c_str());
  } else {
    FlushName(to);
  }
  return error;
}

std::filesystem::path WithoutTrailingSeparators(std::filesystem::path folder) {
  std::string text = folder.string();
  while (text.size() > 1 && text.back() == '/') text.pop_back();
  return text;
}

} // namespace base

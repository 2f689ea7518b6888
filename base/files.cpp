#include "base/files.h"

#include "base/flush.h"

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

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
    : target_(std::move(target)), temporary_(target_), flushed_(flushed) {
  temporary_ += suffix;
  file_ = open(temporary_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (file_ < 0) error_ = LastError();
}

FileReplacement::~FileReplacement() {
  if (file_ >= 0) close(file_);
  if (file_ >= 0 || written_) unlink(temporary_.c_str());
}

void FileReplacement::Fail(std::error_code error) {
  error_ = error;
  close(file_);
  file_ = -1;
  unlink(temporary_.c_str());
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
  if (file_ >= 0 && flushed_ == Flushed::kYes) {
    if (const std::error_code error = Flush(file_)) Fail(error);
  }
  if (file_ < 0) return error_;
  // A full disk may show only here.
  written_ = close(file_) == 0;
  file_ = -1;
  if (!written_) {
    error_ = LastError();
    unlink(temporary_.c_str());
  }
  return error_;
}

std::error_code FileReplacement::Commit() {
  if (Finish() || !written_) return error_;
  written_ = false;
  if (std::rename(temporary_.c_str(), target_.c_str()) != 0) {
    error_ = LastError();
    unlink(temporary_.c_str());
  } else if (flushed_ == Flushed::kYes) {
    FlushName(target_); // the file is replaced by now, so this is no failure to report
  }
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
  // A file system without that operation: the nearest that it offers.
  std::error_code error;
  if (std::filesystem::symlink_status(to, error).type() != std::filesystem::file_type::not_found) {
    return std::make_error_code(std::errc::file_exists);
  }
  return std::rename(from.c_str(), to.c_str()) == 0 ? std::error_code{} : LastError();
}

std::error_code CopyToFreeName(const std::filesystem::path& from, const std::filesystem::path& to) {
  std::error_code error;
  if (std::filesystem::exists(to, error)) return std::make_error_code(std::errc::file_exists);
  // "NAME.tmp" may be a file of its own in a folder that is being copied. The next try replaces what a killed one left.
  std::filesystem::path temporary = to;
  temporary += ".copy.tmp";
  std::filesystem::copy_file(from, temporary, std::filesystem::copy_options::overwrite_existing, error);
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

#include "engine/update/download.h"

#include "base/fail.h"
#include "base/files.h"
#include "base/new_process.h"
#include "base/private_folder.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "engine/update/internal.h"
#include "engine/update/signature.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <memory>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace engine::update {
namespace {

namespace fs = std::filesystem;
using base::Fail;
using detail::CantWrite;
using i18n::Tr;

constexpr std::string_view kFileScheme = "file://";
constexpr std::size_t kBlock = 65536;
// Checked before a piece is added, so up to 1999 + 512 = 2511 characters can be kept.
constexpr std::size_t kMostWords = 2000; // that are kept of what curl says
constexpr std::chrono::milliseconds kBetweenLooks{60};
// The first two are curl's own, and 127 is what is customary for a program that wasn't found.
constexpr int kCouldntWrite = 23, kFileTooLarge = 63, kNotFound = 127; // exit codes

bool TooLarge(std::string& error) { return Fail(error, Tr("the download is larger than expected")); }

// A file that isn't there needs no removing, so the error is dropped.
void Remove(const fs::path& path) {
  std::error_code unused;
  fs::remove(path, unused);
}

// Gives the path in a "file:///" address.
fs::path PathOf(std::string_view address) {
  const std::string_view text = address.substr(kFileScheme.size());
  std::string path;
  base::Bytes byte;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // A "%" without two hexadecimal digits behind it stays as it is. The loop's own step passes
    // the "%", the 2 below its digits.
    if (text[i] == '%' && i + 2 < text.size() && HexDecode(text.substr(i + 1, 2), byte)) {
      path += static_cast<char>(byte[0]);
      i += 2;
    } else {
      path += text[i];
    }
  }
  return path;
}

bool Copy(const fs::path& source, const fs::path& target, const FetchOptions& options, std::string& error) {
  const auto missing = [&] { return Fail(error, base::Fmt(Tr("the file isn't there: %s"), source.c_str())); };
  std::error_code problem;
  const std::uintmax_t total = fs::file_size(source, problem); // a folder has no size
  if (problem) return missing();
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> in(std::fopen(source.c_str(), "rbe"), std::fclose);
  if (!in) return missing();

  base::FileReplacement out(target, ".tmp", base::Flushed::kNo);
  std::vector<std::uint8_t> block(kBlock);
  std::uint64_t done = 0;
  while (const std::size_t count = std::fread(block.data(), 1, block.size(), in.get())) {
    done += count;
    // Counts what was really read, as the file may have grown since its size was taken. The block
    // that goes over the limit is no longer written.
    if (done > options.max_bytes) return TooLarge(error);
    out.Write(base::ByteView(block).first(count));
    if (options.progress && !options.progress(done, total)) return Fail(error, std::string(kStopped));
  }
  // fread() gives 0 at the end and after an error alike. Without this question half a file would
  // be committed as a whole one.
  if (std::ferror(in.get())) return missing();
  const std::error_code unwritten = out.Commit();
  return !unwritten || CantWrite(target, unwritten, error);
}

// Runs the program "curl", which downloads into a file.
class Curl {
public:
  Curl(const std::string& address, const fs::path& target, const FetchOptions& options);
  // Doesn't wait for the child. Download() therefore leaves only after HasEnded() was true or
  // Kill() was called.
  ~Curl() { close(words_from_); }
  Curl(const Curl&) = delete;
  Curl& operator=(const Curl&) = delete;

  // Ask this first: without a pipe the constructor returns before it starts anything, and
  // start_error() tells nothing.
  bool has_pipe() const { return words_from_ >= 0; }
  int start_error() const { return start_failure_.error; }
  // Call this once it has ended. Gives -1 when a signal ended it.
  int exit_code() const { return WIFEXITED(status_) ? WEXITSTATUS(status_) : -1; }

  // Reads curl's words each time, so that a full pipe can't hold it up. waitpid() gives 0 as long
  // as the child runs.
  bool HasEnded() {
    Listen();
    return waitpid(pid_, &status_, WNOHANG) != 0;
  }
  // Only for a child that HasEnded() hasn't reported as ended, since its number may belong to
  // another process after that. The waiting makes sure that nothing writes into the target any
  // more.
  void Kill() {
    kill(pid_, SIGKILL);
    waitpid(pid_, &status_, 0);
  }
  // Returns the first line of its complaints.
  std::string Complaint() {
    // curl may have complained between the last look and its end.
    Listen();
    return words_.substr(0, words_.find_first_of("\r\n"));
  }

private:
  void Listen();

  pid_t pid_ = 0;
  int words_from_ = -1;
  base::StartFailure start_failure_;
  int status_ = 0;
  std::string words_;
};

Curl::Curl(const std::string& address, const fs::path& target, const FetchOptions& options) {
  // The "=" allows these protocols and no others. The same goes for redirections, so https can't
  // lead on to http.
  const std::string protocols = options.https_only ? "=https" : "=http,https";
  // Whole seconds, at least one: 20000 gives 20, and 500 gives 1. They limit the connecting and
  // any time with less than a byte a second, but not the whole download.
  const std::string seconds = std::to_string(std::max(options.timeout_ms / 1000, 1));
  int pipe_ends[2];
  if (pipe2(pipe_ends, O_CLOEXEC) != 0) return;
  words_from_ = pipe_ends[0];
  // Otherwise Listen() would wait until curl says something, and progress would stand still.
  fcntl(words_from_, F_SETFL, O_NONBLOCK);
  // Stands in for curl's input and output. Only its complaints go into the pipe.
  const int nowhere = open("/dev/null", O_RDWR | O_CLOEXEC);
  // "--disable" counts only as the first word. Without "--globoff" an address may stand for many.
  pid_ = base::StartProcess({.words = {"curl",
                                       "--disable",
                                       "--globoff",
                                       "--silent",
                                       "--show-error",
                                       "--fail",
                                       "--location",
                                       "--proto",
                                       protocols,
                                       "--proto-redir",
                                       protocols,
                                       "--max-redirs",
                                       "5",
                                       "--noproxy",
                                       "127.0.0.1,localhost",
                                       "--connect-timeout",
                                       seconds,
                                       "--speed-limit",
                                       "1",
                                       "--speed-time",
                                       seconds,
                                       "--max-filesize",
                                       std::to_string(options.max_bytes),
                                       "-A",
                                       options.user_agent,
                                       "-o",
                                       target.string(),
                                       address},
                             .standard_files = {nowhere, nowhere, pipe_ends[1]},
                             .ends_with_starter = true},
                            start_failure_);
  close(nowhere);
  close(pipe_ends[1]);
}

void Curl::Listen() {
  char piece[512];
  // Goes on reading when enough words are kept and drops the rest, so that the pipe doesn't fill
  // up.
  const ssize_t count = read(words_from_, piece, sizeof piece);
  if (count > 0 && words_.size() < kMostWords) words_.append(piece, static_cast<std::size_t>(count));
}

// Gives 0 as long as curl hasn't created the file.
std::uint64_t SizeSoFar(const fs::path& file) {
  std::error_code error;
  const std::uintmax_t size = fs::file_size(file, error);
  return error ? 0 : size;
}

bool Download(const std::string& address, const fs::path& target, const FetchOptions& options, std::string& error) {
  const auto no_curl = [&] {
    return Fail(error, Tr("downloading needs the program \"curl\" (it comes with macOS; on Linux install it with your "
                          "package manager)"));
  };
  Curl curl(address, target, options);
  if (!curl.has_pipe()) return Fail(error, Tr("downloading isn't possible (no pipe)"));
  if (curl.start_error() == ENOENT) return no_curl();
  if (curl.start_error() != 0) return Fail(error, Tr("downloading isn't possible (couldn't start curl)"));
  while (true) {
    const bool ended = curl.HasEnded();
    // Comes after the question whether curl has ended. The last look so sees the finished file,
    // and one that grew too large at the very end is still refused.
    const std::uint64_t size = SizeSoFar(target);
    const bool too_large = size > options.max_bytes;
    // The total isn't known here, hence the 0. Once curl has ended, progress isn't asked again.
    const bool stopped = !ended && !too_large && options.progress && !options.progress(size, 0);
    if (!ended && (too_large || stopped)) curl.Kill();
    if (too_large) return TooLarge(error);
    if (stopped) return Fail(error, std::string(kStopped));
    if (ended) break;
    std::this_thread::sleep_for(kBetweenLooks);
  }
  if (curl.exit_code() == 0) return true;
  if (curl.exit_code() == kFileTooLarge) return TooLarge(error);
  if (curl.exit_code() == kNotFound) return no_curl();
  if (curl.exit_code() == kCouldntWrite) { // curl doesn't say why: another attempt finds out
    // The target's content is lost anyway. If this attempt succeeds, curl's own complaint is given
    // below.
    const std::error_code problem = base::ReplaceFileUnflushed(target, std::string(kBlock, '\0'));
    if (problem) return CantWrite(target, problem, error);
  }
  const std::string complaint = curl.Complaint();
  return Fail(error, complaint.empty() ? Tr("the download failed") : complaint);
}

bool Fetch(const std::string& address, const fs::path& target, const FetchOptions& options, std::string& error) {
  const bool is_https = address.starts_with("https://");
  if (options.https_only && !is_https) return Fail(error, Tr("only https:// addresses are used here"));
  if (address.starts_with("file:///")) return Copy(PathOf(address), target, options, error);
  if (is_https || address.starts_with("http://")) return Download(address, target, options, error);
  return Fail(error, Tr("the address isn't one this program downloads from"));
}

} // namespace

bool FetchToFile(const std::string& address, const fs::path& destination, const FetchOptions& options,
                 std::string& error) {
  std::error_code problem;
  fs::create_directories(destination.parent_path(), problem);
  fs::path unfinished = destination;
  unfinished += ".download";
  Remove(unfinished);
  // The old file goes before the download begins, so that after a failure nobody takes it for the
  // new one.
  Remove(destination);
  bool done = Fetch(address, unfinished, options, error);
  if (done) {
    // Both names are in one folder, so the destination appears complete or not at all.
    fs::rename(unfinished, destination, problem);
    if (problem) {
      done = Fail(error, base::Fmt(Tr("the download couldn't be saved: %s"), problem.message().c_str()));
    }
  }
  if (!done) Remove(unfinished);
  return done;
}

bool FetchToString(const std::string& address, const FetchOptions& options, std::string& out, std::string& error) {
  // After a failure the caller finds no old content here.
  out.clear();
  const base::PrivateFolder folder;
  if (folder.problem()) return CantWrite(folder.path(), folder.problem(), error);
  const fs::path file = folder.path() / "download";
  if (!Fetch(address, file, options, error)) return false;
  std::error_code problem;
  std::optional<std::string> content = base::ReadTextFile(file, options.max_bytes, problem);
  if (!content) return Fail(error, base::Fmt(Tr("the file isn't there: %s"), file.c_str()));
  out = std::move(*content);
  return true;
}

} // namespace engine::update

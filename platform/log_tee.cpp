#include "platform/log_tee.h"

#include "base/files.h"
#include "base/folders.h"
#include "base/text.h"
#include "platform/threads.h"
#include "platform/user_folder.h"
#include "platform/wide_path.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <mutex>
#include <poll.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr std::uint64_t kLongestLog = 256 << 20;
constexpr std::string_view kFull = "\n(log too long: nothing more is written to this file)\n";
constexpr auto kLongestFlush = std::chrono::seconds(1);

// A descriptor that was redirected: the program writes into a pipe, whose reader copies on. A zero byte in the pipe
// marks how far a flush has to wait; the reader takes it out.
struct Stream {
  int readFd = -1;
  std::atomic<int> fd = -1;     // 1 or 2; -1 when it isn't redirected
  std::atomic<int> origFd = -1; // a copy of the descriptor from before
  std::atomic<std::uint64_t> markersSent = 0;
  std::atomic<std::uint64_t> markersSeen = 0;
};

// These variables outlive the exit handlers: reader threads, exit and crash handlers use them until the process is
// gone.
constinit std::array<Stream, 2> sStreams;
constinit std::mutex sFileLock;
constinit std::atomic<int> sFile = -1;
constinit std::uint64_t sWritten = 0;
constinit std::atomic<const char*> sPath = "";
constinit std::mutex sStartLock;
constinit std::atomic<bool> sStarted = false;

void WriteFully(int fd, std::string_view text) {
  while (!text.empty()) {
    const ssize_t count = write(fd, text.data(), text.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return;
    text.remove_prefix(static_cast<std::size_t>(count));
  }
}

void AppendToLog(std::string_view text) {
  const std::lock_guard guard(sFileLock);
  if (sWritten >= kLongestLog) return;
  WriteFully(sFile, text);
  sWritten += text.size();
  if (sWritten >= kLongestLog) WriteFully(sFile, kFull);
}

void Pump(Stream& stream) {
  std::array<char, 1 << 16> buffer;
  for (;;) {
    const ssize_t count = read(stream.readFd, buffer.data(), buffer.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return;
    char* const end = buffer.data() + count;
    char* const text_end = std::remove(buffer.data(), end, '\0');
    const std::string_view text(buffer.data(), static_cast<std::size_t>(text_end - buffer.data()));
    if (!text.empty()) {
      WriteFully(stream.origFd, text);
      AppendToLog(text);
    }
    stream.markersSeen += static_cast<std::uint64_t>(end - text_end);
  }
}

// Redirects one output into a pipe. The pipe's other descriptors are closed on exec: if a child process had the reading
// end, the pipe would never break.
bool Redirect(int fd, Stream& stream) {
  int pipe_ends[2];
  if (pipe2(pipe_ends, O_CLOEXEC) != 0) return false;
  const int original = fcntl(fd, F_DUPFD_CLOEXEC, 3);
  stream.readFd = pipe_ends[0];
  stream.origFd = original;
  if (original >= 0 && dup2(pipe_ends[1], fd) >= 0) {
    close(pipe_ends[1]);
    stream.fd = fd;
    if (StartDetachedThread([&stream] { Pump(stream); })) return true;
    stream.fd = -1;
    dup2(original, fd);
  } else {
    close(pipe_ends[1]);
  }
  close(pipe_ends[0]);
  stream.origFd = -1;
  if (original >= 0) close(original);
  return false;
}

// Opens standard files that the program was started without: the next file to be opened would pass for its output.
void OpenMissingStandardFiles() {
  int file = STDIN_FILENO;
  while (file >= 0 && file <= STDERR_FILENO) file = open("/dev/null", O_RDWR);
  if (file >= 0) close(file);
}

bool IsSameFile(int a, int b) {
  struct stat first {};
  struct stat second {};
  return fstat(a, &first) == 0 && fstat(b, &second) == 0 && first.st_dev == second.st_dev &&
         first.st_ino == second.st_ino;
}

// Redirects output and error, into one pipe when both go to the same place, so that their lines keep their order.
bool RedirectOutputs() {
  if (!IsSameFile(STDOUT_FILENO, STDERR_FILENO)) {
    const bool output = Redirect(STDOUT_FILENO, sStreams[0]);
    return Redirect(STDERR_FILENO, sStreams[1]) && output;
  }
  if (!Redirect(STDOUT_FILENO, sStreams[0]) || dup2(STDOUT_FILENO, STDERR_FILENO) < 0) return false;
  sStreams[1].origFd = sStreams[0].origFd.load();
  return true;
}

void RemoveOldLogs(const fs::path& logs, const std::string& prefix, unsigned keep) {
  std::vector<fs::path> old; // these are in order of time, which follows the prefix in the name
  for (const fs::directory_entry& entry : base::ListFolder(logs)) {
    std::error_code ignored;
    const fs::path name = entry.path().filename();
    if (name.native().starts_with(prefix) && name.extension() == ".log" && entry.is_regular_file(ignored)) {
      old.push_back(entry.path());
    }
  }
  const std::size_t most = keep == 0 ? 0 : keep - 1;
  for (std::size_t i = 0; i + most < old.size(); ++i) {
    std::error_code ignored;
    fs::remove(old[i], ignored);
  }
}

// Puts a marker behind what is in the pipe by now, and returns its number. Returns 0 when there is no room for one in
// time.
std::uint64_t SendMarker(Stream& stream, Clock::time_point deadline) {
  const int fd = stream.fd;
  if (fd < 0) return 0;
  const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(deadline - Clock::now());
  pollfd room{.fd = fd, .events = POLLOUT, .revents = 0};
  if (poll(&room, 1, static_cast<int>(std::max(left, left.zero()).count())) != 1) return 0;

  // Count from the reader's number if it is ahead: the program may have written zero bytes of its own.
  std::uint64_t sent = stream.markersSent;
  std::uint64_t marker = 0;
  do {
    marker = std::max<std::uint64_t>(sent, stream.markersSeen) + 1;
  } while (!stream.markersSent.compare_exchange_weak(sent, marker));
  WriteFully(fd, std::string_view("\0", 1));
  return marker;
}

int OriginalOr(int fd, const Stream& stream) { return stream.origFd >= 0 ? stream.origFd.load() : fd; }

// Reads the last `length` bytes of a file, and tells whether there are more before them.
std::optional<std::string> ReadTail(const char* path, std::uint64_t length, bool& is_cut) {
  std::ifstream file(path, std::ios::binary | std::ios::ate);
  if (!file) return std::nullopt;
  const auto size = static_cast<std::uint64_t>(file.tellg());
  is_cut = size > length;
  std::string text(static_cast<std::size_t>(std::min(size, length)), '\0');
  file.seekg(static_cast<std::streamoff>(size - text.size()));
  file.read(text.data(), static_cast<std::streamsize>(text.size()));
  if (!file) return std::nullopt;
  return text;
}

} // namespace

bool PortLog_Start(const char* folder, const char* label, unsigned keep) {
  const std::lock_guard guard(sStartLock);
  if (sStarted) return true;

  OpenMissingStandardFiles();
  const fs::path logs = PortUser_Folder(folder) / "logs";
  const std::string prefix = std::string(label) + "_";
  std::error_code ignored;
  fs::create_directories(logs, ignored);
  RemoveOldLogs(logs, prefix, keep);

  const std::string time = base::LocalTime("%Y-%m-%d_%H-%M-%S");
  const fs::path path = logs / base::Fmt("%s%s_p%d.log", prefix.c_str(), time.c_str(), getpid());
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644);
  if (file < 0) {
    std::fprintf(stderr, "[log] could not create %s; this run has no log file\n", path.c_str());
    return false;
  }
  sFile = file;
  sPath = strdup(path.c_str());

  for (std::FILE* stream : {stdout, stderr}) {
    std::fflush(stream);
    std::setvbuf(stream, nullptr, _IONBF, 0);
  }
  if (!RedirectOutputs()) {
    std::fputs("[log] could not redirect the program's output; the log stays incomplete\n", stderr);
  }
  sStarted = true;
  std::atexit(PortLog_Flush);
  return true;
}

void PortLog_Flush() {
  if (!sStarted) return;
  const Clock::time_point deadline = Clock::now() + kLongestFlush;
  std::array<std::uint64_t, sStreams.size()> markers{};
  for (std::size_t i = 0; i < markers.size(); ++i) markers[i] = SendMarker(sStreams[i], deadline);
  for (std::size_t i = 0; i < markers.size(); ++i) {
    while (sStreams[i].markersSeen < markers[i] && Clock::now() < deadline) {
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }
  fsync(sFile);
}

const char* PortLog_Path() { return sPath; }

bool PortLog_CopyTail(const wchar_t* destination, std::uint64_t bytes) {
  if (!sStarted) return false;
  PortLog_Flush();
  bool is_cut = false;
  std::optional<std::string> text = ReadTail(sPath, bytes, is_cut);
  const fs::path target = PathFromWide(destination);
  if (!text || target.empty()) return false;
  if (is_cut) {
    text->erase(0, text->find('\n') + 1); // a single long line stays, because `npos` wraps to 0
    text->insert(0, base::Fmt("(the start of this log is left out: the whole log is %s)\n", PortLog_Path()));
  }
  return !base::ReplaceFile(target, *text);
}

int PortLog_OriginalOutput() { return OriginalOr(STDOUT_FILENO, sStreams[0]); }
int PortLog_OriginalError() { return OriginalOr(STDERR_FILENO, sStreams[1]); }

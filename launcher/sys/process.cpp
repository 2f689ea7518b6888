// Starts programs and watches them to their end.
#include "base/new_process.h"
#include "base/text.h"
#include "engine/i18n/i18n.h"
#include "launcher/sys/sys.h"
#include "platform/log_tee.h"
#include "platform/threads.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <memory>
#include <string_view>
#include <sys/mman.h>
#include <sys/wait.h>
#include <system_error>
#include <thread>
#include <unistd.h>
#include <utility>

namespace launcher::sys {
namespace {

using engine::i18n::Tr;

constexpr std::int32_t kUnknownExit = 1;
constexpr std::int32_t kSignalExits = 128;
constexpr std::int32_t kLongestStop = 5000; // milliseconds
constexpr std::size_t kLongestPiece = 1 << 16;
constexpr auto kPollPause = std::chrono::milliseconds(10);

// An open file. A started program gets it only as one of its standard files.
class Descriptor {
public:
  Descriptor() = default;
  explicit Descriptor(int file) : file_(file) {}
  ~Descriptor() { Close(); }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(file_, other.file_);
    return *this;
  }
  operator int() const { return file_; }
  int Release() { return std::exchange(file_, -1); }

  void Close() {
    if (file_ >= 0) close(file_);
    file_ = -1;
  }

private:
  int file_ = -1;
};

std::string ErrorText(int error) { return std::generic_category().message(error); }
std::string LastError() { return ErrorText(errno); }

std::vector<std::string> MakeEnvironment(const StartRequest& request) {
  std::vector<std::string> dropped = request.drop_prefixes;
  for (const std::string& variable : request.set_variables) {
    const std::size_t equals = variable.find('=');
    if (equals != std::string::npos) dropped.push_back(variable.substr(0, equals + 1));
  }
  std::vector<std::string> environment;
  for (char** entry = environ; entry != nullptr && *entry != nullptr; ++entry) {
    const std::string_view variable = *entry;
    if (std::ranges::none_of(dropped, [&](const std::string& prefix) { return variable.starts_with(prefix); })) {
      environment.emplace_back(variable);
    }
  }
  environment.insert(environment.end(), request.set_variables.begin(), request.set_variables.end());
  return environment;
}

// The program's standard files, open until it runs.
struct StandardFiles {
  // Returns false when there is no room for the output.
  bool Open(const StartRequest& request) {
    if (!request.keep_output && request.inherit_output) {
      // The launcher's own lead into its log, and would break when the launcher ends before the program.
      files = {STDIN_FILENO, PortLog_OriginalOutput(), PortLog_OriginalError()};
      return true;
    }
    nowhere = Descriptor(open("/dev/null", O_RDWR | O_CLOEXEC));
    files.fill(nowhere);
    if (!request.keep_output) return true;
    output = Descriptor(memfd_create("output", MFD_CLOEXEC));
    files[STDOUT_FILENO] = files[STDERR_FILENO] = output;
    return output >= 0;
  }

  Descriptor nowhere;
  Descriptor output;
  std::array<int, 3> files{};
};

std::string StartError(const base::StartFailure& failure) {
  const std::string reason = ErrorText(failure.error);
  switch (failure.step) {
  case base::StartFailure::kPipe:
    return base::Fmt(Tr("no pipe: %s"), reason.c_str());
  case base::StartFailure::kNewProcess:
    return base::Fmt(Tr("the system didn't start a new process: %s"), reason.c_str());
  case base::StartFailure::kProgram:
    break;
  }
  return reason;
}

int WaitFor(pid_t pid, int& status, int options) {
  int result = 0;
  do {
    result = waitpid(pid, &status, options);
  } while (result < 0 && errno == EINTR);
  return result;
}

void Poll(Process& process) {
  int status = 0;
  const int result = WaitFor(process.pid, status, WNOHANG);
  if (result == 0) return;
  process.ended = true;
  if (result < 0) return;
  if (WIFEXITED(status)) process.exit_code = WEXITSTATUS(status);
  if (WIFSIGNALED(status)) process.exit_code = kSignalExits + WTERMSIG(status);
}

} // namespace

Process* StartProgram(const StartRequest& request, std::string& error) {
  StandardFiles standard;
  if (!standard.Open(request)) {
    const std::string reason = LastError();
    error = base::Fmt(Tr("its output file: %s"), reason.c_str());
    return nullptr;
  }
  base::NewProcess start{.words = {request.program},
                         .folder = request.folder,
                         .standard_files = standard.files,
                         .own_session = request.new_process_group,
                         .low_priority = request.lower_priority,
                         .ends_with_starter = request.ends_with_launcher};
  start.words.insert(start.words.end(), request.arguments.begin(), request.arguments.end());
  if (request.custom_environment) start.variables = MakeEnvironment(request);

  base::StartFailure failure;
  const pid_t pid = base::StartProcess(start, failure);
  if (pid == 0) {
    error = StartError(failure);
    return nullptr;
  }
  return new Process{.pid = pid,
                     .exit_code = kUnknownExit,
                     .new_process_group = request.new_process_group,
                     .output = standard.output.Release()};
}

bool Ended(Process* process, std::int32_t milliseconds) {
  if (process == nullptr) return true;
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
  for (;;) {
    if (!process->ended) Poll(*process);
    if (process->ended) return true;
    if (std::chrono::steady_clock::now() >= deadline) return false;
    std::this_thread::sleep_for(kPollPause);
  }
}

std::int32_t ExitCode(const Process* process) { return process != nullptr ? process->exit_code : kUnknownExit; }

std::string ReadOutput(Process* process) {
  if (process == nullptr || process->output < 0) return {};
  std::string piece(kLongestPiece, '\0');
  const ssize_t size = pread(process->output, piece.data(), piece.size(), process->output_read);
  piece.resize(static_cast<std::size_t>(std::max<ssize_t>(size, 0)));
  process->output_read += static_cast<std::int64_t>(piece.size());
  return piece;
}

std::int64_t IdOf(const Process* process) { return process != nullptr ? process->pid : 0; }

void Stop(Process* process) {
  if (process == nullptr || process->ended) return;
  if (process->new_process_group) kill(-process->pid, SIGKILL);
  kill(process->pid, SIGKILL);
  Ended(process, kLongestStop);
}

void Close(Process* process) {
  if (process == nullptr) return;
  const std::unique_ptr<Process> owned(process);
  const Descriptor output(process->output);
  if (Ended(process, 0)) return;
  // Somebody has to ask for the program's end, or it stays in the system's list of processes.
  StartDetachedThread([pid = process->pid] {
    int status = 0;
    WaitFor(pid, status, 0);
  });
}

} // namespace launcher::sys

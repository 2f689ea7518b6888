// Starts programs and watches them to their end.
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
#include <sys/resource.h>
#include <sys/wait.h>
#include <system_error>
#include <thread>
#include <unistd.h>

namespace launcher::sys {
namespace {

using engine::i18n::Tr;

constexpr int kLowPriority = 10;
constexpr int kNeverRan = 127; // exit code
constexpr std::int32_t kUnknownExit = 1;
constexpr std::int32_t kSignalExits = 128;
constexpr std::int32_t kLongestStop = 5000; // milliseconds
constexpr auto kPollPause = std::chrono::milliseconds(10);

// An open file that no other program gets, unless it is made one of its standard files.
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

  void Close() {
    if (file_ >= 0) close(file_);
    file_ = -1;
  }

private:
  int file_ = -1;
};

std::string ErrorText(int error) { return std::generic_category().message(error); }
std::string LastError() { return ErrorText(errno); }

// With the null pointer at the end that exec wants.
std::vector<char*> Pointers(std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (std::string& text : texts) pointers.push_back(text.data());
  pointers.push_back(nullptr);
  return pointers;
}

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

// All that the new process needs to become the program.
struct Plan {
  explicit Plan(const StartRequest& request) : folder(request.folder.empty() ? nullptr : request.folder.c_str()) {
    argument_texts.push_back(request.program);
    argument_texts.insert(argument_texts.end(), request.arguments.begin(), request.arguments.end());
    arguments = Pointers(argument_texts);
    if (request.custom_environment) {
      variable_texts = MakeEnvironment(request);
      variables = Pointers(variable_texts);
    }
    low_priority = request.lower_priority;
    new_process_group = request.new_process_group;
  }

  // False when the output file can't be made.
  bool OpenStandardFiles(const StartRequest& request) {
    if (request.output_file.empty() && request.inherit_output) {
      // Not the launcher's own, which lead into its log and break when it ends before the program.
      standard_files = {STDIN_FILENO, PortLog_OriginalOutput(), PortLog_OriginalError()};
      return true;
    }
    nowhere = Descriptor(open("/dev/null", O_RDWR | O_CLOEXEC));
    standard_files.fill(nowhere);
    if (request.output_file.empty()) return true;
    output = Descriptor(open(request.output_file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644));
    standard_files[STDOUT_FILENO] = standard_files[STDERR_FILENO] = output;
    return output >= 0;
  }

  const char* folder; // null: the launcher's
  std::vector<std::string> argument_texts;
  std::vector<char*> arguments;
  std::vector<std::string> variable_texts;
  std::vector<char*> variables; // none: the launcher's
  bool low_priority = false;
  bool new_process_group = false;
  Descriptor nowhere;
  Descriptor output;
  std::array<int, 3> standard_files{};
};

// Runs in the new process and returns only with the error that kept the program from running. Other threads may have
// held any lock at the fork: nothing but system calls here.
int BecomeProgram(const Plan& plan) {
  if (plan.new_process_group) setsid();
  if (plan.folder != nullptr && chdir(plan.folder) != 0) return errno;
  for (std::size_t i = 0; i < plan.standard_files.size(); ++i) dup2(plan.standard_files[i], static_cast<int>(i));
  if (plan.low_priority) setpriority(PRIO_PROCESS, 0, kLowPriority);
  if (plan.variables.empty()) {
    execvp(plan.arguments[0], plan.arguments.data());
  } else {
    execve(plan.arguments[0], plan.arguments.data(), plan.variables.data());
  }
  return errno;
}

int WaitFor(pid_t pid, int& status, int options) {
  int result = 0;
  do {
    result = waitpid(pid, &status, options);
  } while (result < 0 && errno == EINTR);
  return result;
}

// The error that the new process reports, or 0 once the program runs: that closes the other end.
int ReadStartError(int pipe) {
  int error = 0;
  ssize_t count = 0;
  do {
    count = read(pipe, &error, sizeof error);
  } while (count < 0 && errno == EINTR);
  return count == sizeof error ? error : 0;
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
  Plan plan(request);
  if (!plan.OpenStandardFiles(request)) {
    const std::string reason = LastError();
    error = base::Fmt(Tr("its output file: %s"), reason.c_str());
    return nullptr;
  }
  // Closed on exec from the start: a program that another thread starts meanwhile must not keep it open.
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) {
    const std::string reason = LastError();
    error = base::Fmt(Tr("no pipe: %s"), reason.c_str());
    return nullptr;
  }
  const Descriptor reader(ends[0]);
  Descriptor writer(ends[1]);

  const pid_t pid = fork();
  if (pid < 0) {
    const std::string reason = LastError();
    error = base::Fmt(Tr("the system didn't start a new process: %s"), reason.c_str());
    return nullptr;
  }
  if (pid == 0) {
    const int start_error = BecomeProgram(plan);
    [[maybe_unused]] const ssize_t written = write(writer, &start_error, sizeof start_error);
    _exit(kNeverRan);
  }

  writer.Close();
  if (const int start_error = ReadStartError(reader); start_error != 0) {
    int status = 0;
    WaitFor(pid, status, 0);
    error = ErrorText(start_error);
    return nullptr;
  }
  return new Process{.pid = pid, .exit_code = kUnknownExit, .new_process_group = request.new_process_group};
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

std::int64_t IdOf(const Process* process) { return process != nullptr ? process->pid : 0; }

void Stop(Process* process) {
  if (process == nullptr || process->ended) return;
  if (process->new_process_group) kill(-process->pid, SIGKILL);
  kill(process->pid, SIGKILL);
  Ended(process, kLongestStop);
}

void Close(Process* process) {
  const std::unique_ptr<Process> owned(process);
  if (process == nullptr || Ended(process, 0)) return;
  // Somebody has to ask for its end, or it stays in the system's list. Without a thread that waits for ours.
  StartDetachedThread([pid = process->pid] {
    int status = 0;
    WaitFor(pid, status, 0);
  });
}

} // namespace launcher::sys

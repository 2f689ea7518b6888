#include "base/new_process.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace base {
namespace {

constexpr int kLowPriority = 10;
constexpr int kNeverRan = 127; // exit code

// Makes a list as exec takes it, with a null pointer at its end.
std::vector<char*> Pointers(const std::vector<std::string>& texts) {
  std::vector<char*> pointers;
  for (const std::string& text : texts) pointers.push_back(const_cast<char*>(text.c_str()));
  pointers.push_back(nullptr);
  return pointers;
}

// Runs in the new process and returns only with the error that kept the program from running. Other threads may have
// held any lock at the fork, so use nothing but system calls here.
int BecomeProgram(const NewProcess& start, char* const* words, char* const* variables, pid_t starter) {
  if (start.ends_with_starter) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    if (getppid() != starter) _exit(kNeverRan); // the starter has ended already
  }
  if (start.own_session) setsid();
  if (!start.folder.empty() && chdir(start.folder.c_str()) != 0) return errno;
  for (std::size_t i = 0; i < start.standard_files.size(); ++i) dup2(start.standard_files[i], static_cast<int>(i));
  if (start.low_priority) setpriority(PRIO_PROCESS, 0, kLowPriority);
  execvpe(words[0], words, variables);
  return errno;
}

// Returns the error that the new process reports, or 0 once the program runs, which closes the other end.
int ReadStartError(int pipe) {
  int error = 0;
  ssize_t count = 0;
  do {
    count = read(pipe, &error, sizeof error);
  } while (count < 0 && errno == EINTR);
  return count == sizeof error ? error : 0;
}

} // namespace

pid_t StartProcess(const NewProcess& start, StartFailure& failure) {
  // Have the pipe closed on exec from the start: a program that another thread starts meanwhile must not keep it open.
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) {
    failure = {StartFailure::kPipe, errno};
    return 0;
  }
  const std::vector<char*> words = Pointers(start.words);
  const std::vector<char*> variables = start.variables ? Pointers(*start.variables) : std::vector<char*>();
  const pid_t starter = getpid(), process = fork();
  if (process == 0) {
    const int error = BecomeProgram(start, words.data(), start.variables ? variables.data() : environ, starter);
    [[maybe_unused]] const ssize_t written = write(ends[1], &error, sizeof error);
    _exit(kNeverRan);
  }
  failure = process < 0 ? StartFailure{StartFailure::kNewProcess, errno} : StartFailure{};
  close(ends[1]);
  if (process > 0) failure.error = ReadStartError(ends[0]);
  close(ends[0]);
  if (failure.error == 0) return process;

  while (process > 0 && waitpid(process, nullptr, 0) < 0 && errno == EINTR) {
  }
  return 0;
}

} // namespace base

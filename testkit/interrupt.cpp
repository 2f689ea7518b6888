/*
 * Runs a piece of work in a forked child under ptrace and stops it at the beginning and end of its
 * system calls. Each run counts the calls that matter for the chosen interruption and, at the
 * wanted one, kills the child or makes the call fail. The outer loop moves that point on by one
 * until a run ends before reaching it. `before` and `after` run in the parent, so they see only
 * what the child left outside its memory.
 */
#include "testkit/interrupt.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/user.h>
#include <sys/wait.h>
#include <unistd.h>

namespace testkit {
namespace {

using Registers = user_regs_struct;

template <std::size_t kCount>
bool IsOneOf(const std::array<long, kCount>& calls, const Registers& registers) {
  return std::ranges::find(calls, static_cast<long>(registers.orig_rax)) != calls.end();
}

// Whether the call needs room on the disk.
bool Writes(const Registers& registers) {
  constexpr std::array kCalls = {long{SYS_write}, long{SYS_pwrite64}, long{SYS_writev},
                                 long{SYS_mkdir}, long{SYS_mkdirat},  long{SYS_copy_file_range},
                                 long{SYS_creat}, long{SYS_sendfile}, long{SYS_fallocate}};
  // Opening counts only when it may create a file. The flags are the third argument of openat, in
  // rdx, but the second of open, in rsi.
  const bool creates = (registers.orig_rax == SYS_openat && (registers.rdx & O_CREAT)) ||
                       (registers.orig_rax == SYS_open && (registers.rsi & O_CREAT));
  return creates || IsOneOf(kCalls, registers);
}

bool Changes(const Registers& registers) {
  constexpr std::array kCalls = {long{SYS_rename},   long{SYS_renameat}, long{SYS_renameat2}, long{SYS_unlink},
                                 long{SYS_unlinkat}, long{SYS_rmdir},    long{SYS_ftruncate}, long{SYS_truncate}};
  return Writes(registers) || IsOneOf(kCalls, registers);
}

bool IsStep(Interruption interruption, const Registers& registers) {
  switch (interruption) {
  case Interruption::kKilled:
    return Changes(registers);
  case Interruption::kDiskFull:
    return Writes(registers);
  default:
    return registers.orig_rax == SYS_pread64;
  }
}

pid_t StartTraced(const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) _exit(1);
    // Waits here until the parent has seen the stop and set its options, so no call of the work
    // slips by uncounted.
    raise(SIGSTOP);
    work();
    // Leaves without the exit handlers and stream buffers that the child inherited from the
    // parent.
    _exit(0);
  }
  return child;
}

// Lets the child run to the beginning or the end of a system call, by turns. False when the child has ended.
bool ToNextStop(pid_t child, int& status) {
  ptrace(PTRACE_SYSCALL, child, nullptr, nullptr);
  return waitpid(child, &status, 0) == child && WIFSTOPPED(status);
}

// Runs the work once, and interrupts it at step `step`. False when it came to its end before.
bool Run(Interruption interruption, const std::function<void()>& work, int step) {
  const pid_t child = StartTraced(work);
  int status = 0;
  waitpid(child, &status, 0);
  ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
  int steps = 0;
  bool entering = true, failing = false;
  while (ToNextStop(child, status)) {
    // PTRACE_O_TRACESYSGOOD sets bit 0x80 at system call stops. Other stops must not flip
    // `entering`, or beginnings and ends would change places.
    if (WSTOPSIG(status) != (SIGTRAP | 0x80)) continue;
    Registers registers{};
    ptrace(PTRACE_GETREGS, child, nullptr, &registers);
    if (!entering && failing) {
      registers.rax = static_cast<unsigned long long>(interruption == Interruption::kDiskFull ? -ENOSPC : -EIO);
      ptrace(PTRACE_SETREGS, child, nullptr, &registers);
      failing = false;
    } else if (entering && IsStep(interruption, registers)) {
      // A full disk stays full, so later writes fail too; a kill or a bad read strikes once.
      const bool is_due = interruption == Interruption::kDiskFull ? steps >= step : steps == step;
      ++steps;
      if (is_due && interruption == Interruption::kKilled) {
        kill(child, SIGKILL);
      } else if (is_due) {
        // The kernel skips the call, and the error goes into rax at the stop at its end, since a
        // value set now would be overwritten.
        registers.orig_rax = static_cast<unsigned long long>(-1); // this number stands for no call at all
        ptrace(PTRACE_SETREGS, child, nullptr, &registers);
        failing = true;
      }
    }
    entering = !entering;
  }
  // Work with three steps gives true for `step` 0, 1 and 2, and false for 3, so the caller counts
  // four runs.
  return steps > step;
}

bool CanTrace() {
  const pid_t child = StartTraced([] {});
  int status = 0;
  waitpid(child, &status, 0);
  // A child that may not be traced exits with 1 instead of stopping.
  const bool traced = WIFSTOPPED(status);
  if (traced) kill(child, SIGKILL), waitpid(child, &status, 0);
  return traced;
}

} // namespace

int InterruptAtEveryStep(Interruption interruption, const std::function<void()>& before,
                         const std::function<void()>& work, const std::function<void()>& after) {
  if (!CanTrace()) return -1;
  for (int step = 0;; ++step) {
    before();
    const bool interrupted = Run(interruption, work, step);
    after();
    if (!interrupted) return step + 1;
  }
}

} // namespace testkit

#include "platform/crash_report.h"

#include "base/crash_stack.h"
#include "platform/log_tee.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <execinfo.h>
#include <pthread.h>
#include <span>
#include <string_view>
#include <sys/types.h>
#include <ucontext.h>
#include <unistd.h>

// This code knows the registers of x86-64 only. A handler neither allocates nor takes locks of its own.
namespace {

constexpr unsigned kHookTimeoutMs = 60000;
constexpr std::size_t kMostCalls = 64;

// The record of one job. It stays until the hook has returned, which may be long after the time-out.
struct Job {
  PortCrashJob record{};
  char kind[32]{};
  char text[768]{};
  PortCrashHook hook = nullptr;
  std::atomic<pid_t> runner = 0;
  std::atomic<bool> taken = false;
};

constinit std::array<Job, 8> sJobs;
constinit std::atomic<PortCrashHook> sReportHook = nullptr;
constinit std::atomic<bool> sReportRunning = false;
constinit std::atomic<Job*> sRunningJob = nullptr;
constinit std::atomic<pid_t> sReporting = 0; // the thread that reports how the process ends
constinit thread_local PortSehFrame* tSehTop = nullptr;

[[gnu::format(printf, 1, 2)]] void Print(const char* format, ...) {
  char text[1024];
  std::va_list arguments;
  va_start(arguments, format);
  const int length = std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  std::string_view rest(text, std::min(static_cast<std::size_t>(std::max(length, 0)), sizeof text - 1));
  while (!rest.empty()) {
    const ssize_t count = write(STDERR_FILENO, rest.data(), rest.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return;
    rest.remove_prefix(static_cast<std::size_t>(count));
  }
}

void FlushOutput() {
  // Don't wait for the stream: another thread may hold it for good.
  if (ftrylockfile(stdout) != 0) return;
  std::fflush(stdout);
  funlockfile(stdout);
}

[[noreturn]] void WaitForever() {
  for (;;) pause();
}

[[noreturn]] void EndProcess(int = 0) { _exit(kPortCrashExitCode); }

// Sets an alarm that ends the process. A crash may leave the heap or the loader locked, and then whatever needs them
// hangs.
void EndProcessInAnyCase() {
  std::signal(SIGALRM, EndProcess);
  alarm(kHookTimeoutMs / 1000 + 10);
}

// Returns only on the first thread that comes here.
void ClaimReport() {
  pid_t reporting = 0;
  if (sReporting.compare_exchange_strong(reporting, gettid())) return EndProcessInAnyCase();
  if (reporting != gettid()) WaitForever();
  // This thread's report went wrong, so keep what it has printed.
  static constinit std::atomic<bool> flushed = false;
  if (!flushed.exchange(true)) PortLog_Flush();
  EndProcess();
}

void* RunHook(void* argument) {
  const base::CrashStack stack;
  Job& job = *static_cast<Job*>(argument);
  job.runner = gettid();
  job.hook(&job.record);
  job.runner = 0;
  std::atomic_ref(job.record.done) = 1;
  job.taken = false;
  return nullptr;
}

bool StartHookThread(Job& job) {
  pthread_attr_t attributes;
  if (pthread_attr_init(&attributes) != 0) return false;
  pthread_attr_setstacksize(&attributes, 1 << 20);
  pthread_attr_setdetachstate(&attributes, PTHREAD_CREATE_DETACHED);
  pthread_t thread;
  const bool started = pthread_create(&thread, &attributes, RunHook, &job) == 0;
  pthread_attr_destroy(&attributes);
  return started;
}

Job* TakeJob() {
  for (Job& job : sJobs) {
    if (!job.taken.exchange(true)) return &job;
  }
  return nullptr;
}

bool WaitForHook(Job& job, unsigned timeout_ms) {
  constexpr unsigned kStepMs = 5;
  for (unsigned waited = 0; waited < timeout_ms; waited += kStepMs) {
    if (std::atomic_ref(job.record.done) == 1) return true;
    const timespec step{.tv_sec = 0, .tv_nsec = kStepMs * 1'000'000};
    nanosleep(&step, nullptr);
  }
  Print("*** The %s report didn't finish within %u s; what it saved so far is kept\n", job.kind, timeout_ms / 1000);
  return false;
}

void PrintCalls(std::span<void* const> calls) {
  for (void* const call : calls) {
    char description[512];
    PortCrash_DescribeAddress(call, description, sizeof description);
    Print("  %s\n", description);
  }
}

std::span<void* const> CaptureCalls(std::span<void*> room) {
  const int count = backtrace(room.data(), static_cast<int>(room.size()));
  return room.first(static_cast<std::size_t>(std::max(count, 0)));
}

[[noreturn]] void RunHookAndEnd(const char* kind, const char* text) {
  PortLog_Flush();
  PortCrash_RunReportHook(kind, text, nullptr, kHookTimeoutMs);
  PortLog_Flush();
  EndProcess();
}

const char* SignalText(int signal) {
  switch (signal) {
  case SIGILL:
    return "SIGILL (illegal instruction)";
  case SIGFPE:
    return "SIGFPE (arithmetic error, e.g. integer division by zero)";
  case SIGBUS:
    return "SIGBUS (bad memory access)";
  case SIGSEGV:
    return "SIGSEGV (bad memory access)";
  default:
    return "signal";
  }
}

const char* AccessWord(greg_t page_fault_error) {
  if ((page_fault_error & 16) != 0) return "executing";
  return (page_fault_error & 2) != 0 ? "writing" : "reading";
}

void PrintRegisters(const gregset_t& registers) {
  const auto value = [&registers](int index) { return static_cast<unsigned long long>(registers[index]); };
  Print("\nRegisters: rax %016llx rbx %016llx rcx %016llx rdx %016llx\n"
        "           rsi %016llx rdi %016llx rbp %016llx rsp %016llx\n"
        "           r8  %016llx r9  %016llx r10 %016llx r11 %016llx\n"
        "           r12 %016llx r13 %016llx r14 %016llx r15 %016llx",
        value(REG_RAX), value(REG_RBX), value(REG_RCX), value(REG_RDX), value(REG_RSI), value(REG_RDI), value(REG_RBP),
        value(REG_RSP), value(REG_R8), value(REG_R9), value(REG_R10), value(REG_R11), value(REG_R12), value(REG_R13),
        value(REG_R14), value(REG_R15));
}

// Prints the calls from the crashed instruction on, and leaves out the handler's own, which come before it.
void PrintCallsFrom(void* instruction) {
  std::array<void*, kMostCalls> room;
  const std::span<void* const> calls = CaptureCalls(room);
  const auto first = std::find(calls.begin(), calls.end(), instruction);
  PrintCalls(first != calls.end() ? calls.subspan(static_cast<std::size_t>(first - calls.begin())) : calls);
}

// Returns from a call to an address without code. The call chain is read from the registers, and leads nowhere from
// there.
void ReturnFromCall(gregset_t& registers) {
  registers[REG_RIP] = *reinterpret_cast<const greg_t*>(registers[REG_RSP]);
  registers[REG_RSP] += static_cast<greg_t>(sizeof(greg_t));
}

void OnCrash(int signal, siginfo_t* info, void* context) {
  if (tSehTop != nullptr) siglongjmp(tSehTop->buffer, 1);
  if (const Job* job = sRunningJob; job != nullptr && job->runner == gettid()) {
    Print("\n*** The crash report itself crashed (signal %d); report incomplete\n", signal);
    WaitForever(); // the thread that waits for the report goes on at its time-out
  }
  ClaimReport();

  gregset_t& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
  void* const instruction = reinterpret_cast<void*>(registers[REG_RIP]);
  const auto instruction_address = reinterpret_cast<unsigned long>(instruction);
  const auto fault_address = reinterpret_cast<unsigned long>(info->si_addr);
  const bool is_access = signal == SIGSEGV || signal == SIGBUS;
  const char* const access = AccessWord(registers[REG_ERR]);

  FlushOutput();
  Print("\n*** Crash: %s at 0x%lx", SignalText(signal), instruction_address);
  if (is_access) Print(" (%s address 0x%lx)", access, fault_address);
  PrintRegisters(registers);
  Print("\nCalls that led here (most recent first):\n");
  if (is_access && access == std::string_view("executing") && instruction_address < 0x10000) {
    Print("  (called a null function pointer; the call was made from the first line below)\n");
    ReturnFromCall(registers);
  }
  PrintCallsFrom(reinterpret_cast<void*>(registers[REG_RIP]));

  char place[512];
  PortCrash_DescribeAddress(instruction, place, sizeof place);
  char summary[768];
  if (is_access) {
    std::snprintf(summary, sizeof summary, "%s (%s address 0x%lx) in %s", SignalText(signal), access, fault_address,
                  place);
  } else {
    std::snprintf(summary, sizeof summary, "%s in %s", SignalText(signal), place);
  }
  RunHookAndEnd("crash", summary);
}

void OnAbort(int) {
  ClaimReport();
  FlushOutput();
  Print("\n*** Stopped (abort). Calls that led here (most recent first):\n");
  std::array<void*, kMostCalls> room;
  PrintCalls(CaptureCalls(room));
  RunHookAndEnd("stop", "abort() (a failed check)");
}

// A sanitizer reports crashes better than this, so it keeps its own handlers unless the program asks for these.
#ifndef __has_feature // only clang has this
#define __has_feature(feature) 0
#endif
#if !defined(__SANITIZE_ADDRESS__) && !__has_feature(address_sanitizer)
[[gnu::constructor]] void InstallAtLoad() { PortCrash_Install(); }
#endif

void NotAvailable(const char* what) { std::fprintf(stderr, "[crash report] %s: not on Linux yet\n", what); }

} // namespace

void PortCrash_Install() {
  static constinit std::atomic<bool> installed = false;
  static char alternate_stack[65536];
  if (installed.exchange(true)) return;

  std::setvbuf(stdout, nullptr, _IONBF, 0);
  std::setvbuf(stderr, nullptr, _IONBF, 0);
  void* first_call = nullptr;
  backtrace(&first_call, 1); // load now what it needs, for a handler can't

  const stack_t stack{.ss_sp = alternate_stack, .ss_flags = 0, .ss_size = sizeof alternate_stack};
  sigaltstack(&stack, nullptr);

  // Don't defer further signals, so that a crash within the report ends the process in order too.
  struct sigaction crash {};
  crash.sa_sigaction = OnCrash;
  crash.sa_flags = SA_ONSTACK | SA_SIGINFO | SA_NODEFER;
  for (const int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE}) sigaction(signal, &crash, nullptr);

  struct sigaction abort {};
  abort.sa_handler = OnAbort;
  abort.sa_flags = SA_ONSTACK | SA_NODEFER;
  sigaction(SIGABRT, &abort, nullptr);
}

void PortCrash_SetReportHook(PortCrashHook hook) { sReportHook = hook; }

bool PortCrash_RunReportHook(const char* kind, const char* text, void* context, unsigned timeout_ms) {
  const PortCrashHook hook = sReportHook;
  if (hook == nullptr || sReportRunning.exchange(true)) return false;

  bool finished = false;
  if (Job* job = TakeJob()) {
    std::snprintf(job->kind, sizeof job->kind, "%s", kind);
    std::snprintf(job->text, sizeof job->text, "%s", text);
    job->record = {job->kind, job->text, context, static_cast<std::uint64_t>(gettid()), 0};
    job->hook = hook;
    sRunningJob = job;
    if (StartHookThread(*job)) {
      finished = WaitForHook(*job, timeout_ms);
    } else {
      job->taken = false;
    }
    sRunningJob = nullptr;
  }
  sReportRunning = false;
  return finished;
}

void PortCrash_DescribeAddress(const void* address, char* buffer, std::size_t size) {
  if (buffer == nullptr || size == 0) return;
  const auto number = reinterpret_cast<std::uintptr_t>(address);
  const auto offset_from = [number](const void* start) { return number - reinterpret_cast<std::uintptr_t>(start); };
  Dl_info info{};
  if (dladdr(address, &info) == 0 || info.dli_fname == nullptr) {
    std::snprintf(buffer, size, "0x%lx", number);
  } else if (info.dli_sname != nullptr) {
    std::snprintf(buffer, size, "%s+0x%lx", info.dli_sname, offset_from(info.dli_saddr));
  } else {
    const char* slash = std::strrchr(info.dli_fname, '/');
    std::snprintf(buffer, size, "0x%lx (%s+0x%lx)", number, slash != nullptr ? slash + 1 : info.dli_fname,
                  offset_from(info.dli_fbase));
  }
}

PortSehFrame::PortSehFrame() : next(tSehTop) { tSehTop = this; }
PortSehFrame::~PortSehFrame() { tSehTop = next; }
PortSehFrame* PortSeh_Top() { return tSehTop; }

int PortCrash_WriteMinidump() { return 0; }
void PortCrash_WatchWrites() { NotAvailable("ZORV_WATCH (watching writes to an address)"); }
void PortCrash_SampleThread() { NotAvailable("ZORV_SAMPLE (sampling a thread's stack)"); }
void PortCrash_PrintThreadStack() { NotAvailable("another thread's call stack"); }

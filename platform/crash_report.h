// Reports on standard error why the program crashed or aborted, then ends it with exit code 3. Programs that link this
// library have the handlers from their start on, before `main`.
#pragma once

#include <csetjmp>
#include <cstddef>
#include <cstdint>

inline constexpr int kPortCrashExitCode = 3;

// The data for the program's own report function. It stays valid until that function returns.
struct PortCrashJob {
  const char* kind; // "crash", "stop" or "stuck"
  const char* text; // one line
  void* context;
  std::uint64_t thread; // the system's id of the thread that asked for the report
  std::int32_t done;
};
// The program's own report function. Its result is ignored.
using PortCrashHook = int (*)(PortCrashJob* job);

// Guards the code from here to the end of the block: a crash there returns to the guard's owner instead of ending the
// process. Set the point of return with `sigsetjmp(frame.buffer, 1)`, which is 1 after a crash.
struct PortSehFrame {
  PortSehFrame();
  ~PortSehFrame();
  PortSehFrame(const PortSehFrame&) = delete;
  PortSehFrame& operator=(const PortSehFrame&) = delete;

  sigjmp_buf buffer;
  PortSehFrame* next;
};

extern "C" {

void PortCrash_Install();

// Sets the program's report function. It runs on a thread of its own while the process waits to end. Null removes it.
void PortCrash_SetReportHook(PortCrashHook hook);

// True when the program's report function ran and returned in time. One report is made at a time.
bool PortCrash_RunReportHook(const char* kind, const char* text, void* context, unsigned timeout_ms);

// Describes a code address as "FUNCTION+0xOFFSET", or by the nearest that is known of it.
void PortCrash_DescribeAddress(const void* address, char* buffer, std::size_t size);

// The innermost guard of this thread, or null.
PortSehFrame* PortSeh_Top();

// These aren't available on this system: each says so and ignores its arguments.
int PortCrash_WriteMinidump();
void PortCrash_WatchWrites();
void PortCrash_SampleThread();
void PortCrash_PrintThreadStack();
}

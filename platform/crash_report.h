// Reports on standard error why the program crashed or aborted, then ends it with exit code 3. Programs that link this
// library have the handlers from their start on, before `main`.
#pragma once

#include <csetjmp>
#include <cstddef>
#include <cstdint>

inline constexpr int kPortCrashExitCode = 3;

// What the program's own report function is told. It stays valid until that function returns.
struct PortCrashJob {
  const char* kind; // "crash", "stop" or "stuck"
  const char* text; // one line
  void* context;
  std::uint64_t thread; // the system's id of the thread that asked for the report
  std::int32_t done;
};
// The result is ignored.
using PortCrashHook = int (*)(PortCrashJob* job);

// Guards what its owner does until the end of the block: a crash there returns to the owner instead of ending the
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

// The function runs on a thread of its own while the process waits to end. Null removes it.
void PortCrash_SetReportHook(PortCrashHook hook);

// True when the program's report function ran and returned in time. One report is made at a time.
bool PortCrash_RunReportHook(const char* kind, const char* text, void* context, unsigned timeout_ms);

// "FUNCTION+0xOFFSET", or the nearest that is known of a code address.
void PortCrash_DescribeAddress(const void* address, char* buffer, std::size_t size);

// The innermost guard of this thread, or null.
PortSehFrame* PortSeh_Top();

// Not available on this system: each says so, and takes no notice of what it is called with.
int PortCrash_WriteMinidump();
void PortCrash_WatchWrites();
void PortCrash_SampleThread();
void PortCrash_PrintThreadStack();
}

// Lets a thread that has used up its stack still be reported.
#pragma once

#include <csignal>

namespace base {

// Create one at the start of a thread's work. A crash is then handled on this memory, which lies at the far end of the
// thread's own stack. The main thread needs none.
class CrashStack {
public:
  CrashStack() {
    // A sanitizer has brought a stack of its own.
    if (sigaltstack(nullptr, &before_) != 0 || (before_.ss_flags & SS_DISABLE) == 0) return;
    const stack_t stack{.ss_sp = memory_, .ss_flags = 0, .ss_size = sizeof memory_};
    in_use_ = sigaltstack(&stack, nullptr) == 0;
  }
  ~CrashStack() {
    if (in_use_) sigaltstack(&before_, nullptr);
  }
  CrashStack(const CrashStack&) = delete;
  CrashStack& operator=(const CrashStack&) = delete;

private:
  char memory_[1 << 16];
  stack_t before_{};
  bool in_use_ = false;
};

} // namespace base

// Shows what a piece of work leaves behind when it is killed half way, or when a drive fails it.
#pragma once

#include <functional>

namespace testkit {

enum class Interruption {
  kKilled,   // the process dies before a system call that would change a file or folder
  kDiskFull, // nothing new can be written from a system call on
  kBadSector // one read of a place in a file fails
};

// Runs `work` in a process of its own, interrupted at its first such call, again at its second, and so on until a run
// isn't interrupted any more. `before` sets the stage for each run; `after` looks at what it left. Returns the number
// of runs, or -1 when a process can't be traced here.
int InterruptAtEveryStep(Interruption interruption, const std::function<void()>& before,
                         const std::function<void()>& work, const std::function<void()>& after);

} // namespace testkit

#include "platform/threads.h"

#include "base/crash_stack.h"

#include <csignal>
#include <system_error>
#include <thread>

bool StartDetachedThread(std::function<void()> work) {
  const auto run = [work = std::move(work)] {
    const base::CrashStack stack;
    sigset_t broken_pipe;
    sigemptyset(&broken_pipe);
    sigaddset(&broken_pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &broken_pipe, nullptr);
    work();
  };
  try {
    std::thread(run).detach();
    return true;
  } catch (const std::system_error&) {
    return false;
  }
}

// Starts other programs, each in a new process.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <sys/types.h>
#include <vector>

namespace base {

struct NewProcess {
  std::vector<std::string> words; // the program, as a path or a name for the search path, then its arguments
  std::optional<std::vector<std::string>> variables; // "NAME=value" each; without a list, the caller's
  std::string folder;                                // where the program runs; empty means the caller's folder
  std::array<int, 3> standard_files = {0, 1, 2};
  bool own_session = false; // the program also gets a process group of its own
  bool low_priority = false;
  bool ends_with_starter = false; // the program is killed when the thread that started it ends in any way
};

struct StartFailure {
  enum Step : std::int32_t { kPipe, kNewProcess, kProgram };

  Step step = kProgram;
  int error = 0; // the system's error number
};

// Returns the id of the process, or 0 with `failure` set when the program doesn't run.
pid_t StartProcess(const NewProcess& start, StartFailure& failure);

} // namespace base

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
  std::vector<std::string> words; // the program, as a path or a name for the search path, and its arguments
  std::optional<std::vector<std::string>> variables; // each "NAME=value"; without them it gets the caller's
  std::string folder;                                // to run in; empty: the caller's
  std::array<int, 3> standard_files = {0, 1, 2};
  bool own_session = false; // and with that a process group of its own
  bool low_priority = false;
  bool ends_with_starter = false; // is killed when the thread that started it ends, however that happens
};

struct StartFailure {
  enum Step : std::int32_t { kPipe, kNewProcess, kProgram };

  Step step = kProgram;
  int error = 0; // the system's number
};

// The id of the process; 0 with `failure` set when the program doesn't run.
pid_t StartProcess(const NewProcess& start, StartFailure& failure);

} // namespace base

// Starts another program, without a shell or a search, and waits for it. It stays in the converter's process group, so
// that the launcher's Cancel ends it too, and ends when the converter does. Any number of threads may each run one.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace n3ds {

using Environment = std::map<std::string, std::string>;
using LineHandler = std::function<void(const std::string& line)>;

// To start from when a child needs some variables changed.
Environment own_environment();

// The exit code; -1 for a program that can't be started or was ended by a signal. An `environment` is the child's whole
// one. Its standard output and error go to `on_line`, without their line feeds; else into `output_file`; else where the
// converter's go. When `on_line` throws, the child is killed.
int run_process(const std::string& program, const std::vector<std::string>& arguments,
                const Environment* environment = nullptr, const std::string& output_file = {},
                const LineHandler& on_line = {});

struct CapturedOutput {
  int status = 0; // as of `run_process`
  std::string text;
};

// Collects the standard output alone. Nothing for a program that can't be started; throws when it prints without end.
std::optional<CapturedOutput> capture_output(const std::string& program, const std::vector<std::string>& arguments,
                                             const Environment* environment = nullptr);

} // namespace n3ds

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

// Gives the variables to start from when a child needs some of them changed.
Environment own_environment();

// Gives the exit code, or -1 for a program that can't be started or was ended by a signal. An `environment` is the
// child's whole one. The child's standard output and error go to `on_line`, without their line feeds; else into
// `output_file`; else where the converter's go. When `on_line` throws, the child is killed.
int run_process(const std::string& program, const std::vector<std::string>& arguments,
                const Environment* environment = nullptr, const std::string& output_file = {},
                const LineHandler& on_line = {});

struct CapturedOutput {
  int status = 0; // what `run_process` gives
  std::string text;
};

// Collects the standard output alone. Gives nothing for a program that can't be started; throws when it prints without
// end.
std::optional<CapturedOutput> capture_output(const std::string& program, const std::vector<std::string>& arguments,
                                             const Environment* environment = nullptr);

} // namespace n3ds

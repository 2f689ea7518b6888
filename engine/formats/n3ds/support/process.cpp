/*
 * Runs programs as children and collects what they print. A `Child` opens the pipe or file, starts
 * the program through `start` and keeps the process id and the reading end of the pipe. With a
 * pipe, the callers here read to its end before they call `wait`, which closes the pipe and gives
 * the exit code. When an exception cuts this short, the destructor ends the child.
 */
#include "engine/formats/n3ds/support/process.h"

#include "base/new_process.h"
#include "engine/formats/n3ds/fail.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <string_view>
#include <utility>

namespace n3ds {
namespace {

constexpr int kNoExitCode = -1;
constexpr std::size_t kMostOutput = 64 << 20;

struct Command {
  // Borrowed from the caller, so a `Command` serves only the call that starts the child.
  const std::string& program;
  const std::vector<std::string>& arguments;
  const Environment* environment;
};

struct Routing {
  std::string file;           // takes both streams, unless there is a pipe
  bool piped = false;         // standard output goes into a pipe
  bool errors_follow = false; // standard error goes where standard output does
};

// Gives the process id, or 0. The child also ends with the converter: each thread waits for what it has started.
pid_t start(const Command& command, int output, int errors) {
  // A bare name means a file in the current folder: `sh` becomes `./sh`.
  const bool is_path = command.program.find('/') != std::string::npos;
  base::NewProcess child{.words = {is_path ? command.program : "./" + command.program},
                         .standard_files = {STDIN_FILENO, output, errors},
                         .ends_with_starter = true};
  child.words.insert(child.words.end(), command.arguments.begin(), command.arguments.end());
  // Null leaves `variables` without a value, whereas an empty map sets an empty list.
  if (command.environment != nullptr) {
    std::vector<std::string>& variables = child.variables.emplace();
    for (const auto& [name, value] : *command.environment) variables.push_back(name + "=" + value);
  }
  base::StartFailure failure;
  return base::StartProcess(child, failure);
}

// A child that nobody has waited for is killed with this object.
class Child {
public:
  Child(const Command& command, const Routing& routing) {
    // The files close with an `exec`, or the children of other threads would keep them open.
    int output = STDOUT_FILENO;
    if (routing.piped) {
      int ends[2];
      if (pipe2(ends, O_CLOEXEC) != 0) return;
      output_ = ends[0];
      output = ends[1];
    } else if (!routing.file.empty()) {
      output = open(routing.file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
      if (output < 0) return;
    }
    id_ = start(command, output, routing.errors_follow ? output : STDERR_FILENO);
    // The child has its own copy of this end. If the converter kept one open too, `read_more`
    // would never see the end of the pipe.
    if (output != STDOUT_FILENO) close(output);
  }

  ~Child() {
    // `wait` sets the id to 0, so a child that was already waited for gets no signal, even if its
    // number now belongs to another process.
    if (started()) kill(id_, SIGKILL);
    wait();
  }

  Child(const Child&) = delete;
  Child& operator=(const Child&) = delete;

  bool started() const { return id_ != 0; }

  // Appends the next block of the pipe; gives false at its end.
  bool read_more(std::string& text) const {
    char block[4096];
    ssize_t count = 0;
    do count = read(output_, block, sizeof block);
    while (count < 0 && errno == EINTR);
    if (count <= 0) return false;
    // Checked before the block is added, so the text can pass 64 MiB by up to 4096 bytes. In
    // `hand_on_lines` the limit applies to one unfinished line, as finished ones are removed.
    if (text.size() > kMostOutput) throw Fail("a program that the converter started prints without end");
    text.append(block, static_cast<std::size_t>(count));
    return true;
  }

  int wait() {
    // Closed before the wait: a child that still writes then gets an error instead of blocking on
    // a full pipe, which would keep `waitpid` from returning.
    if (output_ >= 0) close(std::exchange(output_, -1));
    if (!started()) return kNoExitCode;
    const pid_t id = std::exchange(id_, 0);
    int status = 0;
    while (waitpid(id, &status, 0) < 0) {
      if (errno != EINTR) return kNoExitCode;
    }
    return WIFEXITED(status) ? WEXITSTATUS(status) : kNoExitCode;
  }

private:
  pid_t id_ = 0;
  int output_ = -1;
};

void hand_on_lines(const Child& child, const LineHandler& on_line) {
  std::string pending;
  // What is left after the inner loop has no line feed, so the next search starts at the new
  // bytes. With "ab" pending and "c\nd\ne" read, it starts at 2, hands on "abc" and "d", and keeps
  // "e". Text after the last line feed isn't handed on.
  for (std::size_t searched = 0; child.read_more(pending); searched = pending.size()) {
    for (std::size_t end = pending.find('\n', searched); end != std::string::npos; end = pending.find('\n')) {
      on_line(pending.substr(0, end));
      pending.erase(0, end + 1);
    }
  }
}

} // namespace

Environment own_environment() {
  Environment variables;
  for (char** entry = environ; *entry != nullptr; ++entry) {
    const std::string_view text = *entry;
    const std::size_t sign = text.find('=');
    // Splits at the first sign, so `A=1=2` gives `A` the value `1=2`.
    if (sign != std::string_view::npos) variables.emplace(text.substr(0, sign), text.substr(sign + 1));
  }
  return variables;
}

int run_process(const std::string& program, const std::vector<std::string>& arguments, const Environment* environment,
                const std::string& output_file, const LineHandler& on_line) {
  const bool piped = on_line != nullptr;
  Child child({program, arguments, environment},
              {.file = output_file, .piped = piped, .errors_follow = piped || !output_file.empty()});
  if (child.started() && piped) hand_on_lines(child, on_line);
  return child.wait();
}

std::optional<CapturedOutput> capture_output(const std::string& program, const std::vector<std::string>& arguments,
                                             const Environment* environment) {
  Child child({program, arguments, environment}, {.piped = true});
  if (!child.started()) return std::nullopt;
  CapturedOutput output;
  while (child.read_more(output.text)) {
  }
  output.status = child.wait();
  return output;
}

} // namespace n3ds

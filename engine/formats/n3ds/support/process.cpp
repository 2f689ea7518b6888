#include "engine/formats/n3ds/support/process.h"

#include "engine/formats/n3ds/fail.h"

#include <fcntl.h>
#include <spawn.h>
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
  const std::string& program;
  const std::vector<std::string>& arguments;
  const Environment* environment;
};

struct Routing {
  std::string file;           // takes both streams, unless there is a pipe
  bool piped = false;         // standard output
  bool errors_follow = false; // standard error goes where standard output does
};

std::vector<char*> c_list(std::vector<std::string>& texts) {
  std::vector<char*> list;
  for (std::string& text : texts) list.push_back(text.data());
  list.push_back(nullptr);
  return list;
}

// The process id, or 0.
pid_t spawn(const Command& command, const posix_spawn_file_actions_t& actions) {
  std::vector<std::string> words{command.program};
  words.insert(words.end(), command.arguments.begin(), command.arguments.end());
  std::vector<std::string> variables;
  if (command.environment != nullptr) {
    for (const auto& [name, value] : *command.environment) variables.push_back(name + "=" + value);
  }
  pid_t id = 0;
  const int error = posix_spawn(&id, command.program.c_str(), &actions, nullptr, c_list(words).data(),
                                command.environment != nullptr ? c_list(variables).data() : environ);
  return error == 0 ? id : 0;
}

// A child that nobody has waited for is killed with this object.
class Child {
public:
  Child(const Command& command, const Routing& routing) {
    // Close-on-exec, or the children of other threads would keep the pipe open.
    int ends[2] = {-1, -1};
    if (routing.piped && pipe2(ends, O_CLOEXEC) != 0) return;
    output_ = ends[0];

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (routing.piped) {
      posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
    } else if (!routing.file.empty()) {
      posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, routing.file.c_str(), O_WRONLY | O_CREAT | O_TRUNC,
                                       0644);
    }
    if (routing.errors_follow) posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
    id_ = spawn(command, actions);
    posix_spawn_file_actions_destroy(&actions);
    if (routing.piped) close(ends[1]);
  }

  ~Child() {
    if (started()) kill(id_, SIGKILL);
    wait();
  }

  Child(const Child&) = delete;
  Child& operator=(const Child&) = delete;

  bool started() const { return id_ != 0; }

  // Appends the next block of the pipe; false at its end.
  bool read_more(std::string& text) const {
    char block[4096];
    ssize_t count = 0;
    do count = read(output_, block, sizeof block);
    while (count < 0 && errno == EINTR);
    if (count <= 0) return false;
    if (text.size() > kMostOutput) throw Fail("a program that the converter started prints without end");
    text.append(block, static_cast<std::size_t>(count));
    return true;
  }

  int wait() {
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

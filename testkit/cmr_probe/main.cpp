// Shows each stage of the model converters by itself: cmr_probe COMMAND ARGUMENT...
#include "testkit/cmr_probe/probe.h"

#include <algorithm>
#include <cstdio>
#include <exception>

namespace {

using namespace cmr_probe;

std::vector<Command> AllCommands() {
  std::vector<Command> all;
  for (const std::vector<Command>& group : {ModelCommands(), PictureCommands(), ConvertCommands()}) {
    all.insert(all.end(), group.begin(), group.end());
  }
  return all;
}

// Reads the limits from the usage text: "MODEL.pkx OUT.obj [ANIMATION] [FRAME]" has three spaces
// and two brackets, so it takes 2 to 4 arguments.
bool Takes(const Command& command, std::ptrdiff_t count) {
  const std::ptrdiff_t most = std::ranges::count(command.arguments, ' ') + 1;
  return count <= most && count >= most - std::ranges::count(command.arguments, '[');
}

void PrintUsage(const std::vector<Command>& commands) {
  std::string text = "Usage: cmr_probe COMMAND ARGUMENT...\n";
  for (const Command& command : commands) {
    text.append("  ").append(command.name).append(" ").append(command.arguments);
    text.append("\n      ").append(command.what).append("\n");
  }
  // Usage goes to stderr, apart from the lists that commands print to standard output.
  std::fputs(text.c_str(), stderr);
}

} // namespace

int main(int argc, char** argv) {
  const std::vector<Command> commands = AllCommands();
  const auto command = std::ranges::find(commands, argc > 1 ? argv[1] : "", &Command::name);
  // A wrong call exits with 2 and a command that throws with 1, so that scripts can tell them
  // apart.
  if (command == commands.end() || !Takes(*command, argc - 2)) {
    PrintUsage(commands);
    return 2;
  }
  try {
    // The command's name is left out, so a handler finds its first argument at index 0.
    command->run(std::vector<std::string>(argv + 2, argv + argc));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "cmr_probe: %s\n", error.what());
    return 1;
  }
}
